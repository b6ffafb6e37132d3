#pragma once

#include <string>

#include "framework/state_machine/instruction.h"
#include "protomodel/custompopup/customPopup.proto.h"
#include "ui/routes/shop_states.h"

namespace game::lobby {

// Finds where a button leads whose type and action the backend has configured.
class WindowSwitcher final : public Object {
 public:
  struct ShopTarget {
    std::string itemId;
    ShopGroup group = ShopGroup::SpecialOffers;
  };

  explicit WindowSwitcher(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  // Null, with the reason in the log, for an action that leads nowhere. A wrong event or shop item still leads to its
  // screen. Raises an ArgumentException for a type of button or window that opens no screen.
  InstructionPtr TryGetInstruction(protomodel::custompopup::CustomPopupButtonType buttonType, const std::string& action,
                                   Type source) const;

  static ShopTarget ValidateGoToShopAction(const std::string& action);
  static std::string ValidateGoToEventAction(const std::string& action);  // empty unless the event is active

 private:
  InstructionPtr GetGoToEventWindowInstruction(const std::string& action) const;
  InstructionPtr GetGoToUnitSkinInstruction(const std::string& action, Type source) const;
  InstructionPtr TryGetGoToOfferInstruction(const std::string& action, Type source) const;
  InstructionPtr TryGetGoToWindowInstruction(const std::string& action) const;

  const std::shared_ptr<Resolver> _resolver;
};

}  // namespace game::lobby
