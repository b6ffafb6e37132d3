// The lists of fields of this folder's records.
#include "platform/core/fields.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/economy_data.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_package.h"
#include "simulation/economy/resource_package_data.h"

namespace game::simulation {

// Hands each member to the visitor under a text name. The name is a plain string, so renaming the
// member in C++ does not change it, and a new member stays unknown to the visitor until it gets a
// line here.
void CapturePoint::Visit(Fields& fields) {
  fields("capturePointData", capturePointData);
  fields("capturePlayers", capturePlayers);
  fields("timer", timer);
  fields("capturingPlayer", capturingPlayer);
  fields("state", state);
  // Passed apart from state, so a visitor gets both values and neither is worked out from the
  // other.
  fields("lastConquerState", lastConquerState);
  fields("idForFirstPlayer", idForFirstPlayer);
  fields("idForSecondPlayer", idForSecondPlayer);
}

// Both references are passed without looking at which of them is set, so the visitor has to cope
// with an unset one.
void Conqueror::Visit(Fields& fields) {
  fields("capturePoint", capturePoint);
  fields("resourcePack", resourcePack);
}

void AtTheCapturePoint::Visit(Fields& fields) { fields("capturePointRef", capturePointRef); }

void CapturePointData::Visit(Fields& fields) {
  fields("timerMax", timerMax);
  fields("timerIncreaseSpeed", timerIncreaseSpeed);
  fields("timerDecreaseSpeed", timerDecreaseSpeed);
  fields("timerRecaptureSpeed", timerRecaptureSpeed);
  // Breaks the timer prefix of the speeds above; the string follows the member's spelling, and the
  // two should be changed together, if at all.
  fields("timeRecoveredSpeed", timeRecoveredSpeed);
}

void VictoryPointThresholdByTeam::Visit(Fields& fields) {
  fields("teamIndex", teamIndex);
  fields("threshold", threshold);
}

void VictoryPointData::Visit(Fields& fields) {
  fields("chargePerSec", chargePerSec);
  fields("autoDeductPerSec", autoDeductPerSec);
  // The spelling is part of the name that the visitor receives. Correcting the string alone would
  // make it a different field to anything that looks fields up by name.
  fields("tutorialProtectedTreshold", tutorialProtectedTreshold);
  // Handed over as one field; the teamIndex and threshold pairs are described by the Visit above.
  fields("thresholdsByTeams", thresholdsByTeams);
  fields("useNewSystem", useNewSystem);
}

// Shares several names with PlayerState, but not all: the battle points are battlePointsAmount
// here and battlePoints there, and initialHealthModifier has no counterpart. Matching the two
// records by name would miss these.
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

// The stage is nested in DebuffStagesData, hence the double qualification. It lists its own
// fields, and the outer record only passes its stages as a whole.
void DebuffStagesData::DebuffStage::Visit(Fields& fields) {
  fields("teampointsAmount", teampointsAmount);
  fields("supplyDecreaseMultiplier", supplyDecreaseMultiplier);
}

void DebuffStagesData::Visit(Fields& fields) { fields("stages", stages); }

void TierData::TierInfo::Visit(Fields& fields) {
  fields("supplyPerSecond", supplyPerSecond);
  fields("teamPoints", teamPoints);
  // Named stagesData here, while ResourceGenerator calls its reference debuffStagesData; the names
  // differ though supplyPerSecond is the same in both.
  fields("stagesData", stagesData);
}

void TierData::Visit(Fields& fields) { fields("data", data); }

void BattlePointsData::PointsPerTime::Visit(Fields& fields) {
  fields("time", time);
  fields("points", points);
}

void BattlePointsData::Visit(Fields& fields) {
  // Tiers are separate fields and not an array, for kills as for deaths. A fourth tier would need
  // a new member and a new line in both groups.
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
  // The time and points pairs are listed by PointsPerTime::Visit; this line passes only the member
  // that holds them.
  fields("battlePointsPerTime", battlePointsPerTime);
}

void PlayerState::Visit(Fields& fields) {
  fields("supply", supply);
  fields("battlePoints", battlePoints);
  fields("lastBattlePointsUpdateTime", lastBattlePointsUpdateTime);
  fields("victoryPoints", victoryPoints);
  fields("randomNum", randomNum);
  fields("tierUpgradeTimer", tierUpgradeTimer);
  fields("tier", tier);
  fields("tierUpgrading", tierUpgrading);
  // Declared last in the struct but visited before teamPoints, so the order of visiting is not the
  // order in memory. Code that depends on position must follow this list.
  fields("tierUpgradePrice", tierUpgradePrice);
  fields("teamPoints", teamPoints);
  fields("teamPointsMax", teamPointsMax);
  fields("player", player);
}

// The reserved member is left out, so a visitor learns nothing of it, and any use given to it
// would need a line here.
void ResourceGenerator::Visit(Fields& fields) {
  fields("debuffStagesData", debuffStagesData);
  fields("supplyPerSecond", supplyPerSecond);
  fields("enabled", enabled);
}

void TeamPointsHolder::Visit(Fields& fields) {
  // Passed whether or not the holder is enabled, so a visitor that adds up values has to check the
  // flag itself.
  fields("value", value);
  fields("enabled", enabled);
}

void CustomConquerParams::Visit(Fields& fields) {
  // These names start with a capital, unlike captureSpeed and its neighbours in
  // ResourcePackagePointBalanceConfig. A lookup that minds case will not find one under the
  // other's name.
  fields("CaptureSpeed", CaptureSpeed);
  fields("InvadeSpeed", InvadeSpeed);
  fields("RecoverSpeed", RecoverSpeed);
}

void ResourcePackagePoint::Visit(Fields& fields) {
  fields("balanceConfig", balanceConfig);
  // Visited even when useCustomConquerParams is off; the flag comes later in the list, so at this
  // point the visitor cannot yet know whether the speeds count.
  fields("customConquerParams", customConquerParams);
  fields("timer", timer);
  // The list reference itself is passed, not its elements one by one.
  fields("conquerors", conquerors);
  fields("capturingPlayer", capturingPlayer);
  fields("state", state);
  fields("useCustomConquerParams", useCustomConquerParams);
  fields("rewardSupply", rewardSupply);
  fields("rewardIndex", rewardIndex);
  fields("pointIndex", pointIndex);
  fields("zoneIndex", zoneIndex);
}

void ResourcePackagePointsManager::Visit(Fields& fields) {
  fields("config", config);
  // The three lists hold indexes of places, and each zone has its own field, so a new SpawnZone
  // would need another member and another line.
  fields("neutralPoints", neutralPoints);
  fields("zone1Points", zone1Points);
  fields("zone2Points", zone2Points);
  fields("checkpointIndex", checkpointIndex);
  fields("nextSpawnTimestampSeconds", nextSpawnTimestampSeconds);
  fields("cheatForceSpawn", cheatForceSpawn);
}

void CustomResourcePackageSpawnPoint::Visit(Fields& fields) {
  fields("pointRef", pointRef);
  fields("balanceConfig", balanceConfig);
}

// Visits only what this type declares; nothing is passed on for its Asset base.
void ResourcePackagePointBalanceConfig::Visit(Fields& fields) {
  fields("captureSpeed", captureSpeed);
  fields("invadeSpeed", invadeSpeed);
  fields("recoverSpeed", recoverSpeed);
}

void ResourcePackagePointSpawnCheckpointData::Visit(Fields& fields) {
  fields("seconds", seconds);
  // Misspelt in the member and in the string alike, so they agree; change both or neither.
  fields("tresholdScore", tresholdScore);
  fields("supply", supply);
}

void ResourcePackagePointSpawnData::Visit(Fields& fields) {
  fields("location", location);
  fields("rotationY", rotationY);
  fields("spawnZone", spawnZone);
  fields("balanceConfig", balanceConfig);
  fields("starterPackageSpawnZone", starterPackageSpawnZone);
}

// All three fields are passed even when type is None.
void ResourcePackagePointSpawnCondition::Visit(Fields& fields) {
  fields("type", type);
  fields("value", value);
  fields("score", score);
}

void ResourcePackagePointsSpawnConditionsConfig::Visit(Fields& fields) { fields("spawnConditions", spawnConditions); }

void ResourcePackagePointsManagerConfig::Visit(Fields& fields) {
  fields("pointPrototype", pointPrototype);
  fields("defaultPointBalanceConfig", defaultPointBalanceConfig);
  fields("minimumDistanceFromUnits", minimumDistanceFromUnits);
  fields("checkpoints", checkpoints);
  fields("points", points);
  // An asset reference here, although ResourcePackagePointsSpawnConditionsConfig uses the same
  // name for the vector itself. The conditions are one step further away, behind the reference.
  fields("spawnConditions", spawnConditions);
  fields("startPointPrototype", startPointPrototype);
  fields("startPointBalanceConfig", startPointBalanceConfig);
  // Same type as an element of checkpoints, so its seconds, tresholdScore and supply go through
  // the same Visit.
  fields("starterPackData", starterPackData);
}

}  // namespace game::simulation
