/*
 * Keeps an entity's weapons and its aim together. The weapons are built from a list of spawns, the
 * first of which gives the main weapon, and each is an entity of its own with a transform, a
 * weapon and a turret. SetTarget records the new aim, an entity or a place, in the damager; the
 * weapons take it over when UpdateWeaponsTarget is called. In the same way, new spawns have no
 * effect until ReInitializeWeapons destroys the old weapons and builds the new ones.
 */
#include "simulation/weapons/damager.h"

#include <ranges>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/combat/events.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// Fills the turret and the weapon as local values and sets them on the new entity at the end. An
// empty mainWeapon means that this is the first weapon, which makes it the main one.
EntityRef CreateWeapon(Frame& frame, EntityRef owner, EntityRef mainWeapon, const TurretSpawn& spawn) {
  const auto entity = frame.Create();
  const auto* const ownerTransform = frame.Get<Transform3D>(owner);
  const auto identity = FPQuaternion::Yaw(spawn.yAxisRotation);
  Turret turret{.assetConf = spawn.assetConf,
                .parentEntity = owner,
                .firePointLocalPosition = FPVector3::Forward() * spawn.turretLength,
                .identityLocalRotation = identity,
                .localTransform3D = {spawn.localPosition, identity},
                .parentTransform3D = ownerTransform ? *ownerTransform : Transform3D()};
  if (const auto* const main = frame.Get<Transform3D>(mainWeapon); main && spawn.parentedTo == ParentedTo::MainTurret) {
    turret.parentEntity = mainWeapon;
    // The spawn position is relative to the owner, so it goes through the world into the main
    // weapon's space. With nothing rotated, the owner at (10, 0, 0) and the main weapon at (10, 2,
    // 0), a position of (0, 3, 0) becomes (0, 1, 0). This needs the owner's transform, which the
    // next line replaces.
    turret.localTransform3D.position = main->ToLocal(turret.parentTransform3D.ToWorld(spawn.localPosition));
    turret.parentTransform3D = *main;
  }
  Weapon weapon{.assetConfId = spawn.weaponAssetConf,
                .entity = entity,
                .owner = owner,
                .isMain = !mainWeapon,
                .checkParabola = dynamic_cast<const ArtilleryTurretData*>(frame.Find(spawn.assetConf)) != nullptr};
  // Must run before the weapon is set on the entity, so that what OnInit changes is stored with
  // it.
  if (const auto* const data = frame.Find(spawn.weaponAssetConf)) data->OnInit(weapon);
  frame.Set(entity, Transform3D{turret.WorldPosition(), turret.WorldRotation()});
  frame.Set(entity, weapon);
  frame.Set(entity, turret);
  return entity;
}

}  // namespace

FP Damager::GetFireRange(const Frame& frame) const {
  const auto* const weapon = frame.Get<Weapon>(mainWeaponEntity);
  return weapon ? weapon->GetFireRange(frame) : 0;
}

bool Damager::IsTargetInSight(const Frame& frame) const {
  const auto* const weapon = frame.Get<Weapon>(mainWeaponEntity);
  return targetInLineOfSight || (weapon && weapon->checkParabola);
}

void Damager::SetTarget(Frame& frame, EntityRef newTarget) {
  // Has to come before the position is reset: ClearTarget passes over the weapons when there is
  // neither a target nor a place.
  if (targetPosition != FPVector3()) ClearTarget(frame, DamagerClearTargetOptions::Weapons);
  targetPosition = {};
  // The same target again keeps its squad and the known line of sight, and asks for no new check.
  if (newTarget == target) return;
  const auto* const unit = frame.Get<Unit>(newTarget);
  target = newTarget;
  targetSquad = unit ? unit->squad : EntityRef();
  targetParamsNeedUpdate = true;
}

void Damager::SetTarget(FPVector3 areaPoint) {
  if (areaPoint != targetPosition) targetParamsNeedUpdate = true;
  target = targetSquad = {};
  targetPosition = areaPoint;
}

void Damager::ClearTarget(Frame& frame, DamagerClearTargetOptions options) {
  if (target || targetPosition != FPVector3())
    for (const auto entity : frame.Resolve(weapons)) {
      // Weapons is 6, which is 2 + 4, so it matches both kinds. Damager alone is 1 and leaves the
      // weapons as they are.
      const auto kind =
          entity == mainWeaponEntity ? DamagerClearTargetOptions::MainWeapon : DamagerClearTargetOptions::SubWeapon;
      if (auto* const weapon = frame.Get<Weapon>(entity); weapon && HasAny(options, kind)) weapon->ClearTarget();
    }
  if (!HasAny(options, DamagerClearTargetOptions::Damager)) return;
  target = {};
  targetPosition = {};
  targetInLineOfSight = false;
  targetParamsNeedUpdate = false;
}

void Damager::UpdateWeaponsTarget(Frame& frame, bool mainWeaponOnly) const {
  for (const auto entity : frame.Resolve(weapons))
    if (auto* const weapon = frame.Get<Weapon>(entity); weapon && (!mainWeaponOnly || entity == mainWeaponEntity))
      weapon->SetTarget(target, targetPosition);
}

void Damager::ReplaceWeaponSpawns(Frame& frame, std::span<const TurretSpawn> spawns) {
  const auto list = frame.Allocate(weaponSpawns);
  list.Clear();
  for (const auto& spawn : spawns) list.Add(spawn);
}

void Damager::ReInitializeWeapons(Frame& frame, EntityRef self) {
  // Finds the entities through the old list, so it must run before the list is cleared.
  DestroyWeapons(frame);
  const auto list = frame.Allocate(weapons);
  list.Clear();
  // Emptied so that the first spawn becomes the main weapon; the later ones get it as a possible
  // parent.
  mainWeaponEntity = {};
  for (const auto& spawn : frame.Resolve(weaponSpawns)) {
    const auto weapon = CreateWeapon(frame, self, mainWeaponEntity, spawn);
    if (!mainWeaponEntity) mainWeaponEntity = weapon;
    list.Add(weapon);
  }
  frame.Raise<EventOnDamagerWeaponsChanged>(self);
}

void Damager::DestroyWeapons(Frame& frame) const {
  // Goes backwards so that weapons parented to the main one are destroyed before it. The list
  // itself keeps its references until ReInitializeWeapons clears it.
  for (const auto weapon : std::views::reverse(frame.Resolve(weapons))) frame.Destroy(weapon);
}

DamagerTargetSearchRequest DamagerTargetSearchRequest::Default(EntityRef unit, EntityRef transform,
                                                               const Damager& damager, FP range) {
  return {.unitRef = unit,
          .transformRef = transform,
          .range = range,
          .rangeMax = damager.agroRange,
          .ignoreLineOfSight = damager.ignoreLineOfSightOnFire};
}

void Damager::Visit(Fields& fields) {
  fields("assetAttackPriority", assetAttackPriority);
  fields("weaponSpawns", weaponSpawns);
  fields("weapons", weapons);
  fields("mainWeaponEntity", mainWeaponEntity);
  fields("agroRange", agroRange);
  fields("target", target);
  fields("targetSquad", targetSquad);
  fields("targetPosition", targetPosition);
  fields("targetInLineOfSight", targetInLineOfSight);
  fields("targetParamsNeedUpdate", targetParamsNeedUpdate);
  fields("enabled", enabled);
  fields("automatic", automatic);
  fields("automaticSubweapons", automaticSubweapons);
  fields("ignoreLineOfSightOnFire", ignoreLineOfSightOnFire);
  fields("lineOfSightCheckFromSelf", lineOfSightCheckFromSelf);
}

void DamagerTargetSearchRequest::Visit(Fields& fields) {
  fields("unitRef", unitRef);
  fields("transformRef", transformRef);
  fields("resultTargetRef", resultTargetRef);
  fields("range", range);
  fields("rangeMax", rangeMax);
  fields("rangeMaxAdd", rangeMaxAdd);
  fields("leftTraverseAngleRange", leftTraverseAngleRange);
  fields("rightTraverseAngleRange", rightTraverseAngleRange);
  fields("isRotationLimited", isRotationLimited);
  fields("ignoreLineOfSight", ignoreLineOfSight);
  fields("lineOfSightCheckedFromSelf", lineOfSightCheckedFromSelf);
  fields("lazyUpdate", lazyUpdate);
}

void TargetPriorityData::PriorityData::Visit(Fields& fields) {
  fields("TargetType", TargetType);
  fields("Priority", Priority);
}

void TargetPriorityData::Visit(Fields& fields) { fields("Priorities", Priorities); }

}  // namespace game::simulation
