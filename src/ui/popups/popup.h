// The base of the popups that states show: their buttons, their windows and how they end.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "framework/state_machine/state_machine.h"
#include "platform/tasks/completion_source.h"
#include "platform/ui/label.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_service_starter.h"

namespace game {

enum class ButtonStyle : std::uint8_t { Default, Green, Ads };

struct ButtonConfig {
  std::string Text;  // in the player's language
  std::function<Task<>()> Action;
  ButtonStyle Style = ButtonStyle::Default;

  static ButtonConfig Of(std::string_view term, std::function<void()> action);  // of an action that takes no time
  bool IsEmpty() const { return Text.empty() && !Action && Style == ButtonStyle::Default; }
};

// A button that a template holds ready for one style.
struct ButtonUIConfig {
  ButtonStyle Style = ButtonStyle::Default;
  Ref<UIButton> Button;
  Ref<GameObject> ButtonObject;
  Ref<Label> Text;

  void Show(const ButtonConfig& config) const;
  void Hide() const { ButtonObject->SetActive(false); }
  void Visit(Fields& fields);
};

class IPopupWindow : public Implements<IUISystem> {
 public:
  int popups = 0;  // that share it and wait for their answers

  virtual void SetSortingOrder(int sortingOrder) = 0;
};

// With a title, a text and a background that can be clicked.
class ITextPopupWindow : public Implements<IPopupWindow> {
 public:
  virtual void InitText(const std::string& title, const std::string& text) = 0;
  virtual void SetActiveBackgroundButton(bool isActive) = 0;
};

class TextPopupWindow : public RawLightWindow, public Implements<ITextPopupWindow> {
 public:
  void InitText(const std::string& title, const std::string& text) override;
  void SetSortingOrder(int sortingOrder) override { UIWindow::SetSortingOrder(sortingOrder); }
  void SetActiveBackgroundButton(bool isActive) override { _backgroundButton->SetInteractable(isActive); }

  void Visit(Fields& fields) override;

 protected:
  Ref<UIButton> BackgroundButton() const { return _backgroundButton; }

 private:
  Ref<Label> _titleText;
  Ref<Label> _textText;
  Ref<UIButton> _backgroundButton;
};

// The player closes a popup with its back button, beside it or with a key. Then the action runs and the controller's
// result is there.
class PopupController : public virtual Object {
 protected:
  Task<> ShowPopup(Ref<IPopupWindow> view, std::function<void()> onClose, std::optional<int> sortingOrder,
                   ResourcesPtr resources, CancellationToken token);
  Task<> HidePopup(CancellationToken token);
  void Listen(Event<>& event, std::function<void()> handler);  // until the popup is hidden or disposed

  virtual void Close();
  void GoBack() { _stateResult.TrySetResult(StateMachineInstruction::GoBack); }
  bool HasEnded() const { return _stateResult.Status() != TaskStatus::Pending; }
  // A popup goes with the screen that has opened it, answered or not.
  Task<InstructionPtr> WaitForEnd(CancellationToken token) const;

 private:
  TaskCompletionSource<InstructionPtr> _stateResult;
  Ref<IPopupWindow> _view;
  std::vector<Subscription> _subscriptions;
  std::function<void()> _onClose;
};

}  // namespace game
