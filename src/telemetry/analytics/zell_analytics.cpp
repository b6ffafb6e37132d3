/*
 * Carries product events from static senders to a list of analytics providers, through one
 * instance that a weak pointer makes reachable. An event is first raised to the subscribers of
 * Sends, then handed to the instance, which stashes it until login and afterwards passes it to the
 * providers, set up for the current profile. SetupSingleton has to run before the first sender,
 * since a sender that finds no instance returns at once. InitializeAndSendLoginEvent then waits
 * for authentication, empties the stash and reports the launch.
 */
#include "telemetry/analytics/zell_analytics.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "services/app/first_run.h"
#include "telemetry/analytics/analytics_providers.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/analytics/battle_analytics.h"
#include "telemetry/analytics/meta_events_to_analytics_bridge.h"
#include "telemetry/analytics/product_prices.h"
#include "telemetry/analytics/user_properties_handler.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

// Weak, so that this pointer doesn't keep the facade alive. A sender that has locked it holds the
// facade until its own call is over.
std::weak_ptr<ZellAnalytics> s_instance;

}  // namespace

ZellAnalytics::ZellAnalytics(std::vector<std::shared_ptr<AnalyticsProvider>> providers,
                             std::shared_ptr<IFirstRunChecker> firstRunChecker,
                             std::shared_ptr<IMessageQueuePublisher> publisher,
                             std::shared_ptr<AttributionData> attribution)
    : _providers(std::move(providers)),
      _firstRunChecker(std::move(firstRunChecker)),
      _publisher(std::move(publisher)),
      _attribution(std::move(attribution)),
      _metaEventsBridge(New<MetaEventsToAnalyticsBridge>()) {}

void ZellAnalytics::SetupSingleton() { s_instance = SharedOf(this); }

Task<> ZellAnalytics::InitializeAndSendLoginEvent(Fill describeLaunch) {
  _metaEventsBridge->Subscribe();
  // Dispose ends this wait too, so an application that quits before login sends neither the stash
  // nor the launch events.
  co_await WaitUntil([this] { return _appQuitTokenSource.IsCancelled() || MetaServer::IsAuthenticated(); });
  if (_appQuitTokenSource.IsCancelled()) co_return;

  InitProviders();
  // Set before the stash is replayed, because Send would otherwise put each event back into it.
  _isInitialized = true;
  // The exchange empties the member first, so the loop walks a list of its own. With A and B
  // stashed, a first run delivers A, B, launchFirstTime, launchAnyTime in that order.
  for (auto& event : std::exchange(_stash, {})) Send(std::move(event));

  if (_firstRunChecker->IsFirstRun()) {
    SendEvent("launchFirstTime", [this](AnalyticsProperties& properties) {
      properties.Add("deepLink", _attribution->ReceivedDeepLinkId);
    });
  }
  SendEvent("launchAnyTime", describeLaunch);
  Flush();
}

void ZellAnalytics::Dispose() {
  _appQuitTokenSource.Cancel();
  // Another instance may have taken over the pointer by now, and it has to stay reachable.
  if (s_instance.lock().get() == this) s_instance.reset();
}

void ZellAnalytics::SendEvent(const std::string& key, const Fill& fill) {
  const auto instance = s_instance.lock();
  if (!instance) return;
  try {
    // The properties are collected at the time of the call, so a stashed event keeps the user
    // properties that held when it happened, not those at login.
    auto properties = UserPropertiesHandler::GetUserProperties();
    fill(properties);
    Sends().Raise(key, properties);
    instance->Send({key, std::move(properties)});
  } catch (...) {
    LoggerOf<ZellAnalytics>().Error(std::current_exception(), "The event {0} is skipped", key);
  }
}

void ZellAnalytics::EngagementEvent(const std::string& eventName) {
  const auto instance = s_instance.lock();
  if (!instance) return;
  Sends().Raise(eventName, {});
  instance->Send({.key = eventName, .isEngagement = true});
}

void ZellAnalytics::SendEngagementEventOnce(const std::string& eventName) {
  // Without an instance nothing would be sent, so the name must not be recorded as sent either.
  if (s_instance.expired() || IsEventSent(eventName)) return;
  EngagementEvent(eventName);
  MetaServer::ModifyClientInfo([&](auto& clientInfo) { clientInfo.sentAnalyticsEvents.push_back(eventName); });
}

bool ZellAnalytics::IsEventSent(const std::string& eventName) {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return profile && std::ranges::count(profile->clientInfo.OrEmpty().sentAnalyticsEvents, eventName) > 0;
}

void ZellAnalytics::SendTransaction(const TransactionData& data) {
  const auto instance = s_instance.lock();
  if (!instance) return;
  // Transactions bypass the stash. The providers are brought up to date with the current profile
  // only once the login has been handled.
  if (instance->_isInitialized) instance->InitProviders();
  for (const auto& provider : instance->_providers) provider->Transaction(data, false);
}

void ZellAnalytics::Flush() {
  if (const auto instance = s_instance.lock()) instance->_publisher->TriggerFlush();
}

Event<const std::string&, const AnalyticsProperties&>& ZellAnalytics::Sends() {
  // Built on first use, so subscribers can attach before a facade exists and whatever the order in
  // which static objects are initialised.
  static Event<const std::string&, const AnalyticsProperties&> event;
  return event;
}

void ZellAnalytics::Send(EventData event) {
  if (!_isInitialized) return _stash.push_back(std::move(event));
  InitProviders();  // the player may have changed the account
  // An engagement event carries no properties and goes only to the providers that accept such
  // events; other events go to each provider.
  for (const auto& provider : _providers)
    if (!event.isEngagement || provider->TakesEngagementEvents()) provider->SendData(event.key, event.properties);
}

void ZellAnalytics::InitProviders() {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  // Cheap enough to run before each send: it does nothing while the profile's id equals the
  // remembered one. If the id goes from "a" to "b", each provider is initialised again with "b"
  // before the next event reaches it.
  if (!profile || profile->Id() == _userId) return;
  _userId = profile->Id();
  for (const auto& provider : _providers) provider->Init(_userId);
}

// Three sinks are registered under AnalyticsProvider, the type whose list the facade's constructor
// takes.
void RegisterProductAnalytics(ContainerBuilder& builder) {
  builder.Register<StandInAppSdk>(Lifetime::Singleton).As<IAppSdk>();
  builder.Register<AppSdkService>(Lifetime::Singleton);
  builder.Register<AttributionAnalyticsProvider>(Lifetime::Singleton).As<AnalyticsProvider>();
  builder.Register<AppAnalyticsProvider>(Lifetime::Singleton).As<AnalyticsProvider>();
  builder.Register<MessageQueueAnalyticsProvider>(Lifetime::Singleton).As<AnalyticsProvider>();
  builder.Register<ZellAnalytics>(Lifetime::Singleton);
  builder.Register<ChatMessagesTracker>(Lifetime::Singleton);
  builder.Register<ConfiguredProductPrices>(Lifetime::Singleton).As<IProductPrices>();
  builder.Register<ProductPriceParameterProvider>(Lifetime::Singleton);
}

}  // namespace game
