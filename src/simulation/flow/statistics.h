// Counting for the players' statistics. For a player without an avatar nothing is counted.
#pragma once

#include "simulation/flow/player_statistics.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Null if the player has no avatar or the avatar has no statistics. The result is the live
// component, so a change to it counts at once.
PlayerStatistics* TryGetStatistics(Frame& frame, PlayerRef player);
const PlayerStatistics* TryGetStatistics(const Frame& frame, PlayerRef player);

// Squads
void ProcessSquadCreatedStatistics(Frame& frame, EntityRef squad, PlayerRef player, const RecruitConfig& recruitConfig);
// The owner is read from the squad, so call this while its components are still there.
void ProcessSquadLostStatistics(Frame& frame, EntityRef squad);
// The player is the killer. Call this before the global count of killed squads goes up, as first
// blood depends on it.
void ProcessSquadKilledStatistics(Frame& frame, EntityRef squad, PlayerRef player);
void ProcessRankUpMaxSquadStatistics(Frame& frame, PlayerRef player);

// Resources and places
void ProcessSupplySpentStatistics(Frame& frame, PlayerRef player, std::int32_t cost);
void ProcessSupplyEarnedStatistics(Frame& frame, PlayerRef player, std::int32_t amount);
void ProcessResourcePackageCapturedStatistics(Frame& frame, PlayerRef player);
void ProcessPointCapturedStatistics(Frame& frame, EntityRef point, PlayerRef player);
void ProcessCoverDestroyedStatistics(Frame& frame, PlayerRef player);
void ProcessSkillActivatedStatistics(Frame& frame, PlayerRef player);

// Health
void ProcessRestoredHealthStatistics(Frame& frame, EntityRef entity, PlayerRef player, std::int32_t value);
// Here and in the next one the count goes to the owner of the entity that was hit.
void ProcessBlockedDamageStatistics(Frame& frame, EntityRef entity, FP blockedDamage);
void ProcessDamageReceived(Frame& frame, EntityRef entity, FP damage);
// What the damage is worth, in supply.
void ProcessSquadEfficiencyCalculation(Frame& frame, EntityRef shooter, EntityRef victim, FP damage);

}  // namespace game::simulation
