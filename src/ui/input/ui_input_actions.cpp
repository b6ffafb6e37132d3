/*
 * Passes the keys of the UI map on as events for menus, and sends the close key to a single
 * handler out of a list. Handlers that stay above are kept at the front of that list, the others
 * behind them, newest first in each group, and the front one is called. The exit menu's key ends
 * at the same list, with a check that keeps one press from closing twice. No action is enabled
 * here until one of the enabling methods is called.
 */
#include "ui/input/ui_input_actions.h"

#include <algorithm>

#include "platform/core/container.h"
#include "ui/input/input_actions.h"

namespace game {

UIInputActions::UIInputActions(std::shared_ptr<InputActions> inputActions) : _inputActions(std::move(inputActions)) {
  auto& keys = _inputActions->UI;
  keys.NextContent.Performed.PassTo(this, OnNextContent);
  keys.PrevContent.Performed.PassTo(this, OnPrevContent);
  keys.SwitchTab.Performed.PassTo(this, OnSwitchTab);
  keys.HideTooltip.Performed.PassTo(this, OnHideTooltip);
  keys.ExitGame.Performed.PassTo(this, OnExitGame);
  keys.CloseWindow.Performed.Subscribe(this, &UIInputActions::CloseTopWindow);
  keys.CloseExitMenu.Performed.Subscribe(this, &UIInputActions::OnCloseExitMenu);
}

Subscription UIInputActions::OnCloseWindow(std::function<void()> handler, bool staysAbove) {
  auto& all = *_onCloseWindowActions;
  // An ordinary handler goes before the first other ordinary one, and so behind all that stay
  // above. With an ad and "lower" in the list, "later" makes it ad, later, lower. If there is no
  // ordinary one, the search gives the end.
  const auto next = staysAbove ? all.begin() : std::ranges::find(all, false, &CloseHandler::staysAbove);
  // The subscription shares the list, so it can end after this object is gone. Places in a
  // std::list stay valid while others come and go.
  return Subscription([handlers = _onCloseWindowActions, place = all.insert(next, {std::move(handler), staysAbove})] {
    handlers->erase(place);
  });
}

Vector2 UIInputActions::Axis() const { return _inputActions->UI.Scroll.ReadValue(); }

// The exit menu's key is the close key once more, and would close a second window.
void UIInputActions::Enable() {
  auto& keys = _inputActions->UI;
  // ExitGame is switched on here too. CloseExitMenu keeps the state it had.
  for (auto& action : keys.Actions())
    if (&action != &keys.CloseExitMenu) action.Enable();
}

// Takes the whole map, including the actions that were enabled singly.
void UIInputActions::Disable() { _inputActions->UI.Disable(); }
void UIInputActions::EnableExitAction() { _inputActions->UI.ExitGame.Enable(); }
void UIInputActions::DisableExitAction() { _inputActions->UI.ExitGame.Disable(); }
void UIInputActions::EnableCloseExitAction() { _inputActions->UI.CloseExitMenu.Enable(); }
void UIInputActions::DisableCloseExitAction() { _inputActions->UI.CloseExitMenu.Disable(); }

void UIInputActions::OnCloseExitMenu() {
  // Escape performs both closing actions when both are enabled, and CloseWindow already deals with
  // it. F10, or Escape while CloseWindow is disabled, gets through.
  if (!_inputActions->UI.CloseWindow.IsPressed()) CloseTopWindow();
}

void UIInputActions::CloseTopWindow() {
  if (_onCloseWindowActions->empty()) return;
  const auto handler = _onCloseWindowActions->front().call;  // may go while it runs
  handler();
}

void RegisterInput(ContainerBuilder& builder) {
  builder.Register<InputActions>(Lifetime::Singleton);
  builder.Register<UIInputActions>(Lifetime::Singleton).As<IUIInputActions>();
}

}  // namespace game
