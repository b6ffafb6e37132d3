#include "startup/service_starter.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "framework/services/corrected_time.h"
#include "framework/services/device_info.h"
#include "framework/services/network_http_client.h"
#include "framework/services/platform_utils.h"
#include "framework/state_machine/legacy_controller_runner.h"
#include "framework/storage/data_provider.h"
#include "startup/assets/asset_load_tracking.h"
#include "startup/funnel/loading_funnel.h"
#include "startup/launch/end_to_end_tests.h"
#include "startup/launch/first_run.h"
#include "startup/loading_screen_art.h"
#include "startup/metrics_queue.h"
#include "startup/root_game_controller.h"
#include "startup/scenes/remote_assets_initialization.h"
#include "startup/scenes/remote_assets_shadow_loader.h"
#include "startup/stand_ins.h"
#include "startup/views/view_loader.h"
#include "ui/input/ui_input_actions.h"
#include "ui/states/background.h"
#include "ui/widgets/shader_time.h"
#include "ui/windows/service_starter.h"

namespace game {
namespace {

const LoggerOf<ServiceStarter> s_log;

class WindowCatalogue final : public Implements<IWindowCatalogue> {
 public:
  std::string KeyOf(Type windowClass) const override { return UIService::ReferenceOf(windowClass).Address(); }
};

void RegisterAssets(ContainerBuilder& builder) {
  builder.Register<AddressedAssetProvider>(Lifetime::Transient).As<IAssetProvider>();
  builder.RegisterFunction<std::shared_ptr<IAssetProvider>()>([] { return GlobalServices::Get<IAssetProvider>(); });
  PoolingInstaller::RegisterDefaultPoolStrategy(builder);
  builder.Register<WindowCatalogue>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<ViewLoaderManager>(Lifetime::Singleton);
  builder.Register<SharedViewLoaderManager>(Lifetime::Singleton);
}

void RegisterRemoteAssets(ContainerBuilder& builder) {
  builder.Register<RemoteAssetsInitialization>(Lifetime::Singleton, RemoteAssetsSettings()).AsImplementedInterfaces();
  builder.Register<MockRemoteAssetsShadowLoader>(Lifetime::Singleton)
      .As<IRemoteAssetsShadowLoader>()
      .As<IRemoteAssetsShadowLoaderAnalytics>();
  builder.Register<RemoteAssetsNotBlockingShadowLoader>(Lifetime::Singleton).AsImplementedInterfaces();
}

void RegisterLoggers(ContainerBuilder& builder) {
  builder.RegisterInstance(LogManager::GetLogger("Global"));
  builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
      [](Type type) { return LogManager::GetLogger(type.Name()); });
}

void RegisterAssetLoadTracking(ContainerBuilder& builder) {
  builder.Register<AddressedLoadInfoProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<AddressedLogger>(Lifetime::Singleton).Eager();
  builder.Register<AddressedEventsProvider>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace

void ServiceStarter::Configure(ContainerBuilder& builder) const {
  RegisterStandIns(builder);
  builder.Register<MainLoadingScreenSpriteProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterRemoteAssets(builder);
  RegisterWindows(builder);
  builder.Register<EngineWebRequestNetworkHttpClient>(Lifetime::Singleton, NetworkTimeoutSettings{3000})
      .As<INetworkHttpClient>();
  RegisterAssets(builder);
  RegisterControllersTreePackage(builder);
  RegisterBackground(builder);
  RegisterLoggers(builder);
  RegisterApplicationLifecycleNotifier(builder);
  RegisterController<RootGameController>(builder);
  RegisterController<GlobalShaderTimeUpdateController>(builder);
  if (_audioInitializer)
    builder.RegisterBuildCallback([audio = _audioInitializer](Resolver& services) { audio->Construct(services); });
  RegisterLegacyControllerRunner(builder);
  builder.RegisterBuildCallback([](Resolver& services) { GlobalServices::Initialize(SharedOf(&services)); });
  RegisterAssetLoadTracking(builder);
  builder.Register<PlatformUtils>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterDeviceInfo(builder);
  RegisterTimeService(builder);
  RegisterDataStorage(builder);
  builder.Register<UIInputActions>(Lifetime::Singleton).As<IUIInputActions>();
  builder.RegisterInstance(std::make_shared<MetricsQueueSettings>(MetricsQueueSettings::FromEnvironment()));
  RegisterEndToEndTests(builder);
  RegisterLoadingFunnel(builder);
  RegisterFirstRunServices(builder);
}

std::shared_ptr<Resolver> ServiceStarter::Build() {
  s_log.Information("The services are being put together");
  ContainerBuilder builder;
  Configure(builder);
  _container = builder.Build();
  s_log.Information("The services are there");
  return _container;
}

void ServiceStarter::OnDestroy() {
  if (!_container) return;
  _container->Dispose();
  GlobalServices::Reset();
}

}  // namespace game
