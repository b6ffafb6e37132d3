/*
 * Mirrors the listed transforms through the sign of their local scale.
 */
#include "battle/widgets/flipper.h"

#include <cmath>

#include "platform/scene/transform.h"

namespace game::widgets {

void UIFlipper::Visit(Fields& fields) { fields("_objects2flip", _objects2flip); }

void UIFlipper::Flip(bool flipX, bool flipY) {
  // Taking the size first makes repeated calls harmless: -2 stays -2 when flipped and becomes 2
  // when not.
  const auto signedSize = [](float scale, bool isFlipped) { return isFlipped ? -std::abs(scale) : std::abs(scale); };
  for (const auto& object : _objects2flip) {
    const auto scale = object->LocalScale();
    object->SetLocalScale({signedSize(scale.x, flipX), signedSize(scale.y, flipY), scale.z});
  }
}

}  // namespace game::widgets
