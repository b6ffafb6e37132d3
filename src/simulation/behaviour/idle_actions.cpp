/*
 * Lets units without an order find targets, capture places and react to being hit. Target searches
 * are spread over several calls: StartSearch puts a DamagerTargetSearchRequest on the unit, and a
 * later Act reads the result from that component and removes it. IdleDamager keeps its request
 * until something is found, while IdleDamagerLostTargetOnce accepts a single answer and reports
 * found or lost. The leader searches around the squad or the place it is capturing, and the other
 * members search in their default range plus an extra. IdleConqueror sends the whole squad to a
 * place worth taking.
 */
#include "simulation/behaviour/idle_actions.h"

#include "platform/core/fields.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/skills/general.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

// Squads stop this far before the centre of the place that they go to capture.
constexpr FP kShortOfPoint = 2;

// Around the squad or, when it captures something, around that.
void SearchAround(const SquadMember& self, DamagerTargetSearchRequest& request, const Damager& damager) {
  // While something is being captured, the request's own range replaces the agro range and the
  // addition is cleared, so that the squad is not drawn away from the place.
  const auto point = self.ConqueredPoint();
  request.transformRef = point ? point : self.unit.squad;
  request.rangeMax = point ? request.range : damager.agroRange;
  if (point) request.rangeMaxAdd = 0;
}

void StartSearch(const SquadMember& self, const Damager& damager, FP rangeOfMembers) {
  auto request =
      DamagerTargetSearchRequest::Default(self.entity, self.unit.squad, damager, damager.GetFireRange(self.frame));
  // Only the leader's search is tied to the squad or the captured place. Members keep the default
  // centre and get a larger range.
  if (self.IsLeader())
    SearchAround(self, request, damager);
  else
    request.rangeMax += rangeOfMembers;
  // The request is only stored here. Its result can be read at the next Act at the earliest.
  self.frame.Set(self.entity, request);
}

bool HasBuilding(const Frame& frame, CapturePointId point) {
  // Goes through all construction points, since a capture point does not refer to its building. An
  // entry whose construction no longer exists does not count.
  for (const auto [entity, site] : frame.Filter<ConstructionPoint>())
    if (site.capturePointId == point && frame.IsValid(site.construction)) return true;
  return false;
}

// More soldiers don't capture faster.
bool IsWorthCapturing(const Frame& frame, EntityRef entity, const CapturePoint& point, PlayerRef player) {
  // A place that the own team is already capturing is left alone. One that is not fully captured
  // is worth it. A captured one must belong to another team and have no building on it.
  if (ArePlayersInSameTeam(frame, player, point.capturingPlayer)) return false;
  if (point.state != CaptureState::Captured) return true;
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  return owner && !ArePlayersInSameTeam(frame, player, owner->value) && !HasBuilding(frame, point.idForFirstPlayer);
}

// The entity is not needed here; the parameter keeps the signature equal to the overload above, so
// that the template below can call both.
bool IsWorthCapturing(const Frame& frame, EntityRef, const ResourcePackagePoint& point, PlayerRef player) {
  return point.state != ResourcePackagePointState::Collected &&
         !ArePlayersInSameTeam(frame, player, point.capturingPlayer);
}

// Sends the squad to the first place of this kind that it can have.
template <class Point>
bool TryFindToCapture(const SquadMember& self, FP radius) {
  auto& frame = self.frame;
  const auto* const owner = self.Get<PlayerComponent>();
  if (!owner) return false;
  for (const auto [entity, point, transform] : frame.Filter<Point, Transform3D>()) {
    // The first match in the order of the filter wins, which need not be the nearest one.
    if (!self.IsWithin(radius, transform.position) || !IsWorthCapturing(frame, entity, point, owner->value)) continue;
    const auto way = (transform.position - self.transform.position).Normalized();
    // The target lies on the line from the unit to the place: from x = 0 to a place at x = 10 the
    // squad goes to x = 8. The squad is passed as a group of one.
    MoveSquadsGroup(frame, {&self.unit.squad, 1}, {.target = transform.position - way * kShortOfPoint});
    return true;
  }
  return false;
}

}  // namespace

void PassiveAIAction_IdleDamager::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const damager = self.Get<Damager>();
  if (!damager) return;
  // A target that is already in view makes the search needless, so an open request is removed
  // before the event is triggered.
  if (IsInViewRange(frame, self.entity, damager->target)) {
    frame.Remove<DamagerTargetSearchRequest>(self.entity);
    return self.Trigger(passive_ai_events::kAttackTargetFound);
  }
  auto* const request = self.Get<DamagerTargetSearchRequest>();
  if (!request) return StartSearch(self, *damager, TargetSearchRange.Resolve(frame, self.entity));
  // While the squad has this skill, the request stays in place but its result is not used yet.
  if (self.GetOfSquad<DelayedSpawnSkill>()) return;
  if (self.IsLeader()) {
    // Done anew at each Act, because the squad may have begun or ended a capture since the request
    // was made.
    SearchAround(self, *request, *damager);
    // Only a search around the squad is widened. With a limit of 5 seconds, damage 4 seconds ago
    // still widens it.
    if (request->transformRef == self.unit.squad &&
        frame.GameTime() - self.squad.lastDamageTime <= LastDamageTimeAgroCheck)
      request->rangeMaxAdd = DamageAgroRangeAdd;
  }
  if (!request->resultTargetRef) return;
  // The result is used before the removal, as request must not be touched once the component is
  // gone.
  damager->SetTarget(frame, request->resultTargetRef);
  frame.Remove<DamagerTargetSearchRequest>(self.entity);
  self.Trigger(passive_ai_events::kAttackTargetFound);
}

void PassiveAIAction_IdleDamagerLostTargetOnce::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  auto* const damager = self.Get<Damager>();
  if (!damager) return self.Trigger(passive_ai_events::kAttackTargetLost);
  const auto* const request = self.Get<DamagerTargetSearchRequest>();
  // The first call only starts the search. The second one decides, and an empty result then means
  // that the target is lost.
  if (!request) return StartSearch(self, *damager, LeaderDistance.Resolve(frame, self.entity));
  // Copied, because the event below may change the state before the request is removed.
  const auto found = request->resultTargetRef;
  if (found) damager->SetTarget(frame, found);
  self.Trigger(found ? passive_ai_events::kAttackTargetFound : passive_ai_events::kAttackTargetLost);
  frame.Remove<DamagerTargetSearchRequest>(self.entity);
}

void PassiveAIAction_IdleConqueror::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  // Only the leader looks, so the squad gets one order and not one from each member. A squad that
  // is already capturing stays where it is.
  if (!self.IsLeader() || !self.GetOfSquad<Conqueror>() || self.ConqueredPoint()) return;
  if (self.Get<StateMachineAgent>()->time < Delay.Resolve(frame, self.entity)) return;
  const auto radius = SearchRadius.Resolve(frame, self.entity);
  // Resource packages are considered only when no capture point in the radius is worth taking.
  if (!TryFindToCapture<CapturePoint>(self, radius)) TryFindToCapture<ResourcePackagePoint>(self, radius);
}

void PassiveAIAction_ReactToDamageTaken::Act(const SquadMember& self) const {
  auto& frame = self.frame;
  const auto* const damageable = self.Get<Damageable>();
  if (!damageable) return;
  const auto previous = Blackboard::Get<FP>(frame, self.entity, HealthRatio);
  // The qualification is needed: inside this type the plain name means the blackboard key and
  // hides the function.
  const auto current = simulation::HealthRatio(*damageable);
  if (current == previous) return;
  // Healing is stored too, so that the next hit is compared with the latest value. After 0.5 rises
  // to 0.7, a drop to 0.6 counts as damage; against the old 0.5 it would not.
  Blackboard::Set(frame, self.entity, HealthRatio, current);
  const auto* const animator = self.Get<HumanAnimator>();
  if (current < previous && animator)
    ApplyShape(frame, self.entity, GetDesiredShootShapeOnDamage(frame, *animator, previous, current, animator->shape));
}

void PassiveAIAction_IdleDamager::Visit(Fields& fields) {
  fields("LastDamageTimeAgroCheck", LastDamageTimeAgroCheck);
  fields("DamageAgroRangeAdd", DamageAgroRangeAdd);
  fields("TargetSearchRange", TargetSearchRange);
}

void PassiveAIAction_IdleDamagerLostTargetOnce::Visit(Fields& fields) { fields("LeaderDistance", LeaderDistance); }

void PassiveAIAction_IdleConqueror::Visit(Fields& fields) {
  fields("Delay", Delay);
  fields("SearchRadius", SearchRadius);
}

void PassiveAIAction_ReactToDamageTaken::Visit(Fields& fields) { fields("HealthRatio", HealthRatio); }

}  // namespace game::simulation
