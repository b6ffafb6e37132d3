/*
 * Carries an online battle through two phases that the caller runs in order. The first loads the
 * map and then tells the room that this player is ready; the second joins the battle, checks the
 * master's setup against the local one and starts the runner. Expected failures of the second
 * phase come back as an issue value, while the end of the battle's services still breaks off the
 * chain by an exception. The loaded map is left in place on failure, which lets a battle against
 * bots take over.
 */
#include "battle/launch/session_online_game_loading_controller.h"

#include <cmath>

#include "battle/contracts/battle_hud_window.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/launch/battle_loading_steps.h"
#include "battle/online/battle_room.h"
#include "battle/online/manual_checksum_system.h"
#include "battle/online/peer_rules.h"
#include "battle/online/rts_game_reconnect_controller.h"
#include "battle/session/battle_resources_load_utils.h"
#include "battle/signals/communications_initializer.h"
#include "battle/views/delayed_appearing_target_display.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_event_sender.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "services/scenes/map_visuals.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game::launch {
namespace {

using online::ConnectionIssueType;
using simulation::GameState;

const LoggerOf<SessionOnlineGameLoadingController> s_log;

constexpr std::chrono::seconds kBattleStateWaitTimeout{20};

// The enemies' rating is the root of the mean of their squared ratings, and their nation is the last one's.
protomodel::requests::MatchState FillMatchState(const battle::IBattleModeProvider& provider,
                                                const battle::BattleProfileHolder& holder) {
  // Ratings of 1000 and 2000 give squares of 5,000,000 in sum and 2,500,000 on average, so the
  // result is 1581 and lies above the plain mean of 1500. A strong enemy thus weighs more.
  double squares = 0;
  int enemies = 0;
  protomodel::cards::Nation nation{};
  for (const auto& profile : holder.CachedBattleProfiles()) {
    // Leaves out the player's whole team and not just the player.
    if (profile->teamIdx == holder.PlayerProfile()->teamIdx) continue;
    squares += std::pow(profile->rating, 2);
    nation = profile->nation;
    ++enemies;
  }
  // The lower bound of 1 avoids a division by zero: without enemies the rating is 0 and the nation
  // keeps its default value.
  const auto rating = static_cast<int>(std::sqrt(squares / std::max(enemies, 1)));
  s_log.Information("Enemy rating is {0}", rating);
  return MakeMatchState(provider, rating, nation);
}

}  // namespace

SessionOnlineGameLoadingController::SessionOnlineGameLoadingController(
    simulation::RuntimeConfig config, std::shared_ptr<battle::IBattleModeProvider> provider,
    std::shared_ptr<online::SessionRealtimeConnector> connector)
    : SessionLocalGameLoadController(std::move(config), std::move(provider)), _connector(std::move(connector)) {}

// The line to the relay has a thread of its own, which keeps it alive while loading blocks this one.
Task<bool> SessionOnlineGameLoadingController::Preload() {
  const auto start = GameTime::Now();
  // Done before the first await, so the room is saved even if loading breaks off later.
  _connector->SaveRoom();
  co_await Step(PreparePreloadingServices());
  const auto scenes = BattleScenes::Of(_runtimeConfig);
  BattleAnalytics::BattleStats().mapName = scenes.scene;
  if (!co_await BeginMatch(FillMatchState(*_battleModeProvider, *_holder))) co_return false;

  // No minimum time applies here, unlike in the local ShowVersusScreen.
  co_await Step(_loadingScreen->ShowOpponents(scenes.scene, _holder->CachedBattleProfiles(), _holder->PlayerIndex(),
                                              _battleModeProvider->BattleMode));
  co_await Step(_loadingScreen->Show(true));
  co_await Step(PreloadMapAssets(scenes.scene));
  auto warmUp = session::BattleResourcesLoadUtils::PreloadAndWarmup(_holder->CachedBattleProfiles(), nullptr, false);
  co_await Step(WhenAll(std::move(warmUp), LoadBattleScenes(scenes)));
  EnterMap(scenes);
  // Here and not after the start, so that a battle against bots on the loaded map has it too.
  _landingMarkers->TryInstantiate(*_holder);
  SendSceneLoadingTime(scenes, start);
  // Comes last, because the room may count on this player as soon as he is marked as loaded.
  online::PlayerExtensions::SetLocalPlayerAsLoaded(*_connector->RelayClient());
  co_return true;
}

Task<ConnectionIssueType> SessionOnlineGameLoadingController::Launch() {
  const auto room = New<online::BattleRoom>(_connector);
  BattleServices::Register<session::IRoomPlayers>(room);
  BattleServices::Register(New<online::ManualChecksumSystem>());
  co_await Step(signals::CommunicationsInitializer::InitializeForOnline(room));
  co_await Step(_hud->Open());
  // On an issue the communications and the checksum system are taken down again, so that neither
  // is left over when bots take over on the same map.
  if (const auto issue = co_await StartBattle(room); issue != ConnectionIssueType::None) {
    signals::CommunicationsInitializer::DisposeServices();
    BattleServices::Unregister<online::ManualChecksumSystem>();
    co_return issue;
  }
  if (IsPast(GameState::Battle)) {  // The opponent has given up at once, and the result is about to be shown.
    co_await _loadingScreen->Hide(true);
    co_return ConnectionIssueType::None;
  }

  // This relies on the check above. StartBattle reports no issue either with a room and a default
  // runner present or with the game past Battle, and the second case has already returned. The
  // match id is the room's name here, whereas a local battle takes it from the profile.
  BattleAnalytics::BattleStats().matchId = _connector->Room()->name;
  NoteParticipants(*_holder, room.get());
  ZellAnalytics::BattleStart();
  _hud->Init();
  InitializeCameraView(lockstep::SessionRunner::Default()->Game());
  co_await Step(InitMusic(MapVisualHelper::loadedVisualSceneName));
  co_await Step(_loadingScreen->Hide(true));
  SetCameraInput(true);
  NeedEventSender::SendNeedEvent(simulation::NeedType::ClientBattleLoaded);
  co_return ConnectionIssueType::None;
}

Task<ConnectionIssueType> SessionOnlineGameLoadingController::StartBattle(std::shared_ptr<online::BattleRoom> room) {
  // One deadline covers both waits below. If the start takes 15 of the 20 seconds, 5 are left for
  // the game to get past Ready.
  const auto end = GameTime::SinceStart() + kBattleStateWaitTimeout;
  online::StartParameters parameters{.start = {_battleModeProvider->MaxPlayers(), lockstep::ToBytes(_runtimeConfig)},
                                     .log = &LogSimulation};
  const auto source = _connector->RelayClient()->JoinBattle(parameters.start);
  if (!source) co_return ConnectionIssueType::ActiveRunnerIsEmpty;
  // A lost room ends the wait too, so it is reported at once and not after the time limit.
  co_await WaitUntil([&] { return source->HasStarted() || !_connector->Room(); }, end - GameTime::SinceStart(),
                     _battle);
  // Tested before the start, so a lost room isn't mistaken for a time-out.
  if (!_connector->Room()) co_return ConnectionIssueType::RoomIsNull;
  if (!source->HasStarted()) co_return ConnectionIssueType::BattleDidntStartInTimeout;

  const auto masters = source->Start();
  const auto config = online::CheckMastersConfig(masters.setup, _runtimeConfig);
  // Both the setup and the number of players have to match what was agreed; otherwise no runner is
  // started.
  if (!config || masters.playerCount != parameters.start.playerCount) {
    s_log.Warning("The room's master has started another battle than the agreed one");
    co_return ConnectionIssueType::ActiveRunnerIsEmpty;
  }
  // The checked configuration replaces the local one from here on, since a lockstep battle needs
  // the same setup on all devices.
  parameters.start.setup = lockstep::ToBytes(*config);
  room->SetSeats(source->Players());
  parameters.rules = online::MakePeerRules(source->Players(), _holder, _battleModeProvider);
  // The setup and the rules must be complete by now: the runner starts while the arguments are
  // evaluated, and the controller receives the same parameters.
  const auto controller =
      New<online::RTSGameReconnectController>(_connector, online::StartOnlineRunner(source, parameters), parameters);
  BattleServices::Register(controller);

  // True means that the wait ended before the deadline, not that the battle runs: a connector that
  // is no longer initialized ends it as well. The lines below tell the two apart.
  const bool isInTime = co_await WaitUntil([this] { return IsPast(GameState::Ready) || !_connector->IsInitialized(); },
                                           end - GameTime::SinceStart(), _battle);
  const bool isGoingOn = _connector->Room() && lockstep::SessionRunner::Default();
  // A game already past Battle counts as a success even without a room, because its result can
  // still be shown.
  if (isInTime && (isGoingOn || IsPast(GameState::Battle))) {
    controller->EndLaunch();
    co_return ConnectionIssueType::None;
  }
  controller->StopGame();
  controller->UnInitialize();
  // Leaving the wait early without a running battle is put down to the lost room, and running out
  // of time to the time-out.
  co_return isInTime ? ConnectionIssueType::RoomIsNull : ConnectionIssueType::BattleDidntStartInTimeout;
}

}  // namespace game::launch
