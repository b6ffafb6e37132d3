/*
 * Turns the state of an armed unit into orders: stop, walk, turn, aim or drop the target. Act
 * pairs the unit with its Damager as a Fighter and passes that to the Fight of the concrete
 * action. Most of these check the distance to the leader and the target first, then shoot if they
 * can, and otherwise walk closer or report the target lost. They share the Damager's target,
 * unit.state and the triggered events, so an early return leaves earlier orders in force.
 */
#include "simulation/behaviour/attack_actions.h"

#include "platform/core/fields.h"
#include "simulation/combat/detection.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/economy/capture_points.h"
#include "simulation/model/math.h"
#include "simulation/movement/movable.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_lookup.h"

namespace game::simulation {
namespace {

constexpr FP kUsualLeash = FP::FromRaw(72089);  // 1.1, rounded down: times the usual distance from the leader
constexpr FP kShareOfRangeToHalt = 1.5_fp;      // beyond it a unit that walks doesn't keep aiming

// Takes several calls to get to a shot: turn the body, change shape, enter Aim, and only then pass
// the target to the weapons. A call that finds one step undone starts it and returns.
void AttackHuman(const Fighter& self, HumanAnimator& animator) {
  auto& frame = self.frame;
  const auto position = self.GetTargetPosition();
  if (!self.IsBodyRotatedTo(position)) {
    TrySetLookTarget(frame, self.entity, position);
    return self.HoldFire();
  }
  if (animator.shapeChangeTimer > 0) return;
  // The shape is tried first, even when the animator already aims. Either a change that has just
  // begun or another state puts off the shot to a later call.
  if (TryChangeToShootShape(frame, self.entity) || animator.state != HumanAnimationState::Aim)
    return SetState(frame, animator, HumanAnimationState::Aim);
  self.damager.UpdateWeaponsTarget(frame, true);
}

// Weapons get their target before the body has turned, unlike with humans. The body turns only if
// the main turret's traverse is limited.
void AttackTank(const Fighter& self) {
  self.damager.UpdateWeaponsTarget(self.frame, true);
  const auto position = self.GetTargetPosition();
  if (self.NeedsToRotateBodyBeforeAim() && !self.IsBodyRotatedTo(position))
    TrySetLookTarget(self.frame, self.entity, position);
}

bool IsDugIn(const Fighter& self) {
  const auto* const deployment = self.Get<UnitDeployment>();
  const auto* const movable = self.Get<Movable>();
  return deployment && deployment->deployed && movable && movable->disabled;
}

bool IsTargetRetreating(const Frame& frame, EntityRef target) {
  const auto* const squad = SquadOf(frame, target);
  return squad && squad->activeCommand == UnitCommand::Retreat;
}

}  // namespace

// A zero targetPosition means that no place is set, and the target entity's own position counts.
FPVector3 Fighter::GetTargetPosition() const {
  return damager.targetPosition != FPVector3() ? damager.targetPosition
                                               : simulation::GetTargetPosition(frame, damager.target);
}

// Weapons measure to the middle of their target: a unit that stopped in reach of its foot only would never fire.
bool Fighter::CanHitAt(FPVector3 position) const {
  // Without a collider the bare position is measured.
  const auto* const collider = frame.Get<Collider3D>(damager.target);
  return CanReach(collider ? position + collider->shape.position : position);
}

bool Fighter::NeedsToRotateBodyBeforeAim() const {
  const auto* const turret = MainTurret();
  return turret && turret->LimitTraverse;
}

void Fighter::Attack() const {
  if (auto* const animator = Get<HumanAnimator>())
    AttackHuman(*this, *animator);
  else
    AttackTank(*this);
}

void Fighter::HoldFire() const { damager.ClearTarget(frame, DamagerClearTargetOptions::Weapons); }
void Fighter::ForgetTarget() const { damager.ClearTarget(frame, DamagerClearTargetOptions::All); }

EntityRef Fighter::Search(const AttackTargetSearchParams& params) const {
  return SearchTarget(frame, entity, params, GetAttackPriorities(frame, squad));
}

// True means that a walk back was ordered, so callers give up their fight for this call. With a
// distance of 2 and a multiplier of 2, a unit 5 away is sent to a place for distance 2, not 4,
// which keeps it from hovering at the limit.
bool Fighter::TryReturnToLeader(FP defaultDistance, FP maxDistanceMultiplier) const {
  const auto leader = LeaderPosition();
  if (IsWithin(defaultDistance * maxDistanceMultiplier, leader)) return false;
  TrySetMoveTarget(frame, entity, PlaceAround(leader, defaultDistance));
  return true;
}

void PassiveAIAction_AttackBase::Act(const SquadMember& self) const {
  if (auto* const damager = self.Get<Damager>())
    Fight({self, *damager});
  else
    self.unit.state = UnitState::None;
}

void PassiveAIAction_Attack::Fight(const Fighter& self) const {
  auto& frame = self.frame;
  auto& damager = self.damager;
  const auto target = damager.target;
  const auto* const highlight = frame.Get<Highlightable>(target);
  // A highlighted target needs only to be valid: it skips both the view check and the wait for
  // updated parameters.
  const bool isMarked = highlight && highlight->highlighted && IsValidTarget(frame, target);
  if (!isMarked && !self.HasUsableTarget()) {
    // A replacement comes from the target's squad and is only set here; the fight with it starts
    // on a later call.
    const auto next = SearchSquadForTarget(frame, self.entity, damager.targetSquad);
    return next ? damager.SetTarget(frame, next) : self.Trigger(passive_ai_events::kAttackTargetLost);
  }
  if (!isMarked && damager.targetParamsNeedUpdate) return;

  const auto position = GetTargetPosition(frame, target);
  const auto distance = LeaderDistanceDefault.Resolve(frame, self.entity);
  // With a distance of 5 and the default multiplier, a unit in Attack may stray to 10, any other
  // only to about 5.5. As the recall below resets the state, the unit must come well back before
  // it fights again.
  const auto leash = self.unit.state == UnitState::Attack ? MaxDistanceMultiplier : kUsualLeash;
  if (!self.IsLeader() && self.TryReturnToLeader(distance, leash)) {
    self.HoldFire();
    self.unit.state = UnitState::None;
    return;
  }
  if (self.CanFireAt(position)) {
    TryStopMove(frame, self.entity);
    self.Attack();
    return self.Trigger(passive_ai_events::kAttackTargetFound);
  }
  if (IsDugIn(self)) {  // He can't go there, and fights whoever comes near instead.
    // Only a marked target gets here with parameters that still need an update, and it isn't given
    // up on such grounds.
    if (!damager.targetParamsNeedUpdate) self.Trigger(passive_ai_events::kAttackTargetLost);
    return;
  }
  if (self.IsLeader()) {
    // Distance alone doesn't end a leader's chase; the target's squad must be retreating too.
    const bool isGone = SquaredDistance(position, self.transform.position) >= damager.agroRange * damager.agroRange;
    if (isGone && IsTargetRetreating(frame, target)) return self.Trigger(passive_ai_events::kAttackTargetLost);
  } else {
    // A member standing at its usual distance can hit no farther than this from the leader. With a
    // fire range of 20 and a distance of 5, a target 26 from the leader isn't followed, but it is
    // kept.
    const auto reach = damager.GetFireRange(frame) + distance;
    if (SquaredDistance(position, self.LeaderPosition()) > reach * reach) return;
  }
  TrySetMoveTarget(frame, self.entity, position);
}

void PassiveAIAction_AttackIdle::Fight(const Fighter& self) const {
  auto& frame = self.frame;
  auto& damager = self.damager;
  if (!frame.IsValid(self.squad.leader)) return;
  const auto distance = LeaderDistanceDefault.Resolve(frame, self.entity);
  if (!self.IsLeader() && self.TryReturnToLeader(distance, MaxDistanceMultiplier)) {
    self.HoldFire();
    self.unit.state = UnitState::None;
    return;
  }
  if (!self.HasUsableTarget()) return self.Trigger(passive_ai_events::kAttackTargetLost);
  if (damager.targetParamsNeedUpdate) return;

  const auto position = self.GetTargetPosition();
  if (self.CanFireAt(position)) {
    self.unit.state = UnitState::Attack;
    TryStopMove(frame, self.entity);
    return self.Attack();
  }
  // Leaders stay near their post, members near their leader, and units that capture near what they capture.
  const auto range = damager.GetFireRange(frame);
  const auto point = self.ConqueredPoint();
  auto reach = self.IsLeader() ? damager.agroRange : distance + range;
  // A point being captured replaces both the radius and the centre, for leaders as well as
  // members.
  if (point) reach = GetCaptureRadius(frame, point, kShareOfPoint);
  const auto anchor = point ? frame.Get<Transform3D>(point)->position
                      : self.IsLeader()
                          ? Blackboard::Get<FPVector3>(frame, self.entity, blackboard_keys::kAnchorPosition)
                          : self.LeaderPosition();
  // Height doesn't count for leaders, but does for members.
  const auto away = self.IsLeader() ? SquaredDistance(position.XZ(), anchor.XZ()) : SquaredDistance(position, anchor);
  if (away > reach * reach) return self.Trigger(passive_ai_events::kAttackTargetLost);
  const auto halt = kShareOfRangeToHalt * range;
  // With a range of 20, a visible target 25 away leaves the state as it is while the unit closes
  // in; at 30, or out of sight, it becomes None.
  if (!damager.IsTargetInSight(frame) || SquaredDistance(position, self.transform.position) >= halt * halt)
    self.unit.state = UnitState::None;
  TrySetMoveTarget(frame, self.entity, position);
}

void PassiveAIAction_AttackShortstop::Fight(const Fighter& self) const {
  auto& frame = self.frame;
  auto& damager = self.damager;
  const auto distance = LeaderDistanceDefault.Resolve(frame, self.entity);
  // The recall starts beyond the maximum distance but leads to the default one.
  if (!self.IsLeader() && !self.IsWithin(LeaderDistanceMax.Resolve(frame, self.entity), self.LeaderPosition())) {
    self.HoldFire();
    return TrySetMoveTarget(frame, self.entity, self.PlaceAround(self.LeaderPosition(), distance));
  }
  if (!self.HasUsableTarget()) {
    if (!CheckUpdateRate(frame, self.entity, kSearchRate)) return;
    auto params = AttackTargetSearchParams::Default(frame, self.entity, damager);
    // Members may walk this much farther from their place to shoot, so they search that much
    // wider.
    if (!self.IsLeader()) params.RangeMax += distance;
    if (const auto found = self.Search(params)) return damager.SetTarget(frame, found);
    // Only the leader reports for the squad; a member that finds nothing just waits for its next
    // search.
    if (self.IsLeader()) self.TriggerSquad(passive_ai_events::kAttackTargetLost);
    return;
  }
  if (damager.targetParamsNeedUpdate) return;

  const auto position = self.GetTargetPosition();
  if (self.CanFireAt(position)) {
    TryStopMove(frame, self.entity);
    return self.Attack();
  }
  if (self.IsLeader()) {
    const auto anchor = Blackboard::Get<FPVector3>(frame, self.entity, blackboard_keys::kAnchorPosition);
    // Checked only once the unit can't fire, so a target beyond this range is still shot at while
    // it can be hit.
    if (SquaredDistance(position.XZ(), anchor.XZ()) > damager.agroRange * damager.agroRange) {
      self.ForgetTarget();
      return self.TriggerSquad(passive_ai_events::kAttackTargetLost);
    }
  } else {
    const auto reach = damager.GetFireRange(frame) + distance;
    if (SquaredDistance(position, self.LeaderPosition()) > reach * reach) return self.ForgetTarget();
  }
  TrySetMoveTarget(frame, self.entity, position);
}

void PassiveAIAction_AttackInCover::Fight(const Fighter& self) const {
  const auto& frame = self.frame;
  const auto& damager = self.damager;
  const auto* const coverable = self.GetOfSquad<Coverable>();
  const auto* const cover = coverable ? frame.Get<Cover>(coverable->cover) : nullptr;
  const bool isForbidden = cover && cover->disableUnitsAttack;
  if (isForbidden || (damager.target && !self.HasUsableTarget())) self.ForgetTarget();
  // Must follow the clearing above, so that a forbidden cover, an unusable target and no target
  // all end in the same event.
  if (!damager.target) return self.Trigger(passive_ai_events::kAttackTargetLost);
  if (damager.targetParamsNeedUpdate) return;
  // Tests reach but not sight, so a target that is hidden yet near enough still counts as found.
  if (!self.CanHitAt(GetTargetPosition(frame, damager.target)))
    return self.Trigger(passive_ai_events::kAttackTargetLost);
  self.Attack();
  self.Trigger(passive_ai_events::kAttackTargetFound);
}

void PassiveAIAction_ConcentrateFireSingleTarget::Fight(const Fighter& self) const {
  const auto position = self.GetTargetPosition();
  // Units with limited traverse stop getting turn orders once they face the target; others get one
  // on every call.
  if (!self.NeedsToRotateBodyBeforeAim() || !self.IsBodyRotatedTo(position))
    TrySetLookTarget(self.frame, self.entity, position);
  self.damager.UpdateWeaponsTarget(self.frame, false);
}

void PassiveAIAction_Attack::Visit(Fields& fields) {
  fields("MaxDistanceMultiplier", MaxDistanceMultiplier);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_AttackIdle::Visit(Fields& fields) {
  fields("MaxDistanceMultiplier", MaxDistanceMultiplier);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_AttackShortstop::Visit(Fields& fields) {
  fields("LeaderDistanceMax", LeaderDistanceMax);
  fields("LeaderDistanceDefault", LeaderDistanceDefault);
}

void PassiveAIAction_AttackMoving::Visit(Fields& fields) {
  fields("MoveSpeedFactor", MoveSpeedFactor);
  fields("MoveSpeedFactorAttack", MoveSpeedFactorAttack);
}

void PassiveAIAction_MoveDefensiveLeader::Visit(Fields& fields) {
  // Keeps the two speed fields of the base, which this override would otherwise hide.
  PassiveAIAction_AttackMoving::Visit(fields);
  fields("DefendEnabled", DefendEnabled);
}

void PassiveAIAction_DefendMovingSquadStart::Visit(Fields& fields) { fields("TimerMax", TimerMax); }

}  // namespace game::simulation
