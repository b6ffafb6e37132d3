/*
 * Brings the client up, and tells the player when that has failed. RunClient registers the
 * classes, loads the first scene, finds the Init component in it and awaits its Run, which builds
 * the services and passes them to RunStartup along with the scene's own views. ExplainFailure
 * stands outside that path: it takes an exception from its caller and copes with a window service
 * that isn't initialized yet. IsLoading only reads the state of the critical windows.
 */
#include "startup/init.h"

#include <chrono>

#include "battle/camera/camera_extensions.h"
#include "battle/effects/effect_classes.h"
#include "battle/input/input_controller.h"
#include "battle/land/map_land.h"
#include "features/settings/settings_views.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/pools/pooling_installer.h"
#include "framework/services/company_web_links.h"
#include "framework/services/platform_utils.h"
#include "meta/config/cache_storage.h"
#include "platform/animation/animation_classes.h"
#include "platform/core/random.h"
#include "platform/device/application.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/ui_classes.h"
#include "platform/world/world_classes.h"
#include "services/app/application_restarter.h"
#include "services/app/quality_preset_controller.h"
#include "services/app/scene_tools.h"
#include "services/audio/entity_audio.h"
#include "services/scenes/map_visuals.h"
#include "services/scenes/scene_names.h"
#include "services/settings/settings_controller.h"
#include "startup/connection.h"
#include "startup/watermark.h"
#include "ui/items/item_classes.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/profile/profile_classes.h"
#include "ui/widgets/widget_classes.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

// The cast keeps the low 32 bits of the milliseconds since the clock's epoch, so seeds repeat
// after 2^32 ms, about 49.7 days, and two starts within the same millisecond get the same seed.
void SeedRandom() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  Random::Seed(static_cast<std::uint32_t>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count()));
}

}  // namespace

// A component class that a scene or template names needs an entry here or in one of the functions
// called here, before that scene is loaded.
void RegisterClientClasses() {
  RegisterUIClasses();
  RegisterWorldClasses();
  RegisterAnimationClasses();
  SetPlainLooks();
  LocalizedText::Register();
  PoolingInstaller::RegisterComponents();
  RegisterWidgetClasses();
  RegisterWindowClasses();
  RegisterItemClasses();
  RegisterProfileClasses();
  settings::RegisterSettingsViews();
  RegisterSceneObjects();
  // Passes an address and not a value, so the tier needn't be settled when the classes are
  // registered.
  SceneGraphicTierPropsLoader::SetTier(&QualityPresetController::CurrentTier);
  camera::RegisterCameraClasses();
  input::RegisterInputClasses();
  ComponentClasses::Register<Init, ServiceStarter, AudioInitializer, IntroView, VideoPlayer, SettingsController,
                             ReconnectMetaWidget>();
  RegisterAudioClasses();
  ComponentClasses::Register<UIWatermark, QualityPresetController, ObjectPriorityGroup, ObjectSnap, ParticleStarter>();
  AssetTypes::Register<QualityPresetContainer>();
  effects::RegisterEffectClasses();
  land::RegisterLandClasses();
  AssetTypes::Register<CompanyWebLinks>();
}

void Init::Visit(Fields& fields) {
  fields("_starter", _starter);
  fields("_audioInitializer", _audioInitializer);
  fields("_introView", _introView);
  fields("_uiServiceCritical", _uiServiceCritical);
}

Task<> Init::Run(std::shared_ptr<ServerSettings> backend, CancellationToken end, MoreServices more) {
  const auto funnel = New<LoadingFunnelCollectingData>(LoadingFunnelStage::Awake);
  // Set before the services are built, so that it is in place for errors that arise during the
  // build. Cancellation is kept out of the log, being a normal way for a task to end.
  UnobservedErrors::SetHandler([](const std::exception_ptr& error) {
    if (!IsCausedByCancellation(error)) LoggerOf<UnobservedErrors>().Error(error, "UnobservedException");
  });
  SeedRandom();
  funnel->StartStage(LoadingFunnelStage::BuildContainer);
  const auto services = _starter->Build(backend, more);
  co_await RunStartup(services, {_audioInitializer, _introView, _uiServiceCritical}, funnel, std::move(end));
}

// Answers false only if the service is initialized, a loading screen window is found and its
// Shown() holds false. A missing window or an empty Shown() counts as loading.
bool IsLoading() {
  if (!UIServiceCritical::Initialized()) return true;
  const auto isLoadingScreen = [](const UIWindowCritical& window) {
    return dynamic_cast<const LoadingScreenMainUIWindowCritical*>(&window) != nullptr;
  };
  const auto screen = UIServiceCritical::FindTopWindow(isLoadingScreen);
  return !screen || screen->Shown().value_or(true);
}

Task<> RunClient(std::shared_ptr<ServerSettings> backend, CancellationToken end, MoreServices more) {
  RegisterClientClasses();
  const auto scene = Assets::LoadScene("Scenes/Init", std::string(SceneName::Init));
  const auto init = (co_await scene)->GetComponentInChildren<Init>();
  co_await init->Run(backend, end, more);
}

Task<> ExplainFailure(std::exception_ptr error, CancellationToken end) {
  const auto windows = Scenes::FindComponent<UIServiceCritical>();
  // Without the service in a scene there is nothing to show a window with, so this ends at once
  // instead of waiting for the token.
  if (!windows) co_return;
  if (!UIServiceCritical::Initialized())  // it has failed before that step
    windows->Initialize(GlobalServices::Get<IPlatformUtils>()->IsStandalone() ? UIWindowsContainerType::Standalone
                                                                              : UIWindowsContainerType::Mobile);
  const auto popup = co_await windows->GetOrSpawnWindow<FailedStartPopup>();
  popup->Explain(MessageOf(error));
  const auto retry = popup->OnRetryClick.Subscribe([] {
    CachedConfigCleaner::ClearCache();  // The kept configuration may be the reason.
    ApplicationRestarter::Restart();
  });
  const auto quit = popup->OnQuitClick.Subscribe([] { Application::RequestQuit(); });
  // Shown after both buttons are subscribed, so that an early click isn't lost.
  co_await popup->Show(true);
  // The condition never holds, so only the token ends the wait. Until then retry and quit stay in
  // scope.
  co_await WaitUntil([] { return false; }, end);
}

}  // namespace game
