#pragma once

#include "ui/widgets/button.h"

namespace game::hud {

// A button that may take another one's place under the pointer. The second click of a double one was meant for the
// other: for half a second after a click this one hears none at the same place, if it has come since.
class ReplacingButton final : public UIButton {
 public:
  void OnPointerClick(PointerEvent& event) override;

 protected:
  void OnEnable() override;

 private:
  float _appearance = 0;
};

}  // namespace game::hud
