// Tweens as tasks, and what else views do with them.
#pragma once

#include <functional>

#include "platform/animation/tween.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

class ScrollView;

// Ends with the tween: as cancelled when it is killed. A cancelled token kills it at its next step. Takes the place of
// the callbacks that the tween had.
Task<> AsTask(Tween tween, CancellationToken token = {}, std::function<void()> onKill = nullptr,
              std::function<void()> onComplete = nullptr);

// Moves the view's horizontal position on by `target`, a part of its way.
Task<> ScrollTo(Ref<ScrollView> scrollView, float target, float duration, Ease ease, CancellationToken token = {});

// Moves a list to this vertical position, until the next such move, the player's own or `Tween::KillAll(list)`.
void ScrollListTo(Ref<ScrollView> list, float position, float seconds);

// Lets a looping tween rest between its loops, in seconds. Takes the place of its callback for a loop's end.
Tween SetDelayForInfinite(Tween tween, float delay);

}  // namespace game
