/*
 * Takes a local battle from loading to the moment the player gets control, as one chain of awaited
 * steps: participants, the backend's consent, the versus screen, assets and scenes, then the HUD,
 * the runner and the camera. Most steps go through a helper that breaks the chain once the battle
 * has ended. The runner reports its game state by event into a field, and the chain waits on that
 * field between phases. The launching half can also run alone on a map that is already loaded.
 */
#include "battle/launch/session_local_game_load_controller.h"

#include <algorithm>

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_hud_window.h"
#include "battle/contracts/battle_loading_screen.h"
#include "battle/contracts/game_recording.h"
#include "battle/contracts/rts_game.h"
#include "battle/launch/battle_loading_steps.h"
#include "battle/online/matchmaking_stage.h"
#include "battle/session/battle_resources_load_utils.h"
#include "battle/signals/communications_initializer.h"
#include "battle/views/delayed_appearing_target_display.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "platform/core/random.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/scenes/map_visuals.h"
#include "simulation/flow/events.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game::launch {
namespace {

using lockstep::SessionRunner;
using simulation::GameState;

// The shortest time for which the opponents are shown; it runs beside ShowOpponents, and the
// longer of the two counts.
constexpr std::chrono::seconds kVersusScreenDelay{5};

Task<> Wait(GameTime::Duration duration, CancellationToken token) { co_await Delay(duration, std::move(token)); }

}  // namespace

// The text is passed as an argument and not as the format, so braces in a message aren't taken for
// placeholders.
void LogSimulation(lockstep::Severity severity, const std::string& text) {
  static const LoggerOf<lockstep::Simulation> s_log;
  switch (severity) {
    case lockstep::Severity::Info: return s_log.Information("{0}", text);
    case lockstep::Severity::Warning: return s_log.Warning("{0}", text);
    case lockstep::Severity::Error: return s_log.Error("{0}", text);
  }
}

Ref<SessionRunner> StartLocalRunner(std::shared_ptr<lockstep::IInputSource> source, lockstep::GameMode mode) {
  lockstep::SessionOptions options{.mode = mode, .log = &LogSimulation};
  // Reads the source before it is moved away below. All seats become local: a player count of 2
  // gives the players 0 and 1.
  for (std::int32_t i = 0; i < source->Start().playerCount; ++i) options.localPlayers.emplace_back(i);
  return SessionRunner::StartGame(battle::EngineDB::Rules(), std::move(source), std::move(options));
}

SessionLocalGameLoadController::SessionLocalGameLoadController(simulation::RuntimeConfig config,
                                                               std::shared_ptr<battle::IBattleModeProvider> provider)
    : _runtimeConfig(std::move(config)),
      _battleModeProvider(std::move(provider)),
      _holder(BattleServices::Get<battle::BattleProfileHolder>()),
      _loadingScreen(GlobalServices::Get<battle::IBattleLoadingScreen>()),
      _hud(GlobalServices::Get<battle::IBattleHudWindow>()),
      _landingMarkers(GlobalServices::Get<views::DelayedAppearingTargetDisplayInstantiator>()),
      _battle(BattleServices::GetBattleCancellationToken()) {
  // Subscribed before this loader starts a runner, so that the early state changes reach
  // _gameState, on which WaitUntilPast depends.
  SessionRunner::Events()->Subscribe(this, &SessionLocalGameLoadController::OnGameStateChanged);
}

Task<bool> SessionLocalGameLoadController::StartLocalGame() {
  const auto start = GameTime::Now();
  co_await Step(PreparePreloadingServices());
  const auto scenes = BattleScenes::Of(_runtimeConfig);
  BattleAnalytics::BattleStats().mapName = scenes.scene;
  // Has to come before BeginMatch, which reports the opponent's rating and nation, and before the
  // versus screen and the warm-up, which read the cached profiles.
  const auto& opponent = SeatParticipants();
  if (!co_await BeginMatch(MakeMatchState(*_battleModeProvider, opponent.rating, opponent.nation))) co_return false;

  const auto timeBeforeVersusScreen = GameTime::Now();
  co_await Step(ShowVersusScreen(scenes.scene));
  co_await Step(PreloadMapAssets(scenes.scene));
  auto warmUp = session::BattleResourcesLoadUtils::PreloadAndWarmup(_holder->CachedBattleProfiles(), nullptr, false);
  // Profiles and scenes load side by side, and the map is entered when both are done.
  co_await Step(WhenAll(std::move(warmUp), LoadBattleScenes(scenes)));
  EnterMap(scenes);
  _landingMarkers->TryInstantiate(*_holder);
  co_await LaunchLocalGame(timeBeforeVersusScreen);
  SendSceneLoadingTime(scenes, start);
  co_return true;
}

const battle::IBattleProfileData& SessionLocalGameLoadController::SeatParticipants() {
  // The draw starts at 0 and team numbers at 1, hence the addition. In a tutorial battle, whose id
  // is 1 or more, the player is put in team 2.
  const auto team = _runtimeConfig.currentTutorialId < 1 ? Random::Between(0, _battleModeProvider->TeamCount()) + 1 : 2;
  _holder->PlayerProfile()->teamIdx = static_cast<std::uint8_t>(team);
  const auto& profiles = _holder->CachedBattleProfiles();
  if (profiles.size() < _battleModeProvider->MaxPlayers()) _holder->RefillCachedProfilesWithBots(*_battleModeProvider);

  const auto opponent = std::ranges::find_if(profiles, [team](const auto& other) { return other->teamIdx != team; });
  // The count is checked again because the refill may fall short. With 4 places and 1 profile, 2
  // added bots make 3, and the launch fails here instead of starting with an empty seat.
  if (profiles.size() < _battleModeProvider->MaxPlayers() || opponent == profiles.end())
    throw InvalidOperationException("There are too few bots for the battle.");
  return **opponent;
}

Task<> SessionLocalGameLoadController::LaunchLocalGame(double timeBeforeVersusScreen) {
  if (battle::BattleModeExtension::Is2X2(_battleModeProvider->BattleMode))
    co_await Step(signals::CommunicationsInitializer::InitializeForLocal());
  co_await Step(_hud->Open());
  const auto runner = StartLocalGameInternal();
  // The map tutorial fits between the two waits: the game has left Init by then, and the HUD is
  // not set up until Ready is over as well.
  co_await WaitUntilPast(GameState::Init);
  if (_runtimeConfig.isSoftTutorial) co_await Step(_loadingScreen->ShowMapTutorial(timeBeforeVersusScreen, _battle));
  co_await WaitUntilPast(GameState::Ready);

  _hud->Init();
  // The match id and the participants are filled in before the start of the battle is reported.
  BattleAnalytics::BattleStats().matchId = MetaServer::Profile()->gameInfo.OrEmpty().lastBattle.OrEmpty().matchId;
  NoteParticipants(*_holder, nullptr);
  ZellAnalytics::BattleStart();
  co_await Step(InitMusic(MapVisualHelper::loadedVisualSceneName));
  co_await NextFrame(_battle);
  InitializeCameraView(runner->Game());
  co_await Step(_loadingScreen->Hide(true));
  // Camera input comes after the loading screen has gone, so that the player can't move the view
  // behind it.
  SetCameraInput(true);
  NeedEventSender::SendNeedEvent(simulation::NeedType::ClientBattleLoaded);
}

Task<> SessionLocalGameLoadController::Step(Task<> step) const {
  // The check follows the await, so a step that ignores the token runs to its end before the load
  // stops. An error of the step itself passes straight through.
  co_await std::move(step);
  _battle.ThrowIfCancelled();
}

Task<bool> SessionLocalGameLoadController::BeginMatch(protomodel::requests::MatchState state) const {
  CancellationTokenSource call(_battle);
  const auto beginning = MetaServer::BeginMatch(std::move(state), call.Token());
  // The wait yields false when the time runs out, and then the request is cancelled.
  if (!co_await WaitUntil([&] { return beginning.IsDone(); }, online::kLongestAnswer, _battle)) call.Cancel();
  // Awaited even after the cancellation, so the request has finished before its token source goes
  // out of scope.
  const bool hasBegun = co_await beginning;
  _battle.ThrowIfCancelled();
  co_return hasBegun;
}

Task<> SessionLocalGameLoadController::ShowVersusScreen(std::string sceneName) const {
  _loadingScreen->EnableCancelButton(false);
  co_await WhenAll(Wait(kVersusScreenDelay, _battle),
                   _loadingScreen->ShowOpponents(std::move(sceneName), _holder->CachedBattleProfiles(),
                                                 _holder->PlayerIndex(), _battleModeProvider->BattleMode));
  co_await _loadingScreen->Show(true);
}

Ref<SessionRunner> SessionLocalGameLoadController::StartLocalGameInternal() const {
  const auto source = std::make_shared<lockstep::LocalInputSource>(
      lockstep::BattleStart{_battleModeProvider->MaxPlayers(), lockstep::ToBytes(_runtimeConfig)});
  // Attached before the runner starts, so that the recording can follow the battle from its
  // beginning.
  battle::GameRecording::Follow(source);
  const auto runner = StartLocalRunner(source, lockstep::GameMode::Local);
  // A listener's failure doesn't reach this call, and a battle without players would never begin.
  if (!BattleServices::Get<battle::IRTSGame>()->IsRunning())
    throw InvalidOperationException("The players' data couldn't be sent to the battle.");
  return runner;
}

Task<> SessionLocalGameLoadController::WaitUntilPast(GameState state) const {
  // Compares with "past" and not with "equal", so a state that comes and goes between two checks
  // doesn't leave the wait hanging.
  co_await WaitUntil([this, state] { return IsPast(state); }, _battle);
}

void SessionLocalGameLoadController::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  _gameState = event.gameState;
}

}  // namespace game::launch
