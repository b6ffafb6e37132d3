/*
 * Joins tweens to tasks and to the scroll view through their callbacks. `AsTask` settles a
 * completion source from whichever end comes first, and `ScrollTo` hands its tween to it.
 */
#include "framework/ui/tween_extensions.h"

#include <memory>
#include <utility>

#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/scroll_view.h"

namespace game {
namespace {

Task<> RestartAfter(Tween tween, float seconds) {
  co_await DelaySeconds(seconds);
  tween.Restart();
}

}  // namespace

Task<> AsTask(Tween tween, CancellationToken token, std::function<void()> onKill, std::function<void()> onComplete) {
  const auto end = std::make_shared<TaskCompletionSource<>>();
  // A tween that has ended calls nothing back, so the task would stay pending for good. `onKill`
  // isn't called here.
  if (!tween.IsActive()) {
    end->TrySetCancelled();
    return end->Task();
  }
  tween.OnComplete([end, onComplete = std::move(onComplete)] {
    end->TrySetResult();
    if (onComplete) onComplete();
  });
  // Also runs after completion, when the cancellation no longer changes the result but `onKill` is
  // still called.
  tween.OnKill([end, onKill = std::move(onKill)] {
    end->TrySetCancelled();
    if (onKill) onKill();
  });
  if (token.CanBeCancelled())
    tween.OnUpdate([tween, token]() mutable {
      if (token.IsCancelled()) tween.Kill();
    });
  return end->Task();
}

Task<> ScrollTo(Ref<ScrollView> scrollView, float target, float duration, Ease ease, CancellationToken token) {
  auto tween = TweenTo([scrollView] { return scrollView ? scrollView->HorizontalNormalizedPosition() : 0; },
                       [scrollView](float position) {
                         if (scrollView) scrollView->SetHorizontalNormalizedPosition(position);
                       },
                       target, duration);
  return AsTask(tween.SetRelative().SetEase(ease), std::move(token));
}

void ScrollListTo(Ref<ScrollView> list, float position, float seconds) {
  // Ends the previous move of this list, found by its tag, so that two tweens don't pull at one
  // position.
  Tween::KillAll(list);
  TweenTo([list] { return list->VerticalNormalizedPosition(); },
          [list](float now) { list->SetVerticalNormalizedPosition(now); }, position, seconds)
      .SetTag(list)
      .BindTo(list)
      .OnKill([grabbed = std::make_shared<Subscription>(list->Grabbed.Subscribe([list] { Tween::KillAll(list); }))] {
        // Without this, each finished move would leave its subscription to `Grabbed` behind.
        grabbed->End();
      });
}

Tween SetDelayForInfinite(Tween tween, float delay) {
  return tween.OnStepComplete([tween, delay]() mutable {
    // Pausing comes first, or the next loop would run during the delay.
    tween.Pause();
    RestartAfter(tween, delay).Forget();
  });
}

}  // namespace game
