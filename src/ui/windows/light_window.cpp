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
  GetGameObject()->SetActive(true);
  co_await UIService::OpenSpawnedWindowRaw(WindowType(), this, isAnimated);
  if (RunOutOfUiServiceHistory() || !Shown()) co_return;
  const auto current = UIService::TryGetCurrentWindow();
  if (!current || !current->Shown()) co_return;
  if (NeedBlackBackground() && !current->NeedBlackBackground()) co_return;
  co_await current->HideAnyway(isAnimated);
}

Task<> RawLightWindow::HideView(CancellationToken /*token*/, bool isAnimated) {
  WakeUp();
  if (!RunOutOfUiServiceHistory() || ShowPrevWindow()) {
    const auto current = UIService::TryGetCurrentWindow();
    if (current && !current->Shown()) co_await current->ShowAnyway(isAnimated);
  }
  co_await UIService::CloseWindowSpawnedRaw(WindowType(), this, isAnimated);
}

}  // namespace game
