#include "simulation/combat/damage_systems.h"

namespace game::simulation {

void PostInitialize(Frame&, EntityRef, Damageable&, bool) {}

}  // namespace game::simulation
