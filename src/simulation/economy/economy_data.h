// Configuration of the players' economy.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct InitialPlayerState : Asset {
  FP supply;
  std::int32_t teamPoints = 0;
  std::int32_t teamPointsMax = 0;
  FP victoryPoints;
  std::int32_t tier = 1;
  bool tierUpgrading = false;
  FP tierUpgradeTimer;
  std::int32_t battlePointsAmount = 5;
  FP initialHealthModifier = 1;  // of all that can be damaged
  void Visit(Fields& fields);
};

// The more team points are in use, the less supply comes in.
struct DebuffStagesData : Asset {
  struct DebuffStage {
    std::int32_t teampointsAmount = 0;  // from which it applies
    FP supplyDecreaseMultiplier;        // the share that is lost
    void Visit(Fields& fields);
  };
  std::vector<DebuffStage> stages;  // by rising amount
  void Visit(Fields& fields);
};

struct TierData : Asset {
  struct TierInfo {
    FP supplyPerSecond;
    std::int32_t teamPoints = 0;
    AssetRef<DebuffStagesData> stagesData;
    void Visit(Fields& fields);
  };
  std::vector<TierInfo> data;  // from tier 1 on
  void Visit(Fields& fields);
};

// Battle points, which players get for what they do.
struct BattlePointsData : Asset {
  struct PointsPerTime {
    std::int32_t time = 0;  // seconds of the battle from which it applies
    FP points;              // a second
    void Visit(Fields& fields);
  };
  FP killWithTier1;
  FP killWithTier2;
  FP killWithTier3;
  FP killWatchtower;
  FP killSpecializedWatchtower;
  FP killPillbox;
  FP killSpecializedPillbox;
  FP captureResourcePoint;
  FP captureStrategicPoint;
  FP dieWithTier1;
  FP dieWithTier2;
  FP dieWithTier3;
  FP battlePointsPerVictoryPoint;  // lost by the team
  std::vector<PointsPerTime> battlePointsPerTime;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
