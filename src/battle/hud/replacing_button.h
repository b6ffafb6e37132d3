#pragma once

#include "ui/widgets/button.h"

namespace game::hud {

// A button that may appear under the pointer in place of another one. The second half of a double click was meant for
// the other one: a button that has appeared since the last click ignores clicks at the same place for half a second,
// unless it is the one that was clicked: whoever has chosen another squad meanwhile gives the same order again.
class ReplacingButton final : public UIButton {
 public:
  void OnPointerClick(PointerEvent& event) override;

 protected:
  void OnEnable() override;

 private:
  double _appearance = 0;
};

// A button that comes over the battlefield while both thumbs are busy there. For a moment nobody has seen it, and
// whoever hits it means the field.
class SuddenButton final : public UIButton {
 public:
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;

 protected:
  void OnEnable() override;

 private:
  double _appearance = 0;
  bool _isMeant = false;
};

}  // namespace game::hud
