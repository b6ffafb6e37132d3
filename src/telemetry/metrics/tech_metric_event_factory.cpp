/*
 * Turns a metric into the JSON text of one message, by adding facts about the player, the device
 * and the session to the metric's own fields. Facts of the player come from the profile once he is
 * logged in, and have fallbacks before that. The device's name and the country are remembered
 * after they are first asked for, and the session's id is made with the factory, so the messages
 * of one factory share it.
 */
#include "telemetry/metrics/tech_metric_event_factory.h"

#include "framework/services/device_info.h"
#include "framework/time/time_service.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/player/profile.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/store_info.h"

namespace game {
namespace {

constexpr auto kCountryKey = "UserCountry";

// Null without a login, so callers have to check before they read the profile.
std::shared_ptr<protomodel::player::Profile> LoggedInProfile() {
  return MetaServer::IsAuthenticated() ? MetaServer::ProfileThatAvailableAfterInitialize() : nullptr;
}

}  // namespace

// The remainder counts ten-millionths of a second and is padded to seven digits before it is cut.
// Thus 50000, which is 5 ms, becomes "0050000" and gives "00" with two digits; without the padding
// it would read "50". Rounding down to the second keeps the remainder from being negative for
// times before 1970.
std::string FormatTimestamp(DateTime utc, int fractionDigits) {
  const auto second = std::chrono::floor<std::chrono::seconds>(utc);
  return Format("{0}.{1}", ToString(DateTime(second)),
                Format("{0:D7}", (utc - second).count()).substr(0, fractionDigits));
}

TechMetricEventFactory::TechMetricEventFactory(std::shared_ptr<IDeviceInfo> deviceInfo, GetCachedPlayerId getPlayerId,
                                               int buildNumber)
    : _deviceInfo(std::move(deviceInfo)),
      _getPlayerId(std::move(getPlayerId)),
      _buildNumber(buildNumber),
      _sessionId(NewGuid()) {}

// The profile is fetched once for the creation time, which is an empty text without a login. The
// event's time comes from the caller, as a message may be made later than the event happened.
std::string TechMetricEventFactory::Create(const MetricEvent& metric, DateTime eventTime) {
  const auto profile = LoggedInProfile();
  // An empty name is not remembered as an answer, so the next metric asks again.
  if (_device.empty()) _device = _deviceInfo->GetDeviceModelName();
  return JsonObjectText()
      .AddFieldsOf(metric.record.get(), *metric.type)
      .Add("accountCreated", profile ? GetTimestamp(FromEpochMilli(profile->info.OrEmpty().created)) : "")
      .Add("appActiveTime", GetAppActiveTimeMinutes())
      .Add("clientVersion", _deviceInfo->GetClientVersion())
      .Add("buildNumber", _buildNumber)
      .Add("country", GetCountry())
      .Add("device", _device)
      .Add("eventID", NewGuid())
      .Add("eventName", metric.name)
      .Add("eventTimestamp", GetTimestamp(eventTime))
      .Add("platform", GetPlatform())
      .Add("sessionNumber", 0)
      .Add("store", StoreInfo::GetCurrentStore())
      .Add("userId", _getPlayerId())
      .Add("sessionId", _sessionId)
      .Add("isAnonymous", !MetaServer::IsAuthenticated())
      .Text();
}

std::string TechMetricEventFactory::GetPlatform() const { return _deviceInfo->GetPlatformName(); }

// Adds the minutes stored on the device to those in the profile. Without a login the stored ones
// stand alone.
std::int64_t TechMetricEventFactory::GetAppActiveTimeMinutes() {
  const auto profile = LoggedInProfile();
  return PlayerPrefs::GetInt(KeyOfPlayer("AppActiveMinutes")) +
         (profile ? profile->clientInfo.OrEmpty().appActiveMinutes : 0);
}

// The run's first metric decides, which may know none yet. A known country stays for good.
const std::string& TechMetricEventFactory::GetCountry() {
  // An optional that holds an empty text means that the country was asked for and not found, which
  // also ends the search for this run.
  if (_country) return *_country;
  _country = PlayerPrefs::GetString(kCountryKey);
  if (_country->empty()) {
    if (const auto profile = LoggedInProfile()) _country = std::string(profile->info.OrEmpty().country);
    // An unknown country is stored as an empty text, which the next run reads as missing, and so
    // it looks in the profile again.
    PlayerPrefs::SetString(kCountryKey, *_country);
  }
  return *_country;
}

}  // namespace game
