// The effect on a unit or building that is being healed or repaired.
#pragma once

#include "platform/core/subscription.h"
#include "platform/lockstep/values.h"
#include "platform/scene/game_object.h"

namespace game::effects {
class HealVFX;
}
namespace game::lockstep {
class Frame;
}

namespace game::views {

class HealGlow {
 public:
  HealGlow() = default;
  HealGlow(const HealGlow&) = delete;

  bool IsShown() const { return static_cast<bool>(_healVfx); }
  // Takes an effect from the pool, for the caller to scale and play. Null when the pool has none.
  Ref<effects::HealVFX> Attach(Ref<Transform> parent);
  void Release();

  // Whether a buff heals or repairs the entity, and it still has use for that.
  static bool IsHealing(const lockstep::Frame& frame, lockstep::EntityRef entity);

 private:
  Ref<effects::HealVFX> _healVfx;
  Subscription _ending;
};

}  // namespace game::views
