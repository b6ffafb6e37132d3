#pragma once

#include "framework/ui/ui_element_id.h"
#include "platform/scene/component.h"

namespace game {

class Button;

// Reports the clicks of a plain button to the tutorials.
class UIObjectButtonClickHandler final : public Component {
 public:
  void SetButton(Ref<Button> button);  // in place of the one before
  void SetUIElementId(UIElementId id) { _uiElementId = id; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { SetButton(_button); }

 private:
  void OnClick();

  UIElementId _uiElementId{};
  Ref<Button> _button;
};

}  // namespace game
