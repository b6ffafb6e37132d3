// What bots' squads do beside their orders.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

class InCoverHouseBotSystem : public System, public IBattleStateSystem {};

class BotRetreatSystem : public System {};

// Uses the general's skills.
class BotGeneralSkillsUsageSystem : public System {};

}  // namespace game::simulation
