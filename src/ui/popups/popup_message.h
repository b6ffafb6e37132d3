// The popup that tells the player something.
//
//   Tell({.ContentText = Translate("Settings/ID_COPIED"), .Style = PopupStyle::Panel}).Forget();
#pragma once

#include <vector>

#include "framework/assets/view_loader.h"
#include "framework/state_machine/state_runner.h"
#include "ui/popups/popup.h"

namespace game {

enum class PopupStyle : std::uint8_t {
  Window,  // with a header and a button
  Panel,   // only the message
};

struct PopupMessageStatePayload {
  std::string HeaderText;
  std::string ContentText;
  std::string ButtonText;  // without it there is no button
  PopupStyle Style = PopupStyle::Window;
  std::function<void()> OnCloseAction;
  std::optional<std::int16_t> SortingOrder;
};

// A notice in one of the two looks.
class UIPopupFullScreenWidget final : public Component {
 public:
  Event<> OnButtonGotIt;
  void ShowPanel(const std::string& text);
  void ShowWindow(const std::string& text, const std::string& header, const std::string& button);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void SetStyle(PopupStyle style, const std::string& text);

  Ref<Label> _header;
  std::vector<Ref<Label>> _message;
  Ref<Button> _buttonGotIt;
  Ref<GameObject> _window;
  Ref<GameObject> _panel;
};

class IPopupMessageWindow : public Implements<IPopupWindow> {
 public:
  virtual void SetStyle(PopupStyle style, const std::string& header, const std::string& text,
                        const std::string& buttonText) = 0;
};

class PopupMessageUIWindow final : public RawLightUIWindow<PopupMessageUIWindow>,
                                   public Implements<IPopupMessageWindow> {
 public:
  void SetStyle(PopupStyle style, const std::string& header, const std::string& text,
                const std::string& buttonText) override;
  void SetSortingOrder(int sortingOrder) override { UIWindow::SetSortingOrder(sortingOrder); }
  void SetActiveBackgroundButton(bool isActive) { _backgroundButton->SetInteractable(isActive); }
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Ref<UIPopupFullScreenWidget> _widget;
  Ref<UIButton> _backgroundButton;
};

class PopupMessageController final : public PopupController,
                                     public Implements<IStateController<PopupMessageStatePayload>> {
 public:
  PopupMessageController(std::shared_ptr<IViewLoader<IPopupMessageWindow>> viewLoader,
                         std::shared_ptr<IUIContainer> uiContainer)
      : _viewLoader(std::move(viewLoader)), _uiContainer(std::move(uiContainer)) {}

  Task<> OnStart(PopupMessageStatePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    return WaitForEnd(std::move(token));
  }
  Task<> OnStop(CancellationToken token) override { return HidePopup(std::move(token)); }

 private:
  const std::shared_ptr<IViewLoader<IPopupMessageWindow>> _viewLoader;
  const std::shared_ptr<IUIContainer> _uiContainer;
};

// Ends when the popup is gone, which goes when the caller's token is cancelled, or else with the screen below it. What
// it tells already isn't told a second time.
Task<> Tell(PopupMessageStatePayload notice, CancellationToken asker = {});
Task<> RunPopupMessage(const std::shared_ptr<IStateRunner>& runner, PopupMessageStatePayload payload,
                       CancellationToken asker = {});
void RegisterPopupMessage(ContainerBuilder& builder);

}  // namespace game
