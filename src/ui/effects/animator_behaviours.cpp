/*
 * Counts up frame time in one state and moves on to the hiding state when due; on entering
 * another, draws a random parameter.
 */
#include "ui/effects/animator_behaviours.h"

#include "platform/core/random.h"
#include "platform/tasks/frame_loop.h"

namespace game {

void NotificationShowStateBehaviour::OnStateUpdate(Animator& animator) {
  _currentTime += GameTime::Delta();
  if (_currentTime >= _hidingTime) animator.Play(_hideState);
}

void RandomFloatOnEnterStateBehaviour::OnStateEnter(Animator& animator) {
  animator.SetFloat(_parameter, Random::Between(_min, _max));
}

}  // namespace game
