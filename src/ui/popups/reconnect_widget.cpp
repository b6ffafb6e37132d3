/*
 * Shows, hides and switches the window that covers a lost connection. The static calls record the
 * wanted mode in one shared variable, and each load reads it only once the window is there. The
 * buttons decide nothing themselves: they raise events for others to act on.
 */
#include "ui/popups/reconnect_widget.h"

#include <optional>

#include "platform/tasks/frame_loop.h"
#include "ui/popups/critical_popups.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

std::optional<UIReconnectWidget::Mode> s_wantedMode;  // absent while the window is to be hidden

Task<> ShowWindow() {
  const auto window = co_await UIServiceCritical::Show<ReconnectUIWindowCritical>(false);
  // Read after the wait: Show(Disconnected) and then Show(Reconnection) during the load end in
  // Reconnection, and a Hide meanwhile leaves nothing wanted, so the window goes.
  if (s_wantedMode)
    window->Logic()->SwitchMode(*s_wantedMode);
  else
    co_await window->Hide(true);
}

}  // namespace

void UIReconnectWidget::Show(Mode mode) {
  s_wantedMode = mode;
  ShowWindow().Forget();
}

void UIReconnectWidget::Hide() {
  // Empties the mode even during a load; a second Hide finds it empty and does nothing.
  if (std::exchange(s_wantedMode, std::nullopt)) UIServiceCritical::Hide<ReconnectUIWindowCritical>(true).Forget();
}

void UIReconnectWidget::SwitchMode(Mode mode) {
  for (const auto& [key, object] : _states) object->SetActive(key == mode);
}

void UIReconnectWidget::Visit(Fields& fields) { fields("_states", _states); }

void UIReconnectWidget::State::Visit(Fields& fields) {
  fields("key", key);
  fields("value", value);
}

void UIReconnectButtonsHandler::OnWake() {
  _retry->Clicked.Subscribe(this, &UIReconnectButtonsHandler::Retry);
  _exit->Clicked.Subscribe(this, &UIReconnectButtonsHandler::Exit);
}

void UIReconnectButtonsHandler::OnEnable() { AllowExitLater().Forget(); }

// The window appears in the middle of a fight, where the player is clicking, and leaving can cost him the battle.
Task<> UIReconnectButtonsHandler::AllowExitLater() {
  constexpr std::chrono::seconds kPause{2};
  _exit->SetInteractable(false);
  // Each enabling locks the button and waits anew, and the token ties the wait to that enabling.
  co_await Delay(kPause, DisableToken());
  _exit->SetInteractable(true);
}

void UIReconnectButtonsHandler::Retry() { UIService::RaiseNew<UIRetryReconnectEvent>(); }

void UIReconnectButtonsHandler::Exit() { UIService::RaiseNew<UIExitReconnectEvent>(); }

void UIReconnectButtonsHandler::Visit(Fields& fields) {
  fields("_retry", _retry);
  fields("_exit", _exit);
}

}  // namespace game
