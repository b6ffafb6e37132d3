// All commands of players, in the order that numbers them. A command is sent by its number: devices that know another
// list can't play together.
#include "simulation/bot/commands.h"
#include "simulation/combat/commands.h"
#include "simulation/covers/commands.h"
#include "simulation/economy/commands.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/flow/commands.h"
#include "simulation/movement/commands.h"
#include "simulation/scenario/commands.h"
#include "simulation/skills/commands.h"
#include "simulation/squads/commands.h"

namespace game::simulation {
namespace {

// Reserves the number of a command type that isn't used.
template <int>
struct UnusedCommand : Command {};

}  // namespace

CommandTypes MakeCommandTypes() {
  CommandTypes types;
  types.Add<UnusedCommand<1>, UnusedCommand<2>, AttackOnArea, AttackUnit, MoveCommand, StopCommand, RetreatCommand,
            DisbandCommand, InCoverCommand, OutOfCoverCommand, RecruitSquadCommand, RecruitAndMoveSquadCommand,
            TargetedRecruitSquadCommand, SurrenderCommand, SetRallyPointCommand, FreezeBotLogicCommand,
            FreezeVictoryPointsCommand, RepairSquad, SetMinSpeedForGroupCommand, StopGameCommand,
            SwitchDeploymentModeCommand, ActivateSquadSkillCommand, ActivateUnitSpawnPointCommand,
            ActivateDetectionPropsSpawnPointCommand, DestroyDetectionPropsCommand, SetInvulnerabilityThresholdCommand,
            SetDamagerTagRestrictionCommand, MoveSquadWithTagCommand, AttackUnitWithTag, SetScoresCommand,
            AddTagToSquadCommand, ActivateCustomResourcePackageSpawnPoint, TutorialAddResourceCommand,
            GatherIntoCarrierCommand, ConstructBuildingByIdCommand, CancelConstructBuildingCommand, TierUpgradeCommand,
            TierUpgradeCancelCommand, ActivateSkillCommand, ChecksumBroadcastCommand>();
  return types;
}

}  // namespace game::simulation
