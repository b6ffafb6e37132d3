/*
 * Asks a question with two answers and carries out the chosen one. ConfirmationState loads the
 * window, fills it from the payload and listens to its two events; both lead to Answer, which
 * awaits the button's action before the popup goes. The window only shows the buttons of the
 * wanted style and passes clicks on. Ask wraps RunConfirmation and turns the accepting click into
 * a bool.
 */
#include "ui/popups/confirmation.h"

#include "framework/locators/global_services.h"
#include "platform/core/fields.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "ui/windows/register_screen.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

// The harmless answer is the one to accept.
ConfirmationStatePayload Warning(std::string_view title, std::string_view text, std::string_view stay,
                                 std::string_view goOn, std::function<void()> action) {
  // The accept button has no action, so it merely ends the popup. What can't be undone by staying
  // hangs on the cancel button and runs before the popup closes.
  return {.TitleText = Translate(title),
          .ContentText = Translate(text),
          .AcceptButton = {Translate(stay), nullptr, ButtonStyle::Green},
          .CancelButton = ButtonConfig::Of(goOn, std::move(action))};
}

// The slots are variants of one button that differ in style. A style that no slot has leaves the
// button out altogether.
void ShowMatching(const std::vector<ButtonUIConfig>& slots, const ButtonConfig& config, bool isThere) {
  for (const auto& slot : slots) {
    if (isThere && slot.Style == config.Style)
      slot.Show(config);
    else
      slot.Hide();
  }
}

}  // namespace

ConfirmationStatePayload ConfirmationStatePayload::AbandonCustomMatch(std::function<void()> onLeave) {
  return Warning("CustomMatches/ABANDON_MATCH_TITLE", "CustomMatches/ABANDON_MATCH_BODY", "CustomMatches/STAY_BTN",
                 "CustomMatches/LEAVE_BTN", std::move(onLeave));
}

ConfirmationStatePayload ConfirmationStatePayload::RemovePlayerCustomMatch(std::function<void()> onRemoveBtn) {
  return Warning("CustomMatches/REMOVE_PLAYER_TITLE", "CustomMatches/REMOVE_PLAYER_BODY",
                 "CustomMatches/KEEP_PLAYER_BTN", "CustomMatches/REMOVE_BTN", std::move(onRemoveBtn));
}

void ConfirmPopupUIWindow::OnAwake() {
  // All variants raise the same event, so it doesn't matter which of them InitButtons has shown.
  for (const auto& slot : _acceptButtons) slot.Button->Clicked.PassTo(this, OnAccepted);
  for (const auto& slot : _cancelButtons) slot.Button->Clicked.PassTo(this, OnCancelled);
  // Both answers may carry out something, so a click beside the popup is none of them.
  BackgroundButton()->Clicked.Subscribe(this, &ConfirmPopupUIWindow::OnBackClick);
}

void ConfirmPopupUIWindow::InitButtons(const ButtonConfig& accept, const ButtonConfig& cancel) {
  ShowMatching(_cancelButtons, cancel, !cancel.IsEmpty());
  ShowMatching(_acceptButtons, accept, true);
}

void ConfirmPopupUIWindow::Visit(Fields& fields) {
  TextPopupWindow::Visit(fields);
  fields("_acceptButtons", _acceptButtons, "Style");
  fields("_cancelButtons", _cancelButtons, "Style");
  fields("_runOutOfUiServiceHistory", _runOutOfUiServiceHistory);
}

Task<> ConfirmationState::OnStart(ConfirmationStatePayload payload, ResourcesPtr resources, ChildrenPtr /*children*/,
                                  CancellationToken token) {
  const auto view = co_await _viewLoader->Load(resources, token, _uiContainer->GetTransform());
  // The state may have been cancelled during loading; the view is left untouched then.
  if (token.IsCancelled()) co_return;
  view->InitText(payload.TitleText, payload.ContentText);
  view->InitButtons(payload.AcceptButton, payload.CancelButton);
  view->SetActiveBackgroundButton(!payload.DisableBackgroundCloseAction);
  // The action is copied into the handler because the payload ends with this coroutine, while
  // clicks can still come later.
  Listen(view->OnAccepted, [this, action = payload.AcceptButton.Action] { Answer(action, false).Forget(); });
  Listen(view->OnCancelled, [this, action = payload.CancelButton.Action] { Answer(action, true).Forget(); });
  co_await ShowPopup(view, payload.OnCloseAction, payload.SortingOrder, resources, token);
}

void ConfirmationState::Close() {
  if (!_answer.IsBusy()) PopupController::Close();
}

// A click that finds another answer's action still running gets no turn and is dropped, as is one
// after the state has ended.
Task<> ConfirmationState::Answer(std::function<Task<>()> action, bool closes) {
  auto turn = _answer.TryEnter();
  if (!turn || HasEnded()) co_return;
  if (action) co_await action();  // after a failure the player can try again
  // Close does nothing while the turn is held, so it has to be given back first.
  turn->End();
  if (closes)
    Close();
  else
    GoBack();
}

Task<bool> Ask(ConfirmationStatePayload question, CancellationToken asker) {
  // A token that can't be cancelled would let the question outlast the screen it was asked on.
  if (!asker.CanBeCancelled()) asker = UIService::UntilLeft();
  const auto isAccepted = std::make_shared<bool>(false);  // the popup may outlast a caller whose token is cancelled
  // Replaces any action that the caller has set for accepting; the cancel button keeps its own.
  question.AcceptButton.Action = [isAccepted] {
    *isAccepted = true;
    return CompletedTask();
  };
  co_await RunConfirmation(GlobalServices::Get<IStateRunner>(), std::move(question), std::move(asker));
  co_return *isAccepted;
}

Task<> RunConfirmation(const std::shared_ptr<IStateRunner>& runner, ConfirmationStatePayload payload,
                       CancellationToken asker) {
  return runner->RunControllerToDispose(GoTo<ConfirmationState>(GlobalServices::Get<Resolver>(), std::move(payload)),
                                        std::move(asker));
}

void RegisterConfirmation(ContainerBuilder& builder) {
  RegisterScreen<ConfirmationState, ConfirmPopupUIWindow, IConfirmationWindow>(builder);
}

}  // namespace game
