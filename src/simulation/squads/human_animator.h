// The stances of soldiers.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "simulation/model/engine.h"
#include "simulation/model/flags.h"

namespace game::simulation {

struct HumanAnimatorData;

enum class MovableShape : std::int32_t { None = 0, Stand = 1, Crouch = 2, Prone = 4 };
constexpr bool IsFlags(MovableShape) { return true; }

enum class HumanAnimationState : std::int32_t { Idle, Aim, Repair };

struct HumanAnimator {
  AssetRef<HumanAnimatorData> assetRef;
  FP shapeChangeTimer;  // seconds left of a change or of taking aim
  MovableShape shape = MovableShape::None;
  MovableShape shapesEnabled = MovableShape::None;
  HumanAnimationState state = HumanAnimationState::Idle;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

struct ShapeData : Asset {
  ShapeConfig shape;
  void Visit(Fields& fields);
};

struct HumanAnimatorData : Asset {
  bool standingPoseEnabled = true;
  AssetRef<ShapeData> standingShape;
  bool standingPoseCanShoot = false;
  FP shapeChangeTimeToStand = 0.25_fp;
  FP lyingToStandTime = 0.5_fp;

  bool crouchPoseEnabled = true;
  AssetRef<ShapeData> crouchingShape;
  FP crouchChance = 0.5_fp;  // when hit
  bool crouchPoseCanShoot = true;
  FP shapeChangeTimeToCrouch = 0.25_fp;

  // Soldiers may lie down when their health falls past either share of its maximum.
  bool lyingPoseEnabled = true;
  bool lyingPoseCanShoot = true;
  FP lyingChance1 = 0.5_fp;
  FP lyingChance1Health = 0.5_fp;
  FP lyingChance2 = 0.75_fp;
  FP lyingChance2Health = 0.25_fp;
  AssetRef<ShapeData> lyingShape;

  FP AimDelay = 1;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
