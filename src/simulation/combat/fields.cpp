// The lists of fields of this folder's records, and the collections that components begin with.
#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/entity_filter.h"
#include "simulation/combat/void_zone.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {

// Each call hands a Fields one member together with the name it goes by. The name is a literal of
// its own, so renaming a member leaves the string as it was, and a member that isn't listed never
// reaches the Fields through here. The calls run from top to bottom, which fixes the order in
// which the members are met; the other lists follow the same pattern.
void Building::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("buildingHealth", buildingHealth);
  fields("buildingTimeLeft", buildingTimeLeft);
  // CommonBuildingData lists this name too. They are members of two records and are visited apart,
  // so a change to one doesn't carry over to the other.
  fields("startHealthPercent", startHealthPercent);
  fields("initial", initial);
  fields("isBuilt", isBuilt);
  fields("isUpgrading", isUpgrading);
}

// Building doesn't pass these two on, so a visit to Building alone doesn't meet them.
void BuildingReconstructionComponent::Visit(Fields& fields) {
  fields("newBuildingDataRef", newBuildingDataRef);
  fields("timeLeft", timeLeft);
}

void BuildingConstructor::Visit(Fields& fields) {
  fields("constructionDataRef", constructionDataRef);
  // Prepare, at the end of the file, allocates this collection in the frame; the visit only passes
  // the member on and allocates nothing.
  fields("availableBuildingData", availableBuildingData);
}

void ConstructionPoint::Visit(Fields& fields) {
  fields("construction", construction);
  fields("constructionsFilter", constructionsFilter);
  fields("capturePointId", capturePointId);
  fields("zoneRadius", zoneRadius);
}

void ConstructionCancellationCooldown::Visit(Fields& fields) { fields("cancellationCooldown", cancellationCooldown); }

void ConstructionObstacle::Visit(Fields& fields) { fields("radius", radius); }

void ConstructionTask::Visit(Fields& fields) {
  fields("buildingAsset", buildingAsset);
  fields("buildingTime", buildingTime);
  fields("cost", cost);
}

// The root of the building data. CommonBuildingData, ArmedBuildingData and the pillbox and
// watchtower records reach this list through the calls to their bases, so a field added here shows
// up in each of them.
void BuildingData::Visit(Fields& fields) {
  fields("id", id);
  fields("buildingType", buildingType);
  fields("vicinityRadius", vicinityRadius);
  fields("prototype", prototype);
  fields("cost", cost);
}

void CommonBuildingData::Visit(Fields& fields) {
  // The base goes first, so a Fields gets the five members of BuildingData and then the three
  // below. Without this call the inherited members would be left out with no error from the
  // compiler.
  BuildingData::Visit(fields);
  fields("buildingTime", buildingTime);
  fields("startHealthPercent", startHealthPercent);
  fields("reconstructionTime", reconstructionTime);
}

void ArmedBuildingData::Visit(Fields& fields) {
  // Only the direct base is named, and it calls its own in turn: five members from BuildingData,
  // three from CommonBuildingData, then these three, eleven in all.
  CommonBuildingData::Visit(fields);
  fields("damageableData", damageableData);
  fields("weaponsSpawns", weaponsSpawns);
  fields("attackPriority", attackPriority);
}

void PillboxBuildingData::Visit(Fields& fields) {
  ArmedBuildingData::Visit(fields);
  // The name ends in Ref here, while WatchtowerBuildingData lists viewRangeData without it.
  // Whoever goes by names has to ask for each of them separately.
  fields("viewRangeDataRef", viewRangeDataRef);
}

void WatchtowerBuildingData::Visit(Fields& fields) {
  // The base is ArmedBuildingData and not PillboxBuildingData: the two stand side by side, and
  // each adds a single member of its own as the twelfth.
  ArmedBuildingData::Visit(fields);
  fields("viewRangeData", viewRangeData);
}

// A nested record needs its own list, because ConstructionData passes tiers as one member and
// names nothing of what a tier holds.
void ConstructionData::TierLevelInfo::Visit(Fields& fields) {
  fields("priceTime", priceTime);
  fields("startPrice", startPrice);
  fields("endPrice", endPrice);
  fields("startTime", startTime);
  fields("stepTime", stepTime);
  fields("numberOfSteps", numberOfSteps);
}

void ConstructionData::HeadquartersInfo::Visit(Fields& fields) {
  fields("headquartersRef", headquartersRef);
  fields("hqPillboxRef", hqPillboxRef);
}

void ConstructionData::Visit(Fields& fields) {
  fields("tiers", tiers);
  // Passed whole, like tiers; headquartersRef and hqPillboxRef are named only in the list of
  // HeadquartersInfo.
  fields("headquartersInfo", headquartersInfo);
  fields("availableBuildings", availableBuildings);
  // The unit is part of this name, while ConstructionCancellationCooldown lists its own value
  // without one.
  fields("constructionCancellationCooldownSeconds", constructionCancellationCooldownSeconds);
}

// The list is the same wherever a hit comes from. One made by MakeHit for a void zone sets neither
// finalDamage, damageRadius, damageSourcePosition, hitPoint nor isOneShotHit, and these are still
// passed, with their defaults.
void CustomHit::Visit(Fields& fields) {
  fields("shooterRef", shooterRef);
  fields("victimRef", victimRef);
  fields("initialDamage", initialDamage);
  fields("finalDamage", finalDamage);
  fields("penetration", penetration);
  fields("damageRadius", damageRadius);
  fields("damageSourcePosition", damageSourcePosition);
  fields("hitPoint", hitPoint);
  fields("damageType", damageType);
  fields("hitSide", hitSide);
  fields("isCriticalHit", isCriticalHit);
  fields("isOneShotHit", isOneShotHit);
  fields("effectType", effectType);
}

void DamageAreaData::Visit(Fields& fields) {
  fields("damage", damage);
  // Written with a capital T here and in DamageArea, unlike the lifetime of the void zones. To
  // anything that compares strings these are different names.
  fields("lifeTime", lifeTime);
}

void DamageArea::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("lifeTime", lifeTime);
}

void Damageable::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("health", health);
  // The base and the two buffs go as separate members, so a visitor gets no ready total from this
  // list.
  fields("maxHealthBase", maxHealthBase);
  fields("healthBuff", healthBuff);
  fields("skillHealthBuff", skillHealthBuff);
  fields("lastDamageTime", lastDamageTime);
  fields("hpThresholdWhenBecomeInvulnerable", hpThresholdWhenBecomeInvulnerable);
  fields("canBeDamagedBy", canBeDamagedBy);
}

void DamageableData::Visit(Fields& fields) {
  fields("maxHealth", maxHealth);
  fields("armorFront", armorFront);
  fields("armorBack", armorBack);
  fields("armorTop", armorTop);
  fields("evasion", evasion);
  fields("criticalDamageImmune", criticalDamageImmune);
  fields("colliderTag", colliderTag);
  fields("deathDataRef", deathDataRef);
}

void Damager::Visit(Fields& fields) {
  fields("assetAttackPriority", assetAttackPriority);
  // ArmedBuildingData calls its member weaponsSpawns, with one more s. The spellings belong to
  // their own records and can't be exchanged.
  fields("weaponSpawns", weaponSpawns);
  fields("weapons", weapons);
  fields("mainWeaponEntity", mainWeaponEntity);
  // Spelled with one g in both the string and the member, so a search for the usual spelling finds
  // neither.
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
  // The result is kept in the request itself, so it is visited together with the ranges and angles
  // that were asked for.
  fields("resultTargetRef", resultTargetRef);
  fields("range", range);
  fields("rangeMax", rangeMax);
  fields("rangeMaxAdd", rangeMaxAdd);
  fields("leftTraverseAngleRange", leftTraverseAngleRange);
  fields("rightTraverseAngleRange", rightTraverseAngleRange);
  fields("isRotationLimited", isRotationLimited);
  fields("ignoreLineOfSight", ignoreLineOfSight);
  // Damager has lineOfSightCheckFromSelf, without the ed; the two names are easily mixed up.
  fields("lineOfSightCheckedFromSelf", lineOfSightCheckedFromSelf);
  fields("lazyUpdate", lazyUpdate);
}

void TargetPriorityData::PriorityData::Visit(Fields& fields) {
  // The capital first letters belong to the names, as they do in several lists below. Each string
  // has the same case as its member.
  fields("TargetType", TargetType);
  fields("Priority", Priority);
}

void TargetPriorityData::Visit(Fields& fields) { fields("Priorities", Priorities); }

void SelfExplosive::Visit(Fields& fields) {
  // The member has the name of a type. Inside the methods of SelfExplosive the plain word means
  // the member, which is why this compiles as a value.
  fields("ExplosiveData", ExplosiveData);
  fields("explodeOnDeath", explodeOnDeath);
  fields("explodeOnDisband", explodeOnDisband);
}

void SelfExplosionDelay::Visit(Fields& fields) { fields("DelaySeconds", DelaySeconds); }

void DeathData::Visit(Fields& fields) {
  fields("DeathType", DeathType);
  fields("applyOnlyOnSquadDeath", applyOnlyOnSquadDeath);
  fields("playerTarget", playerTarget);
}

void ExplosiveDeathData::Visit(Fields& fields) {
  // Three members come from DeathData and four are added here, so an explosive death is visited
  // with seven.
  DeathData::Visit(fields);
  fields("radius", radius);
  fields("damage", damage);
  fields("armorPierce", armorPierce);
  fields("criticalChance", criticalChance);
}

// No base is called, although ExplosiveDeathData lists a radius too: the members of DeathData are
// no part of this record's list.
void ExplosiveData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("autoExplode", autoExplode);
  fields("waitForDelay", waitForDelay);
  fields("delay", delay);
  fields("viewRangeVoidZoneToSpawnBeforeDestruction", viewRangeVoidZoneToSpawnBeforeDestruction);
  fields("Explosion", Explosion);
}

void ViewRange::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("detected", detected);
  // For a void zone this is the radius from its data, written by CreateZoneEntity when the
  // prototype has a ViewRange.
  fields("occupyRadius", occupyRadius);
}

void DamagerLoSRaycast::Visit(Fields& fields) {
  fields("queryIndex", queryIndex);
  // The index has a flag beside it, so the two have to be read together: the number alone doesn't
  // tell whether it may be used.
  fields("queryIndexValid", queryIndexValid);
  fields("updateEveryFrame", updateEveryFrame);
}

void SideRaycasts::Visit(Fields& fields) {
  fields("forwardRaycast", forwardRaycast);
  fields("backwardRaycast", backwardRaycast);
}

void Highlightable::Visit(Fields& fields) {
  fields("assetRef", assetRef);
  fields("timestamp", timestamp);
  fields("entityRef", entityRef);
  fields("highlighted", highlighted);
}

void LastCheckedSquadPosition::Visit(Fields& fields) { fields("position", position); }

void ViewRangeData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("damageDetectionDelay", damageDetectionDelay);
  fields("posYRadiusCoef", posYRadiusCoef);
}

void HighlightableData::Visit(Fields& fields) { fields("highlightTime", highlightTime); }

void EntityFilterData::Visit(Fields& fields) {
  fields("filterType", filterType);
  // The only name in this file that differs from its member. The word not is an operator in C++
  // and can't name a member, so the member is isNot while the string keeps the short word.
  fields("not", isNot);
  fields("value", value);
  fields("comparison", comparison);
}

void EntityFiltersArray::Visit(Fields& fields) { fields("filters", filters); }

void ProjectileData::Visit(Fields& fields) {
  fields("damageRadius", damageRadius);
  fields("gravityModifier", gravityModifier);
  fields("onHitBuffRef", onHitBuffRef);
  fields("onHitVoidZoneRef", onHitVoidZoneRef);
  fields("ignoreViewObstacles", ignoreViewObstacles);
  fields("spawnVoidZoneOnlyOnTargetDeath", spawnVoidZoneOnlyOnTargetDeath);
  fields("voidZoneSpawnTargets", voidZoneSpawnTargets);
}

void Projectile::Visit(Fields& fields) {
  fields("unit", unit);
  fields("weaponEntity", weaponEntity);
  fields("data", data);
  fields("kinematicBody", kinematicBody);
  fields("startVelocity", startVelocity);
  // ProjectileData lists damageRadius and ignoreViewObstacles as well. The projectile has members
  // of its own for both, visited beside data, so the values in the two records can differ.
  fields("damageRadius", damageRadius);
  fields("damage", damage);
  fields("damageArmorPierce", damageArmorPierce);
  fields("criticalChance", criticalChance);
  fields("criticalDamage", criticalDamage);
  fields("criticalArmorPierce", criticalArmorPierce);
  fields("lineCastQueryIndex", lineCastQueryIndex);
  fields("shapeCastQueryIndex", shapeCastQueryIndex);
  fields("mayMiss", mayMiss);
  fields("ignoreViewObstacles", ignoreViewObstacles);
}

void Turret::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("parentEntity", parentEntity);
  fields("firePointLocalPosition", firePointLocalPosition);
  fields("barrelRotation", barrelRotation);
  fields("identityLocalRotation", identityLocalRotation);
  fields("localTransform3D", localTransform3D);
  // The parent's transform is passed beside the local one, so a visitor needn't follow
  // parentEntity to get it.
  fields("parentTransform3D", parentTransform3D);
}

void TurretSpawn::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("weaponAssetConf", weaponAssetConf);
  fields("localPosition", localPosition);
  fields("yAxisRotation", yAxisRotation);
  fields("turretLength", turretLength);
  fields("parentedTo", parentedTo);
}

void TurretData::Visit(Fields& fields) {
  fields("TurretTurnRate", TurretTurnRate);
  fields("BarrelTurnRate", BarrelTurnRate);
  fields("LimitTraverse", LimitTraverse);
  fields("LeftTraverse", LeftTraverse);
  fields("RightTraverse", RightTraverse);
  fields("TargetingAngleErrorMax", TargetingAngleErrorMax);
  fields("BarrelMinAngle", BarrelMinAngle);
  fields("BarrelMaxAngle", BarrelMaxAngle);
}

void ArtilleryTurretData::Visit(Fields& fields) {
  // Eight members of TurretData come first. The pair for the mortar has names of its own and
  // doesn't replace BarrelMinAngle and BarrelMaxAngle, so both pairs are visited, ten members in
  // all.
  TurretData::Visit(fields);
  fields("BarrelMinAngleMortar", BarrelMinAngleMortar);
  fields("BarrelMaxAngleMortar", BarrelMaxAngleMortar);
}

// The owner isn't in this list: it stands in the PlayerComponent of the same entity, where
// CreateZoneEntity puts it.
void VoidZone::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("shooterRef", shooterRef);
  fields("activationTime", activationTime);
  fields("lifetime", lifetime);
  fields("damage", damage);
  // The time of the next hit follows from this one, since HitVictim waits until it reaches the
  // period in the data.
  fields("currentPeriodTime", currentPeriodTime);
}

void VoidZoneDelaySpawn::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("shooterRef", shooterRef);
  fields("position", position);
  fields("damageModifier", damageModifier);
  // VoidZoneDelayedSpawnSystem counts this down in place, so what is visited is the time still
  // left and not the delay that was ordered.
  fields("delay", delay);
  // A 0 stays 0 here; SpawnVoidZone puts in the lifetime of the data only when the zone is made.
  fields("lifetime", lifetime);
}

// The record also has a member named reserved, which isn't listed, so a Fields gets seven members.
void VoidZoneOnDeathSpawn::Visit(Fields& fields) {
  fields("dataAssetRef", dataAssetRef);
  fields("shooterRef", shooterRef);
  fields("victimRef", victimRef);
  fields("position", position);
  fields("damageModifier", damageModifier);
  fields("lifetime", lifetime);
  // The order carries its player itself, where VoidZoneDelaySpawn leaves that to the
  // PlayerComponent of its entity.
  fields("playerRef", playerRef);
}

void VoidZoneHit::Visit(Fields& fields) {
  fields("zoneRef", zoneRef);
  fields("shooterRef", shooterRef);
  fields("damage", damage);
}

// The member is a reference to a dictionary in the frame's memory. The hits themselves are reached
// through Resolve.
void VoidZoneHitsKeeper::Visit(Fields& fields) { fields("hitsDict", hitsDict); }

void VoidZoneVictimKeeper::Visit(Fields& fields) { fields("victimsDict", victimsDict); }

void VoidZoneData::Visit(Fields& fields) {
  fields("voidZonePrototype", voidZonePrototype);
  fields("radius", radius);
  fields("lifetime", lifetime);
  fields("spawnDelay", spawnDelay);
  fields("voidZoneDelaySpawnPrototype", voidZoneDelaySpawnPrototype);
  fields("playerTarget", playerTarget);
  fields("ignoreNearbyZoneCheckOnSpawn", ignoreNearbyZoneCheckOnSpawn);
  fields("castFear", castFear);
}

void DamagingVoidZoneData::Visit(Fields& fields) {
  // Eight members of VoidZoneData, then the five below. The damage here is that of the data; the
  // one in VoidZone has the damage modifier already multiplied in.
  VoidZoneData::Visit(fields);
  fields("damage", damage);
  fields("period", period);
  fields("armorPierce", armorPierce);
  fields("criticalChance", criticalChance);
  fields("effectType", effectType);
}

void WeaponStats::Visit(Fields& fields) {
  fields("nextShootDelay", nextShootDelay);
  fields("afterAimDelay", afterAimDelay);
  fields("currentReloadTime", currentReloadTime);
  fields("firePrepareTime", firePrepareTime);
  fields("fireTime", fireTime);
  fields("currentClipAmmo", currentClipAmmo);
  fields("isPreparedToFire", isPreparedToFire);
  fields("shadowReloading", shadowReloading);
}

void Weapon::Visit(Fields& fields) {
  // Named as an id, where Building, Turret and VoidZone list an assetConf.
  fields("assetConfId", assetConfId);
  fields("entity", entity);
  fields("owner", owner);
  fields("target", target);
  fields("aimPoint", aimPoint);
  fields("targetDistance", targetDistance);
  fields("lastFireTime", lastFireTime);
  fields("data", data);
  fields("sightedShots", sightedShots);
  fields("isMain", isMain);
  fields("disabled", disabled);
  fields("targetChanged", targetChanged);
  fields("checkParabola", checkParabola);
  fields("highAngleMode", highAngleMode);
}

// FlamethrowerData and ProjectileWeaponData call this list directly, CannonData and
// RocketLauncherData through ProjectileWeaponData. Capital and small first letters are mixed, and
// each string follows its member.
void WeaponData::Visit(Fields& fields) {
  fields("Damage", Damage);
  fields("DamageArmorPierce", DamageArmorPierce);
  fields("CriticalChance", CriticalChance);
  fields("CriticalDamage", CriticalDamage);
  fields("CriticalArmorPierce", CriticalArmorPierce);
  fields("mayMiss", mayMiss);
  fields("OneShotChance", OneShotChance);
  fields("horizontalSpread", horizontalSpread);
  fields("verticalSpread", verticalSpread);
  fields("sightingShoots", sightingShoots);
  fields("sightedSpreadModifier", sightedSpreadModifier);
  fields("FireRateMax", FireRateMax);
  fields("ReloadTimeMax", ReloadTimeMax);
  fields("ClipAmmoMax", ClipAmmoMax);
  fields("ShadowReloadTime", ShadowReloadTime);
  fields("AimingDelay", AimingDelay);
  fields("AimingDelayAngle", AimingDelayAngle);
  fields("FireRangeMax", FireRangeMax);
}

void FlamethrowerData::Visit(Fields& fields) {
  // Straight to WeaponData, so the projectile members that cannons and rocket launchers have are
  // not among those of a flamethrower.
  WeaponData::Visit(fields);
  fields("FireRangeWidth", FireRangeWidth);
  fields("FireTimeMin", FireTimeMin);
  fields("FireTimeMax", FireTimeMax);
  fields("voidZoneDataRef", voidZoneDataRef);
}

void ProjectileWeaponData::Visit(Fields& fields) {
  WeaponData::Visit(fields);
  // This member and the next are named like types of this namespace. In this method the words mean
  // the members.
  fields("ProjectileData", ProjectileData);
  fields("Projectile", Projectile);
  fields("showAOE", showAOE);
}

void CannonData::Visit(Fields& fields) {
  // Eighteen members from WeaponData, three from ProjectileWeaponData and the one below make
  // twenty-two.
  ProjectileWeaponData::Visit(fields);
  fields("ProjectileMaxSpeed", ProjectileMaxSpeed);
}

void RocketLauncherData::Visit(Fields& fields) {
  ProjectileWeaponData::Visit(fields);
  // CannonData lists this name too, and the base they share doesn't. Another kind of
  // ProjectileWeaponData would have no such field unless it listed one itself.
  fields("ProjectileMaxSpeed", ProjectileMaxSpeed);
  fields("firePointPositions", firePointPositions);
}

void BlockedWeaponsToDamagePropsData::Visit(Fields& fields) { fields("blockedWeapons", blockedWeapons); }

// Gives the collection its memory in the frame, which has to happen before anything is put into
// it. It is the only collection of this record's list that is allocated here.
void BuildingConstructor::Prepare(Frame& frame) { frame.Allocate(availableBuildingData); }

}  // namespace game::simulation
