#include "startup/startup_sequence.h"

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/runners/controller_runner_decorators.h"
#include "framework/services/platform_utils.h"
#include "platform/localisation/localisation.h"
#include "startup/launch/end_to_end_tests.h"
#include "startup/loading_screen_art.h"
#include "startup/root_game_controller.h"
#include "startup/scenes/remote_assets_initialization.h"
#include "startup/scenes/remote_assets_shadow_loader.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/windows/language_fonts.h"
#include "ui/windows/service_starter.h"

namespace game {
namespace {

class StartupSequence;

struct Step {
  std::string_view name;
  std::function<Task<>(StartupSequence&)> run = nullptr;  // none while the client lacks the feature
};

struct Stage {
  std::optional<LoadingFunnelStage> stage;
  std::vector<Step> steps = {};
};

class StartupSequence final : public Object {
 public:
  StartupSequence(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel, CancellationToken end)
      : _services(std::move(services)), _scene(scene), _funnel(std::move(funnel)), _end(std::move(end)) {}

  Task<> Run();

 private:
  static const std::vector<Stage>& Stages();
  void Begin(LoadingFunnelStage stage);
  Task<> Take(const Step* step);

  // An operation of the service that it belongs to: its task is awaited, left to itself, or there is none.
  template <auto Operation>
  Task<> Await();
  template <auto Operation>
  Task<> Leave();
  template <auto Operation>
  Task<> Call();

  Task<> ShareFunnel();
  Task<> ReportOvertime();
  Task<> LoadMasterBanks();
  Task<> BeginIntro();
  Task<> LoadTexts();
  Task<> InitializeCriticalWindows();
  Task<> SpawnLoadingScreen();
  Task<> LoadArt();
  Task<> EndIntro();
  Task<> ShowLoadingScreen();
  Task<> ShowLoadingBar();
  Task<> PreloadRemoteAssets();
  Task<> InitializeWindows();
  Task<> PreloadNextArt();
  Task<> WaitForRemoteAssets();
  Task<> CreateRoot();
  Task<> HandOver();

  UIWindowsContainerType WindowsType() const;

  const std::shared_ptr<Resolver> _services;
  const FirstScene _scene;
  std::shared_ptr<LoadingFunnelCollectingData> _funnel;
  const CancellationToken _end;
  CancellationTokenSource _loading;  // cancelled when the game is reached

  Ref<LoadingScreenMainUIWindowCritical> _loadingScreen;
  int _loadingScreenOrder = 0;
  const std::shared_ptr<float> _progress = std::make_shared<float>();  // the loading bar's
  Task<> _art;
  Task<> _remoteAssets;

  bool _isLobby = true;
  std::optional<RunnerOf<RootGameController>> _root;
  Task<InstructionPtr> _game;
};

const std::vector<Stage>& StartupSequence::Stages() {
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
        {"end-to-end tests", &S::Leave<&IEndToEndTestsInitialization::Initialize>},
        {"desktop store"},
        {"message queue"},
        {"early connection"},
        {"remote assets", &S::Await<&IRemoteAssetsInitialization::Initialize>}}},
      {LocalizationLoad, {{"texts", &S::LoadTexts}}},
      {AfterLocalizationLoad,
       {{"product prices"},
        {"critical windows", &S::InitializeCriticalWindows},
        {"notification configuration"},
        {"fonts", &S::Call<&IUpdateFontsOnLanguageChangeFacade::Initialize>}}},
      {LoadingScreenMainUIInit, {{"loading screen", &S::SpawnLoadingScreen}, {"end of the intro", &S::EndIntro}}},
      {RuntimeConfigBuilderInit, {{"battle configuration"}}},
      {DelayedAppearingTargetDisplayInit, {{"drop targets"}}},
      {LanguageFallbackFontAssetResolver},
      {MetaServerInitialize, {{"meta server"}, {"mail"}, {"friends"}, {"subscription"}, {"keys"}, {"card caches"}}},
      {LoadAudio,
       {{"asset pack"},
        {"volumes"},
        {"default sound banks", [](S& startup) { return startup._scene.audio->LoadDefaultContainer(); }}}},
      {LoadVisualConfigs, {{"visual configuration"}, {"tooltips"}}},
      {AfterLoadVisualConfigs, {{"needs"}}},
      {UiServiceCriticalInit,
       {{"window service", &S::Await<&UIServiceStarterInitializer::Initialize>},
        {"loading bar", &S::ShowLoadingScreen},
        {"other critical windows",
         [](S& startup) { return startup._scene.criticalWindows->PrewarmAllNotSpawnedWindows(); }}}},
      {AfterTutorialControllerInit, {{"play time"}, {"profanity filter"}, {"tutorial finger"}, {"feature control"}}},
      {StartDetectRegion, {{"development settings"}}},
      {TermsOfService, {{"terms of service"}}},
      {AppTrackingInit},
      {RequestAdvertisingId, {{"advertising id"}}},
      {NotEnoughRamPopup, {{"memory warning", [](S&) { return NotEnoughRAMPopup::ShowWidget(); }}}},
      {SocialAuthentication},  // on phones
      {ConnectToServer,
       {{"progress", &S::ShowLoadingBar},
        {"connection to the backend"},  // doesn't end when that turns the client away, which the player is told
        {"log upload"},
        {"notifications"},
        {"matchmaking notice"},
        {"preload of remote assets", &S::PreloadRemoteAssets},
        {"tutorial"}}},
      {UIServiceInit, {{"windows", &S::InitializeWindows}}},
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
      {BeforeRootControllerRun,
       {{"first screen", [](S& startup) { return startup._root->Start({startup._isLobby}, {}); }}}},
      {AfterRootControllerRun, {{"hand-over", &S::HandOver}}},
  };
  return stages;
}

Task<> StartupSequence::Run() {
  for (const auto& [stage, steps] : Stages()) {
    if (stage) Begin(*stage);
    for (const auto& step : steps)
      if (step.run) co_await Take(&step);
  }
  co_await _game;
}

// The last stages, and those that stand apart, don't move the bar.
void StartupSequence::Begin(LoadingFunnelStage stage) {
  constexpr float kFirst = 10;
  constexpr float kCount = 46;
  _funnel->StartStage(stage);
  if (stage <= LoadingFunnelStage::StartLoadAllRemoteAssets) *_progress = (static_cast<float>(stage) - kFirst) / kCount;
}

Task<> StartupSequence::Take(const Step* step) {
  try {
    co_await WithCancellation(step->run(*this), _end);
  } catch (...) {
    const auto error = std::current_exception();
    if (IsCausedByCancellation(error)) throw;
    throw Exception(Format("Start-up has failed at the step \"{0}\": {1}", step->name, MessageOf(error)), error);
  }
}

template <class Service, class Result>
Service ServiceOf(Result (Service::*operation)());

template <auto Operation>
Task<> StartupSequence::Await() {
  return (_services->Resolve<decltype(ServiceOf(Operation))>().get()->*Operation)();
}

template <auto Operation>
Task<> StartupSequence::Leave() {
  Await<Operation>().Forget();
  return CompletedTask();
}

template <auto Operation>
Task<> StartupSequence::Call() {
  (_services->Resolve<decltype(ServiceOf(Operation))>().get()->*Operation)();
  return CompletedTask();
}

UIWindowsContainerType StartupSequence::WindowsType() const {
  return _services->Resolve<IPlatformUtils>()->IsStandalone() ? UIWindowsContainerType::Standalone
                                                              : UIWindowsContainerType::Mobile;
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
  _scene.criticalWindows->Initialize(WindowsType());
  return CompletedTask();
}

Task<> StartupSequence::SpawnLoadingScreen() {
  constexpr int kAboveAllButTheIntro = 30000;
  _loadingScreen = co_await _scene.criticalWindows->GetOrSpawnWindow<LoadingScreenMainUIWindowCritical>();
  _loadingScreenOrder = _loadingScreen->SortingOrder();
  _loadingScreen->SetSortingOrder(kAboveAllButTheIntro);
  _art = LoadArt();
}

Task<> StartupSequence::LoadArt() {
  const auto art = _services->Resolve<IMainLoadingScreenSpriteProvider>();
  _loadingScreen->SetArt(co_await art->GetSpriteAsync(_loading.Token()));
}

Task<> StartupSequence::EndIntro() {
  co_await _scene.intro->WaitUntilEnd();
  co_await WhenAll(_scene.intro->HideView(), _scene.audio->LoadAndRunPreloader(), _art);
}

Task<> StartupSequence::ShowLoadingScreen() {
  co_await UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false);
  _loadingScreen->SetSortingOrder(_loadingScreenOrder);
  _loadingScreen->Logic()->SetLoading([progress = _progress] { return *progress; }, 0.1f, 1);
}

Task<> StartupSequence::ShowLoadingBar() {
  _loadingScreen->Logic()->SetProgressVisualsVisibility(true);
  return CompletedTask();
}

Task<> StartupSequence::PreloadRemoteAssets() {
  _remoteAssets = _services->Resolve<IRemoteAssetsNotBlockingShadowLoader>()->ShadowPreloadAssets();
  return CompletedTask();
}

Task<> StartupSequence::InitializeWindows() {
  return _services->Resolve<UIServiceStarterInitializer>()->InitializeWindowPool(WindowsType());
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

Task<> StartupSequence::HandOver() {
  _game = _root->Execute(_end);
  _loading.Cancel();
  _services->Resolve<IAnalyticTechStream>()->Send(_funnel->ToEvent(_isLobby));
  _funnel = nullptr;
  return CompletedTask();
}

}  // namespace

Task<> RunStartup(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel, CancellationToken end) {
  return New<StartupSequence>(std::move(services), scene, std::move(funnel), std::move(end))->Run();
}

}  // namespace game
