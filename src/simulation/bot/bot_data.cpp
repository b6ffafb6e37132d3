/*
 * Gives each configurable value of the bot assets a key, so that a visitor can go through them by
 * name. AIPData and BotGeneralSkillsUsageData pass on whole lists, whose elements name their own
 * values in turn through their own Visit. The keys are those written in the JSON assets, so a key
 * renamed here alone no longer matches them.
 */
#include "simulation/bot/bot_data.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void AIPData::AIPersonality::Visit(Fields& fields) {
  fields("minMatchingForceRatio", minMatchingForceRatio);
  fields("threatPriority", threatPriority);
  fields("distancePriority", distancePriority);
  fields("defensivePriority", defensivePriority);
  fields("resourceGeneratorStrategicValueMultiplier", resourceGeneratorStrategicValueMultiplier);
  fields("strategicPointStrategicValue", strategicPointStrategicValue);
  fields("damagerStrategicValue", damagerStrategicValue);
  fields("buildingStrategicValue", buildingStrategicValue);
  fields("resourcePackageStrategicValue", resourcePackageStrategicValue);
  // This value and the next two shape one slope: 2000 with 2 cycles and a coefficient of 0.5 puts
  // 2000 on the region of the enemy headquarters, 1000 on the next, 500 on the second and 0 on the
  // third.
  fields("enemyCommandCenterOffensiveValue", enemyCommandCenterOffensiveValue);
  fields("enemyCommandCenterRelaxationCycles", enemyCommandCenterRelaxationCycles);
  fields("enemyCommandCenterRelaxationCoefficient", enemyCommandCenterRelaxationCoefficient);
  fields("offensiveDefensivePercentInRegionDiffToOccupy", offensiveDefensivePercentInRegionDiffToOccupy);
  fields("offensiveDefensivePercentInRegionDiffToUpgradeBuilding",
         offensiveDefensivePercentInRegionDiffToUpgradeBuilding);
  fields("minHealthPercentToUpgrade", minHealthPercentToUpgrade);
  fields("squadBuildingSpecializationRatio", squadBuildingSpecializationRatio);
  fields("needsAnd", needsAnd);
}

// Order matters in this list: GetCurrentPersonality stops at the first entry whose needs are met,
// so an entry without needs hides those after it.
void AIPData::Visit(Fields& fields) { fields("personalities", personalities); }

void BattlingPlayerSquadsVariant::Visit(Fields& fields) {
  fields("squadsInBattlePercentage", squadsInBattlePercentage);
  fields("lastFireTimeBattleDetectionSeconds", lastFireTimeBattleDetectionSeconds);
}

void OneCapturePointAttackVariant::Visit(Fields& fields) { fields("holder", holder); }

void TargetedLowHealthIdlingEnemySquadVariant::Visit(Fields& fields) {
  fields("squadHealthThreshold", squadHealthThreshold);
  fields("idlingTimeSeconds", idlingTimeSeconds);
}

void BotGeneralSkillsUsageData::Entry::Visit(Fields& fields) {
  fields("skillConnector", skillConnector);
  fields("usage", usage);
}

void BotGeneralSkillsUsageData::Visit(Fields& fields) {
  fields("skillUsageOrder", skillUsageOrder);
  fields("checkPeriodSeconds", checkPeriodSeconds);
  fields("variability", variability);
}

void BotSquadTaskData::Visit(Fields& fields) {
  fields("completeTaskNeedsOr", completeTaskNeedsOr);
  fields("position", position);
  fields("rotation", rotation);
}

}  // namespace game::simulation
