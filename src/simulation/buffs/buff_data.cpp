/*
 * Works out how far a zone reaches and whom a projectile's buff may touch, and lists the fields of
 * the buff data. A zone's reach starts from the radius in its asset and is widened by the
 * modifiers of the entity that carries it. The checks for projectiles are separate: one rolls the
 * dice, the other looks at the target, and neither calls the other.
 */
#include "simulation/buffs/buff_data.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

FP BuffZoneData::GetHealRange(const Frame& frame, EntityRef zone) const {
  return GetModifiers(frame, zone).repairRange.GetModifiedBase(radius);
}

FP BuffZoneData::GetBuffZoneRadius(const Frame& frame, EntityRef zone) const {
  // A single healing effect is enough to give the whole zone the healing range, so its other
  // effects reach as far too.
  return std::ranges::any_of(Effects, &Effect::IsHealEffect) ? GetHealRange(frame, zone) : radius;
}

// A chance equal to the number drawn still triggers. Each call moves the frame's generator on, so
// an extra call changes later draws.
bool ProjectileBuffData::IsBuffTriggered(Frame& frame) const { return chance >= frame.Rng().NextInclusive(); }

// A unit is judged by the data of its squad, and is refused if there is none; it is never tried as
// a building. With infantry and vehicle set (1 + 2 = 3), units of both kinds pass and buildings
// don't.
bool ProjectileBuffData::IsTargetValidForBuff(const Frame& frame, EntityRef target) const {
  const auto* const unit = frame.Get<Unit>(target);
  if (!unit) return HasAny(affectedTargetTypes, AffectedTargetType::Building) && frame.Has<Building>(target);
  const auto* const data = SquadDataOf(frame, unit->squad);
  return data && ((HasAny(affectedTargetTypes, AffectedTargetType::Infantry) && IsInfantry(data->UnitType)) ||
                  (HasAny(affectedTargetTypes, AffectedTargetType::Vehicle) && IsVehicle(data->UnitType)));
}

void ConditionalBuffsData::BuffInfo::Visit(Fields& fields) {
  fields("Effects", Effects);
  fields("Type", Type);
}

void ConditionalBuffsData::Visit(Fields& fields) { fields("Buffs", Buffs); }

void BuffZoneData::Visit(Fields& fields) {
  fields("radius", radius);
  fields("timeForLastDamageOrFire", timeForLastDamageOrFire);
  fields("Effects", Effects);
  fields("selfHealEnabled", selfHealEnabled);
}

void BuffZone::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("unitsInside", unitsInside);
}

void ProjectileBuffData::Visit(Fields& fields) {
  fields("chance", chance);
  fields("affectedTargetTypes", affectedTargetTypes);
  fields("duration", duration);
  fields("rebuffImmunityDuration", rebuffImmunityDuration);
  fields("effects", effects);
}

// BuffZoneSystem clears and fills this list without asking whether it exists.
void BuffZone::Prepare(Frame& frame) { frame.Allocate(unitsInside); }

}  // namespace game::simulation
