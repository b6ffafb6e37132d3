#include "simulation/economy/resource_system.h"

#include "platform/core/errors.h"
#include "platform/lockstep/frame.h"
#include "simulation/economy/battle_points_system.h"
#include "simulation/economy/economy_data.h"
#include "simulation/flow/avatars.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"

namespace game::simulation {

PlayerState MakePlayerState(Frame& frame, PlayerRef player) {
  static const InitialPlayerState kNone;
  const auto* const found = frame.Find(frame.Setup<RuntimeConfig>().initialPlayerStateRef);
  const auto& initial = found ? *found : kNone;
  return {.supply = initial.supply,
          .battlePoints = initial.battlePointsAmount,
          .victoryPoints = initial.victoryPoints,
          .randomNum = frame.Rng().Next(0, 100),
          .tierUpgradeTimer = initial.tierUpgradeTimer,
          .tier = initial.tier,
          .tierUpgrading = initial.tierUpgrading,
          .teamPoints = initial.teamPoints,
          .teamPointsMax = initial.teamPointsMax,
          .player = player};
}

PlayerState* TryGetPlayerState(Frame& frame, PlayerRef player) {
  return frame.Get<PlayerState>(TryGetPlayerAvatarRef(frame, player));
}

const PlayerState* TryGetPlayerState(const Frame& frame, PlayerRef player) {
  return frame.Get<PlayerState>(TryGetPlayerAvatarRef(frame, player));
}

bool TryAddResource(Frame& frame, PlayerRef player, BattleResourceType resourceType, FP amount,
                    bool cancelIfNotEnough) {
  auto* const state = TryGetPlayerState(frame, player);
  if (!state) return false;
  switch (resourceType) {
    case BattleResourceType::Supply: break;
    case BattleResourceType::Ammo: return true;
    case BattleResourceType::Battlepoints: BattlePointsSystem::ChangeBattlePoints(frame, player, amount); return true;
    default: throw ArgumentOutOfRangeException("resourceType");
  }
  if (amount < 0) {
    if (cancelIfNotEnough && state->supply < -amount) return false;
    const auto spent = (-amount).ToInt();
    ProcessSupplySpentStatistics(frame, player, spent);
    SendNeedEvent(frame, NeedType::SpendSupply, {.value = spent, .playerRef = player});
  } else {
    ProcessSupplyEarnedStatistics(frame, player, amount.ToInt());
  }
  state->supply = Max(0, state->supply + amount);
  return true;
}

FP GetSupplyPerSecond(const Frame& frame, const ResourceGenerator& generator, PlayerRef player) {
  const auto* const state = TryGetPlayerState(frame, player);
  const auto* const debuff = frame.Find(generator.debuffStagesData);
  FP lost;
  if (state && debuff)
    for (const auto& stage : debuff->stages) {
      if (stage.teampointsAmount > state->teamPoints) break;
      lost = stage.supplyDecreaseMultiplier;
    }
  return generator.supplyPerSecond * (1 - lost);
}

}  // namespace game::simulation
