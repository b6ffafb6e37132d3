// The teams and their players. Teams are numbered from 1; 0 is none.
#pragma once

#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/model/engine.h"

namespace game::simulation {

std::uint8_t GetPlayerTeamIdx(const Frame& frame, PlayerRef player);  // 0 before the player's data has come
bool IsPlayerInTeam(const Frame& frame, PlayerRef player, std::int32_t teamIdx);
bool ArePlayersInSameTeam(const Frame& frame, PlayerRef a, PlayerRef b);  // false when either is empty
bool IsProperPlayer(PlayerTarget target, const Frame& frame, PlayerRef source, PlayerRef player);

// Null for a number that no team of this battle has.
Team* TryGetTeam(Frame& frame, std::int32_t teamIdx);
const Team* TryGetTeam(const Frame& frame, std::int32_t teamIdx);
// Raises an IndexOutOfRangeException for such a number.
Team& GetTeam(Frame& frame, std::int32_t teamIdx);
const Team& GetTeam(const Frame& frame, std::int32_t teamIdx);
// The player's team. When he has none, a team without players, and an error in the log.
const Team& GetPlayerTeam(const Frame& frame, PlayerRef player);

// The number of players who have taken their places.
std::int32_t GetInitializedPlayerCount(const Team& team);

}  // namespace game::simulation
