#pragma once

#include "ui/widgets/button.h"

namespace game::hud {

// A button that takes the place of another one. Where that happens under the pointer, the second click of a double one
// was still meant for the other: this one hears nothing for half a second, unless the pointer leaves it.
class ReplacingButton final : public UIButton {
 public:
  void OnPointerClick(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;

 protected:
  void OnEnable() override;

 private:
  float _deafUntil = 0;
};

}  // namespace game::hud
