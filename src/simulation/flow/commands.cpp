/*
 * Runs what players send: CommandProcessingSystem takes each player's command in a verified tick,
 * asks CanExecute and then calls Execute. The commands don't write the battle's state themselves.
 * They raise events for views and send signals, and GameStateSystem answers
 * ISignalOnGameStateChanged with the change.
 */
#include "simulation/flow/commands.h"

#include <array>

#include "platform/core/errors.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/flow/events.h"
#include "simulation/flow/signals.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"

namespace game::simulation {
namespace {

void EndBattle(Frame& frame, std::int32_t defeatedTeam) {
  frame.Raise<EventOnPlayerDefeated>(defeatedTeam, DefeatReason::Surrender);
  frame.Signal(&ISignalOnGameStateChanged::OnGameStateChanged, GameState::Ending);
  SendTookVictoryPointsEvent(frame);
}

}  // namespace

bool IExecutableCommand::CanExecute(const Frame& frame) const {
  return frame.Globals<Globals>().gameState == GameState::Battle;
}

bool ScenarioCommand::CanExecute(const Frame& frame) const {
  return frame.Setup<RuntimeConfig>().IsScripted() && IExecutableCommand::CanExecute(frame);
}

void CommandProcessingSystem::Update(Frame& frame) {
  // A predicted tick can be rolled back and computed again, so commands wait for the verified one.
  if (frame.IsPredicted()) return;
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
    // Null both when the player sent nothing and when the command is of another kind.
    auto* const command = dynamic_cast<IExecutableCommand*>(frame.CommandOf(PlayerRef(i)));
    if (!command) continue;
    // An error in one player's command doesn't cost the others theirs.
    try {
      if (command->CanExecute(frame)) command->Execute(frame, PlayerRef(i));
    } catch (const std::exception&) {
      frame.Log(Severity::Error,
                Format("Error in a command of player {0}: {1}", i, Describe(std::current_exception())));
    }
  }
}

void SurrenderCommand::Execute(Frame& frame, PlayerRef player) {
  // Indexed by the team's number, which starts at 1; hence one slot more than there are teams.
  std::array<std::int32_t, kMostTeams + 1> surrendered{};
  for (const auto [entity, avatar, owner, team] : frame.Filter<PlayerAvatar, PlayerComponent, TeamComponent>()) {
    // A player who surrenders again isn't new, and so causes no second signal or event.
    const bool isNew = owner.value == player && !frame.Has<Surrendered>(entity);
    if (isNew) frame.Set(entity, Surrendered{});
    if (!frame.Has<Surrendered>(entity)) continue;
    // In a team of two, the first surrender gives 1 of 2 and the battle goes on. After the second
    // the count reaches 2 and the team is defeated.
    if (++surrendered.at(team.index) >= GetInitializedPlayerCount(GetTeam(frame, team.index)))
      return EndBattle(frame, team.index);
    if (!isNew) continue;
    frame.Signal(&ISignalActivateBotOnPlayerSurrender::ActivateBotOnPlayerSurrender, player);
    frame.Raise<EventOnPlayerSurrendered>(player);
  }
}

// Replaces the default, which would refuse the command once the battle is over. The first one to
// run moves the state on to Stopped, so those of other devices are then refused.
bool StopGameCommand::CanExecute(const Frame& frame) const {
  return frame.Globals<Globals>().gameState == GameState::Ending;
}

void StopGameCommand::Execute(Frame& frame, PlayerRef) {
  frame.Signal(&ISignalOnGameStateChanged::OnGameStateChanged, GameState::Stopped);
}

void ChecksumBroadcastCommand::Execute(Frame& frame, PlayerRef player) {
  // The sender comes from the engine, not from a field of the command.
  frame.Raise<EventOnChecksumReceived>(player, FrameNumber, Checksum);
}

void ChecksumBroadcastCommand::Visit(Fields& fields) {
  fields("FrameNumber", FrameNumber);
  fields("Checksum", Checksum);
}

}  // namespace game::simulation
