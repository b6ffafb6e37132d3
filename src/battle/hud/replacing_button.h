#pragma once

#include "ui/widgets/button.h"

namespace game::hud {

// A button that may appear under the pointer in place of another one, and would undo what that has done.
class ReplacingButton final : public UIButton, public Implements<IOppositeControl> {};

// A button that comes over the battlefield, perhaps while the other thumb is busy there. For a moment that one hasn't
// seen it, and means the field where it hits it.
class SuddenButton final : public UIButton {
 public:
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 protected:
  void OnEnable() override;

 private:
  double _seen = 0;
  bool _isMeant = false;
};

}  // namespace game::hud
