// Configuration of how units move, and the steps that they take by it.
#pragma once

#include "simulation/movement/movable.h"

namespace game::lockstep {
struct Transform3D;
}

namespace game::simulation {

enum class NavMeshSurface : std::int32_t { Tank, Human };

// Speeds are units a second, turns degrees a second.
struct MovementData {
  FP moveMaxSpeed;
  FP moveAcceleration;
  FP moveDeceleration;
  FP rotationMaxSpeed;
  FP rotationAcceleration;
  FP rotationDeceleration;
  FP minDecelerationSpeed;  // while it turns to its way, or something is ahead

  // With all that changes them: the card, the buffs, the general's skills and the mode of the battle.
  FP GetMaxSpeed(const Frame& frame, EntityRef entity) const;
  // Without what passes, such as buffs, skills and the haste of a retreat; and a speed with these.
  FP GetLastingMaxSpeed(const Frame& frame, EntityRef entity) const;
  static FP WithHaste(const Frame& frame, EntityRef entity, FP speed);
  FP GetRotationMaxSpeed(const Frame& frame, EntityRef entity) const;
  FP GetMoveAcceleration(const Frame& frame) const;
  FP GetMoveDeceleration(const Frame& frame) const;
  void Visit(Fields& fields);
};

// A unit during its step.
struct MovingUnit {
  Frame& frame;
  EntityRef entity;
  MovableStats& stats;
  Transform3D& transform;
};

struct MovableData : Asset {
  MovementData forwardMovement;
  MovementData backwardMovement;
  NavMeshSurface navMeshSurface = NavMeshSurface::Tank;
  FP angleOnTargetBeforeDeceleration = 10;  // degrees off its way from which it slows down

  // Changes the unit's speed and turns it for this tick; answers where that brings it.
  virtual FPVector3 CalcNewPosition(const MovingUnit& unit) const = 0;
  virtual bool CanMoveBackward(const Transform3D& transform, FPVector2 target) const = 0;

  const MovementData& MovementDataOf(bool isForward) const { return isForward ? forwardMovement : backwardMovement; }
  FP GetStoppingDistance(const Frame& frame, const MovableStats& stats) const;
  // All turns of this tick answer how many degrees are left. In reverse the back is turned to the point.
  FP RotateToLookDirection(const MovingUnit& unit) const;
  FP RotateToPoint(const MovingUnit& unit, FPVector2 point) const;
  void Visit(Fields& fields);

 protected:
  // Whether the unit turns as fast as it can with so many degrees to go; otherwise it slows down.
  virtual bool IsAtFullRotation(FP angle) const;

  FP RotateToMoveDirection(const MovingUnit& unit) const { return RotateToPoint(unit, unit.stats.moveWaypoint); }
  void ChangeMoveSpeed(const MovingUnit& unit, FP speedDesired) const;
  FP GetMoveMaxSpeed(const MovingUnit& unit) const;

 private:
  FP Rotate(const MovingUnit& unit, FPVector2 direction, bool forward) const;
};

struct HumanMovableData : MovableData {
  FP rotateAccelerationModifier = 15;
  FP percentFromMaxSpeedToUseRotationAcceleration = FP::FromRaw(21845);  // a third

  FPVector3 CalcNewPosition(const MovingUnit& unit) const override;
  bool CanMoveBackward(const Transform3D&, FPVector2) const override { return false; }
  void Visit(Fields& fields);

 protected:
  bool IsAtFullRotation(FP) const override { return true; }

 private:
  void MoveForward(const MovingUnit& unit) const;
};

struct WheeledMovableData : MovableData {
  // Targets so near, and so close to straight behind, are reached in reverse.
  FP reversedGearForTargetDistance = 30;
  FP reversedGearForTargetInAngle = 30;
  FP minSpeedPercentForMaxRotation = FP::FromRaw(13107);     // 0.2
  FP minSpeedPercentForMaxRotationBetweenWaypoint = 0.5_fp;  // before a sharp turn

  FPVector3 CalcNewPosition(const MovingUnit& unit) const override;
  bool CanMoveBackward(const Transform3D& transform, FPVector2 target) const override;
  void Visit(Fields& fields);

 private:
  void MoveForward(const MovingUnit& unit, FP angle) const;
  void MoveBackward(const MovingUnit& unit, FP angle) const;
  bool IsSharpTurnAhead(const MovingUnit& unit) const;
  bool WillStopInNavMeshHole(const MovingUnit& unit) const;
  bool IsObstacleNear(const MovingUnit& unit, bool forward) const;
};

}  // namespace game::simulation
