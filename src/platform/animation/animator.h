// Animations as the logic sees them: parameters and states go in, calls of components' methods come out.
//
// Without clips an animator calls at once, in the next frame, what a clip would call at its end. Components beside it
// list what that is:
//
//   void UIWindowAnimator::VisitAnimation(AnimationEvents& events) {
//     events("Shown", [this] { Shown(); }, {"isShowing", true});
//     events("Hidden", [this] { Hidden(); }, {"isShowing", false});
//     events("OnOutFinish", [this] { OnOutFinish(); }, {"Out"});  // a trigger, or a state that is played
//   }
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/scene/component.h"

namespace game {

// The name of a parameter or state. Made once for a class, it spares every use the work.
class AnimationId {
 public:
  constexpr AnimationId() = default;
  constexpr AnimationId(std::string_view name) : _value(2166136261u) {  // NOLINT: names stand for themselves
    for (const char c : name) _value = (_value ^ static_cast<std::uint8_t>(c)) * 16777619u;
  }
  constexpr AnimationId(const char* name) : AnimationId(std::string_view(name)) {}  // NOLINT: likewise

  constexpr std::uint32_t Value() const { return _value; }
  constexpr bool operator==(const AnimationId&) const = default;

 private:
  std::uint32_t _value = 0;
};

// A parameter that takes a value, a trigger that is set, or a state that is played.
struct AnimationCause {
  AnimationId id;
  std::optional<float> value;

  AnimationCause(AnimationId name) : id(name) {}  // NOLINT: a name is enough
  AnimationCause(const char* name) : id(name) {}  // NOLINT: likewise
  template <class T>
  AnimationCause(AnimationId name, T newValue) : id(name), value(static_cast<float>(newValue)) {}
  bool operator==(const AnimationCause&) const = default;
};

class AnimationEvents {
 public:
  void operator()(std::string_view method, std::function<void()> call, AnimationCause cause) {
    _all.push_back({method, std::move(call), cause});
  }
  // One that is called by its name alone.
  void operator()(std::string_view method, std::function<void()> call) { _all.push_back({method, std::move(call)}); }

  // Those that the components of the object list.
  static void Call(const SceneObject& object, std::string_view method);
  static void Call(const SceneObject& object, const AnimationCause& cause);

 private:
  struct Entry {
    std::string_view method;
    std::function<void()> call;
    std::optional<AnimationCause> cause;
  };
  static std::vector<Entry> Of(const SceneObject& object);

  std::vector<Entry> _all;
};

struct IAnimationListener : virtual Object {
  virtual void VisitAnimation(AnimationEvents& events) = 0;
};

// Such a method as a template binds it to an event: { "target": "Panel", "method": "Shown" }.
struct BoundMethod {
  Ref<GameObject> target;
  std::string method;
  void Call() const;
  void Visit(Fields& fields);
};

class Animator;

// Goes with a state of an animator.
class AnimatorBehaviour : public virtual Object {
 public:
  virtual void OnStateEnter(Animator& /*animator*/) {}
  virtual void OnStateUpdate(Animator& /*animator*/) {}
  virtual void OnStateExit(Animator& /*animator*/) {}
};

class Animator final : public Component {
 public:
  bool GetBool(AnimationId parameter) const { return GetFloat(parameter) != 0; }
  int GetInteger(AnimationId parameter) const { return static_cast<int>(GetFloat(parameter)); }
  float GetFloat(AnimationId parameter) const;
  void SetBool(AnimationId parameter, bool value) { SetFloat(parameter, value ? 1 : 0); }
  void SetInteger(AnimationId parameter, int value) { SetFloat(parameter, static_cast<float>(value)); }
  void SetFloat(AnimationId parameter, float value);
  void SetTrigger(AnimationId trigger) { Play(trigger); }
  void ResetTrigger(AnimationId trigger);  // when it hasn't had its effect yet

  // A trigger leads to the state of its name.
  void Play(AnimationId state);
  AnimationId State() const { return _state; }
  void AddBehaviour(AnimationId state, std::shared_ptr<AnimatorBehaviour> behaviour);
  // Everything is as it was in the beginning, and nothing is about to happen.
  void Rebind();

  // What a clip's events do.
  void Call(std::string_view method) const { AnimationEvents::Call(*this, method); }

 protected:
  void OnFrame() override;

 private:
  void Enter(AnimationId state);
  template <class Function>
  void ForEachBehaviour(Function function);

  std::unordered_map<std::uint32_t, float> _parameters;
  std::vector<AnimationCause> _causes;  // since the last step
  AnimationId _state;
  std::vector<std::pair<AnimationId, std::shared_ptr<AnimatorBehaviour>>> _behaviours;
};

}  // namespace game
