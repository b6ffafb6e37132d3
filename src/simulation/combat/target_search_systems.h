// Entities that shoot, and their search for targets.
#pragma once

#include <optional>

#include "platform/lockstep/system.h"
#include "simulation/combat/damager.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Gives damagers their weapons, and takes them away.
class DamagerSystemAddRemove : public System {};

// Keeps their targets up to date.
class DamagerSystem : public System, public IBattleStateSystem {};

// Takes back results that are worth nothing any more.
class DamagerTargetSearchRequestInvalidateSystem : public System {};

// Answers the requests of this tick.
class DamagerTargetSearchRequestSystem : public System {};

// Whether it can be attacked at all: it exists, has a place and isn't dead.
bool IsValidTarget(const Frame& frame, EntityRef target);

// What it counts as for whoever chooses targets; none of what nobody chooses.
std::optional<TargetPriorityData::TargetType> CheckTargetType(const Frame& frame, EntityRef entity);

}  // namespace game::simulation
