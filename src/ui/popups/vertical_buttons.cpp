/*
 * Offers a list of actions and runs the one that is pressed. The controller loads the view, fills
 * in texts and buttons, listens for a press and only then shows the window. A press goes through
 * Choose, which raises the event that makes the controller close, and then starts the action
 * without awaiting it.
 */
#include "ui/popups/vertical_buttons.h"

#include "framework/controllers_tree/controller_registration.h"
#include "platform/core/fields.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"

namespace game {

VerticalButtonsStatePayload VerticalButtonsStatePayload::CustomMatchHostActions(std::function<void()> onRemoveBtn,
                                                                                std::function<void()> swapUpTeam,
                                                                                std::function<void()> swapBottomTeam) {
  return {.TitleText = Translate("CustomMatches/EDIT_PLAYER_TITLE"),
          .Buttons = {ButtonConfig::Of("CustomMatches/REMOVE_BTN", std::move(onRemoveBtn)),
                      ButtonConfig::Of("CustomMatches/SWAP_WITH_ANOTHER_TEAM_UP", std::move(swapUpTeam)),
                      ButtonConfig::Of("CustomMatches/SWAP_WITH_ANOTHER_TEAM_BOTTOM", std::move(swapBottomTeam))}};
}

void VerticalButtonsWindow::OnAwake() {
  BackgroundButton()->Clicked.Subscribe(this, &VerticalButtonsWindow::OnBackClick);
}

void VerticalButtonsWindow::InitButtons(const std::vector<ButtonConfig>& buttons) {
  // Drops the handlers of the last filling, so that a button doesn't run an old action beside the
  // new one.
  _onClicks.clear();
  auto next = buttons.begin();
  for (const auto& slot : _buttons) {
    // An action waits for the next slot of its style. With slots of styles A, B, A and two actions
    // of style A, the middle slot is hidden and the second action takes the third. Actions still
    // waiting after the last slot aren't shown.
    if (next == buttons.end() || slot.Style != next->Style) {
      slot.Hide();
      continue;
    }
    slot.Show(*next);
    // The action is copied into the handler, because the list belongs to the caller.
    _onClicks.push_back(slot.Button->Clicked.Subscribe([this, action = next->Action] { Choose(action); }));
    ++next;
  }
}

void VerticalButtonsWindow::Choose(const std::function<Task<>()>& action) {
  const auto chosen = action;  // the window may be filled anew meanwhile
  OnAnyButtonClick.Raise();
  // A button without an action still closes the popup, as the event has been raised by now.
  if (chosen) Start(chosen).Forget();
}

void VerticalButtonsWindow::Visit(Fields& fields) {
  TextPopupWindow::Visit(fields);
  fields("_buttons", _buttons, R"([{"Style": "Default"}, {"Style": "Default"}, {"Style": "Default"}])");
}

Task<> VerticalButtonsController::OnStart(VerticalButtonsStatePayload payload, ResourcesPtr resources,
                                          ChildrenPtr /*children*/, CancellationToken token) {
  const auto view = co_await _viewLoader->Load(resources, token, _uiContainer->GetTransform());
  view->InitText(payload.TitleText, payload.ContentText);
  view->InitButtons(payload.Buttons);
  view->SetActiveBackgroundButton(!payload.DisableBackgroundCloseAction);
  // Set up before ShowPopup is awaited, so that a press during the showing already counts.
  Listen(view->OnAnyButtonClick, [this] { Close(); });
  co_await ShowPopup(view, payload.OnCloseAction, payload.SortingOrder, resources, token);
}

Task<EmptyPayloadType> VerticalButtonsController::Execute(ResourcesPtr /*resources*/, ChildrenPtr /*children*/,
                                                          CancellationToken token) {
  co_await WaitForEnd(std::move(token));
  co_return EmptyPayloadType();
}

void RegisterUniversalVerticalButtons(ContainerBuilder& builder) {
  ComponentClasses::Register<VerticalButtonsWindow>();
  RegisterController<VerticalButtonsController>(builder);
  RegisterViewLoader<VerticalButtonsWindow, IVerticalButtonsWindow>(builder);
}

}  // namespace game
