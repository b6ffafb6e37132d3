// Events of fights and buildings, for views and the HUD.
#pragma once

#include "platform/lockstep/event.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/weapons/custom_hit.h"

namespace game::simulation {

// Declared only, since the events hold no more than a reference to it.
struct BuildingData;

// Hits and their consequences

struct EventOnDamage : FrameEvent {
  // The whole hit, so that receivers need not look it up.
  CustomHit customHit;
};

struct EventOnIgnition : FrameEvent {
  EntityRef entity;
  Padded<EffectType> effectType;
};

struct EventOnHeal : FrameEvent {
  EntityRef entity;
};

// Carries no data: it only says that it happened.
struct EventOnHeadquartersDamage : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
};

// Raised for plain and explosive deaths alike; deathType tells them apart, and the reference leads
// to the asset with the details.
struct EventOnDeathProcessed : FrameEvent {
  EntityRef entity;
  Padded<DeathType> deathType;
  AssetRef<DeathData> deathAssetRef;
};

// Follows the hits of the blast, once for each exploding unit.
struct EventSelfExploded : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef unit;
  AssetRef<ExplosiveData> explosiveData;
  // The centre of the blast, copied because the unit may be gone when the event is handled.
  FPVector3 position;
};

// Weapons

struct EventOnDamagerWeaponsChanged : FrameEvent {
  EntityRef entity;
};

struct EventOnDamagerDestroyed : FrameEvent {
  EntityRef entity;
};

// Base of the weapon events that name just the weapon or add details to it.
struct WeaponEvent : FrameEvent {
  EntityRef weapon;
};

struct EventOnWeaponFirePrepare : WeaponEvent {};

struct EventOnWeaponFire : WeaponEvent {
  FPVector3 firePointPosition;
};

struct EventOnSmallArmsHit : WeaponEvent {
  FPVector3 hitPoint;
  EntityRef entityCollision;
  Padded<ColliderTag> tag;
};

struct EventOnHitProp : WeaponEvent {
  Padded<std::int32_t> colliderIndex;  // on the map
  FPVector3 shooterPosition;
};

struct EventOnWeaponReloadFinish : WeaponEvent {
  Padded<Bool32> spendAmmo;
};

struct EventOnWeaponReloadStart : WeaponEvent {};

// Projectiles

struct EventOnProjectileCollision : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  FPVector3 hitPoint;
  EntityRef projectile;
  EntityRef weapon;
  EntityRef entityCollision;
  Padded<ColliderTag> tag;
  FPVector3 normal;
  FP damageRadius;
};

struct EventOnProjectileDestroyed : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef projectile;
};

struct EventOnProjectileMiss : FrameEvent {
  static constexpr bool kVerifiedOnly = true;
  EntityRef targetRef;
};

// Highlights

struct HighlightableEventBase : FrameEvent {
  // The squad or building that is shown, not the single unit.
  EntityRef entityRef;
};

// Raised only when no unit of the squad was highlighted before.
struct EventOnSquadHighlighted : HighlightableEventBase {};
struct EventOnBuildingHighlighted : HighlightableEventBase {};
// Raised for each component that ends its highlight, so a squad can be named once for each of its
// units.
struct EventOnUnhighlighted : HighlightableEventBase {};

// Buildings

struct BuildingEvent : FrameEvent {
  // Holds for all building events below, which inherit it.
  static constexpr bool kVerifiedOnly = true;
  EntityRef building;
  Padded<PlayerRef> player;
};

struct EventOnBuildingCreated : BuildingEvent {};

struct EventOnBuildingDestroy : BuildingEvent {
  // Sent along, so that receivers need not read it from a building that is being destroyed.
  FPVector3 position;
  Padded<Bool32> wasCalledOff;  // by its owner, before it was built
};

struct EventOnBuildingBuilt : BuildingEvent {};

struct EventOnBuildingReconstructionStarted : BuildingEvent {
  // What the building is being turned into; the events for cancelling and finishing don't repeat
  // it.
  AssetRef<BuildingData> newData;
};

struct EventOnBuildingReconstructionCanceled : BuildingEvent {};
struct EventOnBuildingReconstructionFinished : BuildingEvent {};

}  // namespace game::simulation
