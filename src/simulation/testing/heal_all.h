#pragma once

#include "platform/lockstep/frame.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

// Wounds close at once, so that armies stay whole and fight on. Returns the number of units.
inline int HealAll(lockstep::Frame& frame) {
  int count = 0;
  for (const auto [entity, unit, damageable] : frame.Filter<Unit, Damageable>()) {
    if (!IsAlive(damageable)) continue;
    damageable.health = MaxHealth(damageable);
    ++count;
  }
  return count;
}

}  // namespace game::simulation
