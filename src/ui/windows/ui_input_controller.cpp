#include "ui/windows/ui_input_controller.h"

#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

Ref<UIWindowCritical> ShownCriticalWindow() {
  return UIServiceCritical::FindTopWindow(
      [](const UIWindowCritical& window) { return window.Shown().value_or(false); });
}

void CloseWindow() {
  if (const auto critical = ShownCriticalWindow()) {
    if (critical->CanCloseByEsc()) critical->Hide(true).Forget();
  } else if (const auto window = UIService::TryGetCurrentWindow(); window && window->CanCloseByEsc()) {
    window->InvokeBackButton();
  }
}

template <class T>
void CallCurrentWindow(void (T::*operation)()) {
  if (ShownCriticalWindow()) return;
  const auto window = UIService::TryGetCurrentWindow();
  if (const auto able = window ? window->As<T>() : nullptr) (&*able->*operation)();
}

}  // namespace

Task<> UIInputController::OnStart(EmptyPayloadType /*payload*/, ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                  CancellationToken /*token*/) {
  auto& keys = *_uiInputActions;
  _subscriptions.push_back(keys.OnCloseWindow(&CloseWindow));
  _subscriptions.push_back(keys.OnSwitchTab.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchTab::SwitchTab); }));
  _subscriptions.push_back(
      keys.OnNextContent.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchContent::ShowNextContent); }));
  _subscriptions.push_back(
      keys.OnPrevContent.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchContent::ShowPrevContent); }));
  keys.Enable();
  return CompletedTask();
}

Task<> UIInputController::OnStop(CancellationToken /*token*/) {
  _subscriptions.clear();
  _uiInputActions->Disable();
  return CompletedTask();
}

}  // namespace game
