/*
 * Puts the client's dependency container together and ends it with this component. Build creates a
 * ContainerBuilder, has Configure fill it through free functions grouped by area, applies any
 * extra registrations and keeps the finished Resolver. Callbacks added in Configure hand that
 * resolver to GlobalServices and to the audio initializer once it is built. OnDestroy disposes of
 * the same container and then resets GlobalServices. The order of registrations matters, since a
 * later one takes the place of an earlier one for the same service.
 */
#include "startup/service_starter.h"

#include "battle/contracts/input_events.h"
#include "battle/facts/battle_facts.h"
#include "battle/hud/registration.h"
#include "battle/launch/registration.h"
#include "battle/signals/communications_initializer.h"
#include "battle/views/registration.h"
#include "features/battle_pass/battle_pass.h"
#include "features/collection/collection.h"
#include "features/custom_match/custom_match.h"
#include "features/daily/daily.h"
#include "features/events/events.h"
#include "features/friends/friends.h"
#include "features/game_over/game_over.h"
#include "features/growth_funds/growth_funds.h"
#include "features/hangar/hangar.h"
#include "features/jokers/jokers.h"
#include "features/lobby/lobby.h"
#include "features/login/login.h"
#include "features/mastery/mastery.h"
#include "features/purchases/mail.h"
#include "features/purchases/purchases.h"
#include "features/quests/quests.h"
#include "features/reminders/notification_enable_request_state.h"
#include "features/reveals/reveals.h"
#include "features/settings/settings.h"
#include "features/shop/shop.h"
#include "features/skills/skills.h"
#include "features/team_hub/team_hub.h"
#include "features/unit_info/unit_info.h"
#include "framework/assets/asset_load_tracking.h"
#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controller_registration.h"
#include "framework/http/network_http_client.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/application_lifecycle_notifier.h"
#include "framework/services/corrected_time.h"
#include "framework/services/device_info.h"
#include "framework/services/platform_utils.h"
#include "framework/state_machine/state_runner.h"
#include "framework/storage/data_provider.h"
#include "meta/config/feature_flags.h"
#include "meta/config/registration.h"
#include "meta/config/video_compatibility.h"
#include "meta/server/meta_server.h"
#include "meta/triggers/registration.h"
#include "net/service/registration.h"
#include "protomodel/events/contest_match_model.h"
#include "services/ads/ads_manager.h"
#include "services/app/end_to_end_tests.h"
#include "services/app/first_run.h"
#include "services/audio/registration.h"
#include "services/guidance/tutorial_facade.h"
#include "services/integrations/registration.h"
#include "services/moderation/player_report_controller.h"
#include "services/notifications/registration.h"
#include "services/scenes/remote_assets_shadow_loader.h"
#include "services/store/in_app_store.h"
#include "startup/connection.h"
#include "startup/loading_screen_art.h"
#include "startup/root_game_controller.h"
#include "startup/scene_loading_screen.h"
#include "telemetry/analytics/zell_analytics.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/metrics/daz_udae_tracker.h"
#include "telemetry/metrics/loading_funnel.h"
#include "telemetry/metrics/registration.h"
#include "tutorial/graph/registration.h"
#include "ui/effects/shader_time.h"
#include "ui/guidance/ui_object_decorator.h"
#include "ui/input/ui_input_actions.h"
#include "ui/items/meta_voice_player.h"
#include "ui/popups/popups.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/screens/screens.h"
#include "ui/screens/service_hooks.h"
#include "ui/stand_ins/stand_in_services.h"
#include "ui/states/background.h"
#include "ui/states/child_states.h"
#include "ui/tooltips/families/tooltip_families.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_input_controller.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

const LoggerOf<ServiceStarter> s_log;

// Lets code that knows only IWindowCatalogue turn a window class into a key, without depending on
// UIService itself.
class WindowCatalogue final : public Implements<IWindowCatalogue> {
 public:
  // The key is the address of the asset reference that UIService has for the class, so it changes
  // whenever that address does and isn't derived from the class name.
  std::string KeyOf(Type windowClass) const override { return UIService::ReferenceOf(windowClass).Address(); }
};

// Offers two ways to a logger: the shared "Global" one as an instance, and a factory for code that
// wants one of its own. The factory names the logger after the type passed in, so log lines can be
// told apart by class.
void RegisterLoggers(ContainerBuilder& builder) {
  builder.RegisterInstance(LogManager::GetLogger("Global"));
  builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
      [](Type type) { return LogManager::GetLogger(type.Name()); });
}

void RegisterFramework(ContainerBuilder& builder) {
  RegisterLoggers(builder);
  RegisterControllersTreePackage(builder);
  RegisterStateRunner(builder);
  RegisterApplicationLifecycleNotifier(builder);
  RegisterTimeService(builder);
  RegisterDataStorage(builder);
  RegisterDeviceInfoRegistration(builder);
  builder.Register<PlatformUtils>(Lifetime::Singleton).AsImplementedInterfaces();
  // Registered under INetworkHttpClient alone. As a singleton it gives its consumers one client
  // with one set of timeouts, so changing the value here changes it for all of them.
  builder.Register<EngineWebRequestNetworkHttpClient>(Lifetime::Singleton, NetworkTimeoutSettings{3000})
      .As<INetworkHttpClient>();
  RegisterAssetProvider(builder);
  RegisterAssetLoadTracking(builder);
  RegisterViewLoaderManagers(builder);
  PoolingInstaller::RegisterDefaultPoolStrategy(builder);
}

// The backend settings come in from outside, because the service manager has to talk to the server
// chosen for this run. They are passed on as a shared pointer, so the registration can keep them
// beyond this call.
void RegisterMetaGame(ContainerBuilder& builder, const std::shared_ptr<ServerSettings>& backend) {
  RegisterServiceManager(builder, backend);
  RegisterMetaServer(builder);
  RegisterTriggeredRules(builder);
  RegisterCachedConfig(builder);
  RegisterFeatureFlags(builder);
  RegisterVideoCompatibilityInfo(builder);
  protomodel::events::RegisterContestMatches(builder);
}

void RegisterSharedServices(ContainerBuilder& builder) {
  RegisterMetrics(builder);
  RegisterDazUdaeTracker(builder);
  RegisterLoadingFunnel(builder);
  RegisterAttribution(builder);
  RegisterProductAnalytics(builder);
  RegisterGuidance(builder);
  RegisterAudio(builder);
  RegisterNoVideoAds(builder);
  RegisterNoStore(builder);
  RegisterNotifications(builder);
  RegisterIntegrations(builder);
  RegisterModeration(builder);
  RegisterEndToEndTests(builder);
  RegisterFirstRunServices(builder);
}

void RegisterInterface(ContainerBuilder& builder, const ServerSettings& backend) {
  RegisterWindows(builder);
  RegisterPopups(builder);
  RegisterScreenParts(builder);
  RegisterBackground(builder);
  RegisterStateSwitcher(builder);
  RegisterGuidanceElements(builder);
  RegisterVisuals(builder);
  RegisterTooltips(builder);
  RegisterInput(builder);
  RegisterServiceHooks(builder);
  RegisterStandInServices(builder, backend);
  // Transient, unlike its neighbours: each resolve makes a new object, so two owners don't share
  // one set of child states.
  builder.Register<ChildStates>(Lifetime::Transient);
  builder.Register<MetaVoicePlayer>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<WindowCatalogue>(Lifetime::Singleton).AsImplementedInterfaces();
}

void RegisterBattles(ContainerBuilder& builder) {
  facts::RegisterBattleFacts(builder);
  battle::RegisterInputEvents(builder);
  signals::RegisterTeamSignals(builder);
  views::RegisterViews(builder);
  launch::RegisterBattleLaunch(builder);
  hud::RegisterBattleHud(builder);
}

void RegisterFeatures(ContainerBuilder& builder) {
  lobby::RegisterLobby(builder);
  collection::RegisterCollection(builder);
  events::RegisterEvents(builder);
  hangar::RegisterHangar(builder);
  mastery::RegisterMastery(builder);
  unit_info::RegisterUnitInfo(builder);
  shop::RegisterShop(builder);
  purchases::RegisterPurchases(builder);
  reveals::RegisterReveals(builder);
  skills::RegisterSkills(builder);
  jokers::RegisterJokers(builder);
  quests::RegisterQuests(builder);
  battle_pass::RegisterBattlePass(builder);
  growth_funds::RegisterGrowthFunds(builder);
  daily::RegisterDaily(builder);
  reminders::RegisterReminders(builder);
  team_hub::RegisterTeamHub(builder);
  custom_match::RegisterCustomMatches(builder);
  game_over::RegisterGameOver(builder);
  friends::RegisterFriends(builder);
  login::RegisterLogin(builder);
  settings::RegisterSettings(builder);
  tutorial::RegisterTutorial(builder);
}

// Makes the controllers that run from the top of the tree resolvable. Start-up resolves
// RootGameController from the container in order to create the tree's root, so without this
// registration the game can't be reached.
void RegisterRootControllers(ContainerBuilder& builder) {
  RegisterController<RootGameController>(builder);
  RegisterController<GlobalShaderTimeUpdateController>(builder);
  RegisterController<UIInputController>(builder);
  RegisterController<ServerErrorController>(builder);
}

}  // namespace

// Only registers and reads the component's two serialized fields, hence const. Nothing here may
// resolve a service, because the container exists only after Build has called the builder.
void ServiceStarter::Configure(ContainerBuilder& builder, const std::shared_ptr<ServerSettings>& backend) const {
  // Runs while the container is being built, so GlobalServices can't be used during the
  // registrations below. SharedOf turns the plain reference into a shared pointer for
  // GlobalServices to hold.
  builder.RegisterBuildCallback([](Resolver& services) { GlobalServices::Initialize(SharedOf(&services)); });
  RegisterFramework(builder);
  RegisterMetaGame(builder, backend);
  RegisterSharedServices(builder);
  // A stand-in that players of one network share has the assets, too.
  const auto shared = backend->Server() == ServerType::Local ? backend->MasterServerPage("/assets/") : "";
  // For a local server, `shared` is that server's "/assets/" page and wins over the configured
  // address. For another server type, or when the page comes back empty, _remoteAssetsAddress is
  // used. That may be empty too, which means that there is no remote source.
  RegisterRemoteAssets(builder,
                       {.baseAddress = shared.empty() ? _remoteAssetsAddress : shared, .server = backend->Server()});
  RegisterInterface(builder, *backend);
  RegisterBattles(builder);
  RegisterFeatures(builder);
  RegisterRootControllers(builder);
  RegisterSceneLoadingScreen(builder);
  builder.Register<MainLoadingScreenSpriteProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  // The callback runs after Configure has returned, so it captures its own copy of the reference
  // instead of `this`. The audio initializer lives in the scene and isn't created by the
  // container, which is why it has to be given the services by hand.
  builder.RegisterBuildCallback([audio = _audioInitializer](Resolver& services) { audio->Construct(services); });
}

std::shared_ptr<Resolver> ServiceStarter::Build(const std::shared_ptr<ServerSettings>& backend,
                                                const MoreServices& more) {
  s_log.Information("The services are being put together");
  ContainerBuilder builder;
  Configure(builder, backend);
  // An empty function is skipped. It has to come after Configure: run earlier, its registrations
  // would be replaced by the client's own instead of replacing them.
  if (more) more(builder);
  // Kept as a member besides being returned, because OnDestroy needs it to dispose of the
  // services.
  _container = builder.Build();
  s_log.Information("The services are there");
  return _container;
}

// Lists only what is set up in the scene. _container is left out, because it is made at run time.
void ServiceStarter::Visit(Fields& fields) {
  fields("_audioInitializer", _audioInitializer);
  fields("_remoteAssetsAddress", _remoteAssetsAddress);
}

void ServiceStarter::OnDestroy() {
  // Without a successful Build there is nothing to dispose of, and GlobalServices was given
  // nothing by this component.
  if (!_container) return;
  // Runs its function when the scope is left, thus after Dispose and also when Dispose throws.
  // Services can still reach others through GlobalServices while they are being disposed of.
  const Subscription reset(&GlobalServices::Reset);  // whatever fails before
  _container->Dispose();
}

}  // namespace game
