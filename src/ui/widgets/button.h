// The button of all screens, and the small parts that go with it.
#pragma once

#include "platform/core/event.h"
#include "platform/tasks/async_event.h"
#include "platform/ui/label.h"
#include "platform/ui/selectable.h"

namespace game {

// Adds clicks that take their time to the plain button beside it, which goes on drawing the looks: while the task of
// one runs, further clicks do nothing. The secondary pointer button has events of its own; the middle one counts as the
// primary.
class UIButton : public Component,
                 public Implements<IPointerClickHandler, IPointerDownHandler, IPointerUpHandler, IPointerEnterHandler,
                                   IPointerExitHandler> {
 public:
  using Needs = Components<Button>;

  Event<> Clicked;
  AsyncEvent<> ClickedAsync;
  Event<> RightClicked;
  AsyncEvent<> RightClickedAsync;
  Event<> PointerEntered;  // also while it is out of use
  Event<> PointerExited;
  void RemoveOnClickActions();

  // The button's own switch, whatever the groups above it say.
  bool Interactable() const { return GetButton()->IsInteractable(); }
  void SetInteractable(bool isInteractable) { GetButton()->SetInteractable(isInteractable); }
  Ref<Graphic> TargetGraphic() const { return GetButton()->TargetGraphic(); }
  void SetTargetGraphic(Ref<Graphic> graphic) { GetButton()->SetTargetGraphic(graphic); }
  void OnDeselect() { GetButton()->OnDeselect(); }

  void OnPointerClick(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;

 protected:
  void OnWake() final { OnAwake(); }
  virtual void OnAwake() {}  // once, when the button is there

 private:
  Ref<Button> GetButton() const;
  void Click(const Event<>& clicked, const AsyncEvent<>& clickedAsync);
  Task<> RunClick(const AsyncEvent<>* clicked);

  mutable Ref<Button> _button;
  bool _isClickProcessing = false;
  bool _isRightClick = false;
};

// A mark on something that has news.
class UINotificator : public Component {
 public:
  void SetActive(bool value);
};

class UINumericNotificator final : public UINotificator {
 public:
  void SetValue(int value);  // below 1 there is nothing to show
  void Visit(Fields& fields) override { fields("_value", _value); }

 private:
  Ref<Label> _value;
};

class UIButtonWithNumericNotificator final : public Component {
 public:
  Event<> OnClick;
  AsyncEvent<> OnClickAsync;
  void SetNotificatorValue(int value) { _uiNumericNotificator->SetValue(value); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIButton> _button;
  Ref<UINumericNotificator> _uiNumericNotificator;
};

}  // namespace game
