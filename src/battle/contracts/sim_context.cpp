/*
 * Tracks the session that started last and answers questions about its players, state and capture
 * points. The start and destruction events set and clear _game, and the queries check it first, so
 * without a battle they return nothing, null or an empty list. Each battle has its own
 * cancellation source, which ends the work tied to it.
 */
#include "battle/contracts/sim_context.h"

#include "platform/lockstep_view/session_runner.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/flow/teams.h"

namespace game::battle {

using lockstep::PlayerRef;
using lockstep::SessionRunner;

SimContext::SimContext() {
  SessionRunner::Events()->started.Subscribe(this, &SimContext::OnGameStart);
  SessionRunner::Events()->destroyed.Subscribe(this, &SimContext::OnGameDestroyed);
  // A session that already runs may have raised its start event before this subscription, so it is
  // taken over by hand.
  if (const auto runner = SessionRunner::Default()) OnGameStart(runner->Game());
}

SimContext::~SimContext() { _cancellationTokenSource.Cancel(); }

void SimContext::OnGameStart(lockstep::Session& game) {
  // The fresh source is in place before the old one is cancelled, so work left from an earlier
  // battle stops while the new battle gets live tokens.
  std::exchange(_cancellationTokenSource, {}).Cancel();
  _game = &game;
}

void SimContext::OnGameDestroyed(lockstep::Session& game) {
  // The end of an older session must not clear a newer one that has already started.
  if (_game != &game) return;
  _game = nullptr;
  _cancellationTokenSource.Cancel();
}

std::optional<ISimContext::Data> SimContext::TryGetData() {
  if (!_game || _game->LocalPlayers().empty()) return std::nullopt;
  return Data{_game->VerifiedFrame(), _game->LocalPlayers().front()};
}

const simulation::PlayerState* SimContext::TryGetPlayerState() {
  const auto data = TryGetData();
  return data ? simulation::TryGetPlayerState(data->frame, data->localPlayer) : nullptr;
}

std::optional<ISimContext::BattleGame> SimContext::TryGetBattleGame() {
  // The predicted frame is asked here, while TryGetData hands out the verified one.
  if (!_game || _game->PredictedFrame().Globals<simulation::Globals>().gameState != simulation::GameState::Battle)
    return std::nullopt;
  return BattleGame{*_game, _cancellationTokenSource.Token()};
}

std::vector<PlayerRef> SimContext::GetAllPlayers() {
  std::vector<PlayerRef> players;
  if (const auto data = TryGetData())
    for (const auto [entity, avatar, player] :
         data->frame.Filter<simulation::PlayerAvatar, simulation::PlayerComponent>())
      players.push_back(player.value);
  return players;
}

std::vector<simulation::CapturePointId> SimContext::GetAllStrategicPointIdsDependsOnPlayer(PlayerRef player) {
  std::vector<simulation::CapturePointId> ids;
  const auto data = TryGetData();
  if (!data) return ids;
  // A player of any team other than 1 gets idForSecondPlayer.
  const bool isFirstTeam = simulation::GetPlayerTeamIdx(data->frame, player) == 1;
  for (const auto [entity, point, debiting] :
       data->frame.Filter<simulation::CapturePoint, simulation::VictoryPointsDebiting>())
    ids.push_back(isFirstTeam ? point.idForFirstPlayer : point.idForSecondPlayer);
  return ids;
}

}  // namespace game::battle
