// The popup that offers a list of actions. Any of them closes the popup first and then runs.
#pragma once

#include <vector>

#include "framework/assets/view_loader.h"
#include "ui/popups/popup.h"

namespace game {

// With only a title and buttons set, the popup has an empty content text, asks for no sorting
// order and lets the background close it.
struct VerticalButtonsStatePayload {
  std::string TitleText;
  std::string ContentText;
  // The order matters, since the slots are filled from this list without looking ahead: an action
  // whose style finds no slot holds back those after it.
  std::vector<ButtonConfig> Buttons;
  std::function<void()> OnCloseAction;  // however it is closed
  std::optional<std::int16_t> SortingOrder;
  // Reaches the view turned around: true switches the background button off.
  bool DisableBackgroundCloseAction = false;

  static VerticalButtonsStatePayload CustomMatchHostActions(std::function<void()> onRemoveBtn,
                                                            std::function<void()> swapUpTeam,
                                                            std::function<void()> swapBottomTeam);
};

// All that the controller knows of the window, so that it doesn't depend on the class behind it.
class IVerticalButtonsWindow : public Implements<ITextPopupWindow> {
 public:
  // Says that something was pressed, but not what: the action itself stays with the window.
  Event<> OnAnyButtonClick;
  // The template's buttons are used from the top down: each for the next action, if its style is the same.
  virtual void InitButtons(const std::vector<ButtonConfig>& buttons) = 0;
};

class VerticalButtonsWindow final : public RawLightUIWindow<VerticalButtonsWindow, TextPopupWindow>,
                                    public Implements<IVerticalButtonsWindow> {
 public:
  void InitButtons(const std::vector<ButtonConfig>& buttons) override;
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  // Copies the action before raising the event, since the reference may point into a handler that
  // a new filling destroys.
  void Choose(const std::function<Task<>()>& action);

  std::vector<ButtonUIConfig> _buttons;
  // One for each slot that is shown, none for the hidden ones; replaced as a whole by each
  // InitButtons.
  std::vector<Subscription> _onClicks;
};

// OnStart fills and shows the window, Execute waits for its end and OnStop hides it. The result is
// empty because the chosen action does the work itself.
class VerticalButtonsController final : public PopupController,
                                        public Implements<IControllerWithPayload<VerticalButtonsStatePayload>> {
 public:
  VerticalButtonsController(std::shared_ptr<IViewLoader<IVerticalButtonsWindow>> viewLoader,
                            std::shared_ptr<IUIContainer> uiContainer)
      : _viewLoader(std::move(viewLoader)), _uiContainer(std::move(uiContainer)) {}

  Task<> OnStart(VerticalButtonsStatePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<EmptyPayloadType> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;
  Task<> OnStop(CancellationToken token) override { return HidePopup(std::move(token)); }

 private:
  const std::shared_ptr<IViewLoader<IVerticalButtonsWindow>> _viewLoader;
  const std::shared_ptr<IUIContainer> _uiContainer;
};

void RegisterUniversalVerticalButtons(ContainerBuilder& builder);

}  // namespace game
