/*
 * Loads two kinds of scripted battle, each as one long coroutine. Both prepare services, build a
 * match state, ask the backend to begin, warm up resources, load the scenes, open the HUD, start
 * the local runner and wait until the game is past Ready; analytics, camera view and camera input
 * follow. A refused match ends either load before resources and scenes are touched. The first
 * loader reports its progress as funnel stages, the second as timed log lines and a loading
 * fraction.
 */
#include "battle/launch/tutorial_load_controllers.h"

#include "battle/content/engine_db.h"
#include "battle/contracts/battle_hud_window.h"
#include "battle/launch/battle_loading_steps.h"
#include "battle/launch/bot_profile_creator.h"
#include "battle/session/battle_resources_load_utils.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/scenes/map_visuals.h"
#include "simulation/model/entity_prewarm_config.h"
#include "simulation/model/map.h"
#include "telemetry/analytics/zell_analytics.h"
#include "telemetry/metrics/loading_funnel_stage.h"
#include "ui/popups/loading_screen.h"
#include "ui/windows/ui_service.h"

namespace game::launch {
namespace {

using battle::EngineDB;
using session::BattleResourcesLoadUtils;
using simulation::GameState;

const LoggerOf<TutorialLoadController> s_log;

const simulation::EntityPrewarmConfig* PrewarmConfigOf(const simulation::RuntimeConfig& config) {
  return EngineDB::Assets().Find(EngineDB::Get(config.Map).AdditionalEntityPrewarmConfig);
}

// Fills the shared battle statistics. Both loaders call it before BeginMatch, so the map and the
// enemy are on record even if the match is refused.
void PrepareBattleAnalytics(const std::string& scene, const battle::IBattleProfileData& enemyBot) {
  BattleAnalytics::BattleStats().mapName = scene;
  BattleAnalytics::BattleStats().enemyType = EnemyType::Bot;
  BattleAnalytics::AddEnemyProfileData(enemyBot.id, ToAnalytics(enemyBot), true);
}

void Report(LoadingFunnelStage stage) { GlobalServices::Get<ILoadingFunnelStageSetter>()->SetCurrentStage(stage); }

}  // namespace

// Replaces a stopwatch that may still run from a load that ended early, and zeroes the previous
// total with it. With the old total kept, the first step of the new load would come out negative.
void LoadingStepLogger::Start(std::string prefix) {
  _prefix = std::move(prefix);
  _stopwatch.emplace();
  _prevStepTime = 0;
}

void LoadingStepLogger::FinishStep(std::string_view message) {
  const LoggerOf<LoadingStepLogger> log;
  // There is no stopwatch before Start or after Stop; such a step is logged as an error, without
  // times.
  if (!_stopwatch) return log.Error("LoadingStepLogger is not started");
  const auto total = _stopwatch->ElapsedMilliseconds();
  // The exchange stores the new total and hands back the one before it. Totals of 120 and then 200
  // ms give steps of 120 and 80 ms.
  const auto step = total - std::exchange(_prevStepTime, total);
  log.Information("{0}. {1}. Step time : {2}. Total Time : {3}", _prefix, message, step, total);
}

// Makes the bot itself from the runtime config, unlike the other loader, which is handed a
// finished profile. A stage is reported after the work it names, so the last stage set shows how
// far a broken load came.
Task<bool> TutorialLoadController::StartTutorial() {
  using Stage = LoadingFunnelStage;
  Report(Stage::StartTutorial);
  // Taken before the first wait, so that the time sent at the end covers the whole load.
  const auto start = GameTime::Now();
  co_await Step(PreparePreloadingServices());
  Report(Stage::PreloadingServicesPrepared);

  const auto scenes = BattleScenes::Of(_runtimeConfig);
  const auto config = MetaServer::Config();
  const auto request = BotProfileCreator::Request::For(_runtimeConfig.botPrototypeRef, _battleModeProvider->IsTraining);
  // The bot's profile below is made from the same request, so the config and the profile agree on
  // the building orders.
  _runtimeConfig.chosenBotBuildingOrderIndexes = request.chosenBotBuildingOrderIndexes;
  _holder->PlayerProfile()->teamIdx = 1;
  const auto bot = _holder->CacheProfile(BotProfileCreator::CreateBotProfile(*MetaServer::Profile(), *config, request),
                                         *config, 2, false);
  PrepareBattleAnalytics(scenes.scene, *bot);
  auto state = MakeMatchState(*_battleModeProvider, bot->rating, bot->nation);
  state.adsWatched = false;
  Report(Stage::MatchStateCreated);
  // The state is moved away here; whatever the match needs has to be set in it before this line.
  if (!co_await BeginMatch(std::move(state))) {
    s_log.Error("Old tutorial begin match failed");
    co_return false;
  }

  Report(Stage::BeginMatchSuccess);
  // Works on the cached profiles, so the bot has to be cached before this step.
  co_await Step(BattleResourcesLoadUtils::PreloadAndWarmup(_holder->CachedBattleProfiles(),
                                                           PrewarmConfigOf(_runtimeConfig), true));
  Report(Stage::ResourcesWarmedAndPreloaded);
  co_await Step(InitMusic(scenes.scene));
  Report(Stage::MusicBanksLoaded);
  Report(Stage::BeforeTutorialSceneLoad);
  co_await Step(LoadBattleScenes(scenes));
  Report(Stage::AfterTutorialSceneLoad);
  EnterMap(scenes);
  co_await Step(_hud->Open());
  Report(Stage::BattleHudOpened);
  const auto runner = StartLocalGameInternal();
  Report(Stage::LocalGameInternalStarted);
  // The runner has to be started first: it is what carries the game state past Ready. The
  // tutorial, the analytics and the need event below count on a battle that has begun.
  co_await WaitUntilPast(GameState::Ready);

  Report(Stage::GameStateChangeToBattle);
  TutorialController::Instance()->TryActivateTutorial();
  Report(Stage::TutorialActivated);
  ZellAnalytics::BattleStart();
  Report(Stage::BattleStartAnalyticsSent);
  NeedEventSender::SendNeedEvent(simulation::NeedType::ClientBattleLoaded);
  Report(Stage::NeedSent);
  InitializeCameraView(runner->Game());
  Report(Stage::CameraViewInit);
  // One frame runs with the new camera view while the loading screen still covers it.
  co_await NextFrame(_battle);
  co_await Step(UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(true));
  Report(Stage::LoadingScreenHided);
  // The camera takes input after the loading screen has gone, so the player can't move a view that
  // is still hidden.
  SetCameraInput(true);
  SendSceneLoadingTime(scenes, start);
  co_return true;
}

// Runs the same course as the other loader, with these differences: a versus screen may come in
// between, the music is loaded after the battle has begun, and the loading screen stays up when it
// returns.
Task<bool> NewTutorialLoadController::StartTutorial(std::shared_ptr<const battle::IBattleProfileData> enemyBot,
                                                    std::function<void(float)> setLoadingStep,
                                                    GameTime::Duration earliest) {
  _loadingLogger.Start("FTUE LC");
  _loadingLogger.FinishStep("Beginning");
  // Two values are announced in the whole load: 0.3 here and 0.95 just before the match begins.
  // What follows the match passes without a further one.
  setLoadingStep(0.3f);
  const auto start = GameTime::Now();
  co_await Step(PreparePreloadingServices());
  s_log.Information("Before TryGetEventVisualConfig");
  _loadingLogger.FinishStep("Loading map Asset");
  const auto scenes = BattleScenes::Of(_runtimeConfig);
  _loadingLogger.FinishStep("Request if has skin");
  // No work lies between this message and the one before it, so its step time is close to zero.
  // Read such pairs in the log as marks, not as measurements.
  _loadingLogger.FinishStep("Cache bot profiles");
  PrepareBattleAnalytics(scenes.scene, *enemyBot);
  _loadingLogger.FinishStep("Activate analytics");

  auto state = MakeMatchState(*_battleModeProvider, enemyBot->rating, enemyBot->nation);
  // The mode and the battle's id are set over what MakeMatchState has filled in, and before the
  // state is moved into BeginMatch.
  state.battleMode = protomodel::requests::BattleMode::AiMode1X1;
  state.tutorialBattle = _battleModeProvider->TutorialBattleId;
  setLoadingStep(0.95f);
  if (!co_await BeginMatch(std::move(state))) co_return false;
  _loadingLogger.FinishStep("Begin match");
  // For a battle that isn't a soft tutorial the step is still logged below, with next to no time.
  if (_battleModeProvider->IsSoftTutorial) co_await Step(ShowVersusScreen(scenes.scene));
  _loadingLogger.FinishStep("Versus screen");

  co_await Step(BattleResourcesLoadUtils::PreloadAndWarmup(_holder->CachedBattleProfiles(),
                                                           PrewarmConfigOf(_runtimeConfig), false));
  co_await NextFrame(_battle);
  _loadingLogger.FinishStep("Preload and warmup");
  _loadingLogger.FinishStep("Prepare loading main scene");
  if (!scenes.skinScene.empty()) _loadingLogger.FinishStep("Prepare loading skin scene");
  co_await Step(LoadBattleScenes(scenes));
  _loadingLogger.FinishStep("Scenes loaded");
  EnterMap(scenes);
  // Runs before the HUD opens; in the other order it would unload windows with the HUD already
  // open.
  co_await Step(UIService::UnloadAllWindows());
  co_await Step(_hud->Open());
  _loadingLogger.FinishStep("Loading battle hud");
  // Holds the runner back until the time since start reaches `earliest`. A slower load finds the
  // condition already true.
  co_await WaitUntil([earliest] { return GameTime::SinceStart() >= earliest; }, _battle);

  const auto runner = StartLocalGameInternal();
  _loadingLogger.FinishStep("Run local game internal");
  co_await WaitUntilPast(GameState::Ready);
  _loadingLogger.FinishStep("Game state finally changed to Battle");
  ZellAnalytics::BattleStart();
  // Takes the scene name that MapVisualHelper holds, not the one from `scenes`, so it has to stay
  // behind the loading of the scenes.
  co_await Step(InitMusic(MapVisualHelper::loadedVisualSceneName));
  NeedEventSender::SendNeedEvent(simulation::NeedType::ClientBattleLoaded);
  InitializeCameraView(runner->Game());
  co_await NextFrame(_battle);
  // Nothing is hidden at this point; the message marks the moment from which the launcher may
  // close its screens.
  _loadingLogger.FinishStep("Loading screen hidden");
  SetCameraInput(true);
  SendSceneLoadingTime(scenes, start);
  _loadingLogger.FinishStep("Send metric (without waiting)");
  // A step finished after this would be logged as an error until the next Start.
  _loadingLogger.Stop();
  co_return true;
}

}  // namespace game::launch
