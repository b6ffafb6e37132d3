// One popup for every question that is answered with yes or no.
//
//   if (!co_await Ask({.TitleText = Translate("Settings/RESET_TITLE"),
//                      .ContentText = Translate("Settings/RESET_TEXT"),
//                      .AcceptButton = {Translate("Common/CONFIRM_COMMON")},
//                      .CancelButton = {Translate("Common/CANCEL")}},
//                     UntilStop()))
//     co_return;
#pragma once

#include <vector>

#include "framework/assets/view_loader.h"
#include "framework/state_machine/state_runner.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/popups/popup.h"

namespace game {

struct ConfirmationStatePayload {
  std::string TitleText;
  std::string ContentText;
  ButtonConfig AcceptButton;
  ButtonConfig CancelButton;            // an empty one isn't there
  std::function<void()> OnCloseAction;  // unless the player accepts
  std::optional<std::int16_t> SortingOrder;
  bool DisableBackgroundCloseAction = false;

  static ConfirmationStatePayload AbandonCustomMatch(std::function<void()> onLeave);
  static ConfirmationStatePayload RemovePlayerCustomMatch(std::function<void()> onRemoveBtn);
};

class IConfirmationWindow : public Implements<ITextPopupWindow> {
 public:
  Event<> OnAccepted;
  Event<> OnCancelled;
  virtual void InitButtons(const ButtonConfig& accept, const ButtonConfig& cancel) = 0;
};

class ConfirmPopupUIWindow final : public RawLightUIWindow<ConfirmPopupUIWindow, TextPopupWindow>,
                                   public Implements<IConfirmationWindow> {
 public:
  void InitButtons(const ButtonConfig& accept, const ButtonConfig& cancel) override;
  bool RunOutOfUiServiceHistory() const override { return _runOutOfUiServiceHistory; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  std::vector<ButtonUIConfig> _acceptButtons;
  std::vector<ButtonUIConfig> _cancelButtons;
  bool _runOutOfUiServiceHistory = true;
};

// Waits until the chosen button's action has ended; the player can't choose again meanwhile.
class ConfirmationState final : public PopupController, public Implements<IStateController<ConfirmationStatePayload>> {
 public:
  ConfirmationState(std::shared_ptr<IViewLoader<IConfirmationWindow>> viewLoader,
                    std::shared_ptr<IUIContainer> uiContainer)
      : _viewLoader(std::move(viewLoader)), _uiContainer(std::move(uiContainer)) {}

  Task<> OnStart(ConfirmationStatePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    return WaitForEnd(std::move(token));
  }
  Task<> OnStop(CancellationToken token) override { return HidePopup(std::move(token)); }

 private:
  void Close() override;
  Task<> Answer(std::function<Task<>()> action, bool closes);

  const std::shared_ptr<IViewLoader<IConfirmationWindow>> _viewLoader;
  const std::shared_ptr<IUIContainer> _uiContainer;
  OneAtATime _answer;
};

// Whether the player accepts. He doesn't when he closes the popup, or when its asker ends before he has answered: the
// screen below it, unless the caller has a token of his own.
Task<bool> Ask(ConfirmationStatePayload question, CancellationToken asker = {});

// For questions whose answers carry out something while the popup is still there. Ends when that is gone; when the
// caller's token is cancelled, it closes without an answer.
Task<> RunConfirmation(const std::shared_ptr<IStateRunner>& runner, ConfirmationStatePayload payload,
                       CancellationToken asker = {});
void RegisterConfirmation(ContainerBuilder& builder);

}  // namespace game
