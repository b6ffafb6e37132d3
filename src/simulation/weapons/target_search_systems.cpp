/*
 * Keeps the targets of damagers current and finds new ones for those that aim by themselves. A
 * search takes two steps: DamagerSystem puts a DamagerTargetSearchRequest on an entity,
 * DamagerTargetSearchRequestSystem writes the answer into it, and a later update of DamagerSystem
 * takes the answer and removes the request. Line of sight goes the same way through
 * DamagerLoSRaycast, whose hits are read once its query is ready. Weapons that aim by themselves
 * are only updated while targetParamsNeedUpdate is off.
 */
#include "simulation/weapons/target_search_systems.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/combat/detection.h"
#include "simulation/model/math.h"
#include "simulation/squads/squad.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/targets.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kTicksBetweenSearches = 3;

// Can be called tick after tick until there is an answer: the first call only adds the raycast,
// later ones wait for its hits, and targetParamsNeedUpdate stays on until they have been read.
void UpdateLineOfSight(Frame& frame, EntityRef entity, Damager& damager) {
  if (damager.ignoreLineOfSightOnFire) {
    damager.targetInLineOfSight = true;
  } else if (const auto* const query = frame.Get<DamagerLoSRaycast>(entity)) {
    // Until the query is ready, the last known targetInLineOfSight stands.
    if (!query->queryIndexValid) return;
    const auto hits = PhysicsSystem::Of(frame).Queries().HitsOf(query->queryIndex);
    const auto isTarget = [&](EntityRef hit) {
      // An empty hit has to be ruled out first: FindCoverOf returns an empty reference for a
      // target in the open, and the two would be equal.
      return hit && (hit == damager.target || hit == FindCoverOf(frame, damager.target));
    };
    // The fallen don't block the view. Where the hits are a fallen unit and then the target, the
    // target counts as the first; where all have fallen, the line is free.
    const auto isInTheWay = [&](const Hit& hit) { return !HasFallen(frame, hit); };
    const auto first = std::ranges::find_if(hits, isInTheWay);
    damager.targetInLineOfSight =
        first == hits.end() || (isTarget(first->entity) && std::none_of(first + 1, hits.end(), isInTheWay));
  } else {
    frame.Set(entity, DamagerLoSRaycast{.updateEveryFrame = true});
    return;
  }
  damager.targetParamsNeedUpdate = false;
}

// The weapons that aim by themselves, at what the damager aims at wherever they can.
class AutomaticWeapons {
 public:
  AutomaticWeapons(Frame& frame, EntityRef entity, const Damager& damager, FPVector3 position, bool hasTarget)
      : _frame(frame), _entity(entity), _damager(damager), _position(position), _hasTarget(hasTarget) {}

  // The main weapon follows the damager only if that is automatic, and is otherwise left as it is.
  // The others go through UpdateSubWeapon in either case.
  void Update() const {
    for (const auto entity : _frame.Resolve(_damager.weapons)) {
      auto* const weapon = _frame.Get<Weapon>(entity);
      const auto* const turret = _frame.Get<Turret>(entity);
      if (!weapon || !turret) continue;
      if (entity != _damager.mainWeaponEntity)
        UpdateSubWeapon(entity, *weapon, _frame.Find(turret->assetConf));
      else if (_damager.automatic && _hasTarget)
        weapon->SetTarget(_damager.target);
      else if (_damager.automatic)
        weapon->ClearTarget();
    }
  }

 private:
  // A target still within reach is kept, then the damager's own target is preferred, and only
  // after that does the weapon search for itself. Its request sits on the weapon's entity, apart
  // from the damager's.
  void UpdateSubWeapon(EntityRef entity, Weapon& weapon, const TurretData* turret) const {
    // Stands before the check of automaticSubweapons, so that weapons which don't aim by
    // themselves lose hidden targets too. It also ensures that a target kept here has a
    // Transform3D, which is read below without a check.
    if (!IsInViewRange(_frame, _entity, weapon.target)) weapon.ClearTarget();
    if (!_damager.automaticSubweapons || !turret) return;
    const auto range = weapon.GetFireRange(_frame);
    const auto* const transform = _frame.Get<Transform3D>(entity);
    const auto reaches = [&](FPVector3 place) {
      // The distance counts from the damager, but the angle from the weapon's own transform. With
      // a range of 20, places up to a squared distance of 400 are reached.
      return SquaredDistance(place, _position) <= range * range &&
             (!turret->LimitTraverse ||
              IsTargetInAngle(transform->ToLocal(place), {turret->RightTraverse, turret->LeftTraverse}));
    };
    if (weapon.target) {
      if (reaches(_frame.Get<Transform3D>(weapon.target)->position)) return;
      weapon.ClearTarget();
    }
    if (_hasTarget && reaches(GetTargetPosition(_frame, _damager.target))) {
      weapon.SetTarget(_damager.target);
      _frame.Remove<DamagerTargetSearchRequest>(entity);
    } else if (const auto* const request = _frame.Get<DamagerTargetSearchRequest>(entity)) {
      // Without an answer the request stays, and the search is repeated.
      if (!request->resultTargetRef) return;
      weapon.SetTarget(request->resultTargetRef);
      _frame.Remove<DamagerTargetSearchRequest>(entity);
    } else {
      auto search = DamagerTargetSearchRequest::Default(_entity, entity, _damager, range);
      search.isRotationLimited = turret->LimitTraverse;
      search.leftTraverseAngleRange = turret->LeftTraverse;
      search.rightTraverseAngleRange = turret->RightTraverse;
      _frame.Set(entity, search);
    }
  }

  Frame& _frame;
  const EntityRef _entity;
  const Damager& _damager;
  const FPVector3 _position;
  const bool _hasTarget;
};

// Says whether there is one.
bool FindTargetByItself(Frame& frame, EntityRef entity, Damager& damager) {
  // In the tick that adds the request there is no answer yet, so the caller goes on without a
  // target.
  const auto* const request = frame.Get<DamagerTargetSearchRequest>(entity);
  if (!request) {
    frame.Set(entity, DamagerTargetSearchRequest::Default(entity, entity, damager, damager.GetFireRange(frame)));
    return false;
  }
  damager.SetTarget(frame, request->resultTargetRef);
  if (!damager.target) return false;
  frame.Remove<DamagerTargetSearchRequest>(entity);
  return true;
}

void UpdateDamager(Frame& frame, EntityRef entity, Damager& damager, FPVector3 position) {
  if (!damager.enabled || !damager.mainWeaponEntity) return damager.ClearTarget(frame, DamagerClearTargetOptions::All);
  // A place to shoot at goes before any target, and FPVector3() stands for none. Squad, search and
  // automatic weapons are passed over meanwhile.
  if (damager.targetPosition != FPVector3()) return UpdateLineOfSight(frame, entity, damager);

  const auto* const squad = frame.IsValid(damager.targetSquad) ? frame.Get<Squad>(damager.targetSquad) : nullptr;
  if (!squad || !squad->isAlive) damager.targetSquad = {};
  bool hasTarget = IsInViewRange(frame, entity, damager.target);
  if (damager.automatic) {
    if (!hasTarget) damager.ClearTarget(frame, DamagerClearTargetOptions::Damager);
    const auto range = damager.GetFireRange(frame);
    // A search may also answer with a target out of range, which is let go here at the next update
    // unless it has come closer. With a range of 20, one at exactly 20 goes too, as 400 >= 400.
    if (damager.target && SquaredDistance(GetTargetPosition(frame, damager.target), position) >= range * range)
      damager.ClearTarget(frame, DamagerClearTargetOptions::All);
    // Sets hasTarget anew, which may still be true for a target that was just dropped for its
    // distance.
    if (!damager.target) hasTarget = FindTargetByItself(frame, entity, damager);
  }
  if (hasTarget)
    UpdateLineOfSight(frame, entity, damager);
  else
    frame.Remove<DamagerLoSRaycast>(entity);
  if (!damager.targetParamsNeedUpdate && (damager.automatic || damager.automaticSubweapons))
    AutomaticWeapons(frame, entity, damager, position, hasTarget).Update();
}

}  // namespace

// Without weapon spawns the damager is left as it came. An automatic one lets its sub-weapons aim
// by themselves too.
void DamagerSystemAddRemove::OnAdded(Frame& frame, EntityRef entity, Damager& damager) {
  if (frame.Resolve(damager.weaponSpawns).Count() == 0) return;
  damager.ReInitializeWeapons(frame, entity);
  if (!damager.automatic) return;
  damager.automaticSubweapons = true;
  damager.CalculateAgroRangeFromWeapon(frame);
}

void DamagerSystemAddRemove::OnRemoved(Frame& frame, EntityRef /*entity*/, Damager& damager) {
  damager.DestroyWeapons(frame);
}

void DamagerSystem::Update(Frame& frame) {
  for (auto [entity, damager, transform] : frame.Filter<Damager, Transform3D>())
    UpdateDamager(frame, entity, damager, transform.position);
}

// A sub-weapon's request names the damager as its unit but sits on the weapon, so it has to be
// checked against both references.
void DamagerTargetSearchRequestInvalidateSystem::Update(Frame& frame) {
  for (auto [entity, request] : frame.Filter<DamagerTargetSearchRequest>())
    if (!frame.Has<Damager>(request.unitRef) || !frame.IsValid(request.transformRef))
      frame.Remove<DamagerTargetSearchRequest>(entity);
}

void DamagerTargetSearchRequestSystem::Update(Frame& frame) {
  for (auto [entity, request] : frame.Filter<DamagerTargetSearchRequest>()) {
    if (frame.IsValid(request.resultTargetRef)) continue;
    // Cleared before the rate check, so that nobody reads a reference to something gone while the
    // request waits for its next turn.
    request.resultTargetRef = {};
    if (request.lazyUpdate && !CheckUpdateRate(frame, entity, kTicksBetweenSearches)) continue;
    // Set whether or not the search finds something, so a request without a result doesn't ask
    // physics in every tick.
    request.lazyUpdate = true;
    request.resultTargetRef = SearchTarget(frame, request);
  }
}

}  // namespace game::simulation
