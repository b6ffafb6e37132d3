// Components that start the animations of a template and tell when those have come to something.
#pragma once

#include <string>
#include <vector>

#include "platform/animation/animator.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"

namespace game {

// Plays one animation to its end, however often it is asked meanwhile.
class SmallTriggerAnimation final : public Component, public Implements<IAnimationListener> {
 public:
  std::string TriggerParameter;

  void Play();

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnDisable() override { _isPlaying = false; }  // the animation's end never comes

 private:
  Ref<Animator> _animator;
  bool _isPlaying = false;
};

class PopupAnimationEvents final : public Component, public Implements<IAnimationListener> {
 public:
  Event<> OnShowEnd;
  Event<> OnHideEnd;

  void Show();
  void Hide();
  void ResetAnimator() { _animator->Rebind(); }

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override { fields("_animator", _animator, "."); }

 private:
  Ref<Animator> _animator;
};

// Starts the animators on and below its object at random points, so that equal loops don't run in step.
class AsyncAnimator final : public Component {
 protected:
  void OnFirstFrame() override;
  void OnEnable() override { PlayAll(); }

 private:
  struct Loop {
    Ref<Animator> animator;
    AnimationId state;
    float normalizedTime = 0;
  };

  void PlayAll() const;

  std::vector<Loop> _loops;
};

// Shows whether something has succeeded.
class EquipmentAnimationController final : public Component, public Implements<IAnimationListener> {
 public:
  Event<bool> OnResultShownEvent;
  Event<> OnAnimationEnd;

  bool IsPlaying() const { return _isPlaying; }
  void ShowResult(bool value);
  void Stop();

  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 private:
  Task<> OnStop();

  Ref<Animator> _animator;
  float _stopDelay = 0.2f;  // seconds
  bool _isPlaying = false;
};

}  // namespace game
