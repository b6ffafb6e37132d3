// Skills that take their time.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Brings in what skills have announced.
class DelayedSpawnSkillProcessingSystem : public System {};

// Deals the strikes of active skills.
class RocketAttackSkillSystem : public System {};

class SquadSkillsCooldownSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
