// Turrets, which carry a weapon and turn it to its target.
#pragma once

#include "platform/lockstep/transform.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct TurretData;
struct WeaponData;

// On the weapon's entity. Angles are degrees.
struct Turret {
  AssetRef<TurretData> assetConf;
  EntityRef parentEntity;
  FPVector3 firePointLocalPosition;
  FP barrelRotation;                   // 0 is level, negative is up
  FPQuaternion identityLocalRotation;  // at rest
  Transform3D localTransform3D;
  Transform3D parentTransform3D;  // as it was last looked up

  FPVector3 WorldPosition() const { return parentTransform3D.ToWorld(localTransform3D.position); }
  FPQuaternion WorldRotation() const { return parentTransform3D.rotation * localTransform3D.rotation; }
  FPVector3 FirePointWorldPosition() const;
  // Looks up the parent, and takes the turret's entity along.
  void UpdateTransform(Frame& frame, EntityRef self);
  void Visit(Fields& fields);
};

enum class ParentedTo : std::int32_t { Body, MainTurret };

// A weapon that an entity gets, with its turret.
struct TurretSpawn {
  AssetRef<TurretData> assetConf;
  AssetRef<WeaponData> weaponAssetConf;
  FPVector3 localPosition;  // in the space of the entity
  FP yAxisRotation;
  FP turretLength;
  ParentedTo parentedTo = ParentedTo::Body;
  std::int32_t reserved = 0;
  void Visit(Fields& fields);
};

struct TurretData : Asset {
  FP TurretTurnRate;  // degrees a second
  FP BarrelTurnRate;
  bool LimitTraverse = false;
  FP LeftTraverse;
  FP RightTraverse;
  FP TargetingAngleErrorMax;  // within which it is on target
  FP BarrelMinAngle;          // for a target beside it
  FP BarrelMaxAngle;          // for one at the end of its range

  struct Aim {
    bool isOnTarget;
    FP angle;  // that the turret still has to turn
  };
  // Both turn as far as they can in this tick.
  Aim RotateToTarget(const Frame& frame, Turret& turret, FPVector3 aimPoint, FP fireRange, bool isMortarMode) const;
  void RotateToIdle(const Frame& frame, Turret& turret) const;

  void Visit(Fields& fields);

 protected:
  struct BarrelAngles {
    FP near, far;
  };
  virtual BarrelAngles GetBarrelAngles(bool /*isMortarMode*/) const { return {BarrelMinAngle, BarrelMaxAngle}; }

 private:
  void RotateTurret(Turret& turret, FPQuaternion goal, FP maxAngle) const;
};

// A turret that can also shoot over what hides the target.
struct ArtilleryTurretData : TurretData {
  FP BarrelMinAngleMortar;
  FP BarrelMaxAngleMortar;
  void Visit(Fields& fields);

 protected:
  BarrelAngles GetBarrelAngles(bool isMortarMode) const override;
};

}  // namespace game::simulation
