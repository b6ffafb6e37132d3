// A squad: several units that take orders as one. Its own entity follows its leader.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct RankExperienceData;
struct SquadData;

enum class UnitCommand : std::int32_t {
  Stop,
  MoveDefensive,
  MoveAggressive,
  Attack,
  AttackOnArea,
  Retreat,
  Repair,
  InCover,
};

struct Squad {
  AssetRef<SquadData> assetConf;
  ListRef<EntityRef> units;  // in the order in which they were made; the dead soon leave it
  EntityRef leader;

  // Sums over the units
  FP health;
  FP maxHealth;

  // Battle times, in seconds
  FP lastDamageTime;
  FP lastFireTime;
  FP recruitTime;

  FP teamPointsPerUnit;
  FPVector3 activeCommandPosition;       // where the squad is to go; after a stop, where it has stopped
  FPVector3 activeCommandLookDirection;  // where its units look once they have arrived; zero if it doesn't matter
  FPVector3 activeCommandAttackArea;
  EntityRef activeCommandTarget;
  UnitCommand activeCommand = UnitCommand::Stop;

  std::int32_t unitsCount = 0;  // that are alive
  std::int32_t tier = 0;
  Bool32 createdBySkill;
  Bool32 isAlive;
  Bool32 restoreRequested;  // its dead units come back in the next tick

  bool IsOneUnitSquad() const { return unitsCount == 1; }
  bool IsDamaged() const { return health < maxHealth; }
  void Visit(Fields& fields);
};

// A squad that gains ranks by its kills.
struct RankExperience {
  AssetRef<RankExperienceData> assetConf;  // without it there is nothing to gain
  std::int32_t rank = 0;
  std::int32_t rankExperience = 0;  // towards the next rank
  void Visit(Fields& fields);
};

}  // namespace game::simulation
