/*
 * Describes the deployment configuration to a Fields object, one name and one reference at a time.
 * UnitDeploymentData hands over its two modes, and each Mode hands over its weapon, movement,
 * spawn and requirement settings. Those nested structs have a Visit of the same form, so each
 * level names only its own members.
 */
#include "simulation/covers/unit_deployment_data.h"

#include "platform/core/fields.h"

namespace game::simulation {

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

// Both modes go through this one function, so a field that is added to Mode is listed once and
// holds for the default and the deployed mode alike.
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

}  // namespace game::simulation
