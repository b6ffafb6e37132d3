// How units fight while their squad is on its way.
#include "simulation/behaviour/attack_actions.h"
#include "simulation/model/math.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/signals.h"

namespace game::simulation {
namespace {

// Searches for the squad as a whole are thinned out by this rate, as they need not run at every
// tick.
constexpr std::int32_t kLookAheadRate = 4;  // ticks
constexpr FP kDefenderDistance = 3;         // from the leader
constexpr FP kPauseAfterDefence = 2;        // seconds

void StandAtEase(const SquadMember& self) {
  self.frame.Signal(&ISignalOnHumanChangePose::OnHumanChangePose, self.entity, MovableShape::Stand,
                    HumanAnimationState::Idle);
}

// Clearing the state matters as much as dropping the target: a unit left in Attack would keep the
// squad at its firing speed.
void Cease(const Fighter& self) {
  self.ForgetTarget();
  self.unit.state = UnitState::None;
}

bool CanMoveAndAttack(const SquadMember& self) {
  auto& frame = self.frame;
  const auto* const animator = self.Get<HumanAnimator>();
  // A soldier who would have to leave the standing shape to shoot cannot do so while walking.
  // Units without an animator skip this test.
  if (animator && GetDesiredShootShape(frame, *animator, MovableShape::Stand) != MovableShape::Stand) return false;
  // The final word is with the unit's config value.
  return FindConfigValue(frame, self.entity, kAllowMoveAndAttack).As<bool>();
}

bool IsTargetValidForMoveAndAttack(const Fighter& self, FPVector3 position) {
  // A unit that must turn its body before aiming may fire only at what it already faces; others
  // need only be able to fire at the position.
  return self.CanFireAt(position) && (!self.NeedsToRotateBodyBeforeAim() || self.IsBodyRotatedTo(position));
}

// Says whether the unit has a target that it shoots at.
bool TryAttackOnTheMove(const Fighter& self) {
  if (!self.HasUsableTarget() || !IsTargetValidForMoveAndAttack(self, self.GetTargetPosition())) return false;
  // The leader reads this state to slow the squad down while one of its units shoots.
  self.unit.state = UnitState::Attack;
  self.Attack();
  return true;
}

bool TryFindMoveAttackTarget(const Fighter& self) {
  auto& frame = self.frame;
  // False here can also mean that it was not this unit's turn to search.
  if (!CheckUpdateRate(frame, self.entity, kSearchRate)) return false;
  auto params = AttackTargetSearchParams::Default(frame, self.entity, self.damager);
  // A turret with limited traverse gets only targets within its arc, since the hull is not turned
  // for the target during the move.
  if (const auto* const turret = self.MainTurret(); turret && turret->LimitTraverse) {
    params.CheckTargetDirection = true;
    params.TargetDirectionRange = {turret->RightTraverse, turret->LeftTraverse};
  }
  const auto found = self.Search(params);
  // Only sets the target. The firing starts in a later Act, through TryAttackOnTheMove.
  if (found) self.damager.SetTarget(frame, found);
  return static_cast<bool>(found);
}

}  // namespace

bool PassiveAIAction_AttackMoving::CoordinateSquadMoveAndAttackSpeedMoveFactor(const SquadMember& self) const {
  auto& frame = self.frame;
  // A lone unit has nobody to keep pace with, so no factor is written and only its own state is
  // reported.
  if (self.squad.IsOneUnitSquad()) return self.unit.state == UnitState::Attack;
  const auto units = frame.Resolve(self.squad.units);
  bool isFiring = false;
  for (const auto entity : units)
    if (const auto* const unit = frame.IsValid(entity) ? frame.Get<Unit>(entity) : nullptr)
      isFiring = isFiring || unit->state == UnitState::Attack;
  const auto factor = isFiring ? MoveSpeedFactorAttack.Resolve(frame, self.entity) : 1;
  // All valid units get the same factor, so that the squad stays together. With an attack factor
  // of 0.5 and one of five units firing, all five get 0.5; once none fires, they get 1 again.
  for (const auto entity : units)
    if (frame.IsValid(entity)) Blackboard::Set(frame, entity, MoveSpeedFactor, factor);
  return isFiring;
}

void PassiveAIAction_MoveAggressiveLeader::Act(const SquadMember& self) const {
  // Runs first, so it sees the states that earlier calls have left and not the changes made below.
  CoordinateSquadMoveAndAttackSpeedMoveFactor(self);
  auto& frame = self.frame;
  auto* const damager = self.Get<Damager>();
  if (!damager || damager->targetParamsNeedUpdate) return;
  const Fighter fighter{self, *damager};
  // A reachable target ends the march: the squad is told, and the fighting is left to the state
  // that follows the event.
  if (fighter.HasUsableTarget() && fighter.CanReach(fighter.GetTargetPosition())) {
    self.unit.state = UnitState::None;
    return self.TriggerSquad(passive_ai_events::kAttackTargetFound);
  }
  // Must be read before Cease, which forgets the target. The pose is then reset once, when a
  // target was dropped, and not at every call.
  const bool hadTarget = static_cast<bool>(damager->target);
  Cease(fighter);
  if (hadTarget) StandAtEase(self);
  if (CheckUpdateRate(frame, self.entity, kLookAheadRate) &&
      fighter.Search(AttackTargetSearchParams::Default(frame, self.entity, *damager)))
    self.TriggerSquad(passive_ai_events::kAttackTargetFound);
}

void PassiveAIAction_MoveDefensiveLeader::Act(const SquadMember& self) const {
  // Taken before the leader may cease fire below, so his own attack up to now still counts.
  const bool isFiring = CoordinateSquadMoveAndAttackSpeedMoveFactor(self);
  if (auto* const damager = self.Get<Damager>()) {
    const Fighter fighter{self, *damager};
    const bool canAttack = CanMoveAndAttack(self);
    // Either the data of the target is still to be updated, or the leader is shooting. In both
    // cases his present target is kept.
    if (canAttack && (damager->targetParamsNeedUpdate || TryAttackOnTheMove(fighter))) return;
    Cease(fighter);
    if (!canAttack)
      StandAtEase(self);
    else if (TryFindMoveAttackTarget(fighter))
      return;
  }
  // Reached only when the leader has nothing to shoot at. A defender is looked for only if no unit
  // was firing at the start of this call.
  if (isFiring)
    self.TriggerSquad(passive_ai_events::kAttackTargetLost);
  else
    CoordinateStopAndAttackBehaviour(self);
}

void PassiveAIAction_MoveDefensiveLeader::CoordinateStopAndAttackBehaviour(const SquadMember& self) const {
  auto& frame = self.frame;
  if (self.squad.IsOneUnitSquad() || !CheckUpdateRate(frame, self.entity, kLookAheadRate)) return;
  EntityRef chosen;
  for (const auto unit : frame.Resolve(self.squad.units)) {
    if (unit == self.entity || !frame.IsValid(unit)) continue;
    // One defender at a time. The loop therefore goes on after a unit has been chosen, because a
    // later unit may already be defending, and that calls the whole choice off.
    if (Blackboard::Get<bool>(frame, unit, blackboard_keys::kDefendSquadInProgress)) return;
    if (chosen || Blackboard::Get<FP>(frame, unit, blackboard_keys::kDefendSquadCooldown) > 0 ||
        !DefendEnabled.Resolve(frame, unit))
      continue;
    const auto* const transform = frame.Get<Transform3D>(unit);
    if (transform && self.IsWithin(kDefenderDistance, transform->position)) chosen = unit;
  }
  auto* const damager = frame.Get<Damager>(chosen);
  if (!damager) return;
  if (!damager->target) {
    // The search starts from the acting unit but with the defender's Damager, and the target found
    // goes to the defender. If there is none, nobody is told to stop.
    const auto found = Fighter{self, *damager}.Search(AttackTargetSearchParams::Default(frame, self.entity, *damager));
    if (!found) return;
    damager->SetTarget(frame, found);
  }
  StateMachine::Trigger(frame, chosen, passive_ai_events::kSquadRequireCover);
}

void PassiveAIAction_MoveAndAttackMember::Act(const SquadMember& self) const {
  auto* const damager = self.Get<Damager>();
  if (!damager) return;
  const Fighter fighter{self, *damager};
  if (!CanMoveAndAttack(self)) return Cease(fighter);
  if (damager->targetParamsNeedUpdate || TryAttackOnTheMove(fighter)) return;
  Cease(fighter);
  auto& frame = self.frame;
  // The leader's target is preferred, which joins the squad's fire, but only if this unit can
  // shoot at it from where it is. Otherwise it searches for itself.
  const auto* const leader = frame.Get<Damager>(self.squad.leader);
  if (leader && IsValidTarget(frame, leader->target) &&
      IsTargetValidForMoveAndAttack(fighter, GetTargetPosition(frame, leader->target)))
    damager->SetTarget(frame, leader->target);
  else
    TryFindMoveAttackTarget(fighter);
}

void PassiveAIAction_DefendMovingSquad::Fight(const Fighter& self) const {
  auto& frame = self.frame;
  auto& damager = self.damager;
  if (!self.HasUsableTarget()) {
    // Between two turns of searching, the unit just waits.
    if (!CheckUpdateRate(frame, self.entity, kSearchRate)) return;
    const auto found = self.Search(AttackTargetSearchParams::Default(frame, self.entity, damager));
    if (!found) return self.ForgetTarget();
    damager.SetTarget(frame, found);
  }
  // A target set just above may still need its parameters updated; firing then waits for a later
  // call.
  if (damager.targetParamsNeedUpdate) return;
  if (self.CanFireAt(self.GetTargetPosition()))
    self.Attack();
  else
    self.ForgetTarget();
}

void PassiveAIAction_DefendMovingSquadStart::Act(const SquadMember& self) const {
  const auto time = TimerMax.Resolve(self.frame, self.entity);
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kDefendSquadTimer, time);
  // Both values start together, so the cooldown outlasts the defence by the pause: with a TimerMax
  // of 5, the timer is 5 and the cooldown 7, which leaves 2 seconds in which the unit is not
  // chosen.
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kDefendSquadCooldown, time + kPauseAfterDefence);
}

void PassiveAIAction_DefendMovingSquadUpdateParameters::Act(const SquadMember& self) const {
  auto& [frame, entity, unit, squad, transform] = self;
  const auto countDown = [&](std::string_view key) {
    // The answer is about the time before the subtraction. With 0.05 left and a tick of 0.1, it
    // stores -0.05 and still answers true; the next call answers false and leaves the value alone.
    // Readers must therefore test for > 0, not for 0.
    const auto time = Blackboard::Get<FP>(frame, entity, key);
    if (time > 0) Blackboard::Set(frame, entity, key, time - frame.DeltaTime());
    return time > 0;
  };
  const bool isRunning = countDown(blackboard_keys::kDefendSquadTimer);
  countDown(blackboard_keys::kDefendSquadCooldown);
  // MoveDefensiveLeader reads this flag to avoid sending a second defender.
  Blackboard::Set(frame, entity, blackboard_keys::kDefendSquadInProgress, isRunning);
}

// Clears the cooldown as well, so the unit can be chosen again at once, without the pause.
void PassiveAIAction_DefendMovingSquadResetParameters::Act(const SquadMember& self) const {
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kDefendSquadCooldown, FP());
  Blackboard::Set(self.frame, self.entity, blackboard_keys::kDefendSquadTimer, FP());
}

}  // namespace game::simulation
