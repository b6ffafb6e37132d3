/*
 * Shows and hides one widget through the critical UI service: at once, after a delay, or for the
 * life of a returned object.
 */
#include "ui/popups/waiting_screen.h"

#include <chrono>

#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

Task<> ShowLater(std::chrono::milliseconds delay, CancellationToken token) {
  // The token goes into the wait alone, so a cancellation after the delay has run out no longer
  // stops Show.
  co_await Delay(delay, std::move(token));
  co_await UIWaitingScreen::Show();
}

}  // namespace

void HideWaitingScreenDisposable::Dispose() {
  // The flag is cleared by the same step that reads it, so Dispose followed by the destructor
  // hides only once.
  if (std::exchange(_isDue, false)) UIWaitingScreen::Hide().Forget();
}

Task<> UIWaitingScreen::Show() { return UIServiceCritical::Show(Type::Of<UIWaitingServerWidget>(), true); }
Task<> UIWaitingScreen::Hide() { return UIServiceCritical::Hide<UIWaitingServerWidget>(true); }

void UIWaitingScreen::ShowAfterDelay(int milliseconds, CancellationToken token) {
  ShowLater(std::chrono::milliseconds(milliseconds), std::move(token)).Forget();
}

Task<HideWaitingScreenDisposable> UIWaitingScreen::ShowWithDisposableHide() {
  co_await Show();
  co_return HideWaitingScreenDisposable();
}

}  // namespace game
