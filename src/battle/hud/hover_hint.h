#pragma once

#include <string>

#include "platform/ui/pointer.h"
#include "platform/ui/rect_transform.h"

namespace game {
class InputAction;
}

namespace game::hud {

// Tells a mouse that rests on a control or a sign of the HUD what it is for, and which key does the same.
class HoverHint final : public UIBehaviour, public Implements<IPointerEnterHandler, IPointerExitHandler> {
 public:
  void SetName(std::string nameTerm) { _name = std::move(nameTerm); }
  void SetKey(const InputAction* action) { _action = action; }

  void OnPointerEnter(PointerEvent& event) override;
  void OnPointerExit(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDisable() override { Hide(); }

 private:
  void Hide();

  std::string _name;  // a term, as is the text
  std::string _text;
  std::string _key;  // the name of an action

  const InputAction* _action = nullptr;
  bool _isShown = false;
  Subscription _onAction;
};

}  // namespace game::hud
