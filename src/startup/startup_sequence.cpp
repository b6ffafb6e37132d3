#include "startup/startup_sequence.h"

#include <vector>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/runners/controller_runner_decorators.h"
#include "framework/services/platform_utils.h"
#include "platform/localisation/localisation.h"
#include "startup/launch/end_to_end_tests.h"
#include "startup/loading_screen_art.h"
#include "startup/scenes/remote_assets_initialization.h"
#include "startup/scenes/remote_assets_shadow_loader.h"
#include "ui/windows/service_starter.h"

namespace game {

struct StartupSequence::Step {
  std::string_view name;
  Task<> (StartupSequence::*run)() = nullptr;
};

struct StartupSequence::Stage {
  std::optional<LoadingFunnelStage> stage;
  std::vector<Step> steps = {};
};

const std::vector<StartupSequence::Stage>& StartupSequence::Stages() {
  using enum LoadingFunnelStage;
  using S = StartupSequence;
  static const std::vector<Stage> stages = {
      {std::nullopt,
       {{"log upload of long starts"},
        {"technical metrics", &S::Await<&IAnalyticTechStream::Initialize>},
        {"detection of hangs"},
        {"loading stages", &S::ShareFunnel},
        {"pings of the regions"}}},
      {BeforeAuth, {{"reports of long starts", &S::ReportOvertime}}},
      {AssetProviderInit, {{"assets", &S::Await<&IAssetProvider::Initialize>}}},
      {AudioInitialization, {{"music configuration"}, {"master sound banks", &S::LoadMasterBanks}}},
      {BeforeLocalizationLoad,
       {{"intro", &S::BeginIntro},
        {"end-to-end tests", &S::Forget<&IEndToEndTestsInitialization::Initialize>},
        {"desktop store"},
        {"message queue"},
        {"early connection"},
        {"remote assets", &S::Await<&IRemoteAssetsInitialization::Initialize>}}},
      {LocalizationLoad, {{"texts", &S::LoadTexts}}},
      {AfterLocalizationLoad,
       {{"product prices"},
        {"critical windows", &S::InitializeCriticalWindows},
        {"notification configuration"},
        {"fonts"}}},
      {LoadingScreenMainUIInit, {{"loading screen"}, {"end of the intro", &S::EndIntro}}},
      {RuntimeConfigBuilderInit, {{"battle configuration"}}},
      {DelayedAppearingTargetDisplayInit, {{"drop targets"}}},
      {LanguageFallbackFontAssetResolver},
      {MetaServerInitialize, {{"meta server"}, {"mail"}, {"friends"}, {"subscription"}, {"keys"}, {"card caches"}}},
      {LoadAudio, {{"asset pack"}, {"volumes"}, {"default sound banks", &S::LoadDefaultBanks}}},
      {LoadVisualConfigs, {{"visual configuration"}, {"tooltips"}}},
      {AfterLoadVisualConfigs, {{"needs"}}},
      {UiServiceCriticalInit,
       {{"window service", &S::Await<&UIServiceStarterInitializer::Initialize>},
        {"loading bar"},
        {"other critical windows", &S::PrewarmCriticalWindows}}},
      {AfterTutorialControllerInit, {{"play time"}, {"profanity filter"}, {"tutorial finger"}, {"feature control"}}},
      {StartDetectRegion, {{"development settings"}}},
      {TermsOfService, {{"terms of service"}}},
      {AppTrackingInit},
      {RequestAdvertisingId, {{"advertising id"}}},
      {NotEnoughRamPopup, {{"memory warning"}}},
      {SocialAuthentication},  // on phones
      {ConnectToServer,
       {{"connection to the backend"},
        {"log upload"},
        {"notifications"},
        {"matchmaking notice"},
        {"preload of remote assets", &S::PreloadRemoteAssets},
        {"tutorial"}}},
      {UIServiceInit, {{"windows", &S::InitializeWindowPool}}},
      {PCSocialAuthentication, {{"first sign-in"}}},
      {SettingsInit, {{"settings"}}},
      {VideoAdsInit, {{"ads"}}},
      {WasConnectedToServer, {{"friend recommendations"}}},
      {AnalyticsInit, {{"attribution"}, {"next loading screen", &S::PreloadNextArt}, {"push messages"}, {"analytics"}}},
      {AfterAnalyticsInit,
       {{"scheduled notifications"},
        {"next music"},
        {"cursor"},
        {"purchases"},
        {"achievements"},
        {"memory reports"},
        {"sharing"},
        {"facts for crash reports"},
        {"older tutorials"},
        {"facts for the profile"},
        {"video playback"}}},
      {RemoteAssetsLoadingStarted},
      {StartLoadAllRemoteAssets,
       {{"end of the preload", &S::WaitForRemoteAssets}, {"root controller", &S::CreateRoot}, {"tutorial battle"}}},
      {BeforeRootControllerRun, {{"first screen", &S::StartRoot}}},
      {AfterRootControllerRun, {{"hand-over", &S::HandOver}}},
  };
  return stages;
}

Task<> StartupSequence::Run(CancellationToken end) {
  _end = end;
  for (const auto& [stage, steps] : Stages()) {
    if (stage) Begin(*stage);
    for (const auto& step : steps) co_await Take(step);
  }
  co_await _game;
}

Task<> StartupSequence::Take(Step step) {
  if (!step.run) co_return;
  try {
    co_await WithCancellation((this->*step.run)(), _end);
  } catch (...) {
    const auto error = std::current_exception();
    if (IsCausedByCancellation(error)) throw;
    throw Exception(Format("Start-up has failed at the step \"{0}\": {1}", step.name, MessageOf(error)), error);
  }
}

// The last stages of all, and those that stand apart, don't move the bar.
void StartupSequence::Begin(LoadingFunnelStage stage) {
  constexpr float kFirst = 10;
  constexpr float kCount = 46;
  _funnel->StartStage(stage);
  if (stage <= LoadingFunnelStage::StartLoadAllRemoteAssets) _progress = (static_cast<float>(stage) - kFirst) / kCount;
}

namespace {

template <class Service, class Result>
Service ServiceOf(Result (Service::*)());

UIWindowsContainerType WindowsFor(const IPlatformUtils& platform) {
  return platform.IsStandalone() ? UIWindowsContainerType::Standalone : UIWindowsContainerType::Mobile;
}

}  // namespace

// An operation of the service that it belongs to.
template <auto Operation>
auto StartupSequence::Call() {
  return (_services->Resolve<decltype(ServiceOf(Operation))>().get()->*Operation)();
}

template <auto Operation>
Task<> StartupSequence::Await() {
  return Call<Operation>();
}

template <auto Operation>
Task<> StartupSequence::Forget() {
  Call<Operation>().Forget();
  return CompletedTask();
}

Task<> StartupSequence::ShareFunnel() {
  _services->Resolve<LoadingFunnelStageSetter>()->Initialize(_funnel);
  _funnel->SetLoadingStage(_services->Resolve<ILoadingStage>());
  return CompletedTask();
}

Task<> StartupSequence::ReportOvertime() {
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

Task<> StartupSequence::LoadTexts() {
  Localisation::Language();  // reads them
  return CompletedTask();
}

Task<> StartupSequence::InitializeCriticalWindows() {
  _scene.criticalWindows->Initialize(WindowsFor(*_services->Resolve<IPlatformUtils>()));
  return CompletedTask();
}

Task<> StartupSequence::EndIntro() {
  co_await _scene.intro->WaitUntilEnd();
  co_await WhenAll(_scene.intro->HideView(), _scene.audio->LoadAndRunPreloader());
}

Task<> StartupSequence::LoadDefaultBanks() { return _scene.audio->LoadDefaultContainer(); }

Task<> StartupSequence::PrewarmCriticalWindows() { return _scene.criticalWindows->PrewarmAllNotSpawnedWindows(); }

Task<> StartupSequence::PreloadRemoteAssets() {
  _remoteAssets = _services->Resolve<IRemoteAssetsNotBlockingShadowLoader>()->ShadowPreloadAssets();
  return CompletedTask();
}

Task<> StartupSequence::InitializeWindowPool() {
  return _services->Resolve<UIServiceStarterInitializer>()->InitializeWindowPool(
      WindowsFor(*_services->Resolve<IPlatformUtils>()));
}

Task<> StartupSequence::PreloadNextArt() {
  _services->Resolve<IMainLoadingScreenSpriteProvider>()->PreloadAsync({}).Forget();
  return CompletedTask();
}

Task<> StartupSequence::WaitForRemoteAssets() {
  constexpr std::chrono::seconds kLongestWait{5};
  const auto flags = _services->Resolve<IFeatureFlags>();
  if (!flags->IsActive("feature_remoteAssets_awaitPreloadActiveImages_enabled")) co_return;
  const auto latest = GameTime::SinceStart() + kLongestWait;
  co_await WaitUntil([this, latest] { return _remoteAssets.IsDone() || GameTime::SinceStart() >= latest; });
}

Task<> StartupSequence::CreateRoot() {
  _root = ControllersTreeBootstrap::Create<RootGameControllerPayload, InstructionPtr>(
      _services->Resolve<RootGameController>(), New<CustomControllerSettings>(_services));
  return (*_root)->Initialize({});
}

Task<> StartupSequence::StartRoot() { return _root->Start({_isLobby}, {}); }

Task<> StartupSequence::HandOver() {
  _game = _root->Execute(_end);
  _loading.Cancel();
  _services->Resolve<IAnalyticTechStream>()->Send(_funnel->ToEvent(_isLobby));
  _funnel = nullptr;
  return CompletedTask();
}

}  // namespace game
