/*
 * Makes zones, tracks who is inside and hurts them. Zones come from the SpawnVoidZone signal, sent
 * directly, after a delay or on a death. The distance check compares positions with a record of
 * victims and signals who came in or went out. The damage system keeps that record, hits by zone
 * for each victim, in a singleton component that OnInit must allocate first, and makes hits when a
 * zone's period is full. The lifetime system runs the period and ends old zones.
 */
#include "simulation/combat/void_zone_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/void_zone.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/movement/position_utils.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

using Victims = Dictionary<EntityRef, VoidZoneHitsKeeper>;

// Without a keeper this is an empty Dictionary, which EnterVoidZone tests for before it adds.
// Otherwise it is a view on the frame's memory: callers hold it as const, yet Remove and GetOrAdd
// change the record itself.
Victims GetVictims(Frame& frame) {
  const auto* const keeper = frame.Get<VoidZoneVictimKeeper>(frame.Singleton<VoidZoneVictimKeeper>());
  return keeper ? frame.Resolve(keeper->victimsDict) : Victims();
}

// The zones that the victim is in.
Dictionary<EntityRef, VoidZoneHit> GetHits(Frame& frame, const Victims& victims, EntityRef victim) {
  const auto* const keeper = victims.Find(victim);
  return keeper ? frame.Resolve(keeper->hitsDict) : Dictionary<EntityRef, VoidZoneHit>();
}

void RemoveVictim(Frame& frame, EntityRef victim) {
  const auto victims = GetVictims(frame);
  auto* const keeper = victims.Find(victim);
  if (!keeper) return;
  // Freed before the entry goes, because the entry holds the only reference to the hits.
  frame.Free(keeper->hitsDict);
  victims.Remove(victim);
}

CustomHit MakeHit(Frame& frame, EntityRef victim, FPVector3 zonePosition, const DamagingVoidZoneData& data,
                  const VoidZone& zone, EntityRef shooter) {
  // Without a Transform3D no side can be worked out, and the hit counts as one to the front.
  const auto* const transform = frame.Get<Transform3D>(victim);
  // Only ThermiteMixture makes fire. With another effectType the hit is of type Bullet and carries
  // no effect.
  const bool isFire = data.effectType == EffectType::ThermiteMixture;
  const bool isCritical = IsCriticalHit(frame, victim, data.criticalChance);
  return {.shooterRef = shooter,
          .victimRef = victim,
          .initialDamage = zone.damage,
          .penetration = data.armorPierce,
          .damageType = isFire ? DamageType::Fire : DamageType::Bullet,
          .hitSide = transform ? FindHitSide(zonePosition, *transform) : HitSide::Front,
          .isCriticalHit = isCritical,
          .effectType = isFire ? data.effectType : EffectType::None};
}

// Null both for data that can't be found and for zones that do no damage, since dynamic_cast of
// null is null.
const DamagingVoidZoneData* FindDamagingData(const Frame& frame, const VoidZone& zone) {
  return dynamic_cast<const DamagingVoidZoneData*>(frame.Find(zone.assetConf));
}

void HitVictim(Frame& frame, EntityRef victim, const Dictionary<EntityRef, VoidZoneHit>& hits) {
  for (const auto [zoneRef, entry] : hits) {
    const auto* const zone = frame.Get<VoidZone>(zoneRef);
    const auto* const transform = frame.Get<Transform3D>(zoneRef);
    const auto* const data = zone ? FindDamagingData(frame, *zone) : nullptr;
    // The period belongs to the zone and not to the victim, so all inside are due together. With a
    // period of 2, someone who comes in when the time is 0.5 waits 1.5.
    if (!data || !transform || zone->currentPeriodTime < data->period) continue;
    auto hit = MakeHit(frame, victim, transform->position, *data, *zone, entry.shooterRef);
    hit.player = OwnerOf(frame, zoneRef);
    CreateHitEntity(frame, hit);
  }
}

void DestroyVoidZone(Frame& frame, EntityRef zone) {
  frame.Destroy(zone);
  // The record is ordered by victim, so each victim's hits have to be searched for the zone.
  for (const auto [victim, keeper] : GetVictims(frame)) frame.Resolve(keeper.hitsDict).Remove(zone);
}

// Counts only zones with the same data, whoever owns them. With a radius of 5, one 4 away is near,
// as 16 < 25, and one exactly 5 away isn't.
bool IsThereAnyNearbyZone(const Frame& frame, FPVector3 position, const VoidZoneData& data) {
  for (const auto [entity, zone, transform] : frame.Filter<VoidZone, Transform3D>())
    if (zone.assetConf.id == data.Id() && SquaredDistance(transform.position, position) < data.radius * data.radius)
      return true;
  return false;
}

// Sets only those of these components that the prototype has.
EntityRef CreateZoneEntity(Frame& frame, AssetRef<EntityPrototype> prototype, PlayerRef player, FPVector3 position,
                           FP radius) {
  const auto entity = frame.Create(prototype);
  if (auto* const owner = frame.Get<PlayerComponent>(entity)) owner->value = player;
  if (auto* const team = frame.Get<TeamComponent>(entity)) team->index = GetPlayerTeamIdx(frame, player);
  if (auto* const transform = frame.Get<Transform3D>(entity)) transform->position = position;
  if (auto* const view = frame.Get<ViewRange>(entity)) view->occupyRadius = radius;
  return entity;
}

}  // namespace

void VoidZoneDistanceCheckSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  const auto victims = GetVictims(frame);
  for (const auto [zoneRef, zone, center, zoneOwner] : frame.Filter<VoidZone, Transform3D, PlayerComponent>()) {
    const auto* const data = frame.Find(zone.assetConf);
    // Without the test for 0, a victim exactly on the centre would count as inside, since 0 <= 0.
    if (!data || data->radius == 0) continue;
    for (const auto [victim, damageable, transform, owner] : frame.Filter<Damageable, Transform3D, PlayerComponent>()) {
      const bool isInside = SquaredDistance(center.position, transform.position) <= data->radius * data->radius;
      // The record is the only memory of the last check. A victim that EnterVoidZone turned down
      // isn't in it and is signalled anew.
      const bool wasInside = GetHits(frame, victims, victim).Contains(zoneRef);
      if (wasInside && !isInside)
        frame.Signal(&ISignalExitVoidZone::ExitVoidZone, zoneRef, victim);
      else if (!wasInside && isInside && IsAlive(damageable))
        frame.Signal(&ISignalEnterVoidZone::EnterVoidZone, zoneRef, victim);
    }
  }
}

void VoidZoneDamageSystem::OnInit(Frame& frame) {
  const auto entity = frame.Create();
  // The entity exists to carry the keeper, which GetVictims then finds as a singleton.
  frame.Allocate(frame.GetOrAdd<VoidZoneVictimKeeper>(entity)->victimsDict);
}

void VoidZoneDamageSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (const auto [key, keeper] : GetVictims(frame)) {
    const auto victim = key;
    // Dead units and destroyed buildings are taken out by signals; this catches entities that went
    // in some other way.
    if (frame.IsValid(victim))
      HitVictim(frame, victim, frame.Resolve(keeper.hitsDict));
    else
      RemoveVictim(frame, victim);
  }
}

void VoidZoneDamageSystem::EnterVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) {
  const auto* const zone = frame.Get<VoidZone>(zoneRef);
  const auto* const data = zone ? frame.Find(zone->assetConf) : nullptr;
  const auto* const zoneOwner = frame.Get<PlayerComponent>(zoneRef);
  const auto* const owner = frame.Get<PlayerComponent>(victimRef);
  const auto victims = GetVictims(frame);
  if (!victims || !data || !zoneOwner || !owner ||
      !IsProperPlayer(data->playerTarget, frame, zoneOwner->value, owner->value))
    return;
  // From here on the distance check sees the victim as inside.
  frame.Allocate(victims.GetOrAdd(victimRef).hitsDict).Add(zoneRef, {zoneRef, zone->shooterRef, zone->damage});

  const auto* const unit = frame.Get<Unit>(victimRef);
  // A victim without a Unit, such as a building, is recorded like others, but no one is told to
  // flee.
  const auto* const squad = unit ? frame.Get<Squad>(unit->squad) : nullptr;
  if (!data->castFear || !squad || squad->activeCommand == UnitCommand::Retreat) return;
  auto squadRef = unit->squad;
  InvokeRetreat(frame, owner->value, {&squadRef, 1});
}

void VoidZoneDamageSystem::ExitVoidZone(Frame& frame, EntityRef zoneRef, EntityRef victimRef) {
  // The victim's own entry stays, even with no hits left, until RemoveVictim takes it out.
  GetHits(frame, GetVictims(frame), victimRef).Remove(zoneRef);
}

void VoidZoneDamageSystem::OnUnitDeath(Frame& frame, EntityRef unitRef) { RemoveVictim(frame, unitRef); }

void VoidZoneDamageSystem::OnBuildingDestroyed(Frame& frame, EntityRef buildingRef) {
  RemoveVictim(frame, buildingRef);
}

void VoidZoneLifetimeSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (auto [entity, zone] : frame.Filter<VoidZone>()) {
    if (!frame.Find(zone.assetConf)) continue;
    // A tick that takes a period off adds no time: with a period of 1 and ticks of 0.25 the time
    // goes 1, 0, 0.25, 0.5, 0.75, 1. A full period lasts until the next update, which is when
    // HitVictim sees it.
    const auto* const data = FindDamagingData(frame, zone);
    // Ends only when the clock is past the sum: activated at 10 with a lifetime of 5, the zone is
    // still there at 15.
    if (zone.activationTime + zone.lifetime < frame.Globals<Globals>().timestampSeconds)
      DestroyVoidZone(frame, entity);
    else if (data && zone.currentPeriodTime >= data->period)
      zone.currentPeriodTime -= data->period;
    else
      zone.currentPeriodTime += frame.DeltaTime();
  }
}

void VoidZoneLifetimeSystem::SpawnVoidZone(Frame& frame, PlayerRef playerRef, EntityRef shooter,
                                           AssetRef<VoidZoneData> dataAssetRef, FPVector3 position, FP damageModifier,
                                           FP lifetime) {
  const auto* const data = frame.Find(dataAssetRef);
  if (frame.IsPredicted() || !data) return;
  // Comes before the search for neighbours, so that distances are taken from where the zone will
  // stand.
  position = AttachToTerrain(frame, position);
  if (!data->ignoreNearbyZoneCheckOnSpawn && IsThereAnyNearbyZone(frame, position, *data)) return;
  const auto entity = CreateZoneEntity(frame, data->voidZonePrototype, playerRef, position, data->radius);
  auto* const zone = frame.Get<VoidZone>(entity);
  if (!zone) return;
  *zone = {.assetConf = dataAssetRef,
           .shooterRef = shooter,
           .activationTime = frame.Globals<Globals>().timestampSeconds,
           .lifetime = lifetime == 0 ? data->lifetime : lifetime};
  if (const auto* const damaging = FindDamagingData(frame, *zone)) {
    // With a modifier of 1.5 and a damage of 20 each hit does 30 before armor and the like.
    zone->damage = damageModifier * damaging->damage;
    // Starts full, so the first hit doesn't have to wait for a whole period.
    zone->currentPeriodTime = damaging->period;
  }
}

void VoidZoneDelayedSpawnSystem::Update(Frame& frame) {
  for (auto [entity, spawn, owner] : frame.Filter<VoidZoneDelaySpawn, PlayerComponent>()) {
    spawn.delay -= frame.DeltaTime();
    // A delay of 0.5 with ticks of 0.25 leaves 0.25, then 0, so the zone comes in the second tick.
    if (spawn.delay > 0) continue;
    frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, owner.value, spawn.shooterRef, spawn.assetConf, spawn.position,
                 spawn.damageModifier, spawn.lifetime);
    // Only after the signal, whose arguments are read from this entity's components.
    frame.Destroy(entity);
  }
}

void VoidZoneDelayedSpawnSystem::SpawnVoidZoneDelayed(Frame& frame, PlayerRef playerRef, EntityRef shooter,
                                                      AssetRef<VoidZoneData> dataAssetRef, FPVector3 position,
                                                      FP damageModifier, FP lifetime, FP delay) {
  // The delay is the caller's; spawnDelay in the data isn't read here. Terrain and neighbours are
  // looked at only when SpawnVoidZone runs.
  const auto* const data = frame.Find(dataAssetRef);
  if (frame.IsPredicted() || !data) return;
  const auto entity = CreateZoneEntity(frame, data->voidZoneDelaySpawnPrototype, playerRef, position, data->radius);
  if (auto* const spawn = frame.Get<VoidZoneDelaySpawn>(entity))
    *spawn = {.assetConf = dataAssetRef,
              .shooterRef = shooter,
              .position = position,
              .damageModifier = damageModifier,
              .delay = delay,
              .lifetime = lifetime};
}

void DeathVoidZoneSpawnSystem::Update(Frame& frame) {
  for (const auto [entity, order] : frame.Filter<VoidZoneOnDeathSpawn>()) {
    // An order lasts for one pass: if the victim is alive or gone, it is dropped without a zone.
    // The 0 sent as lifetime selects the one in the data.
    const auto* const victim = frame.Get<Damageable>(order.victimRef);
    if (victim && !IsAlive(*victim))
      frame.Signal(&ISignalSpawnVoidZone::SpawnVoidZone, order.playerRef, order.shooterRef, order.dataAssetRef,
                   order.position, order.damageModifier, 0);
    frame.Destroy(entity);
  }
}

}  // namespace game::simulation
