/*
 * Works out the figures of a card from the battle assets. Find turns a card's id into a unit
 * prototype or a building; Of walks through its components, and the Fill overloads copy the data
 * behind each asset reference into one CombatValues, leaving it as it is when an asset isn't
 * found. WithLevels then scales damage and health and lets WithMastery add the rest. The weapon
 * has to be filled in before that, since WithMastery needs its FireRate and PauseShare.
 */
#include "meta/figures/card_figures.h"

#include <algorithm>

#include "meta/rules/card_collection.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep/prototype.h"
#include "protomodel/config/config.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/repairer.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movable_data.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon_data.h"

namespace game {
namespace {

using lockstep::AssetRef;
using lockstep::ToDouble;
using protomodel::cards::CombatValues;
using protomodel::mastery::UnitParameter;

// Pairs each parameter that mastery can change with its field, for WithMastery and ValueOf alike.
// TotalDamage and Health are left out because the level scales them.
constexpr std::pair<UnitParameter, double CombatValues::*> kMasteredValues[] = {
    {UnitParameter::FireRange, &CombatValues::FireRange},
    {UnitParameter::FireRate, &CombatValues::FireRate},
    {UnitParameter::FireReloadTime, &CombatValues::FireReloadTime},
    {UnitParameter::Armor, &CombatValues::Armor},
    {UnitParameter::ArmorPierce, &CombatValues::ArmorPierce},
    {UnitParameter::MovementSpeed, &CombatValues::MovementSpeed},
    {UnitParameter::RotationSpeed, &CombatValues::RotationSpeed},
    {UnitParameter::SquadCooldown, &CombatValues::SquadCooldown},
    {UnitParameter::CriticalChance, &CombatValues::CriticalChance},
    {UnitParameter::CriticalDamage, &CombatValues::CriticalDamage},
    {UnitParameter::ViewRange, &CombatValues::ViewRange},
    {UnitParameter::RepairValue, &CombatValues::RepairValue},
    {UnitParameter::RepairRange, &CombatValues::RepairRange},
    {UnitParameter::DamageRadius, &CombatValues::DamageRadius},
};

// The seconds that a clip takes. As in battles: its last pause passes while it reloads, and a wait ends in the tick
// after it. A higher rate of fire shortens only the pauses, or the reload after a single shot.
struct ClipTime {
  double pauses;
  double rest;
};

ClipTime TimeOf(const simulation::WeaponData& weapon) {
  constexpr double kTick = 0.05;
  const auto pause = ToDouble(weapon.FireRateMax);
  const auto reload = ToDouble(weapon.ReloadTimeMax);
  const auto clip = weapon.ClipAmmoMax;
  // Without a clip there is only the pause between shots, so all of the time can be shortened and
  // PauseShare comes to 1.
  if (clip < 1) return {pause, 0};
  const auto waits = clip * (ToDouble(weapon.PreparationTime()) + kTick);
  // Five shots with a pause of 0.5, a reload of 3 and a preparation of 0.15 give waits of 5 * 0.2
  // = 1, pauses of 4 * 0.5 = 2 and a rest of 4: a clip in 6 seconds.
  return clip == 1 ? ClipTime{reload, waits} : ClipTime{(clip - 1) * pause, reload + waits};
}

}  // namespace

// Goes through the assets and returns at the first match, a squad standing for its first unit. A
// squad without units is passed over and the search goes on. Both pointers are null when nothing
// matches, so callers check before use.
CardFigures::Subject CardFigures::Find(const std::string& cardId) const {
  for (const auto* const asset : _assets.All()) {
    if (const auto* const squad = lockstep::AssetAs<simulation::SquadData>(asset))
      if (squad->metaConnector.id == cardId && !squad->Units.empty()) return {_assets.Find(squad->Units.front())};
    if (const auto* const building = lockstep::AssetAs<simulation::BuildingData>(asset))
      if (building->id.id == cardId) return {nullptr, building};
  }
  return {};
}

// Where two components give the same value, the later one counts.
CombatValues CardFigures::Of(const lockstep::EntityPrototype& unit) const {
  CombatValues values;
  if (const auto* const movable = unit.Get<simulation::Movable>())
    if (const auto* const data = _assets.Find(movable->assetMovable)) {
      values.MovementSpeed = ToDouble(data->forwardMovement.moveMaxSpeed);
      values.RotationSpeed = ToDouble(data->forwardMovement.rotationMaxSpeed);
    }
  if (const auto* const damageable = unit.Get<simulation::Damageable>()) Fill(damageable->assetRef, values);
  if (const auto* const sight = unit.Get<simulation::ViewRange>()) Fill(sight->assetRef, values);
  if (const auto* const zone = unit.Get<simulation::BuffZone>()) Fill(zone->assetConf, values);
  // Comes after the buff zone, so a unit with both shows the repairer's value and range.
  if (const auto* const repairer = unit.Get<simulation::Repairer>()) {
    if (const auto* const data = _assets.Find(repairer->assetConfig)) {
      values.RepairValue = ToDouble(data->repairEffect.value);
      values.RepairRange = ToDouble(data->repairRadius);
    }
  }
  // Only the first weapon counts; a unit with more shows nothing of the others.
  if (const auto* const damager = unit.Get<simulation::Damager>())
    if (const auto spawns = unit.Resolve(damager->weaponSpawns); spawns.Count() > 0)
      Fill(spawns[0].weaponAssetConf, values);
  // Replaces the weapon's DamageRadius, so it has to stay after it.
  if (const auto* const explosive = unit.Get<simulation::SelfExplosive>())
    if (const auto* const data = _assets.Find(explosive->ExplosiveData)) values.DamageRadius = ToDouble(data->radius);
  return values;
}

// What the building's own data say wins over its prototype.
CombatValues CardFigures::Of(const simulation::BuildingData& building) const {
  const auto* const prototype = _assets.Find(building.prototype);
  auto values = prototype ? Of(*prototype) : CombatValues();
  if (const auto* const armed = lockstep::AssetAs<simulation::ArmedBuildingData>(&building)) {
    if (!armed->weaponsSpawns.empty()) Fill(armed->weaponsSpawns.front().weaponAssetConf, values);
    // An unset reference is skipped, which leaves the prototype's armor and health in place.
    if (armed->damageableData) Fill(armed->damageableData, values);
  }
  if (const auto* const pillbox = lockstep::AssetAs<simulation::PillboxBuildingData>(&building))
    if (pillbox->viewRangeDataRef) Fill(pillbox->viewRangeDataRef, values);
  if (const auto* const tower = lockstep::AssetAs<simulation::WatchtowerBuildingData>(&building))
    if (tower->viewRangeData) Fill(tower->viewRangeData, values);
  return values;
}

void CardFigures::Fill(AssetRef<simulation::DamageableData> asset, CombatValues& values) const {
  const auto* const data = _assets.Find(asset);
  if (!data) return;
  values.Armor = ToDouble(data->armorFront);
  values.Health = ToDouble(data->maxHealth);
}

void CardFigures::Fill(AssetRef<simulation::ViewRangeData> asset, CombatValues& values) const {
  if (const auto* const data = _assets.Find(asset)) values.ViewRange = ToDouble(data->radius);
}

void CardFigures::Fill(AssetRef<simulation::WeaponData> asset, CombatValues& values) const {
  const auto* const weapon = _assets.Find(asset);
  if (!weapon) return;
  values.TotalDamage = ToDouble(weapon->Damage);
  values.ArmorPierce = ToDouble(weapon->DamageArmorPierce);
  values.FireRange = ToDouble(weapon->FireRangeMax);
  values.CriticalChance = ToDouble(weapon->CriticalChance);
  values.CriticalDamage = ToDouble(weapon->CriticalDamage);
  values.FireReloadTime = ToDouble(weapon->ReloadTimeMax);
  values.DamageRadius = ToDouble(weapon->GetProjectileData().damageRadius);
  const auto [pauses, rest] = TimeOf(*weapon);
  // Shots per minute over a whole clip: 5 shots in 6 seconds are 60 * 5 / 6 = 50. The max counts a
  // weapon without a clip as one shot.
  values.FireRate = 60 * std::max(weapon->ClipAmmoMax, 1) / (pauses + rest);
  values.PauseShare = pauses / (pauses + rest);
}

void CardFigures::Fill(AssetRef<simulation::BuffZoneData> asset, CombatValues& values) const {
  const auto* const zone = _assets.Find(asset);
  if (!zone) return;
  // Only the first healing effect of the zone counts; without one, RepairValue and RepairRange
  // stay as they were.
  const auto heal = std::ranges::find_if(zone->Effects, &simulation::Effect::IsHealEffect);
  if (heal == zone->Effects.end()) return;
  values.RepairValue = ToDouble(heal->value);
  values.RepairRange = ToDouble(zone->radius);
}

CombatValues CardFigures::WithLevels(CombatValues values, const protomodel::config::Config& config,
                                     const std::string& cardId, int level, int subLevel, int masteryLevel) {
  // The id has to be that of a card in the configuration, as its entry is dereferenced for the
  // mastery below.
  const auto modifiers = CardCollection::CalculateParametersModifiers(cardId, level, subLevel, config);
  values.TotalDamage *= modifiers.Values().TotalDamage;
  values.Health *= modifiers.Values().Health;
  return WithMastery(values, *config.cards.At(cardId), masteryLevel);
}

CombatValues CardFigures::WithMastery(CombatValues values, const protomodel::cards::CardConfig& card,
                                      int masteryLevel) {
  // Saved before the loop overwrites it; the correction below needs both rates.
  const auto rate = values.FireRate;
  for (const auto& [type, value] : kMasteredValues)
    values.*value = WithMastery(values.*value, type, card, masteryLevel);
  // The loop has applied the bonus as if it sped up the whole clip, but it shortens only the
  // pauses. With a rate of 50, a bonus to 100 and a PauseShare of 1/3, the divisor is 1 - 1/3 * (1
  // - 0.5) = 5/6, so the card shows 60 instead of 100. A rate of 0 is left out, as 0 / 0 would
  // give NaN.
  if (rate > 0) values.FireRate = rate / (1 - values.PauseShare * (1 - rate / values.FireRate));
  return values;
}

double CardFigures::WithMastery(double value, UnitParameter type, const protomodel::cards::CardConfig& card,
                                int masteryLevel) {
  const auto& levels = card.unitParameters.OrEmpty().bonusesByMasteryLevel;
  // A level beyond the list adds nothing, not the last level's bonus. Levels count from 0.
  if (masteryLevel >= std::ssize(levels)) return value;
  return value + BonusOf(levels.Get(masteryLevel).OrEmpty(), type, value);
}

double CardFigures::BonusOf(const protomodel::mastery::UnitMasteryLevelParameterBonusesConfig& bonuses,
                            UnitParameter type, double value) {
  // The result is the bonus alone, without the value itself: for 10, a multiplicator of 0.1 and an
  // additiveValue of 2 make 3, and WithMastery returns 13. No entry for the type means 0.
  const auto& bonus = bonuses.bonusByParameterType.Get(type);
  return bonus ? bonus->multiplicator * value + bonus->additiveValue : 0;
}

double CardFigures::ValueOf(const CombatValues& values, UnitParameter type) {
  for (const auto& [known, value] : kMasteredValues)
    if (known == type) return values.*value;
  return 0;
}

}  // namespace game
