/*
 * Repairs by giving timed buffs to damaged targets and chooses what to repair next. In each tick
 * the system refreshes the distance to the target, lets the reload run down and then tries a
 * repair, which needs a quiet squad, a target in range and no lock on it. Behaviour actions set
 * the target, mostly through SearchRepairTarget, which begins with the squad last repaired and
 * then looks at other vehicles of the team. Success starts a new reload, and events are raised
 * only when repairing begins or ends.
 */
#include "simulation/covers/repairer_system.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/flow/teams.h"
#include "simulation/skills/general.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/target_choice.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

Buff GetBuff(const Frame& frame, EntityRef entity, const RepairerData& data) {
  // Never outlasts the reload, so a buff is over by the time the next one can be given.
  Buff buff{.timeLeft = Min(data.repairEffectTime, data.repairReloadDelay)};
  buff.effects[0] = data.repairEffect;
  // The strength depends on the modifiers of the repairer, not of the target.
  buff.effects[0].value = GetModifiers(frame, entity).repairValue.GetModifiedBase(data.repairEffect.value);
  return buff;
}

bool IsInFight(const Frame& frame, const Squad& squad, const RepairerData& data) {
  // The later of damage and fire counts, and the limit is included: with a lockdown of 5 at time
  // 20, a last shot at 15 still means a fight.
  return frame.GameTime() - Max(squad.lastDamageTime, squad.lastFireTime) <= data.repairDamageLockdown;
}

FP DistanceTo(const Frame& frame, EntityRef target, FPVector3 position) {
  const auto* const transform = frame.Get<Transform3D>(target);
  // Farther than any range, so a target without a place is not repaired.
  if (!transform) return FP::kMax;
  const auto* const obstacle = frame.Get<AvoidanceObstacle>(target);
  // Measured to the edge of large targets: 6 from the centre with a radius of 2 gives 4, and
  // inside the radius it is 0.
  return Max(0, Distance(transform->position, position) - (obstacle ? obstacle->radius : 0));
}

bool TryRepair(Frame& frame, EntityRef entity, Repairer& repairer, const Unit& unit) {
  const auto* const data = frame.Find(repairer.assetConfig);
  const auto* const ownSquad = frame.Get<Squad>(unit.squad);
  const auto* const squad = frame.Get<Squad>(repairer.target);
  const auto* const damageable = frame.Get<Damageable>(repairer.target);
  if (!data || !ownSquad || (!squad && !damageable)) return false;
  // Comes before the test for a fight, so a target that is whole is dropped even under fire. For a
  // squad its own state decides.
  if (squad ? !squad->IsDamaged() : !IsDamaged(*damageable)) {
    repairer.ClearTarget();
    return false;
  }
  if (IsInFight(frame, *ownSquad, *data)) return false;
  // A squad has its buff on the leader.
  const auto* const buffs = frame.Get<BuffList>(squad ? squad->leader : repairer.target);
  if (repairer.targetDistance > data->GetRepairRange(frame, entity) || !buffs ||
      IsEffectApplied(frame, buffs->timedBuffs, EffectType::LockHealAndRepair))
    return false;
  AddWithCheck(frame, buffs->timedBuffs, GetBuff(frame, entity, *data));
  // Set only on success, so a failed attempt is repeated in the next tick.
  repairer.reloadDelay = data->repairReloadDelay;
  return true;
}

// The kind of unit is known from its squad's data, so an entity without a unit or squad data is no
// vehicle.
bool IsVehicle(const Frame& frame, EntityRef entity) {
  const auto* const unit = frame.Get<Unit>(entity);
  const auto* const data = unit ? SquadDataOf(frame, unit->squad) : nullptr;
  return data && IsVehicle(data->UnitType);
}

}  // namespace

void Repairer::SetTarget(const Frame& frame, EntityRef newTarget) {
  // Setting the same target again leaves targetSquad untouched.
  if (newTarget == target) return;
  const auto* const unit = frame.Get<Unit>(newTarget);
  targetSquad = unit ? unit->squad : EntityRef();
  target = newTarget;
}

FP RepairerData::GetRepairRange(const Frame& frame, EntityRef repairer) const {
  return GetModifiers(frame, repairer).repairRange.GetModifiedBase(repairRadius);
}

void RepairerSystem::Update(Frame& frame) {
  for (auto [entity, repairer, unit, transform] : frame.Filter<Repairer, Unit, Transform3D>()) {
    // Done before the reload can skip the rest, because PassiveAIAction_Repair uses this distance
    // to decide whether to move.
    repairer.targetDistance = DistanceTo(frame, repairer.target, transform.position);  // it comes also under fire
    repairer.reloadDelay -= frame.DeltaTime();
    // During the reload repairing keeps its value, so no finish is reported between two repairs in
    // a row.
    if (repairer.reloadDelay > 0) continue;
    const bool repairs = TryRepair(frame, entity, repairer, unit);
    if (repairs == repairer.repairing) continue;
    repairer.repairing = repairs;
    if (repairs)
      frame.Raise<EventOnRepairBuff>(entity);
    else
      frame.Raise<EventOnRepairFinish>(entity);
  }
}

RepairTargetSearchParams RepairTargetSearchParams::Default(const Frame& frame, FPVector3 position, EntityRef entity,
                                                           const Repairer& repairer) {
  const auto* const data = frame.Find(repairer.assetConfig);
  // Without settings both ranges are 0.
  return {.Range = data ? data->GetRepairRange(frame, entity) : 0,
          .RangeMax = data ? data->autoRepairRange : 0,
          .Position = position,
          .SquadSearch = repairer.targetSquad,
          .IgnoreLineOfSight = repairer.ignoreLineOfSightOnFire};
}

bool IsValidRepairTarget(const Frame& frame, EntityRef target) {
  const auto* const squad = frame.Get<Squad>(target);
  const auto* const damageable = frame.Get<Damageable>(target);
  return frame.IsValid(target) && frame.Has<Transform3D>(target) &&
         (!squad || (squad->isAlive && squad->IsDamaged())) &&
         (!damageable || (IsAlive(*damageable) && IsDamaged(*damageable)));
}

EntityRef SearchRepairTarget(const Frame& frame, EntityRef self, const RepairTargetSearchParams& parameters,
                             std::span<const TargetPriorityData::PriorityData> repairPriority) {
  const auto* const unit = frame.Get<Unit>(self);
  const auto* const player = frame.Get<PlayerComponent>(self);
  // Without a player there is no team to compare, and a squad with a DelayedSpawnSkill gets no
  // target.
  if (!player || (unit && frame.Has<DelayedSpawnSkill>(unit->squad))) return {};
  // Stays with the squad last repaired, ahead of any priority, as long as one of its units
  // qualifies.
  if (const auto found = SearchSquadForRepairTarget(frame, parameters)) return found;

  TargetChoice choice(repairPriority, parameters.Range);
  for (const auto [entity, damageable, owner, transform] : frame.Filter<Damageable, PlayerComponent, Transform3D>()) {
    // Distances are compared squared throughout, which spares a root for every entity.
    const auto squaredDistance = SquaredDistance(parameters.Position, transform.position);
    if (entity == self || squaredDistance > parameters.RangeMax * parameters.RangeMax ||
        !ArePlayersInSameTeam(frame, player->value, owner.value) || !IsDamaged(damageable) ||
        !IsVehicle(frame, entity) || !IsValidRepairTarget(frame, entity))
      continue;
    const auto type = CheckRepairTargetType(frame, entity);
    // Take can end the search early; otherwise the best of all candidates is returned.
    if (type && choice.Take(choice.Rate(entity, *type, squaredDistance))) break;
  }
  return choice.Result();
}

EntityRef SearchSquadForRepairTarget(const Frame& frame, const RepairTargetSearchParams& parameters) {
  const auto* const squad = frame.Get<Squad>(parameters.SquadSearch);
  if (!squad || !squad->isAlive) return {};
  // Entities are left out, so other units in between don't block the view.
  const ColliderFilter walls{.layers = LayerMask(EngineLayers::Default), .entities = false, .triggers = false};
  // Returns the first fitting unit in the squad's order, not the nearest one.
  for (const auto unit : frame.Resolve(squad->units)) {
    if (!IsValidRepairTarget(frame, unit)) continue;
    const auto position = frame.Get<Transform3D>(unit)->position;
    if (SquaredDistance(parameters.Position, position) <= parameters.Range * parameters.Range &&
        (parameters.IgnoreLineOfSight || IsLineFree(frame, parameters.Position, position, walls)))
      return unit;
  }
  return {};
}

}  // namespace game::simulation
