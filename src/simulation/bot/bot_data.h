// Configuration of bots: personalities, the use of skills, tasks of squads.
#pragma once

#include "simulation/scenario/need.h"

namespace game::simulation {

struct AIPData : Asset {
  struct AIPersonality {
    FP minMatchingForceRatio;
    FP threatPriority;
    FP distancePriority;
    FP defensivePriority;

    // What is worth how much on the map
    std::int32_t resourceGeneratorStrategicValueMultiplier = 0;
    std::int32_t strategicPointStrategicValue = 0;
    std::int32_t damagerStrategicValue = 0;
    std::int32_t buildingStrategicValue = 0;
    std::int32_t resourcePackageStrategicValue = 0;
    std::int32_t enemyCommandCenterOffensiveValue = 0;
    std::int32_t enemyCommandCenterRelaxationCycles = 0;
    FP enemyCommandCenterRelaxationCoefficient;

    FP offensiveDefensivePercentInRegionDiffToOccupy;
    FP offensiveDefensivePercentInRegionDiffToUpgradeBuilding;
    FP minHealthPercentToUpgrade;
    std::int32_t squadBuildingSpecializationRatio = 0;
    std::vector<Need> needsAnd;  // when it applies
    void Visit(Fields& fields);
  };
  std::vector<AIPersonality> personalities;  // the first that applies
  void Visit(Fields& fields);
};

// When and where a bot uses a skill.
struct BaseGeneralSkillUsageVariant : Asset {};

struct BattlingPlayerSquadsVariant : BaseGeneralSkillUsageVariant {
  FP squadsInBattlePercentage;  // a share of the team points
  FP lastFireTimeBattleDetectionSeconds;
  void Visit(Fields& fields);
};

struct OneCapturePointAttackVariant : BaseGeneralSkillUsageVariant {
  void Visit(Fields&) {}
};

struct TargetedLowHealthIdlingEnemySquadVariant : BaseGeneralSkillUsageVariant {
  FP squadHealthThreshold;
  FP idlingTimeSeconds;
  void Visit(Fields& fields);
};

struct BotGeneralSkillsUsageData : Asset {
  struct Entry {
    MetaConnector skillConnector;
    AssetRef<BaseGeneralSkillUsageVariant> usage;
    void Visit(Fields& fields);
  };
  std::vector<Entry> skillUsageOrder;
  FP checkPeriodSeconds;
  FP variability;  // the chance that it checks at all
  void Visit(Fields& fields);
};

struct BotSquadTaskData : Asset {
  std::vector<Need> completeTaskNeedsOr;
  FPVector3 position;
  FPVector3 rotation;  // where to look
  void Visit(Fields& fields);
};

}  // namespace game::simulation
