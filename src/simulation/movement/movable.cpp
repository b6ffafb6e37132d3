#include "simulation/movement/movable.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

void TrySetMoveTarget(Frame& frame, EntityRef entity, FPVector3 moveTarget) {
  auto* const movable = frame.Get<Movable>(entity);
  if (!movable || movable->stats.moveTarget == moveTarget.XZ()) return;
  movable->stats.moveTarget = moveTarget.XZ();
  movable->stats.moveTargetChanged = true;
  frame.Signal(&ISignalOnMoveTargetChanged::OnMoveTargetChanged, entity, moveTarget.XZ());
}

void TryStopMove(Frame& frame, EntityRef entity) {
  if (auto* const movable = frame.Get<Movable>(entity)) movable->stats.RequestStop();
}

void TrySetLookDirection(Frame& frame, EntityRef entity, FPVector3 direction) {
  if (auto* const movable = frame.Get<Movable>(entity)) movable->stats.lookDirection = direction.XZ();
}

void TrySetLookTarget(Frame& frame, EntityRef entity, FPVector3 lookPosition) {
  if (const auto* const transform = frame.Get<Transform3D>(entity))
    TrySetLookDirection(frame, entity, lookPosition - transform->position);
}

}  // namespace game::simulation
