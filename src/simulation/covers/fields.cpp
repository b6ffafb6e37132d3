// The lists of fields of this folder's records.
#include "platform/core/fields.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/cover_data.h"
#include "simulation/covers/repair_behaviour.h"
#include "simulation/covers/repairer.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_data.h"

namespace game::simulation {

void CoverSlot::Visit(Fields& fields) {
  // Relative to the cover, as is an entry point: a slot at {0, 2, 1} in a house at {20, 1, 20}
  // puts its unit at {20, 3, 21}.
  fields("position", position);
  fields("angle", angle);
  fields("unitRef", unitRef);
}

void Cover::Visit(Fields& fields) {
  fields("coverData", coverData);
  fields("entryPoints", entryPoints);
  fields("slots", slots);
  fields("squad", squad);
  // Counts squads, while slots are for single units; a house with two slots and a capacity of 1 is
  // full with one squad.
  fields("squadCapacity", squadCapacity);
  fields("disableUnitsAttack", disableUnitsAttack);
  fields("hideUnits", hideUnits);
  fields("isIgnoredByAI", isIgnoredByAI);
}

// Kept on the squad, so one flag tells whether it is inside as a whole.
void Coverable::Visit(Fields& fields) {
  fields("cover", cover);
  fields("isInCover", isInCover);
}

void CoverData::Kvp::Visit(Fields& fields) {
  // Compared with the asset id of the shooter's main weapon. The first match is used, so a second
  // entry with the same key has no effect.
  fields("Key", Key);
  fields("Value", Value);
}

void CoverData::Visit(Fields& fields) {
  fields("brokenCover", brokenCover);
  fields("prohibitedWeapons", prohibitedWeapons);
  // Applies when the shooter has no main weapon or the list below has no entry for it.
  fields("defaultDamageAbsorption", defaultDamageAbsorption);
  fields("damageAbsorption", damageAbsorption);
  fields("MinimapIcon", MinimapIcon);
}

void Repairer::Visit(Fields& fields) {
  fields("assetConfig", assetConfig);
  fields("target", target);
  // SetTarget writes it together with the target, but ClearTarget leaves it, so the next search
  // can begin with the squad last repaired.
  fields("targetSquad", targetSquad);
  // Worked out anew in each update of RepairerSystem, up to the edge of the target's obstacle; it
  // is FP::kMax when the target has no transform.
  fields("targetDistance", targetDistance);
  // Falls below zero while no repair succeeds, which does no harm since the system tests only
  // whether it is above zero.
  fields("reloadDelay", reloadDelay);
  fields("repairing", repairing);
  fields("automatic", automatic);
  fields("enabled", enabled);
  fields("ignoreLineOfSightOnFire", ignoreLineOfSightOnFire);
}

void RepairerData::Visit(Fields& fields) {
  fields("repairEffect", repairEffect);
  // The buff lasts for the shorter of this and repairReloadDelay: with 5 and 3 it would run for 3
  // seconds.
  fields("repairEffectTime", repairEffectTime);
  // A base value that GetRepairRange puts the repairer's modifiers on, while autoRepairRange is
  // used as it stands.
  fields("repairRadius", repairRadius);
  fields("repairReloadDelay", repairReloadDelay);
  // The quiet time must be longer than this, as an equal one still counts as a fight.
  fields("repairDamageLockdown", repairDamageLockdown);
  fields("autoRepairRange", autoRepairRange);
}

void UnitDeployment::Visit(Fields& fields) {
  fields("settings", settings);
  fields("deploymentTimer", deploymentTimer);
  fields("deploymentCooldownLeft", deploymentCooldownLeft);
  fields("deployed", deployed);
  fields("isDeploying", isDeploying);
}

void DeployedSquadDelayedRetreat::Visit(Fields& fields) {
  fields("lookDirection", lookDirection);
  // Becomes the position of the squad's retreat order once the delay is over.
  fields("target", target);
}

void UnitDeploymentData::WeaponSettings::Visit(Fields& fields) {
  fields("weaponIndex", weaponIndex);
  fields("disabled", disabled);
  fields("weaponDataRef", weaponDataRef);
  fields("turretDataRef", turretDataRef);
}

void UnitDeploymentData::MovementSettings::Visit(Fields& fields) {
  fields("disabled", disabled);
  fields("movableDataRef", movableDataRef);
}

void UnitDeploymentData::EntityToSpawn::Visit(Fields& fields) {
  fields("entityPrototypeRefToSpawn", entityPrototypeRefToSpawn);
  fields("offset", offset);
}

void UnitDeploymentData::AutoDeployRequirements::Visit(Fields& fields) {
  fields("deployCooldown", deployCooldown);
  fields("requiredMaxHealth", requiredMaxHealth);
}

void UnitDeploymentData::Mode::Visit(Fields& fields) {
  fields("unitDataAssetRef", unitDataAssetRef);
  fields("weaponsSettings", weaponsSettings);
  fields("movementSettings", movementSettings);
  fields("viewRangeDataRef", viewRangeDataRef);
  fields("damageableDataRef", damageableDataRef);
  fields("entityToSpawnData", entityToSpawnData);
  fields("shapeConfig", shapeConfig);
  fields("instantReloadAfterDeployment", instantReloadAfterDeployment);
  fields("isManualDeployEnabled", isManualDeployEnabled);
  fields("requirements", requirements);
}

void UnitDeploymentData::Visit(Fields& fields) {
  fields("deploymentTimeSeconds", deploymentTimeSeconds);
  fields("defaultMode", defaultMode);
  fields("deployedMode", deployedMode);
  fields("canRetreatWhileDeployed", canRetreatWhileDeployed);
}

void PassiveAIAction_SaveSquadCoverDestination::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SaveSquadExitDoor::Visit(Fields& fields) { fields("Key", Key); }

void PassiveAIAction_SetHumanShape::Visit(Fields& fields) {
  fields("Shape", Shape);
  fields("State", State);
}

void PassiveAIAction_SetHumanShapePermission::Visit(Fields& fields) {
  fields("Crouch", Crouch);
  fields("Prone", Prone);
}

void IsNearToCoverDecision::Visit(Fields& fields) {
  fields("sqrDistance", sqrDistance);
  fields("Destination", Destination);
}

void PassiveAIAction_IdleRepairer::Visit(Fields& fields) {
  // Held against the time of the unit's state machine agent; from then on AutoRangeAdd widens the
  // search, unless a leader has a conquered point.
  fields("LastDamageTimeAutoCheck", LastDamageTimeAutoCheck);
  fields("AutoRangeAdd", AutoRangeAdd);
  // Added for members, not for the leader.
  fields("TargetSearchRange", TargetSearchRange);
}

void PassiveAIAction_RepairIdle::Visit(Fields& fields) {
  // Beyond the maximum a member is sent back to a place at the default distance from its leader.
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_RepairMember::Visit(Fields& fields) {
  // Works as a leash here too, but a member called back keeps its ordered target.
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

}  // namespace game::simulation
