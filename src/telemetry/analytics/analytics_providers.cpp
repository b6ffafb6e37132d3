#include "telemetry/analytics/analytics_providers.h"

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
  for (int rating = 100; rating <= 3000; rating += rating < 300 ? 10 : 100)
    names.insert(E::GetReachRatingOverall(rating));
  for (int league = 1; league <= 15; ++league) names.insert(E::GetReachLeague(league));
  return names;
}

// Without daylight saving: "-05:00:00".
std::string StandardZoneOffset() {
  tzset();
  const long seconds = std::abs(timezone);
  return Format("{0}{1:D2}:{2:D2}:{3:D2}", timezone > 0 ? "-" : "", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

}  // namespace

void AnalyticsProvider::Init(const std::string& userId) {
  try {
    InitInternal(userId);
    _isInitialized = true;
    Log().Information("{0} IsInitialized: {1}", "Init", _isInitialized);
  } catch (...) {
    Log().Error(std::current_exception(), "Something went wrong during initialisation");
  }
}

void AnalyticsProvider::SendData(const std::string& key, const AnalyticsProperties& data) {
  if (!Accepts(key)) return;
  if (!_isInitialized) return Log().Error("Provider isn't initialized! Analytics key: {0}", key);
  try {
    SendDataInternal(key, data);
  } catch (...) {
    Log().Error(std::current_exception(), "Something went wrong during SendData");
  }
}

Logger AnalyticsProvider::Log() const { return Logger(LogManager::GetLogger(ClassNameOf(*this))); }

void AttributionAnalyticsProvider::Transaction(const TransactionData& data, bool isTest) {
  if (!IsInitialized()) return Log().Error("Provider isn't initialized! Transaction() method");
  _sdk->SendEvent(isTest ? "purchase_test" : "af_purchase", {{"af_currency", data.CurrencyCode},
                                                             {"af_content_id", data.ProductId},
                                                             {"af_receipt_id", data.TransactionId},
                                                             {isTest ? "af_revenue_test" : "af_revenue", data.Price}});
  Log().Information("Send purchase for {0}", data.TransactionId);
}

bool AttributionAnalyticsProvider::Accepts(const std::string& key) const {
  static const auto whiteList = MakeAttributionWhiteList();
  return whiteList.contains(key);
}

void AttributionAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  IAttributionSdk::Values values;
  for (const auto& entry : data.All())
    if (!entry.IsNull()) values.emplace_back(entry.key, entry.Text());
  _sdk->SendEvent(key, values);
}

void AppAnalyticsProvider::InitInternal(const std::string& userId) {
  if (_service->IsAvailable()) _sdk->StartCollecting({userId, "Google", std::chrono::minutes(30)});
}

void AppAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  constexpr std::size_t kMaxParamsToUse = 25;
  if (!_service->IsAvailable()) return;
  AnalyticsProperties parameters;
  for (const auto entries : {data.OwnEntries(), data.GlobalEntries()}) {
    for (const auto& entry : entries) {
      if (entry.IsNull() || parameters.All().size() == kMaxParamsToUse) continue;
      if (const auto* const whole = std::get_if<std::int64_t>(&entry.value))
        parameters.Add(entry.key, *whole);
      else if (const auto* const fraction = std::get_if<double>(&entry.value))
        parameters.Add(entry.key, *fraction);
      else
        parameters.Add(entry.key, entry.Text());
    }
  }
  _sdk->LogEvent(key, parameters);
}

void MessageQueueAnalyticsProvider::SendDataInternal(const std::string& key, const AnalyticsProperties& data) {
  if (_enabledFeatureFlagIds.empty()) _enabledFeatureFlagIds = ToMetricJson(_featureFlags->GetActiveFlagIds());
  AnalyticsProperties message;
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
  _publisher->AddMessage(json.Text());
}

}  // namespace game
