/*
 * Answers which enemy a weapon should aim at and whether it can be seen, without changing the
 * frame. SearchTarget tries the units of the wanted squad first, and then goes through the
 * detected enemies. Each is put to cheap checks of team, owner, distance and type before
 * TargetChoice says whether it matters, and only then is the line of sight tested. The smaller
 * functions on validity, view, cover and angle are shared with the code that keeps targets up to
 * date, so a change to them affects both finding a target and keeping it.
 */
#include "simulation/weapons/targets.h"

#include "platform/lockstep/frame.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/players.h"
#include "simulation/skills/general.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/target_choice.h"

namespace game::simulation {
namespace {

using Target = TargetPriorityData::TargetType;

// The mark is on the squad, so all of its units hold back together. Whatever is no unit, such as a
// building, doesn't wait.
bool IsWaitingForSkill(const Frame& frame, EntityRef self) {
  const auto* const unit = frame.Get<Unit>(self);
  return unit && frame.Has<DelayedSpawnSkill>(unit->squad);
}

// Each of the two checks can be switched off by the parameters. With IgnoreLineOfSight set,
// physics isn't asked at all.
bool IsWithinSight(const Frame& frame, const AttackTargetSearchParams& params, FPVector3 position, EntityRef ignored) {
  return (params.IgnoreLineOfSight ||
          IsInLineOfSight(frame, params.Transform.position, position, params.LineOfSightStraightCheck, ignored)) &&
         (!params.CheckTargetDirection ||
          IsTargetInAngle(params.Transform.ToLocal(position), params.TargetDirectionRange));
}

Target TypeOfSquad(UnitType unitType) {
  switch (unitType) {
    case UnitType::HeavyVehicle: return Target::HeavyVehicle;
    case UnitType::MediumVehicle: return Target::MediumVehicle;
    case UnitType::LightVehicle: return Target::LightVehicle;
    // Types without a case of their own are rated as infantry, an ArmoredCar among them, which
    // TypeOfSquadToRepair counts as a light vehicle.
    default: return Target::Infantry;
  }
}

Target TypeOfSquadToRepair(UnitType unitType) {
  switch (unitType) {
    case UnitType::ArmoredCar:
    case UnitType::ArtilleryVehicle: return Target::LightVehicle;
    case UnitType::AntiVehicleArtillery: return Target::MediumVehicle;
    case UnitType::UltraHeavyVehicle: return Target::HeavyVehicle;
    default: return TypeOfSquad(unitType);
  }
}

// The caller passes the mapping for squads, as only this differs between weapons and repairers. A
// unit whose squad has no data is infantry, and a building without data is a Building.
std::optional<Target> TypeOf(const Frame& frame, EntityRef entity, Target (*ofSquad)(UnitType)) {
  if (const auto* const unit = frame.Get<Unit>(entity)) {
    const auto* const data = SquadDataOf(frame, unit->squad);
    return data ? ofSquad(data->UnitType) : Target::Infantry;
  }
  if (const auto* const building = frame.Get<Building>(entity)) {
    const auto* const data = frame.Find(building->assetConf);
    return data && data->buildingType == ConstructionType::Infrastructure ? Target::Pillbox : Target::Building;
  }
  return std::nullopt;
}

// A house that its last squad has left. Carriers are targets also without passengers.
bool IsEmptyCover(const Frame& frame, EntityRef target) {
  const auto* const cover = frame.Get<Cover>(target);
  return cover && !frame.Has<Unit>(target) && frame.Resolve(cover->squad).Count() == 0;
}

}  // namespace

// Something without Damageable can't be dead, so it only has to exist and have a place.
bool IsValidTarget(const Frame& frame, EntityRef target) {
  const auto* const damageable = frame.Get<Damageable>(target);
  return frame.IsValid(target) && frame.Has<Transform3D>(target) && (!damageable || IsAlive(*damageable));
}

bool IsInViewRange(const Frame& frame, EntityRef checker, EntityRef target) {
  if (!IsValidTarget(frame, target) || IsEmptyCover(frame, target)) return false;
  const auto* const team = frame.Get<TeamComponent>(checker);
  const auto* const targetTeam = frame.Get<TeamComponent>(target);
  const auto* const view = frame.Get<ViewRange>(target);
  // The ViewRange asked is the target's, which knows the teams that have detected it, and not the
  // checker's. Where a team or the ViewRange is missing, or both are on the same side, there is
  // nothing to detect and the target counts as seen.
  return !team || !targetTeam || targetTeam->index == team->index || !view || view->IsDetectedBy(team->index);
}

// Being in cover is a matter of the squad, not of the single unit. The cover is only returned
// while isInCover is set, whatever the reference holds otherwise.
EntityRef FindCoverOf(const Frame& frame, EntityRef unit) {
  const auto* const component = frame.Get<Unit>(unit);
  const auto* const coverable = component ? frame.Get<Coverable>(component->squad) : nullptr;
  return coverable && coverable->isInCover ? coverable->cover : EntityRef();
}

// An invalid target gives the zero vector, which looks like a real place. Callers have to make
// sure of the target first.
FPVector3 GetTargetPosition(const Frame& frame, EntityRef target) {
  if (!IsValidTarget(frame, target)) return {};
  const auto* const cover = frame.Get<Transform3D>(FindCoverOf(frame, target));
  return (cover ? cover : frame.Get<Transform3D>(target))->position;
}

bool IsInLineOfSight(const Frame& frame, FPVector3 start, FPVector3 target, bool straightCheck, EntityRef ignored) {
  // Without straightCheck the ends change places, so the line is followed from the target back to
  // the start.
  if (!straightCheck) std::swap(start, target);
  return IsLineFree(frame, start, target, kSightFilter, ignored);
}

// The angle is 0 straight ahead along z and grows to both sides, while height plays no part. A
// target at (1, 0, 1) is 45 degrees to the right: a right limit of 60 admits it, but one of 45
// doesn't, as the limit itself is outside. Where x is 0 the left limit applies.
bool IsTargetInAngle(FPVector3 targetLocalPosition, const TraverseRange& range) {
  const auto [x, y, z] = targetLocalPosition;
  return Abs(Atan2Degrees(x, z)) < (x > 0 ? range.right : range.left);
}

// Direction isn't limited, and sight is checked from the target, unless the caller changes the
// result. A requester without a transform searches from a default one.
AttackTargetSearchParams AttackTargetSearchParams::Default(const Frame& frame, EntityRef requester,
                                                           const Damager& damager) {
  const auto* const transform = frame.Get<Transform3D>(requester);
  return {.Range = damager.GetFireRange(frame),
          .RangeMax = damager.agroRange,
          .Transform = transform ? *transform : Transform3D(),
          .SquadSearch = damager.targetSquad,
          .IgnoreLineOfSight = damager.ignoreLineOfSightOnFire};
}

EntityRef SearchTarget(const Frame& frame, EntityRef self, const AttackTargetSearchParams& params,
                       std::span<const TargetPriorityData::PriorityData> priorities) {
  if (IsWaitingForSkill(frame, self)) return {};
  // A unit of the wanted squad wins here without regard to the priorities.
  if (const auto target = SearchSquadForTarget(frame, self, params)) return target;

  // Range divides the good answers from the makeshift ones, and RangeMax ends the search. With 10
  // and 15, an enemy at 12 passes, as 144 <= 225, but it is only the result if no suitable one was
  // found within 10.
  TargetChoice choice(priorities, params.Range);
  const auto rangeMax = params.RangeMax * params.RangeMax;
  const auto* const ownTeam = frame.Get<TeamComponent>(self);
  // A searcher without a team counts as team 0, so entities of team 0 are no enemies to it.
  const auto team = ownTeam ? ownTeam->index : 0;

  // Few are enemies that can be seen: the others are asked for nothing else.
  for (const auto [entity, itsTeam, view] : frame.Filter<TeamComponent, ViewRange>()) {
    if (itsTeam.index == team || !view.IsDetectedBy(team)) continue;
    const auto* const owner = frame.Get<PlayerComponent>(entity);
    const auto* const transform = frame.Get<Transform3D>(entity);
    // What belongs to no player is never chosen.
    if (!owner || !owner->value || !transform) continue;
    // Measured on the ground and squared, as TargetChoice expects it. Height makes no difference
    // to the range here.
    const auto distance = SquaredDistance(params.Transform.position.XZ(), transform->position.XZ());
    if (distance > rangeMax || !IsValidTarget(frame, entity)) continue;
    const auto* const unit = frame.Get<Unit>(entity);
    // SearchSquadForTarget has already dealt with these.
    if (unit && params.SquadSearch && unit->squad == params.SquadSearch) continue;
    auto type = CheckTargetType(frame, entity);
    // A cover that is neither unit nor building has no type of its own, and is rated like the
    // infantry inside.
    if (!type && frame.Has<Cover>(entity)) type = Target::Infantry;
    if (!type) continue;
    const auto candidate = choice.Rate(entity, *type, distance);
    // Physics is only asked where the answer changes something.
    if (!choice.IsWanted(candidate)) continue;
    const auto house = FindCoverOf(frame, entity);  // doesn't hide him from other houses
    // The house is left out of the sight check, or it would hide the squad in it. Take is only
    // reached by candidates in sight, so a hidden one can't push out a visible one, and the loop
    // ends once the choice is made.
    if (IsWithinSight(frame, params, transform->position, house ? house : self) && choice.Take(candidate)) break;
  }
  return choice.Result();
}

// Position and direction come from transformRef, but team, squad and priorities from unitRef. That
// lets a sub-weapon search from its own mount on behalf of its damager.
EntityRef SearchTarget(const Frame& frame, const DamagerTargetSearchRequest& request) {
  const auto* const damager = frame.Get<Damager>(request.unitRef);
  const auto* const transform = frame.Get<Transform3D>(request.transformRef);
  if (!damager || !transform) return {};
  const AttackTargetSearchParams params{
      .Range = request.range,
      .RangeMax = request.rangeMax + request.rangeMaxAdd,
      .Transform = *transform,
      .SquadSearch = damager->targetSquad,
      .IgnoreLineOfSight = request.ignoreLineOfSight,
      .LineOfSightStraightCheck = request.lineOfSightCheckedFromSelf,
      .CheckTargetDirection = request.isRotationLimited,
      .TargetDirectionRange = {request.rightTraverseAngleRange, request.leftTraverseAngleRange}};
  // With no priorities each candidate is rated -1, which leaves the choice to distance alone.
  const auto* const priorities = frame.Find(damager->assetAttackPriority);
  return SearchTarget(
      frame, request.unitRef, params,
      priorities ? std::span(priorities->Priorities) : std::span<const TargetPriorityData::PriorityData>());
}

// Takes the first unit that fits in the order of the squad's list, which needn't be the nearest.
// Distance is measured on the ground, and a unit exactly at Range still fits.
EntityRef SearchSquadForTarget(const Frame& frame, EntityRef self, const AttackTargetSearchParams& params) {
  const auto* const squad = frame.Get<Squad>(params.SquadSearch);
  if (!squad || !squad->isAlive || IsWaitingForSkill(frame, self)) return {};
  for (const auto unit : frame.Resolve(squad->units)) {
    if (!IsInViewRange(frame, self, unit)) continue;
    const auto position = frame.Get<Transform3D>(unit)->position;
    if (SquaredDistance(params.Transform.position.XZ(), position.XZ()) <= params.Range * params.Range &&
        IsWithinSight(frame, params, position, {}))
      return unit;
  }
  return {};
}

// Asks for neither range nor line of sight, so the result may first have to be approached.
EntityRef SearchSquadForTarget(const Frame& frame, EntityRef self, EntityRef squad) {
  const auto* const component = frame.Get<Squad>(squad);
  if (!component || !component->isAlive || IsWaitingForSkill(frame, self)) return {};
  for (const auto entity : frame.Resolve(component->units)) {
    const auto* const unit = frame.Get<Unit>(entity);
    if (unit && unit->isAlive && IsInViewRange(frame, self, entity)) return entity;
  }
  return {};
}

std::optional<Target> CheckTargetType(const Frame& frame, EntityRef entity) {
  const auto* const unit = frame.Get<Unit>(entity);
  // Units that are still to appear can't be chosen. CheckRepairTargetType makes no such exception.
  if (unit && frame.Has<DelayedAppearingSquad>(unit->squad)) return std::nullopt;
  return TypeOf(frame, entity, &TypeOfSquad);
}

std::optional<Target> CheckRepairTargetType(const Frame& frame, EntityRef entity) {
  return TypeOf(frame, entity, &TypeOfSquadToRepair);
}

}  // namespace game::simulation
