// Configuration of squads and their units.
#pragma once

#include <vector>

#include "simulation/model/values.h"
#include "simulation/squads/unit_type.h"

namespace game::simulation {

struct DelayedAppearingData;
struct TargetPriorityData;

struct SquadData : Asset {
  std::vector<AssetRef<EntityPrototype>> Units;  // at full strength
  std::int32_t TeamPointsCost = 0;
  simulation::UnitType UnitType = simulation::UnitType::NoType;
  MetaConnector metaConnector;
  bool isTargetedSpawn = false;  // recruited to a place that the player chooses
  AssetRef<DelayedAppearingData> delayedAppearingDataRef;
  AssetRef<TargetPriorityData> AttackPriority;
  AssetRef<TargetPriorityData> RepairPriority;
  void Visit(Fields& fields);
};

struct UnitData : Asset {
  FP AgroRange;
  void Visit(Fields& fields);
};
struct SoldierData : UnitData {};
struct VehicleData : UnitData {};
struct TankData : VehicleData {};
struct WheeledTankData : VehicleData {};

// A rank: its gain, and the experience that it takes to leave it.
struct RankInfo {
  std::int32_t ExperienceToNextLevel = 0;
  std::int32_t ExperienceForKill = 0;  // for destroying a squad of this rank
  FP MaxHpBuff;                        // from the next rank on
  FP SpreadDecrease;                   // the spread is divided by 1 less this: a negative one makes shots straighter
  FP AdditionalDamage;
  void Visit(Fields& fields);
};

struct RankExperienceData : Asset {
  std::vector<RankInfo> rankInfo;  // from rank 0 on

  bool IsHighest(std::int32_t rank) const { return rank + 1 >= std::ssize(rankInfo); }
  FP TryGetHealthBuff(std::int32_t rank) const {
    return 1 <= rank && rank <= std::ssize(rankInfo) ? rankInfo[static_cast<std::size_t>(rank) - 1].MaxHpBuff : FP();
  }
  void Visit(Fields& fields);
};

// The ids of all units of the game.
struct UnitIds : Asset {
  std::vector<std::string> Ids;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
