/*
 * Turns an entity handed over by a state machine into a SquadMember, on which the actions and
 * decisions of this folder work. The base classes look the unit up anew at each call and pass the
 * result to Act or Holds, which use the SquadMember's helpers for places, capture points and
 * turret angles. A unit gets its memory and its machine when it is created, from an initializer
 * that is used up in the process. The types that machines name have to be registered with the
 * asset database through AddBehaviourTypes.
 */
#include "simulation/behaviour/behaviour.h"

#include <algorithm>
#include <optional>

#include "simulation/behaviour/attack_actions.h"
#include "simulation/behaviour/decisions.h"
#include "simulation/behaviour/idle_actions.h"
#include "simulation/behaviour/move_actions.h"
#include "simulation/behaviour/state_actions.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/behaviour/unit_ai_systems.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/repair_behaviour.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/capture_points.h"
#include "simulation/model/registry.h"
#include "simulation/movement/position_utils.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_orders.h"

namespace game::simulation {
namespace {

// Gives nothing unless the entity has a Unit, a Transform3D and a squad that still exists, so the
// references in SquadMember are bound to components that are there. They point into the frame, so
// the result is meant for the current call and not for keeping.
std::optional<SquadMember> FindMember(Frame& frame, EntityRef entity) {
  auto* const unit = frame.IsValid(entity) ? frame.Get<Unit>(entity) : nullptr;
  auto* const squad = unit && frame.IsValid(unit->squad) ? frame.Get<Squad>(unit->squad) : nullptr;
  auto* const transform = frame.Get<Transform3D>(entity);
  if (!squad || !transform) return std::nullopt;
  return SquadMember{frame, entity, *unit, *squad, *transform};
}

}  // namespace

FPVector3 SquadMember::LeaderPosition() const {
  const auto* const leader = frame.Get<Transform3D>(squad.leader);
  return (leader ? leader : &transform)->position;
}

// The ring is divided by the number of units in the squad's asset, not by those still alive, so
// losses do not change the division. A missing asset or an empty list counts as one unit.
FPVector3 SquadMember::PlaceAround(FPVector3 center, FP radius) const {
  const auto* const data = frame.Find(squad.assetConf);
  const auto count = data ? std::max(1, static_cast<std::int32_t>(data->Units.size())) : 1;
  return GetPointInRadius(unit.squadIndex, count, center, radius);
}

// Conqueror is a component of the squad, not of the unit, so the members of a squad share the
// answer.
EntityRef SquadMember::ConqueredPoint() const {
  const auto* const conqueror = GetOfSquad<Conqueror>();
  return conqueror ? GetConqueringTarget(frame, *conqueror) : EntityRef();
}

// The Turret sits on the entity of the damager's main weapon, not on the unit. Null covers three
// cases: no Damager, no Turret on that weapon, or no asset behind it.
const TurretData* SquadMember::MainTurret() const {
  const auto* const damager = Get<Damager>();
  const auto* const turret = damager ? frame.Get<Turret>(damager->mainWeaponEntity) : nullptr;
  return turret ? frame.Find(turret->assetConf) : nullptr;
}

// The position is taken into the unit's own space first, so the angle counts from where the body
// faces and not from where the turret points. The right traverse goes before the left.
bool SquadMember::IsBodyRotatedTo(FPVector3 position) const {
  const auto* const turret = MainTurret();
  return !turret || IsTargetInAngle(transform.ToLocal(position), {turret->RightTraverse, turret->LeftTraverse});
}

void SquadMember::TriggerSquad(std::string_view event) const { TriggerMembersHFSMEvent(frame, squad, event); }

void PassiveAIAction::Update(Frame& frame, EntityRef entity) const {
  if (const auto self = FindMember(frame, entity)) Act(*self);
}

// HoldsWithoutSquad also answers for a unit without a Transform3D, since FindMember gives nothing
// for it either.
bool PassiveAIDecision::Decide(Frame& frame, EntityRef entity) const {
  const auto self = FindMember(frame, entity);
  return self ? Holds(*self) : HoldsWithoutSquad();
}

void PassiveAISystem::OnUnitCreated(Frame& frame, EntityRef e, bool predefinedPosition) {
  const auto* const found = frame.Get<PassiveAIInitializer>(e);
  if (!found) return;
  // A copy, so that what follows does not depend on the component staying where it is while others
  // are added.
  const auto initializer = *found;
  frame.Set(e, Blackboard::From(frame, initializer.BlackboardInitializer));
  // Has to follow the line that creates the blackboard, and overrides whatever the asset says
  // under this key.
  Blackboard::Set(frame, e, blackboard_keys::kCalculateInitialPosition, !predefinedPosition);
  frame.Set(e, StateMachineAgent{.config = initializer.Config});
  StateMachine::SetUp(frame, e, initializer.Root);
  // With the initializer gone, a second call for the same unit returns early and leaves the
  // running machine and its memory alone.
  frame.Remove<PassiveAIInitializer>(e);
  // Comes last because the machine must be set up to receive it. A new unit thus starts from the
  // same event as one whose squad gets another order.
  StateMachine::Trigger(frame, e, passive_ai_events::kSquadCommandChanged);
}

// A new action or decision needs an entry here, or machines in the content cannot name it. How the
// types are spread over the calls makes no difference.
void AddBehaviourTypes(AssetDatabase& assets) {
  AddAssetTypes<CheckBlackboardBool, CheckAIParamBool, CheckSquadDestinationDistance, IsPointInAttackRange,
                MovableStateDecision, UnitStateDecision, SquadCommandDecision, IsDamagerDecision,
                IsDestinationReachedDecision, IsHasTargetDecision, IsLeaderDecision, IsLeaderRetreatingDecision,
                IsMovingDecision, IsRotateToTargetRequestedDecision, IsTargetInAttackRange, IsTargetRetreatingDecision,
                IsWeaponProhibited>(assets);
  AddAssetTypes<PassiveAIAction_IdleDamager, PassiveAIAction_IdleDamagerLostTargetOnce, PassiveAIAction_IdleConqueror,
                PassiveAIAction_ReactToDamageTaken>(assets);
  AddAssetTypes<PassiveAIAction_Attack, PassiveAIAction_AttackIdle, PassiveAIAction_AttackShortstop,
                PassiveAIAction_AttackInCover, PassiveAIAction_ConcentrateFireSingleTarget,
                PassiveAIAction_MoveAggressiveLeader, PassiveAIAction_MoveDefensiveLeader,
                PassiveAIAction_MoveAndAttackMember, PassiveAIAction_DefendMovingSquad,
                PassiveAIAction_DefendMovingSquadStart, PassiveAIAction_DefendMovingSquadUpdateParameters,
                PassiveAIAction_DefendMovingSquadResetParameters>(assets);
  AddAssetTypes<PassiveAIAction_Initialize, PassiveAIAction_MoveToLeader, PassiveAIAction_MoveToSquadPosition,
                PassiveAIAction_MoveToPoint, PassiveAIAction_SendSquadMoveCommand, PassiveAIAction_Stop,
                PassiveAIAction_MoveSpeedFactor, PassiveAIAction_Retreat, PassiveAIAction_SetLookDirection,
                PassiveAIAction_UpdateLeaderDistance, PassiveAIAction_UpdatePositionAnchor>(assets);
  AddAssetTypes<PassiveAIAction_SaveAttackTargetPosition, PassiveAIAction_SaveMovableTargetAsDestination,
                PassiveAIAction_SaveSquadMoveDestination, PassiveAIAction_SaveSquadLookDirection,
                PassiveAIAction_TransferVector3Value, SetBlackboardBool, PassiveAIAction_SetDamagerParams,
                PassiveAIAction_SetSquadAttackTarget, PassiveAIAction_SetSquadAttackTargetInCover,
                PassiveAIAction_SetUnitState, PassiveAIAction_ClearAttackTarget, PassiveAIAction_ClearDamagerTarget,
                PassiveAIAction_ClearCommandTarget, PassiveAIAction_ClearRotateToTargetRequest,
                PassiveAIAction_ClearTargetSearchRequest, PassiveAIAction_TriggerEvent, SquadAttackAreaFunction>(
      assets);
  AddAssetTypes<PassiveAIAction_InCover, PassiveAIAction_OutOfCover, PassiveAIAction_CheckCoverPosition,
                PassiveAIAction_CoverIdle, PassiveAIAction_SaveSquadCoverDestination, PassiveAIAction_SaveSquadExitDoor,
                PassiveAIAction_StandUp, PassiveAIAction_SetHumanShape, PassiveAIAction_SetHumanShapePermission,
                IsInCoverDecision, IsNearToCoverDecision, IsCoverFool, IsCoverCapturedByEnemies>(assets);
  AddAssetTypes<PassiveAIAction_IdleRepairer, PassiveAIAction_RepairIdle, PassiveAIAction_RepairLeader,
                PassiveAIAction_RepairMember, PassiveAIAction_SetSquadRepairTarget, IsRepairerDecision,
                IsRepairerHasTargetDecision>(assets);
}

}  // namespace game::simulation
