#include "ui/windows/ui_input_controller.h"

#include "services/guidance/tutorial_controller.h"
#include "ui/tooltips/tooltips.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

Ref<UIWindowCritical> ShownCriticalWindow() {
  return UIServiceCritical::FindTopWindow(
      [](const UIWindowCritical& window) { return window.Shown().value_or(false); });
}

template <class T>
void CallCurrentWindow(void (T::*operation)()) {
  if (ShownCriticalWindow()) return;
  const auto window = UIService::TryGetCurrentWindow();
  if (const auto able = window ? window->As<T>() : nullptr) (&*able->*operation)();
}

}  // namespace

bool CloseCriticalWindow() {
  const auto critical = ShownCriticalWindow();
  if (!critical) return false;
  if (!critical->CanCloseByEsc()) return true;
  if (const auto cancellable = critical->As<IUIWindowInputCancel>())
    cancellable->TryCancel();
  else
    critical->Hide(true).Forget();
  return true;
}

void CloseWindowOnTop() {
  if (CloseCriticalWindow()) return;
  if (const auto window = UIService::TryGetCurrentWindow(); window && window->CanCloseByEsc())
    window->InvokeBackButton();
}

Task<> UIInputController::OnStart(EmptyPayloadType /*payload*/, ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                  CancellationToken /*token*/) {
  auto& keys = *_uiInputActions;
  _subscriptions.push_back(keys.OnCloseWindow(&CloseWindowOnTop));
  _subscriptions.push_back(keys.OnSwitchTab.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchTab::SwitchTab); }));
  _subscriptions.push_back(
      keys.OnNextContent.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchContent::ShowNextContent); }));
  _subscriptions.push_back(
      keys.OnPrevContent.Subscribe([] { CallCurrentWindow(&IUIWindowInputSwitchContent::ShowPrevContent); }));
  _subscriptions.push_back(keys.OnHideTooltip.Subscribe([this] { _tooltipSystem->HideTooltips(); }));
  NeedEventSender::Subscribe(this);
  TryEnableUIInputActions(keys);
  return CompletedTask();
}

Task<> UIInputController::OnStop(CancellationToken /*token*/) {
  NeedEventSender::Unsubscribe(this);
  _subscriptions.clear();
  _uiInputActions->Disable();
  return CompletedTask();
}

void UIInputController::CheckNeedEvent(simulation::NeedType type, const NeedParam* /*param*/) {
  if (type == simulation::NeedType::TutorialPassed) TryEnableUIInputActions(*_uiInputActions);
}

void TryEnableUIInputActions(IUIInputActions& uiInputActions) {
  using enum simulation::TutorialId;
  for (const auto id : {FTUE2, BuyCards, CardTraining})
    if (!TutorialController::IsCompleted(id, true)) return;
  uiInputActions.Enable();
}

}  // namespace game
