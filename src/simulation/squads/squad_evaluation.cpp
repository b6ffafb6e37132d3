/*
 * Rates units and squads so that they can be compared, and answers questions about their kind and
 * state. A unit's power is made of its defence, its fire power and half its top speed, and a
 * squad's power is the sum over its units. Everything is worked out from the frame on each call
 * and nothing in it is changed. Missing components or assets mostly count as zero, as an empty
 * list or as NoType, so callers needn't test for them first.
 */
#include "simulation/squads/squad_evaluation.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/cover.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/simulation_config.h"
#include "simulation/movement/movable_data.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

constexpr FP kWeight = 0.7_fp;  // of armour, penetration and fire rate

UnitType GetUnitType(const Frame& frame, EntityRef squad) {
  const auto* const data = SquadDataOf(frame, squad);
  return data ? data->UnitType : UnitType::NoType;
}

// The span is a view into the asset and copies nothing. Without an asset it is empty, so callers
// can loop over it either way.
std::span<const TargetPriorityData::PriorityData> GetPriorities(const Frame& frame,
                                                                AssetRef<TargetPriorityData> priorities) {
  const auto* const data = frame.Find(priorities);
  return data ? std::span(data->Priorities) : std::span<const TargetPriorityData::PriorityData>();
}

// Uses the present health, so a damaged unit is worth less, and only the armour of the front.
// Armour 100 and health 200 give 70 + 200 = 270.
FP GetDefense(const Frame& frame, EntityRef unit, const Damageable& damageable) {
  const auto* const data = frame.Find(damageable.assetRef);
  return (data ? data->GetArmor(frame, unit, HitSide::Front) : 0) * kWeight + damageable.health;
}

const MovableData* MovableDataOf(const Frame& frame, EntityRef unit) {
  const auto* const movable = frame.Get<Movable>(unit);
  return movable ? frame.Find(movable->assetMovable) : nullptr;
}

// Counts the main weapon alone. Without a damager, a weapon or its data the result is 0.
FP GetFirePower(const Frame& frame, EntityRef unit) {
  const auto* const damager = frame.Get<Damager>(unit);
  const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr;
  const auto* const data = weapon ? frame.Find(weapon->assetConfId) : nullptr;
  if (!data) return 0;
  const auto [damage, penetration] = data->GetDamageAndArmorPenetration(frame, unit);
  auto fireRate = GetModifiers(frame, weapon->owner).fireRate.GetModifiedBase(data->FireRateMax);
  // The buff comes on top of the modifiers: a value of 0.25 multiplies the rate by 1.25. Max keeps
  // a negative value from lowering it.
  if (const auto* const buffs = frame.Get<BuffList>(unit))
    fireRate *= 1 + Max(0, buffs->GetEffectValue(frame, EffectType::FireRate));
  // Damage counts in full and the rest by weight: damage 50, penetration 100 and fire rate 10 give
  // 50 + 70 + 7 = 127.
  return damage + kWeight * penetration + kWeight * fireRate;
}

}  // namespace

bool IsInfantry(UnitType unitType) {
  return unitType == UnitType::Infantry || unitType == UnitType::AntiVehicleInfantry ||
         unitType == UnitType::AntiPersonnelInfantry;
}

// Artillery counts as a vehicle too. A type such as NoType is neither this nor infantry.
bool IsVehicle(UnitType unitType) {
  switch (unitType) {
    case UnitType::LightVehicle:
    case UnitType::MediumVehicle:
    case UnitType::HeavyVehicle:
    case UnitType::ArmoredCar:
    case UnitType::ArtilleryVehicle:
    case UnitType::AntiVehicleArtillery:
    case UnitType::UltraHeavyVehicle: return true;
    default: return false;
  }
}

// True for an empty list. A squad without data has NoType and makes it false.
bool IsAllInfantry(const Frame& frame, std::span<const EntityRef> squads) {
  return std::ranges::all_of(squads, [&](EntityRef squad) { return IsInfantry(GetUnitType(frame, squad)); });
}

// The leader's state stands for the whole squad; without a leader it isn't retreating.
bool IsRetreating(const Frame& frame, const Squad& squad) {
  const auto* const leader = frame.Get<Unit>(squad.leader);
  return leader && leader->state == UnitState::Retreat;
}

// Cover is recorded on the squad, so all its units get the same answer.
bool IsInCover(const Frame& frame, const Unit& unit) {
  const auto* const coverable = frame.Get<Coverable>(unit.squad);
  return coverable && coverable->isInCover;
}

std::span<const TargetPriorityData::PriorityData> GetAttackPriorities(const Frame& frame, const Squad& squad) {
  const auto* const data = frame.Find(squad.assetConf);
  return GetPriorities(frame, data ? data->AttackPriority : AssetRef<TargetPriorityData>());
}

std::span<const TargetPriorityData::PriorityData> GetRepairPriorities(const Frame& frame, const Squad& squad) {
  const auto* const data = frame.Find(squad.assetConf);
  return GetPriorities(frame, data ? data->RepairPriority : AssetRef<TargetPriorityData>());
}

FP GetPowerOfUnit(const Frame& frame, EntityRef unit) {
  FP power;
  if (const auto* const damageable = frame.Get<Damageable>(unit)) {
    // A dead unit is worth nothing, whatever its weapon. A unit that has no Damageable at all goes
    // on with a defence of 0 and still counts for fire power and speed.
    if (!IsAlive(*damageable)) return 0;
    power = GetDefense(frame, unit, *damageable);
  }
  // With a defence of 270, a fire power of 127 and a top speed of 6 this is 270 + 127 + 3 = 400.
  return power + GetFirePower(frame, unit) + GetMaxSpeed(frame, unit) / 2;
}

// An invalid entity, or one that isn't a squad, has a power of 0.
FP GetPowerOfSquad(const Frame& frame, EntityRef squad) {
  FP power;
  if (const auto* const component = frame.IsValid(squad) ? frame.Get<Squad>(squad) : nullptr)
    for (const auto unit : frame.Resolve(component->units)) power += GetPowerOfUnit(frame, unit);
  return power;
}

EntityRef GetMostPowerfulSquad(const Frame& frame, std::span<const EntityRef> squads) {
  EntityRef best;
  FP bestPower;
  for (const auto squad : squads) {
    const auto power = squad ? GetPowerOfSquad(frame, squad) : 0;
    // The first squad that isn't empty is taken even with a power of 0, so the result is empty
    // only if the list holds no squad. On a tie the earlier one stays: of the powers 5, 8 and 8
    // the second wins.
    if (!squad || (best && power <= bestPower)) continue;
    best = squad;
    bestPower = power;
  }
  return best;
}

FP GetDefenseOfUnit(const Frame& frame, EntityRef unit) {
  const auto* const damageable = frame.Get<Damageable>(unit);
  return damageable && IsAlive(*damageable) ? GetDefense(frame, unit, *damageable) : 0;
}

// Looks at the leader only; the other units don't add to it.
FP GetDefenseOfSquadLeader(const Frame& frame, EntityRef squad) {
  const auto* const component = frame.IsValid(squad) ? frame.Get<Squad>(squad) : nullptr;
  return component ? GetDefenseOfUnit(frame, component->leader) : 0;
}

// A fixed value for each type, whatever the squad's health or number of units. Types that aren't
// listed, plain infantry among them, get 1, while 0 means that there is no such squad.
FP GetLethalityOfSquad(const Frame& frame, EntityRef squad) {
  if (!frame.IsValid(squad) || !frame.Has<Squad>(squad)) return 0;
  switch (GetUnitType(frame, squad)) {
    case UnitType::LightVehicle: return 10;
    case UnitType::MediumVehicle: return 30;
    case UnitType::HeavyVehicle: return 100;
    case UnitType::AntiVehicleInfantry: return 20;
    case UnitType::AntiPersonnelInfantry: return 15;
    case UnitType::ArmoredCar: return 18;
    case UnitType::ArtilleryVehicle: return 25;
    case UnitType::AntiVehicleArtillery: return 40;
    case UnitType::UltraHeavyVehicle: return 400;
    default: return 1;
  }
}

FP GetMaxSpeed(const Frame& frame, EntityRef unit) {
  const auto* const data = MovableDataOf(frame, unit);
  return data ? data->forwardMovement.GetMaxSpeed(frame, unit) : 0;
}

// The slowest unit of all the squads sets the speed: 6, 4 and 5 give 4. Unlike GetMaxSpeed it asks
// for the lasting top speed.
FP GetMinSpeed(const Frame& frame, std::span<const EntityRef> squads) {
  // This value is returned unchanged if there are no units at all, so callers must expect FP::kMax
  // for an empty list.
  auto speed = FP::kMax;
  for (const auto squad : squads)
    if (const auto* const component = frame.Get<Squad>(squad))
      for (const auto unit : frame.Resolve(component->units)) {
        const auto* const data = MovableDataOf(frame, unit);
        // A unit without movement data counts as standing still and brings the result down to 0.
        speed = Min(speed, data ? data->forwardMovement.GetLastingMaxSpeed(frame, unit) : 0);
      }
  return speed;
}

// Hashes can't be turned back into ids, so each known id is hashed and compared until one fits.
// The cost grows with the list.
std::string GetUnitId(const Frame& frame, std::int32_t hashcode) {
  const auto* const config = frame.Find(frame.Setup<RuntimeConfig>().SimulationConfig);
  const auto* const data = config ? frame.Find(config->unitIds) : nullptr;
  // Only warns and goes on, so an empty list leads to the second warning as well and to the
  // placeholder id at the end.
  if (!data || data->Ids.empty())
    frame.Log(Severity::Warning,
              "No unit ids found in the SimulationConfig. You need to click on the Cache button in the "
              "SimulationConfig.");
  if (data)
    for (const auto& id : data->Ids)
      if (IdHash(id) == hashcode) return id;
  frame.Log(Severity::Warning, Format("No unit with hash={0} found in the SimulationConfig. Try to update cache in the "
                                      "SimulationConfig.",
                                      hashcode));
  return "unknown_unit_id";
}

}  // namespace game::simulation
