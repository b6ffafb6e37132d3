// Small components that let a template wire its own parts together: when this happens, call those methods.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/core/subscription.h"
#include "platform/tasks/task.h"

namespace game {
class ParticleSystem;
}

namespace game::effects {

using ConfiguredEvent = std::vector<BoundMethod>;

// Offers the method "Play".
class ParticleSystemPlayer final : public Component, public IAnimationListener {
 public:
  void Play();
  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 private:
  Ref<ParticleSystem> _particleSystem;
  ConfiguredEvent _onPlay;
};

// Hears when the particle system beside it has ended.
class ParticleSystemStopCallbackComponent final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  ConfiguredEvent _onStop;
  Subscription _stopped;
};

// Offers a method for each of its events: "PlayEvent 0", "PlayEvent 1".
class AnimationEventPlayer final : public Component, public IAnimationListener {
 public:
  struct EventByIndex {
    int index = 0;
    ConfiguredEvent boundEvent;
    void Visit(Fields& fields);
  };

  void PlayEvent(int index);  // nothing happens for one that it doesn't have
  void Visit(Fields& fields) override;
  void VisitAnimation(AnimationEvents& events) override;

 protected:
  void OnWake() override;

 private:
  struct Known {
    std::string method;
    const ConfiguredEvent* event;
  };
  std::vector<EventByIndex> _events;
  std::map<int, Known> _eventsByIndex;
};

// Actions of an animator's state, by the names of the StateActionComponent beside the animator.
struct StateActions {
  std::string eventOnEnter;
  float onEnterDelay = 0;
  std::string eventOnExit;
  float onExitDelay = 0;
  void Visit(Fields& fields);
};

class StateActionProxy final : public AnimatorBehaviour {
 public:
  explicit StateActionProxy(StateActions actions) : _actions(std::move(actions)) {}
  void OnStateEnter(Animator& animator) override;
  void OnStateExit(Animator& animator) override;

 private:
  const StateActions _actions;
};

// Named actions. Its field "states" attaches a StateActionProxy to each of those states of the animator beside it.
class StateActionComponent final : public Component {
 public:
  struct NamedEvent {
    std::string name;
    ConfiguredEvent actions;
    void Visit(Fields& fields);
  };

  std::vector<NamedEvent> events;

  void Do(const std::string& name);  // the first of that name
  void Do(const std::string& action, float delay);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> DoLater(std::string action, float delay);

  std::map<std::string, StateActions> _states;
};

class ActOnStateChange final : public Component {
 public:
  ConfiguredEvent onStart;
  ConfiguredEvent onDestroy;
  ConfiguredEvent onEnable;
  ConfiguredEvent onDisable;

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;
};

}  // namespace game::effects
