#pragma once

#include <cstdint>

#include "platform/scene/game_object.h"

namespace game::effects {

// A part of a prop that breaks off when the prop is damaged.
class DestroyPart final : public Component {
 public:
  enum class DestroyEffect : std::uint8_t { FlyAway, Hide };

  int priority = 0;
  DestroyEffect destroyEffect = DestroyEffect::FlyAway;

  void DestroyAfter(float sec) { Destroy(GetGameObject(), sec); }

  void Visit(Fields& fields) override {
    fields("priority", priority);
    fields("destroyEffect", destroyEffect);
  }
};

}  // namespace game::effects
