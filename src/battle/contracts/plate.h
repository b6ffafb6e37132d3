#pragma once

#include "platform/core/object.h"

namespace game {
enum class PointerButton : std::uint8_t;
}

namespace game::battle {

// A plate of the HUD as the battle's input sees it. The objects that take its clicks have the tag UIShield.
class IPlate : public virtual Object {
 public:
  virtual bool Answers(PointerButton button) const = 0;
};

}  // namespace game::battle
