// Configuration of bots: personalities, the use of skills, tasks of squads.
#pragma once

#include <optional>

#include "simulation/flow/players.h"
#include "simulation/scenario/need.h"
#include "simulation/skills/skill_input.h"

namespace game::simulation {

struct AIPData : Asset {
  struct AIPersonality {
    FP minMatchingForceRatio;
    FP threatPriority;
    FP distancePriority;
    FP defensivePriority;

    // How much things on the map are worth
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
struct BaseGeneralSkillUsageVariant : Asset {
  // Where the player's bot aims it; nullopt while there is no reason to use it.
  virtual std::optional<SkillInput> FindTarget(const Frame& frame, PlayerRef player) const = 0;
};

// Uses the skill while enough of the player's squads are fighting.
struct BattlingPlayerSquadsVariant : BaseGeneralSkillUsageVariant {
  FP squadsInBattlePercentage;            // a share of the team points
  FP lastFireTimeBattleDetectionSeconds;  // for which a squad counts after a shot
  std::optional<SkillInput> FindTarget(const Frame& frame, PlayerRef player) const override;
  void Visit(Fields& fields);
};

// Aims the skill at the capture point where most enemies stand.
struct OneCapturePointAttackVariant : BaseGeneralSkillUsageVariant {
  PlayerTarget holder = PlayerTarget::All;  // who must hold the point; with All nobody needs to
  std::optional<SkillInput> FindTarget(const Frame& frame, PlayerRef player) const override;
  void Visit(Fields& fields);
};

// At the weakest enemy squad that has stood still for some time.
struct TargetedLowHealthIdlingEnemySquadVariant : BaseGeneralSkillUsageVariant {
  FP squadHealthThreshold;  // a share of its health
  FP idlingTimeSeconds;
  std::optional<SkillInput> FindTarget(const Frame& frame, PlayerRef player) const override;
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
