#include "simulation/behaviour/behaviour.h"

#include "simulation/behaviour/attack_actions.h"
#include "simulation/behaviour/decisions.h"
#include "simulation/behaviour/idle_actions.h"
#include "simulation/behaviour/move_actions.h"
#include "simulation/behaviour/state_actions.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/repair_behaviour.h"
#include "simulation/model/registry.h"

namespace game::simulation {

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
                PassiveAIAction_ClearTargetSearchRequest, PassiveAIAction_TriggerEvent>(assets);
  AddAssetTypes<PassiveAIAction_InCover, PassiveAIAction_OutOfCover, PassiveAIAction_CheckCoverPosition,
                PassiveAIAction_CoverIdle, PassiveAIAction_SaveSquadCoverDestination, PassiveAIAction_SaveSquadExitDoor,
                PassiveAIAction_StandUp, PassiveAIAction_SetHumanShape, PassiveAIAction_SetHumanShapePermission,
                IsInCoverDecision, IsNearToCoverDecision, IsCoverFool, IsCoverCapturedByEnemies>(assets);
  AddAssetTypes<PassiveAIAction_IdleRepairer, PassiveAIAction_RepairIdle, PassiveAIAction_Repair,
                PassiveAIAction_RepairLeader, PassiveAIAction_RepairMember, PassiveAIAction_SetSquadRepairTarget,
                IsRepairerDecision, IsRepairerHasTargetDecision>(assets);
}

}  // namespace game::simulation
