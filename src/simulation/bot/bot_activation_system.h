// When bots play.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// In place of players who are gone, and from the start where the setup says so.
class BotActivationSystem : public System, public IBattleStateSystem {};

}  // namespace game::simulation
