#include "ui/windows/ui_input_controller.h"

#include <algorithm>
#include <iterator>

#include "platform/audio/sound.h"
#include "platform/ui/canvas.h"
#include "platform/ui/picture.h"
#include "platform/ui/screen.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/tooltips/tooltips.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

Ref<UIWindowCritical> ShownCriticalWindow() {
  return UIServiceCritical::FindTopWindow(
      [](const UIWindowCritical& window) { return window.TakesKeys() && window.Shown().value_or(false); });
}

// By what lies above the windows without being one, such as the sheet of a store.
bool IsCovered(const UIWindow& window) {
  const auto touched = UIPicture::ObjectsAt(Screen::Size() * 0.5f);
  const auto canvas = touched.empty() ? nullptr : Canvas::RootOf(touched.front()->GetTransform());
  return canvas && canvas->SortingOrder() > window.SortingOrder();
}

// The window that the player sees above all else; null while something else has the keys.
Ref<UIWindow> WindowWithKeys() {
  const auto window = ShownCriticalWindow() ? nullptr : UIService::TryGetTopWindow();
  return window && !IsCovered(*window) ? window : nullptr;
}

void SwitchTab() {
  const auto window = WindowWithKeys();
  if (!window) return;
  if (const auto able = window->As<IUIWindowInputSwitchTab>())
    able->SwitchTab();
  else if (const auto tabs = window->GetComponentInChildren<UITabController>())
    tabs->SwitchNextTab();
}

void ShowContent(void (IUIWindowInputSwitchContent::*operation)()) {
  const auto window = WindowWithKeys();
  const auto pages = window ? window->GetComponentInChildren<IUIWindowInputSwitchContent>() : nullptr;
  if (pages) (&*pages->*operation)();
}

}  // namespace

void PressCloseKeyOfTopWindow() {
  const auto critical = ShownCriticalWindow();
  const auto window = UIService::TryGetTopWindow();
  const bool isCritical = critical && !(window && window->SortingOrder() > critical->SortingOrder());
  if (isCritical ? critical->CanCloseByEsc() : window && window->CanCloseByEsc())
    Sound::PlayOneShot("event:/UI/Click");  // as the back button does
  if (!isCritical) {
    if (window) window->OnCloseKey();
  } else if (const auto cancellable = critical->As<IUIWindowInputCancel>(); cancellable && critical->CanCloseByEsc()) {
    cancellable->TryCancel();
  } else if (critical->CanCloseByEsc()) {
    critical->Hide(true).Forget();
  }
}

Task<> UIInputController::OnStart(EmptyPayloadType /*payload*/, ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                  CancellationToken /*token*/) {
  auto& keys = *_uiInputActions;
  _subscriptions.push_back(keys.OnCloseWindow(&PressCloseKeyOfTopWindow));
  _subscriptions.push_back(keys.OnSwitchTab.Subscribe(&SwitchTab));
  _subscriptions.push_back(
      keys.OnNextContent.Subscribe([] { ShowContent(&IUIWindowInputSwitchContent::ShowNextContent); }));
  _subscriptions.push_back(
      keys.OnPrevContent.Subscribe([] { ShowContent(&IUIWindowInputSwitchContent::ShowPrevContent); }));
  _subscriptions.push_back(keys.OnHideTooltip.Subscribe([this] { _tooltipSystem->HideTooltips(); }));
  UIService::Subscribe<OnWindowOpened>(this, &UIInputController::OnOpened);
  UIService::Subscribe<OnWindowClosed>(this, &UIInputController::OnClosed);
  NeedEventSender::Subscribe(this);
  TryEnableUIInputActions(keys);
  return CompletedTask();
}

Task<> UIInputController::OnStop(CancellationToken /*token*/) {
  NeedEventSender::Unsubscribe(this);
  UIService::UnsubscribeListener(this);
  _openWindows.clear();
  _subscriptions.clear();
  _uiInputActions->Disable();
  return CompletedTask();
}

// Whatever listens to the key by itself, such as an open list, lies above the windows of its time, and below later
// ones.
void UIInputController::OnOpened(const OnWindowOpened& event) {
  _tooltipSystem->HideTooltips();  // They belong to the screen that it covers.
  // One that is destroyed is never closed, and one that several popups share closes once.
  std::erase_if(_openWindows, [&](const OpenWindow& one) { return !one.window || one.window == event.window; });
  if (event.window)
    _openWindows.push_back({event.windowType, event.window, _uiInputActions->OnCloseWindow(&PressCloseKeyOfTopWindow)});
}

void UIInputController::OnClosed(const OnWindowClosed& event) {
  _tooltipSystem->HideTooltips();
  const auto last = std::ranges::find(_openWindows.rbegin(), _openWindows.rend(), event.windowType, &OpenWindow::type);
  if (last != _openWindows.rend()) _openWindows.erase(std::next(last).base());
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
