/*
 * Takes the client from a finished container to the running game. A static table lists the stages
 * in order, each with named steps, and Run takes them one after another while Begin reports the
 * stage and moves the loading bar. Steps share state through the members of one StartupSequence:
 * some start work that a later step awaits, so their order in the table is part of the logic. The
 * last stage starts the root controller, and Run then waits for the game to end, saves pending
 * edits and passes on its outcome. Two tokens govern it all: _end stops everything, _loading only
 * what belongs to the start.
 */
#include "startup/startup_sequence.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "battle/contracts/notification_config.h"
#include "battle/launch/battle_mode_launcher.h"
#include "battle/launch/runtime_config_builder.h"
#include "battle/online/relay_access.h"
#include "battle/views/registration.h"
#include "battle/views/view_helpers.h"
#include "features/events/card_sources/card_caches.h"
#include "features/friends/friends.h"
#include "features/game_over/game_over.h"
#include "features/login/code_link.h"
#include "features/login/social_accounts.h"
#include "features/purchases/purchases.h"
#include "features/purchases/subscription_observer.h"
#include "features/settings/settings.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/http/network_http_client.h"
#include "framework/logging/log_manager.h"
#include "framework/runners/controller_runner_decorators.h"
#include "framework/services/platform_utils.h"
#include "meta/config/video_compatibility.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/player_team.h"
#include "net/auth/stand_in_identity.h"
#include "net/service/service_manager.h"
#include "net/transport/master_server_caller.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/background.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/runtime/json.h"
#include "services/ads/ads_mediation_manager.h"
#include "services/app/build_info.h"
#include "services/app/end_to_end_tests.h"
#include "services/app/platform_services.h"
#include "services/app/taptic_manager.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "services/integrations/achievements_checker.h"
#include "services/integrations/game_recorder_controller.h"
#include "services/moderation/delayed_nickname_checker.h"
#include "services/notifications/notification_scheduler.h"
#include "services/notifications/registration.h"
#include "services/scenes/remote_assets_initialization.h"
#include "services/scenes/remote_assets_shadow_loader.h"
#include "services/settings/language_extensions.h"
#include "services/settings/settings_controller.h"
#include "startup/connection.h"
#include "startup/loading_screen_art.h"
#include "startup/root_game_controller.h"
#include "startup/watermark.h"
#include "telemetry/analytics/product_prices.h"
#include "telemetry/analytics/zell_analytics.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/crashes/crash_reporter.h"
#include "telemetry/metrics/daz_udae_tracker.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/performance_metrics.h"
#include "telemetry/metrics/send_logs_to_server_facade.h"
#include "telemetry/metrics/store_info.h"
#include "tutorial/steps/finger_hints.h"
#include "tutorial/steps/step_runner.h"
#include "ui/input/cursor_manager.h"
#include "ui/input/finger_setup.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/lobby_scene.h"
#include "ui/routes/mail.h"
#include "ui/tooltips/tooltip_system.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/language_fonts.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

const LoggerOf<class StartupSequence> s_log;

// Sent from ConnectToServer when the backend refuses the client for a reason other than the one
// reported just before.
struct ClientCannotLoadBecauseOfAuthErrorEvent {
  ConnectResult Result{};
  std::string Name = "clientCannotLoadBecauseOfAuthError";
  void Visit(Fields& fields) {
    fields("connectResult", Result);
    fields("name", Name);
  }
};

// The name isn't only for reading: Take puts it into the error when the step fails, so it should
// tell which part of the start broke. The function is called when its turn comes, and the start
// goes on once its task has ended.
struct Step {
  std::string_view name;
  std::function<Task<>(StartupSequence&)> run;
};

// Without a stage, the steps run before the first stage is reported, and the bar stays where it
// is. A stage without steps is still reported, so that the funnel has no gap.
struct Stage {
  std::optional<LoadingFunnelStage> stage;
  std::vector<Step> steps = {};
};

// Lives for one start and the game that follows. It is both the owner of the state that steps hand
// to each other and the receiver of several event subscriptions.
class StartupSequence final : public Object {
 public:
  StartupSequence(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel, CancellationToken end)
      : _services(std::move(services)), _scene(scene), _funnel(std::move(funnel)), _end(std::move(end)) {}

  Task<> Run();

 private:
  static const std::vector<Stage>& Stages();
  void Begin(LoadingFunnelStage stage);
  // Takes a pointer into the static table, which stays valid while the step is suspended.
  Task<> Take(const Step* step);

  // An operation of the service that it belongs to: its task, if it returns one, is awaited or left to itself.
  template <auto Operation>
  Task<> Await();
  // The start neither waits for the operation nor learns of its result, so no later step may rely
  // on it being finished.
  template <auto Operation>
  Task<> Leave();
  template <auto Operation>
  Task<> Call();
  // A feature's own function, which takes the container and may return a task: `void StartShop(Resolver& services)`.
  template <auto Function>
  Task<> Use();
  // What tells others of this device waits until its player has accepted the privacy policy.
  template <Task<> (StartupSequence::*kStep)()>
  Task<> OnceAccepted();

  // Yields once, so that what the steps before it have set going gets a turn before the next stage
  // begins.
  Task<> GiveWay() { co_await Yield(); }
  Task<> WatchLoadingTime();
  Task<> ApplyVolumes();
  Task<> ApplySettings();
  Task<> StartAnalytics();
  Task<> StartNicknameChecks();
  Task<> ConfigureVibration();
  Task<> ShareFunnel();
  Task<> ReadBattleContent();
  Task<> ConfigureBattles();
  Task<> ReportOvertime();
  Task<> LoadMasterBanks();
  Task<> BeginIntro();
  Task<> ConnectInAdvance();
  Task<> LoadTexts();
  Task<> InitializeCriticalWindows();
  Task<> SpawnLoadingScreen();
  Task<> LoadArt();
  Task<> EndIntro();
  Task<> InitializeMetaServer();
  void ReportRequest(const RpcStats& stats);
  Task<> ShowLoadingScreen();
  Task<> CountPlayTime();
  Task<> ResetDevelopmentSettings();
  Task<> ShowLoadingBar();
  Task<> AwaitBackend();
  Task<> ConnectToServer();
  Task<> AskForOldAccount() { return login::AskForOldAccount(*_services, _end); }
  Task<> ShowMatchmakingNotice();
  Task<> PreloadRemoteAssets();
  Task<> LoadRemoteAssets();
  Task<> InitializeWindows();
  Task<> PreloadNextArt();
  Task<> CreditOlderTutorials();
  Task<> TellProfileOfDevice();
  Task<> InitializeVideoPlayback();
  Task<> WaitForRemoteAssets();
  Task<> CreateRoot();
  Task<> StartTutorialBattle();
  Task<> HandOver();

  UIWindowsContainerType WindowsType() const;

  const std::shared_ptr<Resolver> _services;
  const FirstScene _scene;
  std::shared_ptr<LoadingFunnelCollectingData> _funnel;
  const CancellationToken _end;
  // HandOver cancels it. It goes to the tracking of slow starts and to the loading of the art,
  // none of which should outlast the loading.
  CancellationTokenSource _loading;  // cancelled when the game is reached

  Ref<LoadingScreenMainUIWindowCritical> _loadingScreen;
  // The order that the window came with. SpawnLoadingScreen overwrites it for a while, and
  // ShowLoadingScreen puts it back.
  int _loadingScreenOrder = 0;
  // Shared rather than a plain float, because the loading screen's callback holds a copy of the
  // pointer and may read it after this object has gone.
  const std::shared_ptr<float> _progress = std::make_shared<float>();  // the loading bar's
  // Started in SpawnLoadingScreen and awaited in EndIntro, so the art loads while the intro is
  // still playing.
  Task<> _art;
  // Started in ReadBattleContent and awaited in ConfigureBattles.
  Task<> _battleContent;
  // True while LoadRemoteAssets is at work; WaitForRemoteAssets polls it.
  bool _isPreloading = false;

  // Becomes false when StartTutorialBattle has left a game running. It then decides what the root
  // controller starts with and what the final funnel event says.
  bool _isLobby = true;
  std::optional<RunnerOf<RootGameController>> _root;
  // Set by HandOver, the last step. Run awaits it only after the whole table is done.
  Task<InstructionPtr> _game;
};

// Built on the first call and then kept, so steps can be pointed to safely. Several steps depend
// on earlier ones: the battle configuration awaits the reading of the battle content, the end of
// the intro awaits art that the loading screen has begun to load, volumes follow the master banks,
// and the steps that read the profile or its configuration come after the connection to the
// backend. The first screen needs the root from "root controller" and the choice made by "tutorial
// battle". Check such links before moving a line.
const std::vector<Stage>& StartupSequence::Stages() {
  using enum LoadingFunnelStage;
  using S = StartupSequence;
  static const std::vector<Stage> stages = {
      {std::nullopt,
       {{"log upload of long starts", &S::WatchLoadingTime},
        {"technical metrics", &S::Await<&IAnalyticTechStream::Initialize>},
        {"the build in marks of crashes", &S::Use<&NameSourcesInCrashes>},
        {"crash reports and detection of hangs", &S::OnceAccepted<&S::Use<&StartCrashReports>>},
        {"loading stages", &S::ShareFunnel},
        {"pings of the regions", &S::Use<&online::PingRegions>},
        {"battle content", &S::ReadBattleContent}}},
      {BeforeAuth, {{"reports of long starts", &S::ReportOvertime}}},
      {AssetProviderInit, {{"assets", &S::Await<&IAssetProvider::Initialize>}}},
      {AudioInitialization,
       {{"music configuration", &S::Leave<&IMusicConfig::Initialize>},
        {"master sound banks", &S::LoadMasterBanks},
        {"volumes", &S::ApplyVolumes}}},  // before the first sound
      {BeforeLocalizationLoad,
       {{"intro", &S::BeginIntro},
        {"end-to-end tests", &S::Leave<&IEndToEndTestsInitialization::Initialize>},
        {"analytics for all", &S::Call<&ZellAnalytics::SetupSingleton>},
        {"message queue", &S::OnceAccepted<&S::Leave<&IMessageQueuePublisher::Initialize>>},
        {"fingers", &S::Use<&SetUpFingers>},
        {"early connection", &S::ConnectInAdvance}}},
      {LocalizationLoad, {{"texts", &S::LoadTexts}}},
      {AfterLocalizationLoad,
       {{"product prices", &S::Call<&ProductPriceParameterProvider::Register>},
        {"critical windows", &S::InitializeCriticalWindows},
        {"notification configuration", &S::Await<&battle::INotificationConfigLoader::Initialize>},
        {"fonts", &S::Call<&IUpdateFontsOnLanguageChangeFacade::Initialize>}}},
      {LoadingScreenMainUIInit, {{"loading screen", &S::SpawnLoadingScreen}, {"end of the intro", &S::EndIntro}}},
      {RuntimeConfigBuilderInit, {{"battle configuration", &S::ConfigureBattles}}},
      {DelayedAppearingTargetDisplayInit, {{"drop targets", &S::Use<&views::LoadLandingMarkers>}}},
      {LanguageFallbackFontAssetResolver},
      {MetaServerInitialize,
       {{"meta server", &S::InitializeMetaServer},
        {"mail", &S::Call<&IMailFacade::Initialize>},
        {"friends", &S::Use<&friends::StartFriends>},
        {"subscription", &S::Call<&purchases::SubscriptionObserver::Initialize>},
        {"keys", &S::Use<&settings::LoadKeys>},
        {"card caches", &S::Use<&events::StartCardCaches>},
        {"a frame for them", &S::GiveWay}}},
      {LoadAudio,
       {{"asset pack", &S::Use<&LoadBundles>},
        {"default sound banks", [](S& startup) { return startup._scene.audio->LoadDefaultContainer(); }}}},
      {LoadVisualConfigs,
       {{"visual configuration", &S::Await<&VisualConfigProviderInitializer::Initialize>},
        {"vibration", &S::ConfigureVibration},
        {"tooltips", &S::Await<&TooltipSystemInitializer::Initialize>}}},
      {AfterLoadVisualConfigs,
       {{"needs", &S::Call<&NeedEventSender::Initialize>},
        {"elements that appear later", &S::Await<&tutorial::UIElementsActivityByNeedsController::Initialize>}}},
      {UiServiceCriticalInit,
       {{"window service", &S::Await<&UIServiceStarterInitializer::Initialize>},
        {"loading bar", &S::ShowLoadingScreen},
        {"other critical windows",
         [](S& startup) { return startup._scene.criticalWindows->PrewarmAllNotSpawnedWindows(); }}}},
      {AfterTutorialControllerInit,
       {{"play time", &S::CountPlayTime},
        {"profanity filter", &S::StartNicknameChecks},
        {"tutorial finger", &S::Await<&tutorial::FingerShowController::Initialize>},
        {"feature control", &S::Call<&IFeatureControlSystem::Initialize>}}},
      {StartDetectRegion, {{"development settings", &S::ResetDevelopmentSettings}}},
      {TermsOfService, {{"terms of service", [](S&) { return TermsOfUseUIWindowCritical::EnsureAccepted(); }}}},
      {AppTrackingInit},
      {RequestAdvertisingId},
      {NotEnoughRamPopup, {{"memory warning", [](S&) { return NotEnoughRAMPopup::ShowWidget(); }}}},
      {SocialAuthentication,
       {{"start of the backend", &S::AwaitBackend},
        {"accounts of other companies", &S::Use<&login::SignInToSocialNetworks>}}},
      {ConnectToServer,
       {{"progress", &S::ShowLoadingBar},
        {"accounts to log in with", &S::Use<&login::OfferSocialNetworks>},
        {"connection to the backend", &S::ConnectToServer},  // however long the backend turns the client away
        {"log upload on request", &S::Call<&ISendLogsToServerFacade::TrySendLogsIfFfWasEnabled>},
        {"notifications", &S::Use<&StartLocalNotifications>},
        {"matchmaking notice", &S::ShowMatchmakingNotice},
        {"preload of remote assets", &S::PreloadRemoteAssets},
        {"tutorial", &S::Await<&TutorialController::Initialize>},
        {"tutorial steps", &S::Await<&tutorial::TutorialStepRunner::Initialize>},
        {"needs of the start", &S::Call<&NeedEventSender::ApplyAllFalseStartedEvents>}}},
      {UIServiceInit, {{"windows", &S::InitializeWindows}}},
      {PCSocialAuthentication, {{"first sign-in", &S::AskForOldAccount}}},
      {SettingsInit, {{"settings", &S::ApplySettings}, {"watermark", &S::Use<&ShowWatermark>}}},
      {VideoAdsInit, {{"ads", &S::Use<&StartVideoAds>}}},
      {WasConnectedToServer,
       {{"friend recommendations", &S::Use<&friends::StartRecommendations>},
        {"the last victory", &S::Use<&game_over::TellLastVictory>}}},
      {AnalyticsInit,
       {{"attribution", &S::Leave<&AttributionInitialize::Initialize>},
        {"attribution of links", &S::Call<&AttributionListener::StartListening>},
        {"next loading screen", &S::PreloadNextArt},
        {"push messages", &S::Use<&StartPushMessaging>},
        {"analytics", &S::StartAnalytics}}},
      {AfterAnalyticsInit,
       {{"scheduled notifications", &S::Call<&NotificationScheduler::InitializeNotifications>},
        {"next music", &S::Call<&IMusicProtoConfigCache::CacheData>},
        {"cursor", &S::Use<&StartCursorManager>},
        {"online services", &S::Use<&InitializeEngineServices>},
        {"purchases", &S::Use<&purchases::StartPurchases>},
        {"achievements", &S::Call<&AchievementsChecker::Initialize>},
        {"memory reports", &S::Call<&LowMemoryTracker::Initialize>},
        {"detection of hangs in the next run", &S::Use<&ConfigureHangTracking>},
        {"notifications of the login", &S::Use<&ScheduleLoginNotifications>},
        {"older tutorials", &S::CreditOlderTutorials},
        {"facts for the profile", &S::TellProfileOfDevice},
        {"video playback", &S::InitializeVideoPlayback},
        {"hangar", &S::Call<&ILobbyHangar::SetHangar>}}},
      {RemoteAssetsLoadingStarted},
      {StartLoadAllRemoteAssets,
       {{"end of the preload", &S::WaitForRemoteAssets},
        {"root controller", &S::CreateRoot},
        {"tutorial battle", &S::StartTutorialBattle}}},
      {BeforeRootControllerRun,
       {{"first screen", [](S& startup) { return startup._root->Start({startup._isLobby}, {}); }}}},
      {AfterRootControllerRun, {{"hand-over", &S::HandOver}}},
  };
  return stages;
}

// The steps run strictly one at a time, and the first that throws ends the start; the lines after
// the loop are then not reached.
Task<> StartupSequence::Run() {
  for (const auto& [stage, steps] : Stages()) {
    if (stage) Begin(*stage);
    for (const auto& step : steps) co_await Take(&step);
  }
  // Ended waits without throwing, so pending edits are saved even when the game has failed or been
  // cancelled. Awaiting the task itself comes last and rethrows its error. With the two waits
  // merged, a failure would skip the saving.
  co_await _game.Ended();
  co_await MetaServer::SavePendingEdits();
  co_await _game;
}

// The last stages, and those that stand apart, don't move the bar.
void StartupSequence::Begin(LoadingFunnelStage stage) {
  // The bar is at (stage - 10) / 46, by the stage's number in the enum. Stage 10 gives 0, stage 33
  // gives 23 / 46 = 0.5 and stage 56 gives 1. Adding or renumbering stages means adjusting both
  // constants.
  constexpr float kFirst = 10;
  constexpr float kCount = 46;
  _funnel->StartStage(stage);
  if (stage <= LoadingFunnelStage::StartLoadAllRemoteAssets) *_progress = (static_cast<float>(stage) - kFirst) / kCount;
}

// Runs one step and names it if it fails. The wait is bound to _end, so a step that doesn't watch
// the token itself can't hold up the shutdown.
Task<> StartupSequence::Take(const Step* step) {
  try {
    co_await WithCancellation(step->run(*this), _end);
  } catch (...) {
    const auto error = std::current_exception();
    // A cancellation goes on unchanged, so that callers can still recognise it as one. Other
    // errors are wrapped with the step's name and keep the original as their cause.
    if (IsCausedByCancellation(error)) throw;
    throw Exception(Format("Start-up has failed at the step \"{0}\": {1}", step->name, MessageOf(error)), error);
  }
}

// Never called and has no body: decltype uses it to read the class from a pointer to a member
// function. From &IAssetProvider::Initialize it yields IAssetProvider. It matches only non-const
// operations without parameters, and for an inherited one it yields the base class that declares
// it.
template <class Service, class Result>
Service ServiceOf(Result (Service::*operation)());

// Resolves the service when the step runs, not when the table is built. Its class comes from the
// operation, so a table entry names just the one function. An error in the operation's task fails
// the step.
template <auto Operation>
Task<> StartupSequence::Await() {
  return (_services->Resolve<decltype(ServiceOf(Operation))>().get()->*Operation)();
}

// Begins the operation as Await does but drops its task, and reports the step as done at once.
// What the operation throws before it returns its task may still fail the step.
template <auto Operation>
Task<> StartupSequence::Leave() {
  Await<Operation>().Forget();
  return CompletedTask();
}

// For operations that finish within the call. Whatever they return is discarded, so one that
// returns a task belongs to Await or Leave unless nobody needs its end.
template <auto Operation>
Task<> StartupSequence::Call() {
  (_services->Resolve<decltype(ServiceOf(Operation))>().get()->*Operation)();
  return CompletedTask();
}

// Chooses at compile time: a void function is called and counts as done, while the task of any
// other is returned, and the start waits for it.
template <auto Function>
Task<> StartupSequence::Use() {
  if constexpr (std::is_void_v<decltype(Function(*_services))>) {
    Function(*_services);
    return CompletedTask();
  } else {
    return Function(*_services);
  }
}

// Returns at once and lets the step run later in the background. It can't be awaited: the terms
// are only asked for in the later TermsOfService stage, so waiting here would block the start
// before the player ever sees them. The wait ends with _end if they are never accepted.
template <Task<> (StartupSequence::*kStep)()>
Task<> StartupSequence::OnceAccepted() {
  Start(this, [this]() -> Task<> {
    co_await WaitUntil(&TermsOfUseUIWindowCritical::AreAccepted, _end);
    co_await (this->*kStep)();
  }).Forget();
  return CompletedTask();
}

// Asked for both the critical windows and the ordinary window pool, so that the two use the same
// set.
UIWindowsContainerType StartupSequence::WindowsType() const {
  return _services->Resolve<IPlatformUtils>()->IsStandalone() ? UIWindowsContainerType::Standalone
                                                              : UIWindowsContainerType::Mobile;
}

Task<> StartupSequence::WatchLoadingTime() {
  // Not awaited, because it watches the whole start. The token ends the tracking when HandOver is
  // reached.
  _services->Resolve<ISendLogsToServerFacade>()->StartTrackingLoadingTimeToSendLogs(_loading.Token()).Forget();
  return CompletedTask();
}

Task<> StartupSequence::ApplyVolumes() {
  SettingsController::Instance()->InitializeAfterActivateAudio();
  return CompletedTask();
}

Task<> StartupSequence::ApplySettings() {
  const auto fonts = _services->Resolve<IUpdateFontsOnLanguageChangeFacade>();
  // The callback shares ownership of the fonts service, so later language changes can still reach
  // it after this step is over.
  SettingsController::Instance()->InitializeAfterGettingConfig(
      [fonts](auto language) { return fonts->OnLanguageChanged(language); });
  return CompletedTask();
}

Task<> StartupSequence::StartAnalytics() {
  // The callback fills in the launch properties when the login event is put together. It captures
  // the container itself, not `this`.
  return _services->Resolve<ZellAnalytics>()->InitializeAndSendLoginEvent([services = _services](auto& properties) {
    DescribeLaunch(*services, CrashReporter::LastSessionWasCrashed(), properties);
  });
}

Task<> StartupSequence::StartNicknameChecks() {
  // The predicate looks at the active scene each time it is called, so it tells whether the player
  // is in the hangar at that moment and not at start-up.
  return _services->Resolve<DelayedNicknameChecker>()->Initialize(
      [hangar = _services->Resolve<ILobbyHangar>()] { return Scenes::Active()->Name() == hangar->HangarScene(); });
}

Task<> StartupSequence::ConfigureVibration() {
  // Reads the configuration that the step "visual configuration" has just loaded, and so has to
  // stay behind it in the table.
  TapticManager::SetConfig(VisualConfigProvider::TapticConfig());
  return CompletedTask();
}

Task<> StartupSequence::ShareFunnel() {
  // From here the funnel is known to other services, and it in turn gets the stage object that the
  // overtime report resolves as well.
  _services->Resolve<LoadingFunnelStageSetter>()->Initialize(_funnel);
  _funnel->SetLoadingStage(_services->Resolve<ILoadingStage>());
  return CompletedTask();
}

// On another thread, because it takes a while and is wanted only later.
Task<> StartupSequence::ReadBattleContent() {
  // Only the work is done here; its result is dropped. ConfigureBattles waits for this task before
  // it asks for the version itself.
  _battleContent = RunInBackground([] { online::BattleVersion(); });  // It follows from all of it.
  return CompletedTask();
}

Task<> StartupSequence::ConfigureBattles() {
  co_await _battleContent;
  // Must be set before ConnectToServer logs in, since it is part of the build description held by
  // the authenticator. ConnectInAdvance has filled in the other fields.
  _services->Resolve<ServiceManager>()->GetAuthenticator()->Build.simVersion = online::BattleVersion();
  co_await Call<&launch::RuntimeConfigBuilder::Initialize>();
}

Task<> StartupSequence::ReportOvertime() {
  // Left to itself like the log tracking, and ended by the same token.
  SendLoadingOvertime(_services->Resolve<IAnalyticTechStream>(), _services->Resolve<ILoadingStage>(), _loading.Token())
      .Forget();
  return CompletedTask();
}

Task<> StartupSequence::LoadMasterBanks() {
  _scene.audio->SetDontDestroyGlobalListener();
  return _scene.audio->LoadMasterBanks();
}

Task<> StartupSequence::BeginIntro() {
  _scene.intro->PrepareAndPlay();
  return CompletedTask();
}

// Opens the socket long before the login, so that the connection can be made while texts and
// windows load.
Task<> StartupSequence::ConnectInAdvance() {
  const auto services = _services->Resolve<ServiceManager>();
  // A reference, so the assignments below change the authenticator's own description and not a
  // copy.
  auto& build = services->GetAuthenticator()->Build;
  build.store = StoreInfo::GetCurrentStore();
  build.crashedLastSession = CrashReporter::LastSessionWasCrashed();
  build.branch = DevSettingsProvider().GetBuildInfo().BranchName;
  const auto settings = _services->Resolve<ServerSettings>();
  // Only a local server with an address gets the identification by IdentifyStandIn; a missing URL
  // counts as blank. The function has to be set before the connection begins on the next line.
  if (settings->Server() == ServerType::Local && !IsBlank(settings->MasterServerUrl().value_or("")))
    services->GetAuthenticator()->SetBackendIdentifier([settings] { return IdentifyStandIn(settings); });
  // Not awaited. ConnectToServer does the real login later and takes as long as it needs.
  services->ConnectToSocketInAdvance().Forget();
  return CompletedTask();
}

Task<> StartupSequence::LoadTexts() {
  Localisation::Language();  // reads them
  // Comes after the texts have been read, and chooses the language to show from the remembered one
  // or the system's.
  LanguageExtensions::ShowRememberedOrSystems();
  return CompletedTask();
}

Task<> StartupSequence::InitializeCriticalWindows() {
  _scene.criticalWindows->Initialize(WindowsType());
  return CompletedTask();
}

// Brings up the loading screen behind the intro. It is raised high enough to cover other windows
// until the window service runs, when ShowLoadingScreen restores the order saved here.
Task<> StartupSequence::SpawnLoadingScreen() {
  constexpr int kAboveAllButTheIntro = 30000;
  _loadingScreen = co_await _scene.criticalWindows->GetOrSpawnWindow<LoadingScreenMainUIWindowCritical>();
  _loadingScreenOrder = _loadingScreen->SortingOrder();
  _loadingScreen->SetSortingOrder(kAboveAllButTheIntro);
  // Started but not awaited, so the intro's remaining time is used for loading.
  _art = LoadArt();
  const auto playerId = _services->Resolve<ServiceManager>()->GetAuthenticator()->PlayerId();
  // Nobody has logged in yet, so this is the player ID that the authenticator knows and the
  // version from the server settings. The first login replaces them through the subscription in
  // InitializeMetaServer.
  _loadingScreen->IdVersion()->SetValues(playerId, _services->Resolve<ServerSettings>()->Version(), "");
}

Task<> StartupSequence::LoadArt() {
  const auto art = _services->Resolve<IMainLoadingScreenSpriteProvider>();
  _loadingScreen->SetArt(co_await art->GetSpriteAsync(_loading.Token()));
}

Task<> StartupSequence::EndIntro() {
  co_await _scene.intro->WaitUntilEnd();
  _scene.audio->LoadAndRunPreloader().Forget();  // the start doesn't wait until the music is made
  // Awaits the intro's hiding and the art together, so the step ends only when the loading screen
  // has its picture. An error in LoadArt comes to light here, not where it was started.
  co_await WhenAll(_scene.intro->HideView(), _art);
}

// Prepares everything that reacts to a login. It has to run before ConnectToServer, because
// subscriptions made later would miss the first one.
Task<> StartupSequence::InitializeMetaServer() {
  // The login's own events choose offers, some of which are for one platform.
  _services->Resolve<MetaServer>()->Initialize([services = _services] {
    login::TellProfileOfPlatform(*services);
    return CompletedTask();
  });
  // Each login brings another configuration, whose lists of what is available are empty. Battles need them, too.
  MetaServer::Subscribe<AuthenticatedEvent>(
      this, [](const AuthenticatedEvent& event) { event.config->RefreshItemsAvailabilityCache(); });
  // Resolved only for its effect; the returned pointer isn't needed. The container creates the
  // service on the first request.
  _services->Resolve<PlayerTeam>();  // which hears of teams from the first login on
  const auto idVersion = _loadingScreen->IdVersion();
  // Made in the name of the label and not of this object. The handler needs only the label and
  // runs again for each login, so the shown tag and configuration version stay current.
  MetaServer::Subscribe<AuthenticatedEvent>(idVersion.Get(), [idVersion](const AuthenticatedEvent& event) {
    idVersion->SetValues(event.profile->Tag(), event.config->version, event.config->tag);
  });
  // Two sources of finished requests feed the same report, so both kinds show up as one metric.
  _services->Resolve<MasterServerCaller>()->OnRequestFinished.Subscribe(this, &StartupSequence::ReportRequest);
  _services->Resolve<ServiceManager>()->OnRequestFinished.Subscribe(this, &StartupSequence::ReportRequest);
  return CompletedTask();
}

// Turns the figures of one finished request into a metric event and sends it.
void StartupSequence::ReportRequest(const RpcStats& stats) {
  // Keeps fractions: 1,500,000 ns become 1.5.
  const auto milliseconds = [](std::chrono::nanoseconds duration) {
    return std::chrono::duration<float, std::milli>(duration).count();
  };
  WebRequestTimeMetricEvent metric;
  metric.Path = stats.Path;
  // The total is cut to whole milliseconds, so 12.7 is sent as 12, while the two partial times
  // below keep their fractions. The parts can therefore add up to slightly more than the total.
  metric.DurationInMilliSec = std::trunc(milliseconds(stats.Duration));
  metric.DeserializationDurationInMilliSec = milliseconds(stats.DeserializationDuration);
  metric.NetworkTransportDurationInMilliSec = milliseconds(stats.NetworkTransportDuration);
  metric.CountPassedFramesFromSending = stats.CountPassedFramesFromSending;
  metric.SendSizeInBytes = stats.SendSize;
  metric.ReceiveSizeInBytes = stats.ReceiveSize;
  // Error is set only for a failed request and otherwise keeps its default.
  if (stats.Exception) metric.Error = stats.Exception->Message();
  _services->Resolve<IAnalyticTechStream>()->Send(std::move(metric));
}

// Shows the window through the window service, now that it runs, and gives up the raised order
// from SpawnLoadingScreen. The callback holds the shared float that Begin writes, so later stages
// move the bar without touching the window. The bar is given the range from 0.1 to 1.
Task<> StartupSequence::ShowLoadingScreen() {
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false);
  _loadingScreen->SetSortingOrder(_loadingScreenOrder);
  _loadingScreen->Logic()->SetLoading([progress = _progress] { return *progress; }, 0.1f, 1);
}

Task<> StartupSequence::CountPlayTime() {
  _services->Resolve<IDazUdaeTracker>()->Run({});
  return CompletedTask();
}

Task<> StartupSequence::ResetDevelopmentSettings() {
  PlayerPrefs::SetString("enforcedLoadingMap", "");
  return CompletedTask();
}

Task<> StartupSequence::ShowLoadingBar() {
  // The bar has had its source since ShowLoadingScreen but becomes visible only now, after the
  // terms and the memory warning have been dealt with.
  _loadingScreen->Logic()->SetProgressVisualsVisibility(true);
  return CompletedTask();
}

Task<> StartupSequence::AwaitBackend() {
  // Waits for each registered start in turn, and does nothing when there is none. Ended doesn't
  // throw, so a failed start doesn't stop the client here; the connection that follows shows
  // whether the backend can be reached.
  for (const auto& start : _services->ResolveAll<BackendStart>()) co_await start->End.Ended();
}

// A team that the last session has left behind doesn't follow the player into this one.
Task<> StartupSequence::ConnectToServer() {
  const auto start = std::chrono::steady_clock::now();
  // Marks the funnel at a successful login. It must not outlive this method: HandOver clears
  // _funnel, and later logins in the running game would then reach a null pointer.
  auto logins = _services->Resolve<ServiceManager>()->OnAuthenticatedSuccess.Subscribe(
      [&](const auto&) { _funnel->StartStage(LoadingFunnelStage::AuthRequestPassed); });
  std::optional<ConnectResult> lastRefusal;
  const auto onRefusal = [&](ConnectResult refusal) {
    // Sends an event only when the reason differs from the one before. For the refusals A, A, B, A
    // it sends A, B, A. The first is always sent, because lastRefusal is still empty.
    if (std::exchange(lastRefusal, refusal) != refusal)
      _services->Resolve<IAnalyticTechStream>()->Send(ClientCannotLoadBecauseOfAuthErrorEvent{refusal});
  };
  // A login that another device of the player interrupts ends as cancelled. The start goes on with the next one.
  auto login = ConnectUntilLetIn(onRefusal);
  // Waits without throwing, so the error can be examined first. Only a cancelled login is tried
  // again.
  co_await login.Ended();
  while (IsCancellation(login.Error())) {
    // Lets a frame pass between attempts, so that a login cancelled at once doesn't freeze the
    // client. It takes _end, so the loop stops with the start.
    co_await NextFrame(_end);
    login = ConnectUntilLetIn(onRefusal);
    co_await login.Ended();
  }
  // The login has already ended. This only rethrows an error other than a cancellation, which then
  // fails the step.
  co_await login;
  // Ended by hand, so a login that happens while the team is being left no longer counts as a
  // funnel stage.
  logins.End();
  co_await _services->Resolve<PlayerTeam>()->Leave();
  const auto elapsed = std::chrono::steady_clock::now() - start;
  s_log.Information("[PERFORMANCE] ServerConnection took {0}ms",
                    std::chrono::duration_cast<std::chrono::milliseconds>(elapsed).count());
}

Task<> StartupSequence::ShowMatchmakingNotice() {
  const auto notice = _services->Resolve<ISplitMatchmakingPoolNotification>();
  _loadingScreen->Logic()->SetActiveMatchmakingSplitNotification(notice->PoolWasSplit());
  return CompletedTask();
}

// The game doesn't wait for their network, which may be away. Each later login may bring events with other pictures.
Task<> StartupSequence::PreloadRemoteAssets() {
  // The login is already over, so its event won't come again for the subscription below. That is
  // why the first load is started directly.
  LoadRemoteAssets().Forget();
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) { LoadRemoteAssets().Forget(); });
  return CompletedTask();
}

Task<> StartupSequence::LoadRemoteAssets() {
  _isPreloading = true;
  // Clears the flag however the method is left, also by an exception. Otherwise
  // WaitForRemoteAssets would wait its full time after a failed download.
  const Subscription end([this] { _isPreloading = false; });
  // Has to be finished before the preload on the next line, which needs the remote assets to be
  // set up.
  co_await Await<&IRemoteAssetsInitialization::Initialize>();
  co_await Await<&IRemoteAssetsNotBlockingShadowLoader::ShadowPreloadAssets>();
}

Task<> StartupSequence::InitializeWindows() {
  // Must use the same kind of container as the critical windows, hence the shared WindowsType.
  return _services->Resolve<UIServiceStarterInitializer>()->InitializeWindowPool(WindowsType());
}

Task<> StartupSequence::PreloadNextArt() {
  // Fetches a picture for a later loading screen in the background. It gets an empty token and not
  // that of _loading, so it may go on after the start.
  _services->Resolve<IMainLoadingScreenSpriteProvider>()->PreloadAsync({}).Forget();
  return CompletedTask();
}

// A player who has completed an earlier tutorial isn't taught the same by the later ones.
Task<> StartupSequence::CreditOlderTutorials() {
  using enum simulation::TutorialId;
  constexpr std::chrono::sys_days kCardTrainingCame{std::chrono::year(2022) / 2 / 26};
  const auto tutorials = TutorialController::Instance();
  // With the new tutorial switched off, a completed SecondBattleDeprecatedNotUse stands for the
  // five tutorials listed below, and each of them is marked as completed. The controller may be
  // null, in which case this part is skipped.
  if (tutorials && !tutorials->IsNewTutorialEnabled() &&
      TutorialController::IsCompleted(SecondBattleDeprecatedNotUse, false))
    for (const auto id : {FTUE2, CardTraining, ThirdBattle, FourthBattle, FifthBattle})
      TutorialController::Complete(id);
  // The profile stores its creation as milliseconds since the Unix epoch, so 86,400,000 would be
  // one day after it.
  const std::chrono::sys_time created{std::chrono::milliseconds(MetaServer::Profile()->info.OrEmpty().created)};
  // A day as a time point means its midnight in UTC, and the comparison includes it. A profile
  // created one millisecond later isn't credited, nor is an older one that hasn't completed FTUE2.
  if (created <= kCardTrainingCame && TutorialController::IsCompleted(FTUE2, true))
    TutorialController::Complete(CardTraining);
  return CompletedTask();
}

Task<> StartupSequence::TellProfileOfDevice() {
  const auto info = _services->Resolve<ServiceManager>()->GetAuthenticator()->GetClientInfo();
  s_log.Information("[ClientInfo] {0}", protomodel::ToJson(info));
  const auto known = MetaServer::Profile()->clientInfo.OrEmpty();
  const auto system = AnalyticsUtils::GetPlatformName();
  const std::vector<std::string> systems(known.launchedOnOS.begin(), known.launchedOnOS.end());
  s_log.Information("User platforms {0} current platform {1}", Join(systems, ", "), system);
  // Adds the current system only if the profile doesn't have it yet, so repeated starts leave the
  // list alone. With A and B known, a start on B changes nothing, and one on C appends C.
  if (std::ranges::find(known.launchedOnOS, system) == known.launchedOnOS.end())
    MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.launchedOnOS.push_back(system); });
  return CompletedTask();
}

Task<> StartupSequence::InitializeVideoPlayback() {
  // Needs the configuration that comes with the login, and so can't run before ConnectToServer.
  _services->Resolve<IPlatformVideoCompatibilityInfo>()->Initialize(*MetaServer::Config());
  return CompletedTask();
}

// Gives a running preload a little more time before the first screen, but at most five seconds.
// With the feature flag off it doesn't wait at all. The preload itself isn't cancelled and goes on
// behind the game.
Task<> StartupSequence::WaitForRemoteAssets() {
  constexpr std::chrono::seconds kLongestWait{5};
  const auto flags = _services->Resolve<IFeatureFlags>();
  if (!flags->IsActive("feature_remoteAssets_awaitPreloadActiveImages_enabled")) co_return;
  co_await WaitUntil([this] { return !_isPreloading; }, kLongestWait);
}

// Creates the root controller and initializes it, but doesn't start it yet. Its payload depends on
// StartTutorialBattle, which runs next; the step "first screen" then starts it, and HandOver
// executes it.
Task<> StartupSequence::CreateRoot() {
  _root = ControllersTreeBootstrap::Create<RootGameControllerPayload, InstructionPtr>(
      _services->Resolve<RootGameController>(), New<CustomControllerSettings>(_services));
  return (*_root)->Initialize({});
}

// A player who has never played begins in a battle: that of the first chapter, or the older step tutorial's.
Task<> StartupSequence::StartTutorialBattle() {
  const auto tutorials = _services->Resolve<INewTutorialFacade>();
  // Exactly one of the two tutorials is considered, and each branch reports its own pair of funnel
  // stages around the attempt.
  if ((co_await tutorials->GetNewTutorialRunStatus()).IsNewFtueEnabled) {
    _funnel->StartStage(LoadingFunnelStage::BeforeNewTutorialCheck);
    co_await tutorials->TryLoadFirstTutorial();
    _funnel->StartStage(LoadingFunnelStage::AfterNewTutorialCheck);
  } else {
    _funnel->StartStage(LoadingFunnelStage::BeforeOldTutorialCheck);
    // A player who has completed the first battle launches nothing here and goes on to the lobby.
    if (!TutorialController::IsCompleted(simulation::TutorialId::FirstBattle, true))
      co_await New<launch::BattleModeLauncher>(battle::BattleMode::AiMode1X1)
          ->Start(MetaServer::Profile(), MetaServer::Config());
    _funnel->StartStage(LoadingFunnelStage::AfterOldTutorialCheck);
  }
  // Judged by whether a game is really running and not by which branch was taken, so a player with
  // nothing left to learn ends up in the lobby as well.
  _isLobby = !views::RunningGame();  // also when the backend has refused the battle
  if (_isLobby) co_return;
  // Reported only when a battle is running. The recording is started but not awaited, so the last
  // stage marks its start and not its end.
  _funnel->StartStage(LoadingFunnelStage::AfterTutorialRun);
  _funnel->StartStage(LoadingFunnelStage::BeforeSessionRecording);
  _services->Resolve<GameRecorderController>()->StartRecording({}).Forget();
  _funnel->StartStage(LoadingFunnelStage::AfterSessionRecording);
}

Task<> StartupSequence::HandOver() {
  // Only started here. If the step awaited it, the start would count as unfinished until the game
  // was over, and the lines below would come far too late.
  _game = _root->Execute(_end);
  // Ends the log tracking and the overtime report, which would otherwise count playing as loading.
  _loading.Cancel();
  _services->Resolve<IAnalyticTechStream>()->Send(_funnel->ToEvent(_isLobby));
  // The event above is made from the funnel, so it has to be sent first. No stage may follow this
  // step in the table, because Begin uses the pointer without checking it.
  _funnel = nullptr;
  return CompletedTask();
}

}  // namespace

// The returned task lasts as long as the game, not just the start. It ends with the game's own
// outcome, or with the error of the step that failed.
Task<> RunStartup(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel, CancellationToken end) {
  return New<StartupSequence>(std::move(services), scene, std::move(funnel), std::move(end))->Run();
}

}  // namespace game
