// The lists of fields of this folder's records, and the collections that components begin with.
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/human_animator.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

// This is running state: UnitDelayedAppearSystem fills in assetConf when the component is added
// and lets currentTime grow with each update, whereas the curves and their data below are
// configuration.
void DelayedAppearingUnit::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("currentTime", currentTime);
  fields("targetPoint", targetPoint);
  fields("index", index);
  fields("state", state);
}

void DelayedAppearingAnimationCurve::Visit(Fields& fields) {
  fields("spawnCurveX", spawnCurveX);
  fields("spawnCurveY", spawnCurveY);
  fields("spawnCurveZ", spawnCurveZ);
  // Runs on the same clock as the curves. With a value of 3, the state turns to Landing on the
  // first tick whose time is above 3, while the curves go on to their own ends.
  fields("landingStartSec", landingStartSec);
}

void DelayedAppearingData::Visit(Fields& fields) {
  // The position in this list is matched with the unit's index, so reordering the entries gives
  // units other paths, and the first entry also serves units beyond the end.
  fields("curvesByUnitIndex", curvesByUnitIndex);
  fields("inverseXZ", inverseXZ);
  fields("stopUpdateLookAfterSec", stopUpdateLookAfterSec);
}

void HumanAnimator::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("shapeChangeTimer", shapeChangeTimer);
  fields("shape", shape);
  // A set of flags, while shape holds the one current stance. Standing is 1, crouching 2 and prone
  // 4, so a soldier who may stand and crouch has 3 here.
  fields("shapesEnabled", shapesEnabled);
  fields("state", state);
}

void ShapeData::Visit(Fields& fields) { fields("shape", shape); }

// Members that a visitor leaves untouched keep the defaults of the header, for example a
// crouchChance of 0.5 and an AimDelay of 1.
void HumanAnimatorData::Visit(Fields& fields) {
  fields("standingPoseEnabled", standingPoseEnabled);
  fields("standingShape", standingShape);
  fields("standingPoseCanShoot", standingPoseCanShoot);
  fields("shapeChangeTimeToStand", shapeChangeTimeToStand);
  fields("lyingToStandTime", lyingToStandTime);
  fields("crouchPoseEnabled", crouchPoseEnabled);
  fields("crouchingShape", crouchingShape);
  fields("crouchChance", crouchChance);
  fields("crouchPoseCanShoot", crouchPoseCanShoot);
  fields("shapeChangeTimeToCrouch", shapeChangeTimeToCrouch);
  fields("lyingPoseEnabled", lyingPoseEnabled);
  fields("lyingPoseCanShoot", lyingPoseCanShoot);
  // Each chance belongs to the health share of the same number. A hit that takes health from 0.6
  // to 0.2 of its maximum passes both default shares, 0.5 and 0.25, and the first pair is then
  // used.
  fields("lyingChance1", lyingChance1);
  fields("lyingChance1Health", lyingChance1Health);
  fields("lyingChance2", lyingChance2);
  fields("lyingChance2Health", lyingChance2Health);
  fields("lyingShape", lyingShape);
  // SetState loads this into shapeChangeTimer on entering any state but Idle, so it delays
  // repairing as well as aiming.
  fields("AimDelay", AimDelay);
}

void SpawnPoint::Visit(Fields& fields) {
  fields("type", type);
  fields("wasSpawned", wasSpawned);
}

void TimeResourcePrice::Visit(Fields& fields) {
  fields("supply", supply);
  fields("time", time);
}

void RecruitConfig::SquadInfo::Visit(Fields& fields) {
  fields("idHashcode", idHashcode);
  fields("tier", tier);
  fields("price", price);
  fields("squadAsset", squadAsset);
  fields("descriptionAsset", descriptionAsset);
}

void RecruitConfig::Visit(Fields& fields) { fields("info", info); }

void RecruiterConfig::SquadsInfo::Visit(Fields& fields) { fields("squads", squads); }

void RecruiterConfig::Visit(Fields& fields) { fields("info", info); }

void Recruiter::Visit(Fields& fields) {
  fields("config", config);
  fields("rallyPoint", rallyPoint);
  fields("spawnPoint", spawnPoint);
  fields("spawnRotation", spawnRotation);
  // This and the next three are the collections that Prepare allocates; a further collection needs
  // a line there as well as here.
  fields("recruits", recruits);
  fields("recruitCooldowns", recruitCooldowns);
  fields("recruitTeampointsPriceCache", recruitTeampointsPriceCache);
  fields("recruitHashIndexes", recruitHashIndexes);
  fields("globalSpawn", globalSpawn);
}

void Squad::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  // Resolved through the frame before its entries can be read, as SquadDelayedAppearCheckSystem
  // does.
  fields("units", units);
  fields("leader", leader);
  fields("health", health);
  fields("maxHealth", maxHealth);
  fields("lastDamageTime", lastDamageTime);
  fields("lastFireTime", lastFireTime);
  fields("recruitTime", recruitTime);
  fields("teamPointsPerUnit", teamPointsPerUnit);
  fields("activeCommandPosition", activeCommandPosition);
  fields("activeCommandLookDirection", activeCommandLookDirection);
  fields("activeCommandAttackArea", activeCommandAttackArea);
  fields("activeCommandTarget", activeCommandTarget);
  fields("activeCommand", activeCommand);
  fields("unitsCount", unitsCount);
  fields("tier", tier);
  fields("createdBySkill", createdBySkill);
  fields("isAlive", isAlive);
  fields("restoreRequested", restoreRequested);
}

void RankExperience::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("rank", rank);
  fields("rankExperience", rankExperience);
}

void SquadData::Visit(Fields& fields) {
  fields("Units", Units);
  fields("TeamPointsCost", TeamPointsCost);
  fields("UnitType", UnitType);
  fields("metaConnector", metaConnector);
  fields("isTargetedSpawn", isTargetedSpawn);
  // Where this finds no asset, UnitDelayedAppearSystem::OnAdded returns before it touches the
  // unit, which then neither flies in nor loses its movement.
  fields("delayedAppearingDataRef", delayedAppearingDataRef);
  fields("AttackPriority", AttackPriority);
  fields("RepairPriority", RepairPriority);
}

void UnitData::Visit(Fields& fields) { fields("AgroRange", AgroRange); }

void RankInfo::Visit(Fields& fields) {
  fields("ExperienceToNextLevel", ExperienceToNextLevel);
  fields("ExperienceForKill", ExperienceForKill);
  fields("MaxHpBuff", MaxHpBuff);
  fields("SpreadDecrease", SpreadDecrease);
  fields("AdditionalDamage", AdditionalDamage);
}

void RankExperienceData::Visit(Fields& fields) { fields("rankInfo", rankInfo); }

void UnitIds::Visit(Fields& fields) { fields("Ids", Ids); }

void Unit::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("type", type);
  // The link back to the squad. UnitDelayedAppearSystem::OnAdded follows it to reach the team and
  // the SquadData, so it has to be set before DelayedAppearingUnit is added.
  fields("squad", squad);
  fields("squadIndex", squadIndex);
  fields("state", state);
  fields("isAlive", isAlive);
}

void MetaInfo::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

// Has the same field name as MetaInfo but is a type of its own, so an entry's name identifies it
// only together with the record that it belongs to.
void MetaModifiersIdHash::Visit(Fields& fields) { fields("idHashcode", idHashcode); }

// The collections get their storage from the frame, not from the component, so this has to run
// before the first of them is used.
void Recruiter::Prepare(Frame& frame) {
  frame.Allocate(recruits);
  frame.Allocate(recruitCooldowns);
  frame.Allocate(recruitTeampointsPriceCache);
  frame.Allocate(recruitHashIndexes);
}

}  // namespace game::simulation
