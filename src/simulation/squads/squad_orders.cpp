/*
 * Writes an order into the squad's active command and then tells its units by an event of their
 * state machines. The fields are set before the event, so that a unit reacting to it finds the new
 * order. Move and attack orders first drop a retreat that is still held back. Disbanding goes
 * another way: it ends units and squad directly, without the steps of a death in combat.
 */
#include "simulation/squads/squad_orders.h"

#include <algorithm>
#include <ranges>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/behaviour.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/players.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/general.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/squads/signals.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// The flags rank in this order: with both retreat and inCover set the result is Retreat, and
// attackAllowed matters only without either.
UnitCommand CommandOf(const MoveOrder& order) {
  if (order.retreat) return UnitCommand::Retreat;
  if (order.inCover) return UnitCommand::InCover;
  return order.attackAllowed ? UnitCommand::MoveAggressive : UnitCommand::MoveDefensive;
}

// The newer order counts, also for a squad that still packs up in order to retreat.
void ForgetHeldRetreat(Frame& frame, EntityRef squad) { frame.Remove<DeployedSquadDelayedRetreat>(squad); }

void DisbandUnit(Frame& frame, EntityRef entity) {
  auto* const unit = frame.IsValid(entity) ? frame.Get<Unit>(entity) : nullptr;
  if (!unit) return;
  // Cleared before the signal, so that receivers no longer take the unit for a living one. Destroy
  // comes last because they may still read its components.
  unit->isAlive = false;
  frame.Signal(&ISignalOnUnitDisband::OnUnitDisband, entity);
  frame.Raise<EventOnUnitDisband>(entity);
  frame.Raise<EventOnUnitDestroy>(entity);
  frame.Destroy(entity);
}

}  // namespace

void MoveTo(Frame& frame, EntityRef squad, const MoveOrder& order) {
  auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  ForgetHeldRetreat(frame, squad);
  component->activeCommand = CommandOf(order);
  // A retreat has no direction to look in, even if the order names one.
  component->activeCommandLookDirection = order.retreat ? FPVector3() : order.lookDirection;
  component->activeCommandPosition = order.target;
  TriggerHFSMEventSquadCommandChanged(frame, *component);
  SendNeedEvent(frame, NeedType::TargetInRadius, {.entityRef = squad});
}

void AttackTargetCommand(Frame& frame, EntityRef squad, EntityRef target) {
  auto* const component = frame.Get<Squad>(squad);
  // A target with DelayedSpawnSkill is refused before anything changes, so the squad goes on with
  // its present order.
  if (!component || frame.Has<DelayedSpawnSkill>(target)) return;
  ForgetHeldRetreat(frame, squad);
  // The same target again sends a repeat instead of a change, and the stored order stays as it is.
  if (component->activeCommand == UnitCommand::Attack && component->activeCommandTarget == target)
    return TriggerMembersHFSMEvent(frame, *component, passive_ai_events::kSquadCommandRepeat);
  component->activeCommand = UnitCommand::Attack;
  component->activeCommandTarget = target;
  component->activeCommandLookDirection = {};
  TriggerHFSMEventSquadCommandChanged(frame, *component);
}

void AttackOnAreaCommand(Frame& frame, EntityRef squad, FPVector3 area) {
  auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  ForgetHeldRetreat(frame, squad);
  component->activeCommand = UnitCommand::AttackOnArea;
  component->activeCommandAttackArea = area;
  component->activeCommandLookDirection = {};
  TriggerHFSMEventSquadCommandChanged(frame, *component);
}

void RepairCommand(Frame& frame, EntityRef squad, EntityRef target) {
  auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  component->activeCommand = UnitCommand::Repair;
  component->activeCommandTarget = target;
  component->activeCommandLookDirection = {};
  TriggerHFSMEventSquadCommandChanged(frame, *component);
}

void CancelCurrentCommand(Frame& frame, EntityRef squad) {
  auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  component->activeCommand = UnitCommand::Stop;
  // Stopping means staying here, so the place of the former order is replaced by the squad's own
  // position.
  if (const auto* const transform = frame.Get<Transform3D>(squad))
    component->activeCommandPosition = transform->position;
  TriggerHFSMEventSquadCommandChanged(frame, *component);
}

void Disband(Frame& frame, EntityRef squad) {
  const auto* const component = frame.IsValid(squad) ? frame.Get<Squad>(squad) : nullptr;
  if (!component) return;
  for (const auto unit : frame.Resolve(component->units)) DisbandUnit(frame, unit);
  // Owner and units are read while the squad still exists. OnSquadDisbanded follows its
  // destruction, so receivers can't count on its components.
  const auto* const owner = frame.Get<PlayerComponent>(squad);
  SendNeedEvent(frame, NeedType::SquadDisbanded,
                {.value = owner ? owner->value.Index() : PlayerRef().Index(), .entityRef = squad});
  frame.Raise<EventOnSquadDisband>(squad);
  frame.Destroy(squad);
  frame.Signal(&ISignalOnSquadDisbanded::OnSquadDisbanded, squad);
}

void ValidateSelected(const Frame& frame, PlayerRef player, std::span<EntityRef> selected) {
  for (auto entry = selected.begin(); entry != selected.end(); ++entry) {
    const auto* const owner = frame.IsValid(*entry) ? frame.Get<PlayerComponent>(*entry) : nullptr;
    const bool isOwn = owner && owner->value == player && frame.Has<Squad>(*entry);
    // Entries are cleared, not removed, so the length stays and users must skip empty ones. The
    // search covers just the entries before this one, so the first of equals survives: A, B, A
    // becomes A, B, empty.
    if (!isOwn || std::find(selected.begin(), entry, *entry) != entry) *entry = {};
  }
}

void TriggerHFSMEventSquadCommandChanged(Frame& frame, const Squad& squad) {
  TriggerMembersHFSMEvent(frame, squad, passive_ai_events::kSquadCommandChanged);
}

void TriggerMembersHFSMEvent(Frame& frame, const Squad& squad, std::string_view eventKey) {
  const auto* const leader = frame.Get<Unit>(squad.leader);
  // The squad's entity isn't passed in, so it is taken from the leader. TriggerLeaderHFSEvent has
  // no such check and still reaches the leader of an appearing squad.
  if (leader && frame.Has<DelayedAppearingSquad>(leader->squad)) return;
  if (squad.IsOneUnitSquad()) return TriggerLeaderHFSEvent(frame, squad, eventKey);
  // Goes from the last unit to the first, so a leader at the head of the list hears of it after
  // the others.
  for (const auto unit : std::views::reverse(frame.Resolve(squad.units))) StateMachine::Trigger(frame, unit, eventKey);
}

void TriggerLeaderHFSEvent(Frame& frame, const Squad& squad, std::string_view eventKey) {
  StateMachine::Trigger(frame, squad.leader, eventKey);
}

}  // namespace game::simulation
