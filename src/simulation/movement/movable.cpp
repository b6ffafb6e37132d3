/*
 * Takes orders to go, stop and look, and stores them in a unit's MovableStats without moving it. A
 * new target is marked by moveTargetChanged and announced by a signal, while a stop only changes
 * the state and leaves the speed as it is.
 */
#include "simulation/movement/movable.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

void TrySetMoveTarget(Frame& frame, EntityRef entity, FPVector3 moveTarget) {
  auto* const movable = frame.Get<Movable>(entity);
  if (!movable) return;
  auto& stats = movable->stats;
  // A unit that is about to stop on its way there sets out again.
  const bool isStopping = stats.state == State::Stop && stats.movement.moveSpeed != 0;
  if (stats.moveTarget == moveTarget.XZ() && !isStopping) return;
  // Target and flag are set before the signal, so its receivers already find the new values in the
  // component.
  stats.moveTarget = moveTarget.XZ();
  stats.moveTargetChanged = true;
  frame.Signal(&ISignalOnMoveTargetChanged::OnMoveTargetChanged, entity, moveTarget.XZ());
}

void TryStopMove(Frame& frame, EntityRef entity) {
  auto* const movable = frame.Get<Movable>(entity);
  if (!movable) return;
  movable->stats.GiveUp();
  // It doesn't set out for a new target either.
  const auto* const transform = frame.Get<Transform3D>(entity);
  // A target that was already taken up stays as it is. Only a pending one is replaced, by the
  // unit's own position, and no signal is sent for that.
  if (!transform || !movable->stats.moveTargetChanged) return;
  movable->stats.moveTarget = transform->position.XZ();
  movable->stats.moveTargetChanged = false;
}

void TrySetLookDirection(Frame& frame, EntityRef entity, FPVector3 direction) {
  // The length doesn't matter, as the turn normalizes it. A zero direction makes the unit keep its
  // facing.
  if (auto* const movable = frame.Get<Movable>(entity)) movable->stats.lookDirection = direction.XZ();
}

void TrySetLookTarget(Frame& frame, EntityRef entity, FPVector3 lookPosition) {
  // The direction is worked out once, from where the unit is now, and doesn't follow it when it
  // moves on.
  if (const auto* const transform = frame.Get<Transform3D>(entity))
    TrySetLookDirection(frame, entity, lookPosition - transform->position);
}

void Movement::Visit(Fields& fields) {
  fields("moveSpeed", moveSpeed);
  fields("moveSpeedMaxFactor", moveSpeedMaxFactor);
  fields("rotationSpeed", rotationSpeed);
}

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

void Movable::Visit(Fields& fields) {
  fields("assetMovable", assetMovable);
  fields("stats", stats);
  fields("isFrozen", isFrozen);
  fields("disabled", disabled);
  fields("isInitialized", isInitialized);
}

}  // namespace game::simulation
