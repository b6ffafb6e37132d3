/*
 * Sends product events and purchases to several outside services. SendData checks that the sink
 * accepts the key and has been initialized, then passes to the sink's own internal method, which
 * reshapes the properties for its service. Init must therefore succeed before anything is sent.
 * Milestone sinks let through a fixed set of names, the app-analytics sink caps the number of
 * parameters, and the publishing sinks build one JSON text that they hand to a queue or a cloud
 * function.
 */
#include "telemetry/analytics/analytics_providers.h"

#include <charconv>
#include <ctime>
#include <set>

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/core/guid.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/analytics/engagement_events.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "telemetry/metrics/message_queue_publisher.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/store_info.h"
#include "telemetry/metrics/tech_metric_event_factory.h"

namespace game {
namespace {

std::set<std::string> MakeAttributionWhiteList() {
  using E = EngagementEvents;
  std::set<std::string> names = {
      "launchFirstTime",       "launchAnyTime",     "adsWatched",       E::battle2Start,   E::firstCollectDailyOffer,
      E::hardTutorialFinished, E::battle2Finished,  E::battle6Finished, E::firstShopVisit, E::BPassPremium,
      E::clickSpecialOffer,    E::BPassPremiumPlus, E::BPassElite};
  for (const int days : {7, 30, 360}) names.insert(E::GetSubscription(days));
  // Steps of 10 up to 300, then of 100: 100, 110 and so on to 290, 300, then 400, 500 and so on to
  // 3000.
  for (int rating = 100; rating <= 3000; rating += rating < 300 ? 10 : 100)
    names.insert(E::GetReachRatingOverall(rating));
  for (int league = 1; league <= 15; ++league) names.insert(E::GetReachLeague(league));
  return names;
}

// Without daylight saving: "-05:00:00".
std::string StandardZoneOffset() {
  tzset();
  // POSIX counts timezone in seconds west of UTC, hence the minus for positive values. 18000 gives
  // "-05:00:00"; -19800 gives "05:30:00", without a plus.
  const long seconds = std::abs(timezone);
  return Format("{0}{1:D2}:{2:D2}:{3:D2}", timezone > 0 ? "-" : "", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

}  // namespace

void AnalyticsProvider::Init(const std::string& userId) {
  // A failure leaves _isInitialized false, so later events are logged as errors instead of being
  // sent.
  try {
    InitInternal(userId);
    _isInitialized = true;
    Log().Information("{0} IsInitialized: {1}", "Init", _isInitialized);
  } catch (...) {
    Log().Error(std::current_exception(), "Something went wrong during initialisation");
  }
}

void AnalyticsProvider::SendData(const std::string& key, const AnalyticsProperties& data) {
  // Asked before the check of initialization, so a key the sink doesn't want causes no error in
  // the log.
  if (!Accepts(key)) return;
  if (!_isInitialized) return Log().Error("Provider isn't initialized! Analytics key: {0}", key);
  try {
    SendDataInternal(key, data);
  } catch (...) {
    Log().Error(std::current_exception(), "Something went wrong during SendData");
  }
}

Logger AnalyticsProvider::Log() const { return Logger(LogManager::GetLogger(ClassNameOf(*this))); }

void MilestoneAnalyticsProvider::Transaction(const TransactionData& data, bool isTest) {
  if (!IsInitialized()) return Log().Error("Provider isn't initialized! Transaction() method");
  // Accepts isn't asked here, so a purchase doesn't depend on the list of milestones.
  TransactionInternal(data, isTest);
  Log().Information("Send purchase for {0}", data.TransactionId);
}

bool MilestoneAnalyticsProvider::Accepts(const std::string& key) const {
  // Built at the first call and shared by all milestone sinks.
  static const auto whiteList = MakeAttributionWhiteList();
  return whiteList.contains(key);
}

void AttributionAnalyticsProvider::TransactionInternal(const TransactionData& data, bool isTest) {
  // A test purchase differs in both event name and revenue key, so it never adds to "af_revenue".
  _sdk->SendEvent(isTest ? "purchase_test" : "af_purchase", {{"af_currency", data.CurrencyCode},
                                                             {"af_content_id", data.ProductId},
                                                             {"af_receipt_id", data.TransactionId},
                                                             {isTest ? "af_revenue_test" : "af_revenue", data.Price}});
}

void AttributionAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  IAttributionSdk::Values values;
  for (const auto& entry : data.All())
    if (!entry.IsNull()) values.emplace_back(entry.key, entry.Text());
  _sdk->SendEvent(key, values);
}

void DesktopAttributionAnalyticsProvider::InitInternal(const std::string& userId) {
  _sdk->SetCustomerUserId(userId);
  _sdk->Start(false);
}

// The service can't take the largest of the player's common values.
void DesktopAttributionAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  static const std::set<std::string> ignored = {"nationInfo", "configHashes",  "levelMaxNation",
                                                "maxLeague",  "nameMaxNation", "ratingMaxNation"};
  // Nulls stay in and are passed on, unlike in the other sinks, which leave them out.
  AnalyticsProperties parameters;
  for (const auto& entry : data.All())
    if (!ignored.contains(entry.key)) parameters.Add(entry);
  _sdk->LogEvent(key, {}, parameters);
}

void DesktopAttributionAnalyticsProvider::TransactionInternal(const TransactionData& data, bool isTest) {
  AnalyticsProperties parameters;
  parameters.Add("af_currency", data.CurrencyCode)
      .Add("af_content_id", data.ProductId)
      .Add("af_receipt_id", data.TransactionId);
  // A test price goes as text among the custom parameters, a real one as a number among the
  // ordinary ones.
  if (isTest)
    return _sdk->LogEvent("purchase_test", parameters, AnalyticsProperties().Add("af_revenue_test", data.Price));
  // Stays 0 if the price can't be read as a number.
  float revenue = 0;
  std::from_chars(data.Price.data(), data.Price.data() + data.Price.size(), revenue);
  _sdk->LogEvent("af_purchase", parameters.Add("af_revenue", revenue), {});
}

void AppAnalyticsProvider::InitInternal(const std::string& userId) {
  _service->SetLogLevel(AppSdkLogLevel::Error);
  if (_service->IsAvailable()) _sdk->StartCollecting({userId, "Google", std::chrono::minutes(30)});
}

void AppAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  constexpr std::size_t kMaxParamsToUse = 25;  // of which those that are common to all events come first
  if (!_service->IsAvailable()) return;
  AnalyticsProperties parameters;
  for (const auto& entry : data.All()) {
    // Nulls are skipped before they take a place. Of 30 entries with values the last 5 are
    // dropped.
    if (entry.IsNull() || parameters.All().size() == kMaxParamsToUse) continue;
    // Other kinds go as text: a 32-bit 200 becomes "200".
    if (const auto* const whole = std::get_if<std::int64_t>(&entry.value))
      parameters.Add(entry.key, *whole);
    else if (const auto* const fraction = std::get_if<double>(&entry.value))
      parameters.Add(entry.key, *fraction);
    else
      parameters.Add(entry.key, entry.Text());
  }
  _sdk->LogEvent(key, parameters);
}

void PublishingAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  if (_enabledFeatureFlagIds.empty()) _enabledFeatureFlagIds = ToMetricJson(_featureFlags->GetActiveFlagIds());
  AnalyticsProperties message;
  // These names are reserved: an event that brings its own non-null "platform" makes Add throw
  // below, and SendData logs that instead of publishing.
  message.Add("eventName", key)
      .Add("userId", _userId)
      .Add("platform", _factory->GetPlatform())
      .Add("store", StoreInfo::GetCurrentStore())
      .Add("eventID", NewGuid())
      .Add("timezoneOffset", StandardZoneOffset())
      .Add("timestamp", _factory->GetTimestamp(_timeService->GetCurrentUtcTime()))
      .Add("sessionId", _factory->GetSessionId())
      .Add("enabledFeatureFlags", _enabledFeatureFlagIds);
  for (const auto& entry : data.All())
    if (!entry.IsNull()) message.Add(entry.key, entry.Text());
  JsonObjectText json;
  for (const auto& entry : message.All()) json.Add(entry.key, entry.Text());
  Publish(json.Text());
}

void MessageQueueAnalyticsProvider::Publish(std::string json) { _publisher->AddMessage(json); }

// Takes the text by value, as Publish doesn't wait for the call and the coroutine may outlast it.
Task<> CloudFunctionAnalyticsProvider::Call(std::string json) {
  // The payload goes in as a nested object, not as a quoted text.
  const auto message = JsonObjectText().Add("topic", "live").AddJson("payload", json);
  try {
    co_await _sdk->CallFunction("pubSubPublisher", message.Text());
  } catch (const CloudFunctionException& error) {
    constexpr int kDeadlineExceeded = 4, kPermissionDenied = 7, kInternal = 13;  // as in a country without the service
    const bool isBlocked =
        error.Code == kDeadlineExceeded || error.Code == kPermissionDenied || error.Code == kInternal;
    // Either way the event is dropped after one try and only the wording differs: code 7 gives the
    // first text, code 5 the second.
    Log().Write(LogLevel::Warning, std::current_exception(),
                isBlocked ? "Potentially issue of unavailability country in the cloud" : "Error during sending event");
  }
}

}  // namespace game
