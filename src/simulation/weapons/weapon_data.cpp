// The base of weapons of all kinds.
#include "simulation/weapons/weapon_data.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/events.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

constexpr FP kFullTurn = FP::kPi * 2;  // in radians
constexpr FP kMuzzleRadius = 0.01_fp;

// Greater bonuses than this mean none.
constexpr FP kFasterLimit = FP::FromRaw(INT32_MAX);

// Null when the entity is no unit, its squad has no experience, the configuration isn't found or
// the rank lies beyond its table. The modifiers below then fall back to 1, which changes nothing.
const RankInfo* RankOf(const Frame& frame, EntityRef entity) {
  const auto* const unit = frame.Get<Unit>(entity);
  const auto* const experience = unit ? frame.Get<RankExperience>(unit->squad) : nullptr;
  const auto* const config = experience ? frame.Find(experience->assetConf) : nullptr;
  const auto rank = experience ? static_cast<std::size_t>(experience->rank) : 0;
  return config && rank < config->rankInfo.size() ? &config->rankInfo[rank] : nullptr;
}

FP GetRankModifier(const Frame& frame, EntityRef owner) {
  const auto* const rank = RankOf(frame, owner);
  // A whole factor in spite of its name: 1.2 makes 100 damage 120.
  return rank ? rank->AdditionalDamage : 1;
}

FP GetSpreadModifier(const Frame& frame, EntityRef owner) {
  const auto* const rank = RankOf(frame, owner);
  return rank ? 1 / (1 - rank->SpreadDecrease) : 1;
}

FP ShortenByFireRate(const Frame& frame, EntityRef owner, FP time) {
  const auto shorter = time / WeaponData::GetFireRateModifier(frame, owner).GetModifiedDivisor();
  // A card divides the time first, then a buff: with a divisor of 1.25 and a buff of 0.6, 2
  // seconds become 1.6 and then 1. A buff of 0 or less is passed over, so it can't lengthen the
  // pause.
  const auto faster = GetEffectValue(frame, owner, EffectType::FireRate, 0);
  return faster > 0 && faster < kFasterLimit ? shorter / (1 + faster) : shorter;
}

FP CalculateSightingModifier(const WeaponData& data, const Weapon& weapon) {
  // Also keeps the division below from meeting 0.
  if (data.sightingShoots <= 0) return 1;
  if (weapon.sightedShots >= data.sightingShoots) return data.sightedSpreadModifier;
  // Goes in equal steps from 1 to the sighted value: with 4 shots and 0.6, the factor is 0.9 after
  // one shot, 0.8 after two and 0.6 from the fourth on.
  return 1 - (1 - data.sightedSpreadModifier) / data.sightingShoots * weapon.sightedShots;
}

}  // namespace

ParamModifier WeaponData::GetFireRateModifier(const Frame& frame, EntityRef owner) {
  return GetModifiers(frame, owner).fireRate;
}

ParamModifier WeaponData::GetFireRangeModifier(const Frame& frame, EntityRef owner) {
  return GetModifiers(frame, owner).fireRange;
}

ParamModifier WeaponData::GetReloadTimeModifier(const Frame& frame, EntityRef owner) {
  return GetModifiers(frame, owner).fireReloadTime;
}

ParamModifier WeaponData::GetArmorPierceModifier(const Frame& frame, EntityRef owner) {
  return GetModifiers(frame, owner).armorPierce;
}

FP WeaponData::GetFireRange(const Frame& frame, EntityRef owner) const {
  return GetFireRangeModifier(frame, owner).GetModifiedBase(FireRangeMax) *
         GetEffectValue(frame, owner, EffectType::FireRange, 1);
}

FP WeaponData::GetNextShootDelay(const Frame& frame, EntityRef owner) const {
  return ShortenByFireRate(frame, owner, FireRateMax);
}

FP WeaponData::GetReloadTimeModified(const Frame& frame, EntityRef owner) const {
  const auto time = ReloadTimeMax / GetReloadTimeModifier(frame, owner).GetModifiedDivisor();
  const auto faster = GetEffectValue(frame, owner, EffectType::FireReloadTime, 0);
  const auto reload = faster >= 0 && faster < kFasterLimit ? time / (1 + faster) : time;
  return ClipAmmoMax > 1 ? reload : ShortenByFireRate(frame, owner, reload);  // Single shots have no other pause.
}

FP WeaponData::GetArmorPierce(const Frame& frame, EntityRef owner) const {
  return GetArmorPierceModifier(frame, owner).GetModifiedBase(DamageArmorPierce) *
         GetEffectValue(frame, owner, EffectType::PenetrationIncrease, 1);
}

FP WeaponData::GetCriticalChance(const Frame& frame, EntityRef owner) const {
  return GetModifiers(frame, owner).criticalChance.GetModifiedBase(CriticalChance);
}

WeaponData::Power WeaponData::GetDamageAndArmorPenetration(const Frame& frame, EntityRef owner) const {
  return {GetRankModifier(frame, owner) * (GetModifiers(frame, owner).totalDamage * Damage),
          GetArmorPierce(frame, owner)};
}

WeaponData::Power WeaponData::GetCriticalDamageAndArmorPenetration(const Frame& frame, EntityRef owner) const {
  const auto modifiers = GetModifiers(frame, owner);
  // CriticalDamage multiplies the plain damage: 100 with 1.5 gives 150, to which the total
  // modifier and the rank are then applied. The critical penetration goes out as configured,
  // without card or buffs.
  const auto damage = modifiers.criticalDamage.GetModifiedBase(CriticalDamage) * Damage;
  return {GetRankModifier(frame, owner) * (modifiers.totalDamage * damage), CriticalArmorPierce};
}

// The offsets fill an ellipse evenly.
FPVector3 WeaponData::DeviatedFiringDirection(Frame& frame, const Weapon& weapon, FPVector3 direction) const {
  auto spread = GetSpreadModifier(frame, weapon.owner);
  auto sighting = CalculateSightingModifier(*this, weapon);
  if (TakesSpreadOfGameMode()) {
    const auto& mode = frame.Setup<RuntimeConfig>().GlobalBattleModifiers;
    spread = mode.ApplyModifier(NumericModifierKey::GlobalSpreadModifier, spread);
    sighting = mode.ApplyModifier(NumericModifierKey::GlobalSightingModifier, sighting);
  }
  const auto buff = GetEffectValue(frame, weapon.owner, EffectType::Spread, 1);
  // Both numbers are drawn in each call and in this order, even with a spread of 0. Another order
  // or a skipped draw would shift what later draws from this Rng give.
  const auto turn = frame.Rng().Next(0, kFullTurn);
  const auto share = frame.Rng().Next();

  const auto factor = sighting * spread;
  const auto width = horizontalSpread * factor * buff;
  const auto height = verticalSpread * factor * buff;
  const auto sin = Sin(turn);
  const auto cos = Cos(turn);
  // Without the root, shots would crowd in the middle. A share of 0.25 gives half the way to the
  // rim, so a quarter of the shots fall into the inner quarter of the area.
  const auto offset = Sqrt((sin * sin * (height * height) + cos * cos * (width * width)) * share);
  // Turning about the side axis would tilt the shot up or down. The 90 degrees more make a turn of
  // 0 send it sideways, where the width counts.
  const auto around = FPQuaternion::AngleAxis(Atan2Degrees(sin * height, cos * width) + 90, direction.Normalized());
  const auto axis = around * Cross(direction.Normalized(), FPVector3::Up());
  // The offset is measured at a distance of 100, so an offset of 1 tilts the shot by about 0.57
  // degrees.
  return FPQuaternion::AngleAxis(Atan2Degrees(offset, 100), axis) * direction;
}

CustomHit WeaponData::MakeHit(Frame& frame, EntityRef shooter, EntityRef victim, FPVector3 point, HitSide side) const {
  const bool isCritical = IsCriticalHit(frame, victim, GetCriticalChance(frame, shooter));
  const auto [damage, penetration] =
      isCritical ? GetCriticalDamageAndArmorPenetration(frame, shooter) : GetDamageAndArmorPenetration(frame, shooter);
  return {.shooterRef = shooter,
          .victimRef = victim,
          .initialDamage = damage,
          .penetration = penetration,
          .damageSourcePosition = point,
          .hitPoint = point,
          .damageType = AnimationDamageType(),
          .hitSide = side,
          .isCriticalHit = isCritical};
}

bool WeaponData::Update(Frame& frame, Weapon& weapon, bool aimedOnTarget) const {
  const auto& data = weapon.data;
  // A background reload gives way once everything else allows a shot. The clip keeps what it had,
  // as it is filled at the end of a reload, so with rounds left the weapon can fire in this very
  // tick.
  if (weapon.target && data.currentReloadTime > 0 && data.nextShootDelay <= 0 && aimedOnTarget &&
      data.afterAimDelay <= 0)
    weapon.data.ReloadInterrupt();
  if (!IsReadyToFire(frame, weapon, aimedOnTarget)) return false;
  Shoot(frame, weapon);
  return true;
}

bool WeaponData::IsReadyToFire(Frame& frame, Weapon& weapon, bool aimedOnTarget) const {
  auto& data = weapon.data;
  // ContinueReload says true in the tick that ends a reload too, so the clip it has just filled
  // can be fired from at once.
  if (!ContinueReload(frame, weapon) && data.currentClipAmmo <= 0) ReloadStart(frame, weapon, false);
  if (data.nextShootDelay > 0) {
    // A tick that uses up the delay still doesn't fire. What goes below 0 stays there: 0.05 less
    // two ticks of 0.03 leaves -0.01, which Shoot then credits to the next pause.
    data.nextShootDelay -= frame.DeltaTime();
    data.fireTime = 0;
    return false;
  }
  if (aimedOnTarget && data.afterAimDelay > 0) {
    // The delay after aiming is handed over and cleared, so it is waited for once. Counting starts
    // in the next tick.
    data.nextShootDelay = data.afterAimDelay;
    data.afterAimDelay = 0;
    return false;
  }
  if (aimedOnTarget && data.currentClipAmmo > 0) return true;
  data.fireTime = 0;
  return false;
}

void WeaponData::Shoot(Frame& frame, Weapon& weapon) const {
  weapon.data.fireTime += frame.DeltaTime();
  // What the last pause was too long by, as ticks are, is taken off this one.
  weapon.data.nextShootDelay = Min(weapon.data.nextShootDelay, 0) + GetNextShootDelay(frame, weapon.owner);
  // Taken before Fire, as the rocket launcher picks its tube by the rounds left. A shot that Fire
  // gives up, for want of a turret, has cost its round all the same.
  --weapon.data.currentClipAmmo;
  Fire(frame, weapon);
}

void WeaponData::ReloadStart(Frame& frame, Weapon& weapon, bool shadowReload) const {
  weapon.data.shadowReloading = shadowReload;
  // Must come out above 0: ContinueReload takes 0 for no reload at all, and the clip would not be
  // filled. Until the end the clip keeps its old count.
  weapon.data.currentReloadTime = GetReloadTimeModified(frame, weapon.owner);
  frame.Raise<EventOnWeaponReloadStart>(weapon.entity);
}

bool WeaponData::ContinueReload(Frame& frame, Weapon& weapon) const {
  auto& timeLeft = weapon.data.currentReloadTime;
  if (timeLeft <= 0) return false;
  timeLeft -= frame.DeltaTime();
  if (timeLeft <= 0) ReloadFinish(frame, weapon);
  return true;
}

void WeaponData::ReloadFinish(Frame& frame, Weapon& weapon) const {
  // The first shot from the new clip needn't wait out the rest of the last pause.
  weapon.data.nextShootDelay = 0;
  weapon.data.currentClipAmmo = ClipAmmoMax;
  weapon.data.shadowReloading = false;
  frame.Raise<EventOnWeaponReloadFinish>(weapon.entity, true);
}

// Catches shots fired at point-blank range. It looks at the nearest overlap alone: when that is a
// friend or something without a player, the shot goes on as usual. When it is an enemy that can be
// hit, the hit and the fire event are done here, so the caller must stop, and the shot doesn't
// count as a sighted one.
bool WeaponData::IsFirePointInsideCollider(Frame& frame, const Weapon& weapon, FPVector3 firePoint) const {
  auto& hits = ScratchHits();
  PhysicsSystem::Of(frame).World().Overlap(Shape3D::Sphere(kMuzzleRadius), firePoint, {}, kShotFilter, hits);
  const auto nearest = std::ranges::min_element(hits, {}, &Hit::distance);
  if (nearest == hits.end()) return false;
  // A copy, which stays good even if something called from OnHit fills the scratch list again.
  const auto hit = *nearest;
  // Shots pass through the shooter's side, as they do farther away.
  if (!frame.Has<PlayerComponent>(weapon.owner) || !frame.Has<PlayerComponent>(hit.entity) ||
      IsInSameTeam(frame, hit.entity, weapon.owner) || !CanHit(frame, hit))
    return false;
  OnHit(frame, weapon, hit);
  frame.Raise<EventOnWeaponFire>(weapon.entity, firePoint);
  return true;
}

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
  // Without this call the fields common to all weapons would be left out.
  WeaponData::Visit(fields);
  fields("FireRangeWidth", FireRangeWidth);
  fields("FireTimeMin", FireTimeMin);
  fields("FireTimeMax", FireTimeMax);
  fields("voidZoneDataRef", voidZoneDataRef);
}

void ProjectileWeaponData::Visit(Fields& fields) {
  WeaponData::Visit(fields);
  fields("ProjectileData", ProjectileData);
  fields("Projectile", Projectile);
  fields("showAOE", showAOE);
}

void CannonData::Visit(Fields& fields) {
  ProjectileWeaponData::Visit(fields);
  fields("ProjectileMaxSpeed", ProjectileMaxSpeed);
}

void RocketLauncherData::Visit(Fields& fields) {
  ProjectileWeaponData::Visit(fields);
  fields("ProjectileMaxSpeed", ProjectileMaxSpeed);
  fields("firePointPositions", firePointPositions);
}

void BlockedWeaponsToDamagePropsData::Visit(Fields& fields) { fields("blockedWeapons", blockedWeapons); }

}  // namespace game::simulation
