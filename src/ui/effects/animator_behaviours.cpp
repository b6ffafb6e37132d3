#include "ui/effects/animator_behaviours.h"

#include "framework/scene/timer.h"
#include "platform/core/random.h"

namespace game {

void NotificationShowStateBehaviour::OnStateUpdate(Animator& animator) {
  _currentTime += FrameSeconds();
  if (_currentTime >= _hidingTime) animator.Play(_hideState);
}

void RandomFloatOnEnterStateBehaviour::OnStateEnter(Animator& animator) {
  animator.SetFloat(_parameter, Random::Between(_min, _max));
}

}  // namespace game
