#include "ui/items/unit_stats.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/prototype.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/repairer.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movable_data.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon_data.h"
#include "ui/items/higher_services.h"

namespace game {
namespace {

using lockstep::AssetRef;
using lockstep::EntityPrototype;
using protomodel::cards::CombatValues;
using protomodel::mastery::UnitParameter;

const LoggerOf<UnitStatsUtils> s_log;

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

double FromRaw(std::int64_t raw) { return static_cast<double>(raw) / 65536; }
double ToDouble(lockstep::FP value) { return FromRaw(value.raw); }

const lockstep::AssetDatabase& BattleAssets() { return GlobalServices::Get<IBattleFacts>()->Assets(); }

template <class T>
const T* Find(AssetRef<T> asset) {
  return BattleAssets().Find(asset);
}

// As in battles: the last pause of a clip passes while it reloads, and a wait ends in the tick after it.
double ShotsPerMinute(const simulation::WeaponData& weapon) {
  constexpr double kTick = 0.05;
  const auto pause = ToDouble(weapon.FireRateMax);
  const auto clip = weapon.ClipAmmoMax;
  return clip < 1 ? 60 / pause : 60 * clip / ((clip - 1) * (pause + kTick) + ToDouble(weapon.ReloadTimeMax) + kTick);
}

struct Found {
  const EntityPrototype* unit = nullptr;  // the first one of a squad
  const simulation::BuildingData* building = nullptr;
};

Found FindById(const std::string& unitId) {
  for (const auto* const asset : BattleAssets().All()) {
    if (const auto* const squad = lockstep::AssetAs<simulation::SquadData>(asset))
      if (squad->metaConnector.id == unitId && !squad->Units.empty()) return {Find(squad->Units.front())};
    if (const auto* const building = lockstep::AssetAs<simulation::BuildingData>(asset))
      if (building->id.id == unitId) return {nullptr, building};
  }
  return {};
}

// Where two components give the same value, the later one counts.
void FillFromPrototype(const EntityPrototype& unit, CombatValues& values) {
  if (const auto* const movable = unit.Get<simulation::Movable>())
    if (const auto* const data = Find(movable->assetMovable)) {
      values.MovementSpeed = ToDouble(data->forwardMovement.moveMaxSpeed);
      values.RotationSpeed = ToDouble(data->forwardMovement.rotationMaxSpeed);
    }
  if (const auto* const damageable = unit.Get<simulation::Damageable>())
    UnitStatsUtils::FillDamageableData(damageable->assetRef, values);
  if (const auto* const sight = unit.Get<simulation::ViewRange>())
    UnitStatsUtils::FillViewRangeData(sight->assetRef, values);
  if (const auto* const repairer = unit.Get<simulation::Repairer>()) {
    if (const auto* const data = Find(repairer->assetConfig)) {
      values.RepairValue = ToDouble(data->repairEffect.value);
      values.RepairRange = ToDouble(data->repairRadius);
    }
  }
  if (const auto* const zone = unit.Get<simulation::BuffZone>())
    UnitStatsUtils::FillBuffZoneData(zone->assetConf, values);
  if (const auto* const damager = unit.Get<simulation::Damager>())
    if (const auto spawns = unit.Resolve(damager->weaponSpawns); spawns.Count() > 0)
      UnitStatsUtils::FillWeaponData(spawns[0].weaponAssetConf, values);
  if (const auto* const explosive = unit.Get<simulation::SelfExplosive>())
    if (const auto* const data = Find(explosive->ExplosiveData)) values.DamageRadius = ToDouble(data->radius);
}

double SquadCooldownOf(const std::string& unitId) {
  const auto nation = MetaServer::Config()->cards.At(unitId)->nation;
  const auto reference = GlobalServices::Get<IBattleFacts>()->GetRecruiterConfigRef(nation);
  const auto* const recruiter = Find(reference);
  if (!recruiter) {
    s_log.Information(reference.id == 0 ? "Cannot find recruiter config" : "Cannot find recruiterAsset");
    return 0;
  }
  for (const auto squad : recruiter->info.squads)
    if (const auto* const recruit = Find(squad); recruit && recruit->info.idHashcode == IdHash(unitId))
      return ToDouble(recruit->info.price.time);
  return 0;
}

}  // namespace

Task<CombatValues> UnitStatsUtils::GetBaseParameters(std::string unitId) {
  const auto [unit, building] = FindById(unitId);
  if (!unit && !building) s_log.Error("Cannot find unit prototype");
  if (!unit) co_return building ? ValuesOf(*building) : CombatValues();
  const auto* const prototype = unit;
  co_await NextFrame();
  CombatValues values;
  FillFromPrototype(*prototype, values);
  values.SquadCooldown = SquadCooldownOf(unitId);
  co_return values;
}

// What the building's own data say wins over its prototype.
CombatValues UnitStatsUtils::ValuesOf(const simulation::BuildingData& building) {
  CombatValues values;
  if (const auto* const prototype = Find(building.prototype)) FillFromPrototype(*prototype, values);
  if (const auto* const armed = lockstep::AssetAs<simulation::ArmedBuildingData>(&building)) {
    if (!armed->weaponsSpawns.empty()) FillWeaponData(armed->weaponsSpawns.front().weaponAssetConf, values);
    if (armed->damageableData) FillDamageableData(armed->damageableData, values);
  }
  if (const auto* const pillbox = lockstep::AssetAs<simulation::PillboxBuildingData>(&building))
    if (pillbox->viewRangeDataRef) FillViewRangeData(pillbox->viewRangeDataRef, values);
  if (const auto* const tower = lockstep::AssetAs<simulation::WatchtowerBuildingData>(&building))
    if (tower->viewRangeData) FillViewRangeData(tower->viewRangeData, values);
  return values;
}

CombatValues UnitStatsUtils::CalculateParameters(const CombatValues& origin, const std::string& id, int level,
                                                 int subLevel, int masteryLevel) {
  const auto config = MetaServer::Config();
  const auto modifiers = CardCollection::CalculateParametersModifiers(id, level, subLevel, *config);
  auto values = origin;
  values.TotalDamage *= modifiers.Values().TotalDamage;
  values.Health *= modifiers.Values().Health;
  const auto& card = *config->cards.At(id);
  for (const auto& [type, value] : kMasteredValues)
    values.*value = CalculateMasteryParameter(values.*value, type, card, masteryLevel);
  return values;
}

double UnitStatsUtils::GetValue(const CombatValues& values, UnitParameter type) {
  for (const auto& [known, value] : kMasteredValues)
    if (known == type) return values.*value;
  return 0;
}

void UnitStatsUtils::FillDamageableData(AssetRef<simulation::DamageableData> asset, CombatValues& values) {
  const auto* const data = Find(asset);
  if (!data) return;
  values.Armor = ToDouble(data->armorFront);
  values.Health = ToDouble(data->maxHealth);
}

void UnitStatsUtils::FillViewRangeData(AssetRef<simulation::ViewRangeData> asset, CombatValues& values) {
  if (const auto* const data = Find(asset)) values.ViewRange = ToDouble(data->radius);
}

void UnitStatsUtils::FillWeaponData(AssetRef<simulation::WeaponData> asset, CombatValues& values) {
  const auto* const weapon = Find(asset);
  if (!weapon) return;
  values.TotalDamage = ToDouble(weapon->Damage);
  values.ArmorPierce = ToDouble(weapon->DamageArmorPierce);
  values.FireRange = ToDouble(weapon->FireRangeMax);
  values.CriticalChance = ToDouble(weapon->CriticalChance);
  values.CriticalDamage = ToDouble(weapon->CriticalDamage);
  values.FireReloadTime = ToDouble(weapon->ReloadTimeMax);
  values.DamageRadius = ToDouble(weapon->GetProjectileData().damageRadius);
  values.FireRate = ShotsPerMinute(*weapon);
}

void UnitStatsUtils::FillBuffZoneData(AssetRef<simulation::BuffZoneData> asset, CombatValues& values) {
  const auto* const zone = Find(asset);
  if (!zone) return;
  const auto heal = std::ranges::find_if(zone->Effects, &simulation::Effect::IsHealEffect);
  if (heal == zone->Effects.end()) return;
  values.RepairValue = ToDouble(heal->value);
  values.RepairRange = ToDouble(zone->radius);
}

double UnitStatsUtils::CalculateMasteryParameter(double baseValue, UnitParameter type,
                                                 const protomodel::cards::CardConfig& cardConfig,
                                                 int cardMasteryLevel) {
  const auto& levels = cardConfig.unitParameters.OrEmpty().bonusesByMasteryLevel;
  if (cardMasteryLevel >= std::ssize(levels)) return baseValue;
  return baseValue + CalculateMasteryParameterBonus(baseValue, type, levels.Get(cardMasteryLevel).OrEmpty());
}

double UnitStatsUtils::CalculateMasteryParameterBonus(
    double baseValue, UnitParameter type, const protomodel::mastery::UnitMasteryLevelParameterBonusesConfig& bonuses) {
  const auto& bonus = bonuses.bonusByParameterType.Get(type);
  return bonus ? bonus->multiplicator * baseValue + bonus->additiveValue : 0;
}

}  // namespace game
