// The movement of a unit. Positions and directions lie on the ground: x, and z as y.
#pragma once

#include "simulation/model/engine.h"
#include "simulation/model/flags.h"

namespace game::simulation {

struct MovableData;

enum class State : std::int32_t { Stop, Moving };

// Why a unit can neither move nor turn.
enum class FrozenBy : std::int32_t { None = 0, LockdownDeBuff = 1, Animation = 2 };
constexpr bool IsFlags(FrozenBy) { return true; }

struct Movement {
  FP moveSpeed;           // along the unit's own axis; negative in reverse
  FP moveSpeedMaxFactor;  // of the configured speed
  FP rotationSpeed;       // degrees a second, to the right
  void Visit(Fields& fields);
};

struct MovableStats {
  static constexpr FPVector2 kInvalidWaypoint{-1000, -1000};

  FPVector2 moveTarget;  // where it was ordered to go
  FPVector2 moveWaypoint;
  FPVector2 lookDirection;  // while it stands; zero for any
  FPVector2 moveDirection;
  FPVector2 lastCheckedPosition;
  Movement movement;
  FP moveTargetRecheckTimer;
  FP stuckTimer;  // seconds for which something has been in the way
  State state = State::Stop;
  Bool32 moveTargetChanged;  // and the change hasn't been handled yet
  Bool32 moveBackward;
  std::int32_t reserved = 0;

  bool IsMoving() const { return movement.moveSpeed != 0 || state != State::Stop; }
  bool IsWaypointInvalid() const { return moveWaypoint == kInvalidWaypoint; }
  bool IsStuck() const { return stuckTimer > 0; }
  void RequestStop() { state = State::Stop; }
  // Stops for good, also where it was only waiting for its way to clear.
  void GiveUp() {
    RequestStop();
    stuckTimer = 0;
  }
  void Visit(Fields& fields);
};

struct Movable {
  AssetRef<MovableData> assetMovable;
  MovableStats stats;
  FrozenBy isFrozen = FrozenBy::None;
  Bool32 disabled;
  Bool32 isInitialized;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

// Sets a unit's target. Entities that can't move aren't changed.
void TrySetMoveTarget(Frame& frame, EntityRef entity, FPVector3 moveTarget);
void TryStopMove(Frame& frame, EntityRef entity);
void TrySetLookDirection(Frame& frame, EntityRef entity, FPVector3 direction);
void TrySetLookTarget(Frame& frame, EntityRef entity, FPVector3 lookPosition);

}  // namespace game::simulation
