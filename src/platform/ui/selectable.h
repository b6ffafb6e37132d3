// Controls that react to pointers, and the simplest of them.
#pragma once

#include "platform/core/event.h"
#include "platform/ui/graphic.h"
#include "platform/ui/pointer.h"

namespace game {

// How a control tints its graphic.
struct ControlColors {
  Color Normal;
  Color Highlighted{0.96f, 0.96f, 0.96f};
  Color Pressed{0.78f, 0.78f, 0.78f};
  Color Selected{0.96f, 0.96f, 0.96f};
  Color Disabled{0.78f, 0.78f, 0.78f, 0.5f};
  float Multiplier = 1;
  float FadeTime = 0.1f;  // seconds

  void Visit(Fields& fields);
};

// Shows whether it is pointed at, pressed, chosen or out of use. Code may call the handlers too: they change only the
// look.
class Selectable : public UIBehaviour,
                   public Implements<IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler, IPointerUpHandler,
                                     ISelectHandler, IDeselectHandler> {
 public:
  // Its own switch; it reacts while the canvas groups above let it too.
  bool IsInteractable() const { return _isInteractable; }
  void SetInteractable(bool isInteractable);
  bool CanInteract() const;

  Ref<Graphic> TargetGraphic() const { return _targetGraphic; }  // if none is set, the one beside it
  void SetTargetGraphic(Ref<Graphic> graphic);
  void SetColors(const ControlColors& colors);
  void RefreshLook();

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnSelect() override;
  void OnDeselect() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  const Color& CurrentColor() const;
  void Show(bool& state, bool isOn);

  bool _isInteractable = true;
  bool _isHovered = false;
  bool _isPressed = false;
  bool _isSelected = false;
  Ref<Graphic> _targetGraphic;
  ControlColors _colors;
};

class Button final : public Selectable, public Implements<IPointerClickHandler> {
 public:
  Event<> Clicked;

  void OnPointerClick(PointerEvent& event) override;
};

}  // namespace game
