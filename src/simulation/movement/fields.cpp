// The lists of fields of this folder's records, and the collections that components begin with.
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/movement/formation_data.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movable_data.h"
#include "simulation/movement/movement_cheats.h"
#include "simulation/movement/squads_group.h"

namespace game::simulation {

// The text is the field's name in data. Data with a name that isn't listed is refused, so renaming
// one here means changing the data as well.
void ForbiddenZone::Visit(Fields& fields) { fields("radius", radius); }

void FormationInfo::Visit(Fields& fields) {
  fields("type", type);
  fields("maxDistanceBetweenSquads", maxDistanceBetweenSquads);
  fields("minDistanceBetweenSquads", minDistanceBetweenSquads);
}

// Both the size and the formations may be left out of data; a field that isn't named keeps the
// value it had.
void FormationData::Visit(Fields& fields) {
  fields("groupSize", groupSize);
  fields("formations", formations);
}

// `position` and `Positions` are two separate fields. The second is a collection, which Prepare
// allocates together with `Squads`.
void FormationTestData::Visit(Fields& fields) {
  fields("directionFrom", directionFrom);
  fields("formationMiddle", formationMiddle);
  fields("position", position);
  fields("Positions", Positions);
  fields("Squads", Squads);
}

void Movement::Visit(Fields& fields) {
  fields("moveSpeed", moveSpeed);
  fields("moveSpeedMaxFactor", moveSpeedMaxFactor);
  fields("rotationSpeed", rotationSpeed);
}

// A member added to the struct has to be listed here too, or data can't set it.
void MovableStats::Visit(Fields& fields) {
  fields("moveTarget", moveTarget);
  fields("moveWaypoint", moveWaypoint);
  fields("lookDirection", lookDirection);
  fields("moveDirection", moveDirection);
  fields("lastCheckedPosition", lastCheckedPosition);
  fields("movement", movement);
  fields("moveTargetRecheckTimer", moveTargetRecheckTimer);
  fields("stuckTimer", stuckTimer);
  fields("state", state);
  fields("moveTargetChanged", moveTargetChanged);
  fields("moveBackward", moveBackward);
}

// `stats` counts as one field at this level, so its own fields lie one level deeper in data.
void Movable::Visit(Fields& fields) {
  fields("assetMovable", assetMovable);
  fields("stats", stats);
  fields("isFrozen", isFrozen);
  fields("disabled", disabled);
  fields("isInitialized", isInitialized);
}

// RuntimeConfig holds these switches and peers exchange that record, so the order of the lines
// must be the same on every device. Moving one would make another device read its value into a
// different switch.
void MovementCheats::Visit(Fields& fields) {
  fields("IsStuckRegistrationOn", IsStuckRegistrationOn);
  fields("IsNavmeshCorrectionOn", IsNavmeshCorrectionOn);
  fields("UseStoppingDistanceInsteadOfAvoidanceRadius", UseStoppingDistanceInsteadOfAvoidanceRadius);
  fields("UseCustomFormationCreation", UseCustomFormationCreation);
  fields("DisableMovementForCustomFormation", DisableMovementForCustomFormation);
  fields("EnableSpawnPointCorrection", EnableSpawnPointCorrection);
}

void MovementData::Visit(Fields& fields) {
  fields("moveMaxSpeed", moveMaxSpeed);
  fields("moveAcceleration", moveAcceleration);
  fields("moveDeceleration", moveDeceleration);
  fields("rotationMaxSpeed", rotationMaxSpeed);
  fields("rotationAcceleration", rotationAcceleration);
  fields("rotationDeceleration", rotationDeceleration);
  fields("minDecelerationSpeed", minDecelerationSpeed);
}

void MovableData::Visit(Fields& fields) {
  fields("forwardMovement", forwardMovement);
  fields("backwardMovement", backwardMovement);
  fields("navMeshSurface", navMeshSurface);
  fields("angleOnTargetBeforeDeceleration", angleOnTargetBeforeDeceleration);
}

// The fields of the base come first. Without that call, data for a human that names
// forwardMovement or navMeshSurface would be refused as having an unknown field.
void HumanMovableData::Visit(Fields& fields) {
  MovableData::Visit(fields);
  fields("rotateAccelerationModifier", rotateAccelerationModifier);
  fields("percentFromMaxSpeedToUseRotationAcceleration", percentFromMaxSpeedToUseRotationAcceleration);
}

// Builds on the base in the same way, so data for wheels may mix the common fields with the four
// that follow.
void WheeledMovableData::Visit(Fields& fields) {
  MovableData::Visit(fields);
  fields("reversedGearForTargetDistance", reversedGearForTargetDistance);
  fields("reversedGearForTargetInAngle", reversedGearForTargetInAngle);
  fields("minSpeedPercentForMaxRotation", minSpeedPercentForMaxRotation);
  fields("minSpeedPercentForMaxRotationBetweenWaypoint", minSpeedPercentForMaxRotationBetweenWaypoint);
}

// The leader is listed with the values that the group shares, so one visit covers the whole
// record.
void SquadsGroup::Visit(Fields& fields) {
  fields("direction", direction);
  fields("positionOffset", positionOffset);
  fields("maxSpeed", maxSpeed);
  fields("leader", leader);
}

void SquadMovementIdlingTime::Visit(Fields& fields) {
  fields("seconds", seconds);
  fields("previousPosition", previousPosition);
}

// Makes both collections when the component begins, so that code can resolve and fill them at
// once. A collection that was never allocated resolves to nothing, not to an empty one.
void FormationTestData::Prepare(Frame& frame) {
  frame.Allocate(Positions);
  frame.Allocate(Squads);
}

}  // namespace game::simulation
