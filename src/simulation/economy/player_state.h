// The possessions of players, and their sources.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct DebuffStagesData;

// On the player's avatar.
struct PlayerState {
  FP supply;
  FP battlePoints;
  FP lastBattlePointsUpdateTime;  // battle time
  FP victoryPoints;               // at the start; the teams have the current ones
  FP randomNum;                   // a whole number below 100, drawn once
  FP tierUpgradeTimer;            // seconds since the upgrade began
  std::int32_t tier = 0;          // from 1
  Bool32 tierUpgrading;
  std::int32_t teamPoints = 0;  // that squads occupy
  std::int32_t teamPointsMax = 0;
  PlayerRef player;
  std::int32_t tierUpgradePrice = 0;  // that he paid for the upgrade
  void Visit(Fields& fields);
};

// Income, a second.
struct PlayerResources {
  FP supply;
};

struct ResourceGenerator {
  AssetRef<DebuffStagesData> debuffStagesData;
  FP supplyPerSecond;
  Bool32 enabled;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// Gives its player room for squads.
struct TeamPointsHolder {
  std::int32_t value = 0;
  Bool32 enabled;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
