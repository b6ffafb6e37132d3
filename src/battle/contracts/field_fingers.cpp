/*
 * Filters the current touches by the objects on which they began.
 */
#include "battle/contracts/field_fingers.h"

#include <algorithm>

#include "battle/contracts/plate.h"
#include "platform/input/touches.h"

namespace game::battle {

std::vector<std::shared_ptr<Finger>> FieldFingers() {
  auto fingers = Touches::Fingers();
  std::erase_if(fingers, [](const auto& finger) { return !IsFieldFinger(*finger); });
  return fingers;
}

// Also true for a finger that began on no object, as all_of accepts an empty list.
bool IsFieldFinger(const Finger& finger) { return std::ranges::all_of(finger.StartObjects, &IsPlate); }

}  // namespace game::battle
