// Behaviours that go with the states of animators.
#pragma once

#include "platform/animation/animator.h"

namespace game {

// Goes on to the state that hides a notification in time for it to be gone when its time is over.
class NotificationShowStateBehaviour : public AnimatorBehaviour {
 public:
  // In seconds: the whole time, the hiding, and a moment to spare.
  NotificationShowStateBehaviour(AnimationId hideState, float showTime, float hideTime, float spareTime = 0.1f)
      : _hideState(hideState), _hidingTime(showTime - hideTime - spareTime) {}

  void OnStateEnter(Animator& /*animator*/) override { _currentTime = 0; }
  void OnStateUpdate(Animator& animator) override;

 private:
  const AnimationId _hideState;
  const float _hidingTime;
  float _currentTime = 0;
};

// Lets one of several animations play by chance.
class RandomFloatOnEnterStateBehaviour final : public AnimatorBehaviour {
 public:
  RandomFloatOnEnterStateBehaviour(float min, float max, AnimationId parameter = "Random")
      : _min(min), _max(max), _parameter(parameter) {}

  void OnStateEnter(Animator& animator) override;

 private:
  const float _min;
  const float _max;
  const AnimationId _parameter;
};

}  // namespace game
