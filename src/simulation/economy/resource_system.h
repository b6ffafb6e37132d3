// What players own, and what it grows by.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Pays the income, and counts the team points that squads occupy.
class ResourceSystem : public System, public IBattleStateSystem {};

enum class BattleResourceType : std::int32_t { Supply, Ammo, Teampoints, Battlepoints };

// With the values that players start with; draws the player's random number.
PlayerState MakePlayerState(Frame& frame, PlayerRef player);

// None of a player who has no avatar.
PlayerState* TryGetPlayerState(Frame& frame, PlayerRef player);
const PlayerState* TryGetPlayerState(const Frame& frame, PlayerRef player);

// Negative amounts take away. With `cancelIfNotEnough` a player who has too little keeps it, and the answer is no.
bool TryAddResource(Frame& frame, PlayerRef player, BattleResourceType resourceType, FP amount, bool cancelIfNotEnough);

// Of one generator, after what the player's squads cost.
FP GetSupplyPerSecond(const Frame& frame, const ResourceGenerator& generator, PlayerRef player);

}  // namespace game::simulation
