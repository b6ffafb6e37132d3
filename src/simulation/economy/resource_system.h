// The system of players' resources and their growth.
#pragma once

#include <utility>

#include "simulation/economy/economy_data.h"
#include "simulation/economy/player_state.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

struct Squad;

// Pays the income, and counts the team points that squads occupy.
class ResourceSystem : public System,
                       public IBattleStateSystem,
                       public ISignalOnSquadCreated,
                       public ISignalOnSquadDisbanded,
                       public IOnRemoved<Squad> {
 public:
  void OnEnabled(Frame& frame) override;
  void OnSquadCreated(Frame& frame, EntityRef squad) override;
  void OnSquadDisbanded(Frame& frame, EntityRef squad) override;
  void OnRemoved(Frame& frame, EntityRef entity, Squad& squad) override;
  void Update(Frame& frame) override;
};

// To be called when what gives room for squads comes or goes: `cause` is what has changed, if any. Squads are counted
// by themselves.
void CalculateTeamPoints(Frame& frame, EntityRef cause);

enum class BattleResourceType : std::int32_t { Supply, Ammo, Teampoints, Battlepoints };

// With the values that players start with; draws the player's random number.
PlayerState MakePlayerState(Frame& frame, PlayerRef player);

// Null for a player who has no avatar.
PlayerState* TryGetPlayerState(Frame& frame, PlayerRef player);
const PlayerState* TryGetPlayerState(const Frame& frame, PlayerRef player);

// Whole units that the player can spend, for team points the free ones; -1 of a player who has no avatar.
std::int32_t GetBattleResource(const Frame& frame, PlayerRef player, BattleResourceType resource);
bool HasBattleResource(const Frame& frame, PlayerRef player, std::int32_t price, BattleResourceType resource);
inline bool HasSupply(const Frame& frame, PlayerRef player, std::int32_t price) {
  return HasBattleResource(frame, player, price, BattleResourceType::Supply);
}
inline bool HasAmmo(const Frame& frame, PlayerRef player, std::int32_t price) {
  return HasBattleResource(frame, player, price, BattleResourceType::Ammo);
}
inline bool HasFreeTeampoints(const Frame& frame, PlayerRef player, std::int32_t price) {
  return HasBattleResource(frame, player, price, BattleResourceType::Teampoints);
}

// The points that the player's squads occupy, and may occupy; 0 of a player who has no avatar.
std::int32_t GetCurrentTeamPointsAmount(const Frame& frame, PlayerRef player);
std::int32_t GetCurrentMaxTeamPointsAmount(const Frame& frame, PlayerRef player);

// Negative amounts take away. With `cancelIfNotEnough` a player who has too little keeps it, and the answer is no.
bool TryAddResource(Frame& frame, PlayerRef player, BattleResourceType resourceType, FP amount, bool cancelIfNotEnough);
inline bool TrySubtractResource(Frame& frame, FP cost, PlayerRef player, BattleResourceType resource) {
  return TryAddResource(frame, player, resource, -cost, true);
}
inline bool TrySubtractSupply(Frame& frame, FP cost, PlayerRef player) {
  return TrySubtractResource(frame, cost, player, BattleResourceType::Supply);
}

// The last stage that the player's squads have reached; before the first one, a stage that costs nothing.
DebuffStagesData::DebuffStage GetDebuffStage(const Frame& frame, const ResourceGenerator& generator, PlayerRef player);

// Returns the income of one generator, less the upkeep of the player's squads.
FP GetSupplyPerSecond(const ResourceGenerator& generator, const DebuffStagesData::DebuffStage& stage);
FP GetSupplyPerSecond(const Frame& frame, const ResourceGenerator& generator, PlayerRef player);

// Returns what the player gets in a second, with upkeep and bonuses.
FP GetSupplyIncome(const Frame& frame, PlayerRef player);

// Returns the income of all that the player owns, before and after the upkeep of his squads.
std::pair<PlayerResources, PlayerResources> CalculateResourcesByPlayer(const Frame& frame, PlayerRef player);

}  // namespace game::simulation
