/*
 * Lists the fields of the economy's assets for a Fields visitor, one Visit for each type. The
 * strings are the names the visitor gets, so renaming a member in C++ alone doesn't change them,
 * and a new member stays unknown to the visitor until it is added here.
 */
#include "simulation/economy/economy_data.h"

#include "platform/core/fields.h"

namespace game::simulation {

void InitialPlayerState::Visit(Fields& fields) {
  fields("supply", supply);
  fields("teamPoints", teamPoints);
  fields("teamPointsMax", teamPointsMax);
  fields("victoryPoints", victoryPoints);
  fields("tier", tier);
  fields("tierUpgrading", tierUpgrading);
  fields("tierUpgradeTimer", tierUpgradeTimer);
  fields("battlePointsAmount", battlePointsAmount);
  fields("initialHealthModifier", initialHealthModifier);
}

// The multiplier is the share that is lost, not the one that remains: 0.25 turns 8 supply into 6.
void DebuffStagesData::DebuffStage::Visit(Fields& fields) {
  fields("teampointsAmount", teampointsAmount);
  fields("supplyDecreaseMultiplier", supplyDecreaseMultiplier);
}

void DebuffStagesData::Visit(Fields& fields) { fields("stages", stages); }

void TierData::TierInfo::Visit(Fields& fields) {
  fields("supplyPerSecond", supplyPerSecond);
  fields("teamPoints", teamPoints);
  // Only a reference to the stages, so several tiers can share one asset.
  fields("stagesData", stagesData);
}

// The position in the list stands for the tier, with tier 1 at index 0, so the order of entries
// matters.
void TierData::Visit(Fields& fields) { fields("data", data); }

void BattlePointsData::PointsPerTime::Visit(Fields& fields) {
  fields("time", time);
  fields("points", points);
}

void BattlePointsData::Visit(Fields& fields) {
  fields("killWithTier1", killWithTier1);
  fields("killWithTier2", killWithTier2);
  fields("killWithTier3", killWithTier3);
  fields("killWatchtower", killWatchtower);
  fields("killSpecializedWatchtower", killSpecializedWatchtower);
  fields("killPillbox", killPillbox);
  fields("killSpecializedPillbox", killSpecializedPillbox);
  fields("captureResourcePoint", captureResourcePoint);
  fields("captureStrategicPoint", captureStrategicPoint);
  fields("dieWithTier1", dieWithTier1);
  fields("dieWithTier2", dieWithTier2);
  fields("dieWithTier3", dieWithTier3);
  fields("battlePointsPerVictoryPoint", battlePointsPerVictoryPoint);
  fields("battlePointsPerTime", battlePointsPerTime);
}

}  // namespace game::simulation
