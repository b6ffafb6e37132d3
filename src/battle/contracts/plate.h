#pragma once

#include "platform/core/object.h"
#include "platform/scene/game_object.h"

namespace game {
enum class PointerButton : std::uint8_t;
}

namespace game::battle {

// A plate of the HUD as the battle's input sees it.
class IPlate : public virtual Object {
 public:
  virtual bool Answers(PointerButton button) const = 0;
};

// Whether the object takes the clicks of a plate.
inline bool IsPlate(const Ref<GameObject>& object) { return object && object->Tag == "UIShield"; }

}  // namespace game::battle
