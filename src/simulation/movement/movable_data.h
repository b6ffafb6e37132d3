// Configuration of how units move.
#pragma once

#include "simulation/model/engine.h"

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
  void Visit(Fields& fields);
};

struct MovableData : Asset {
  MovementData forwardMovement;
  MovementData backwardMovement;
  NavMeshSurface navMeshSurface = NavMeshSurface::Tank;
  FP angleOnTargetBeforeDeceleration = 10;  // degrees off its way from which it slows down
  void Visit(Fields& fields);
};

struct HumanMovableData : MovableData {
  FP rotateAccelerationModifier = 15;
  FP percentFromMaxSpeedToUseRotationAcceleration = FP::FromRaw(21845);
  void Visit(Fields& fields);
};

struct WheeledMovableData : MovableData {
  // Targets so near, and so close to straight behind, are reached in reverse.
  FP reversedGearForTargetDistance = 30;
  FP reversedGearForTargetInAngle = 30;
  FP minSpeedPercentForMaxRotation = FP::FromRaw(13107);
  FP minSpeedPercentForMaxRotationBetweenWaypoint = 0.5_fp;  // before a sharp turn
  void Visit(Fields& fields);
};

}  // namespace game::simulation
