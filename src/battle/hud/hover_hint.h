#pragma once

#include <string>

#include "battle/hud/explanation.h"
#include "platform/ui/pointer.h"
#include "platform/ui/rect_transform.h"

namespace game {
class InputAction;
}

namespace game::hud {

// Says what a control or a sign of the HUD is for, and to a mouse also which key does the same.
class HoverHint final : public UIBehaviour, public Implements<IPointerEnterHandler, IPointerExitHandler> {
 public:
  void SetName(std::string nameTerm) { _name = std::move(nameTerm); }
  void SetKey(const InputAction* action) { _action = action; }

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& /*event*/) override { _explanation.Hide(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { _explanation.Hide(); }

 private:
  bool Show(TooltipCause cause);

  std::string _name;  // a term, as is the text
  std::string _text;
  std::string _key;  // the name of an action

  const InputAction* _action = nullptr;
  Explanation _explanation;
};

}  // namespace game::hud
