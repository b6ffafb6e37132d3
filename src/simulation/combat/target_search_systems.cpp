/*
 * Tells whoever looks for targets whether an entity can be attacked and what type it counts as.
 */
#include "simulation/combat/target_search_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damage_systems.h"

namespace game::simulation {

bool IsValidTarget(const Frame& frame, EntityRef target) {
  // An entity without Damageable passes; only one that has it and isn't alive is turned down.
  const auto* const damageable = frame.Get<Damageable>(target);
  return frame.IsValid(target) && frame.Has<Transform3D>(target) && (!damageable || IsAlive(*damageable));
}

// Nothing is told apart yet.
std::optional<TargetPriorityData::TargetType> CheckTargetType(const Frame&, EntityRef) {
  return TargetPriorityData::TargetType::Infantry;
}

}  // namespace game::simulation
