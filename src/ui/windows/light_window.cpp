#include "ui/windows/light_window.h"

#include "platform/core/format.h"
#include "ui/windows/ui_service.h"

namespace game {

Task<> LightWindow::ShowView(CancellationToken /*token*/, bool isAnimated) {
  if (UIService::TryGetLoadedWindow(WindowType()) != Ref<UIWindow>(this))
    throw InvalidOperationException(Format("{0} isn't the window service's own.", WindowType().Name()));
  co_await UIService::OpenWindow(WindowType(), isAnimated);
}

Task<> LightWindow::HideView(CancellationToken /*token*/, bool isAnimated) {
  return UIService::CloseLightWindow(WindowType(), isAnimated);
}

void RawLightWindow::OnWake() {
  _isAwake = true;
  Init();
  GetGameObject()->SetActive(false);
}

// One that was never active hasn't been initialised.
void RawLightWindow::WakeUp() {
  if (!_isAwake) GetGameObject()->SetActive(true);
}

Task<> RawLightWindow::ShowView(CancellationToken /*token*/, bool isAnimated) {
  WakeUp();
  _isLeaving = false;
  if (_closing && !_closing.IsDone()) co_await _closing.Ended();  // for the state before, which had this window too
  if (_isLeaving) co_return;
  GetGameObject()->SetActive(true);
  co_await UIService::OpenSpawnedWindowRaw(WindowType(), this, isAnimated);
  if (RunOutOfUiServiceHistory() || _isLeaving || !Shown()) co_return;
  const auto current = UIService::TryGetCurrentWindow();
  if (!current || !current->Shown()) co_return;
  if (NeedBlackBackground() && !current->NeedBlackBackground()) co_return;
  _windowBeingHidden = current;
  co_await current->HideAnyway(isAnimated);
  _windowBeingHidden = nullptr;
}

bool RawLightWindow::Covers(const UIWindow& current) const {
  return Shown() && !RunOutOfUiServiceHistory() && (!NeedBlackBackground() || current.NeedBlackBackground());
}

Task<> RawLightWindow::HideView(CancellationToken /*token*/, bool isAnimated) {
  WakeUp();
  _isLeaving = true;
  return _closing = Close(isAnimated);
}

// The player can close a window that is still appearing. The current one, which may be just fading out, comes back.
Task<> RawLightWindow::Close(bool isAnimated) {
  if (!RunOutOfUiServiceHistory() || ShowPrevWindow()) {
    const auto current = UIService::TryGetCurrentWindow();
    const bool isLeaving = current && current == _windowBeingHidden;
    if (current && (isLeaving || !current->Shown()) && !UIService::IsCoveredFromBeside(*current))
      co_await current->ShowAnyway(isAnimated);
  }
  co_await UIService::CloseWindowSpawnedRaw(WindowType(), this, isAnimated);
}

}  // namespace game
