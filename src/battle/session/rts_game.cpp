/*
 * Follows one session from its start to its defeat, and ends by asking for the game-over window.
 * OnGameStart borrows the session and sends the players' data, which sets _isReady. The first
 * defeat or surrender that concerns this session clears the flag again in ProcessDefeat, so a
 * battle ends once. The result is extracted and reported before any wait; then come the closing
 * scene, the stop command and the window. The session can vanish during those waits, so the
 * handlers set _simGame to null and the code looks at it again afterwards.
 */
#include "battle/session/rts_game.h"

#include "battle/camera/camera_extensions.h"
#include "battle/camera/home_camera_controller.h"
#include "battle/content/engine_db.h"
#include "battle/content/runtime_player_data_container.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/battle_profile_holder.h"
#include "battle/session/completed_tutorial_battles.h"
#include "battle/session/game_over_effects_player.h"
#include "battle/session/match_reporter.h"
#include "battle/statistics/hashcode_cachers.h"
#include "battle/statistics/match_data_utils.h"
#include "battle/statistics/match_statistics_collector.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/call_safely.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/lockstep/math/floating.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/teams.h"
#include "ui/popups/reconnect_widget.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/ui_service.h"

namespace game::session {
namespace {

using battle::BattleProfileHolder;
using battle::EngineDB;
using battle::IBattleModeProvider;
using lockstep::Session;
using lockstep::SessionRunner;
using simulation::DefeatReason;

const LoggerOf<RTSGame> s_log;

// The participants for whom this device's bots play, in the holder's order.
battle::BattleProfiles FindBotProfiles(const Session& game, const BattleProfileHolder& holder) {
  std::shared_ptr<IRoomPlayers> room;
  // Offline there is no room to ask, and everybody but the player counts as a bot. The same
  // happens online when no room is registered.
  if (game.IsOnline()) BattleServices::TryGet(room);
  auto bots = holder.CachedBattleProfiles();
  std::erase_if(bots, [&](const auto& profile) {
    return profile->id == holder.PlayerProfile()->id || (room && room->HasSeat(profile->id));
  });
  return bots;
}

// Whatever fails, the result says who has won.
MatchData ExtractMatchData(const Session& game, DefeatReason reason, std::uint8_t teamIdx) {
  using namespace statistics;
  const auto& frame = game.VerifiedFrame();
  // These values stand if the extraction below fails: the assignment to data comes last, so an
  // exception leaves them untouched. The team passed in is the one that has lost, so belonging to
  // it means defeat.
  MatchData data{.reason = reason,
                 .isDefeat = simulation::IsPlayerInTeam(frame, game.LocalPlayers().front(), teamIdx),
                 .time = lockstep::ToDouble(frame.GameTime())};
  const auto collector = GlobalServices::Get<IMatchStatisticsCollector>();
  // Guarded on its own, so that a failure to stop the collector doesn't cost the full match data.
  CallSafely([&] { collector->StopCollectStatistics(); });
  CallSafely([&] {
    data = MatchDataUtils::ExtractMatchData(
        game, reason, teamIdx,
        {*MetaServer::Config(), *BattleServices::Get<IBattleModeProvider>(),
         *GlobalServices::Get<CardHashcodeToIdsCacher>(), *GlobalServices::Get<GeneralHashcodeToIdsCacher>(),
         *GlobalServices::Get<SkinHashcodeToIdsCacher>(), collector->GetMatchStatistics()});
  });
  return data;
}

// The simulation clears the field while the result is still on its way. The fade hides the empty field.
Task<> FadeFromField() {
  const auto camera = camera::CameraExtensions::GetCamera();
  const auto fade = UIFadeScreen::Instance();
  if (!camera || !fade) co_return;
  // Takes the fade away when the coroutine ends, which is after the camera has stopped drawing.
  const auto uncover = UIFadeScreen::HideAtEnd();
  co_await fade->Show();
  // Checked again, as the camera may have been destroyed during the fade.
  if (camera) camera->CullingMask = 0;  // Also the weather, which hangs from the camera.
}

}  // namespace

// A tick that comes a little late doesn't count as a stall.
bool RTSGame::IsRunning() const {
  constexpr std::chrono::milliseconds kLongestGap{500};
  if (!_simGame || _simGame->IsPaused() || !_isReady) return false;
  // A stalling session whose last tick was 300 ms ago still counts as running; at 500 ms it no
  // longer does.
  return !_simGame->IsStalling() || GameTime::SinceStart() - _lastTickTime < kLongestGap;
}

void RTSGame::OnTick(Session&) { _lastTickTime = GameTime::SinceStart(); }

void RTSGame::OnWake() {
  const auto& events = SessionRunner::Events();
  events->Subscribe(this, &RTSGame::OnPlayerDefeated);
  events->Subscribe(this, &RTSGame::OnPlayerSurrendered);
  events->started.Subscribe(this, &RTSGame::OnGameStart);
  events->advanced.Subscribe(this, &RTSGame::OnTick);
  events->destroyed.Subscribe(this, &RTSGame::OnGameDestroyed);
  BattleServices::Register<IRTSGame>(SharedOf(this));
  // Now: the battle can start before this component's first frame.
  _statisticsTracker.emplace([] {
    const auto camera = camera::HomeCameraController::Instance();
    return camera ? camera->NormalizedZoom() : 0.0f;
  });
}

// A task may keep the component's memory, and with it the subscriptions.
void RTSGame::OnDestroy() {
  _statisticsTracker.reset();
  BattleServices::Unregister<IRTSGame>();
  // A component that is kept in memory would otherwise take the next battle's session for its own.
  // The other handlers can stay: with _simGame null they find no session that matches.
  SessionRunner::Events()->started.Unsubscribe(this, &RTSGame::OnGameStart);
  _simGame = nullptr;
}

void RTSGame::OnGameStart(Session& game) {
  // Borrowed, not owned: OnGameDestroyed and OnDestroy have to clear it.
  _simGame = &game;
  // Where this start sends nothing, it doesn't set _isReady either, and without that flag
  // IsRunning says no and ProcessDefeat does nothing.
  if (!game.IsReplay() && !(game.IsOnline() && game.IsPaused())) SendPlayerData(game);
  UIReconnectWidget::Hide();
}

void RTSGame::OnGameDestroyed(Session& game) {
  // The end of another session must not take away the current one.
  if (&game == _simGame) _simGame = nullptr;
}

void RTSGame::SendPlayerData(Session& game) {
  const auto holder = BattleServices::Get<BattleProfileHolder>();
  const auto config = MetaServer::Config();
  // Among people everybody counts as one who has completed the tutorial.
  const auto completed = game.IsOnline() ? battle::TutorialBattles() : CompletedTutorialBattles();
  const auto flags = GlobalServices::Get<IFeatureFlags>();
  const battle::RuntimePlayerContext context{EngineDB::Assets(),
                                             *config,
                                             *BattleServices::Get<IBattleModeProvider>()->BattleModeConfig,
                                             completed,
                                             flags->IsActive(FeatureNames::enableUnitSkills),
                                             flags->IsActive(FeatureNames::featureBuildingCards)};
  const auto& container = battle::RuntimePlayerDataContainer::Of(context.assets);
  const auto send = [&](lockstep::PlayerRef player, const battle::IBattleProfileData& profile, bool isBot) {
    game.SendPlayerData(player, lockstep::ToBytes(container.CreateRuntimePlayer(profile, isBot, context)));
  };

  const auto& players = game.LocalPlayers();
  // The first local player is the person at this device, and the bots take the places after it. An
  // empty list throws here.
  send(players.at(0), *holder->PlayerProfile(), false);
  const auto bots = FindBotProfiles(game, *holder);
  // Place i takes bot profile i - 1. With four local players and two bot profiles, places 1 and 2
  // are filled, place 3 is sent nothing, and the log speaks of 2 of the 3 bots.
  for (std::size_t i = 1; i < players.size() && i <= bots.size(); ++i) send(players[i], *bots[i - 1], true);
  if (bots.size() + 1 < players.size())
    s_log.Error("There are profiles for only {0} of the {1} bots", bots.size(), players.size() - 1);
  // Set after the sending, so a failure on the way leaves the battle not ready.
  _isReady = true;
  _player = players.front();
}

void RTSGame::OnPlayerDefeated(const simulation::EventOnPlayerDefeated& event) {
  if (event.session == _simGame) ProcessDefeat(event.reason, static_cast<std::uint8_t>(event.teamIdx), false).Forget();
}

void RTSGame::OnPlayerSurrendered(const simulation::EventOnPlayerSurrendered& event) {
  // In an online battle others can give up too; only the local player's surrender ends the battle
  // here.
  if (event.session != _simGame || event.player != _player) return;
  const auto& frame = _simGame->VerifiedFrame();
  // The comparison relies on the order of the game states: Ending and whatever follows it count as
  // over. A surrender that comes so late no longer leaves an online battle going on.
  const bool isOver = frame.Globals<simulation::Globals>().gameState >= simulation::GameState::Ending;
  ProcessDefeat(DefeatReason::Surrender, simulation::GetPlayerTeamIdx(frame, _player), _simGame->IsOnline() && !isOver)
      .Forget();
}

Task<> RTSGame::ProcessDefeat(DefeatReason reason, std::uint8_t teamIdx, bool goesOn) {
  // Whichever comes first, defeat or surrender, wins; a second one finds the flag cleared and
  // returns.
  if (!std::exchange(_isReady, false)) co_return;
  // Fetched before the waits, so that it can tell afterwards whether this very battle has been
  // unloaded.
  const auto battle = BattleServices::GetBattleCancellationToken();
  // The session is certain to be there at this point, since the callers have just matched it.
  // After the first wait it may not be.
  auto matchData = std::make_shared<MatchData>(ExtractMatchData(*_simGame, reason, teamIdx));
  // Has to be set before the report, which receives the data as const.
  matchData->goesOn = goesOn;
  GlobalServices::Get<IMatchReporter>()->Report(matchData);
  try {
    co_await ShowEnd(reason, teamIdx);
  } catch (const OperationCancelledException&) {
    // The battle has been unloaded meanwhile.
  } catch (...) {
    // A failed closing scene is reported, but the player still gets to the game-over window.
    UnobservedErrors::Report(std::current_exception());
  }
  if (battle.IsCancelled()) co_return;
  // The session may have ended during the closing scene, and then there is nothing left to stop.
  if (_simGame) _simGame->SendCommand(simulation::StopGameCommand());
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToGameOverWindow(std::move(matchData), _player.Index());
}

Task<> RTSGame::ShowEnd(DefeatReason reason, std::uint8_t teamIdx) {
  const auto battle = BattleServices::GetBattleCancellationToken();
  // The effects steer the same camera, so the player's input is switched off before they begin.
  camera::HomeCameraController::Instance()->SetActiveInput(false);
  co_await UIService::UnloadAllWindows();
  co_await NextFrame(battle);
  // Closing the windows and waiting a frame can outlast the session, which the effects need for
  // their first step.
  if (!_simGame) co_return;
  const auto player =
      New<GameOverEffectsPlayer>(*_endFightConfig, BattleServices::Get<views::PooledEntityViewUpdater>().get(), battle);
  co_await player->Show(_simGame, reason, teamIdx);
  // Comes last, since the field has to stay visible for the effects.
  co_await FadeFromField();
}

void RTSGame::Visit(Fields& fields) { fields("_endFightConfig", _endFightConfig); }

}  // namespace game::session
