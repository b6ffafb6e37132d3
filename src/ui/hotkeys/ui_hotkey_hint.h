#pragma once

#include <string>

#include "platform/core/subscription.h"
#include "platform/scene/component.h"

namespace game {

class InputAction;
class Label;

// The action's first key or combination as a hint writes it: "R", "CTRL+T", "ESC". Empty when it has no key.
std::string HotkeyText(const InputAction& action);

// Shows the key of an action beside its control, and follows a rebinding. It is hidden while the action has no key, or
// the player has switched hints off.
class UIHotkeyHint final : public Component {
 public:
  void SetHint(InputAction* action);  // null hides it
  void ChangeVisibility(bool isVisible);
  void Visit(Fields& fields) override;

 private:
  void ShowKeyOf(const InputAction* action);

  Ref<Label> _text;
  bool _isSet = false;
  Subscription _rebinding;
  Subscription _setting;
};

}  // namespace game
