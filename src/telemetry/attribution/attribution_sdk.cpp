/*
 * Implements the attribution port on top of the collector. Start reports the installation, and the
 * answer comes back through the port's events, either as conversion data with an optional deep
 * link or as an error. Later events are posted under the same service name, with the customer id
 * that was set last.
 */
#include "telemetry/attribution/attribution_sdk.h"

#include "net/transport/network_reachability.h"
#include "platform/core/guid.h"
#include "platform/core/json_document.h"
#include "platform/storage/player_prefs.h"
#include "telemetry/attribution/attribution.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"

#include <nlohmann/json.hpp>

namespace game {
namespace {

constexpr auto kService = "attribution";
constexpr auto kInstallationIdKey = "AttributionInstallationId";

}  // namespace

bool StandInAttributionSdk::IsReachable() const {
  return _collector->IsAvailable() || InternetReachability() != NetworkReachability::NotReachable;
}

void StandInAttributionSdk::Start(const std::string& appId) {
  _isStarted = true;
  ReportInstallation(appId).Forget();
}

std::string StandInAttributionSdk::InstallationId() {
  if (!AttributionData::IsPlatformSupported()) return "";
  // The id is made once and kept in the preferences, so later starts on this installation report
  // the same one.
  if (!PlayerPrefs::HasKey(kInstallationIdKey)) PlayerPrefs::SetString(kInstallationIdKey, NewGuid());
  return PlayerPrefs::GetString(kInstallationIdKey);
}

void StandInAttributionSdk::SendEvent(const std::string& name, const Values& values) {
  if (!_isStarted) return;
  JsonObjectText members;
  for (const auto& [key, value] : values) members.Add(key, value);
  // The values are already JSON text, so AddJson nests them as an object instead of quoting them
  // as a string.
  _collector->Post(
      kService,
      JsonObjectText().Add("event", name).Add("customer", _customerUserId).AddJson("values", members.Text()).Text());
}

// Takes the id by value, because the coroutine may outlive the caller's string.
Task<> StandInAttributionSdk::ReportInstallation(std::string appId) {
  const auto answer = _collector->Ask(kService, JsonObjectText().Add("app", appId).Add("id", InstallationId()).Text());
  // Waits for the end without throwing, so that the error can be told through an event. A
  // cancelled request raises none.
  co_await answer.Ended();
  if (!answer.Error())
    Tell(answer.Result());
  else if (!IsCancellation(answer.Error()))
    ConversionDataError.Raise(MessageOf(answer.Error()));
}

// An installation that a link has brought comes with that link.
void StandInAttributionSdk::Tell(const std::string& conversionData) {
  // The conversion data goes out before the link, so a handler of the link events can rely on the
  // conversion having been announced.
  ConversionData.Raise(conversionData);
  const auto link = ParseJson(conversionData).value("deep_link", nlohmann::ordered_json());
  if (link.is_null()) return;
  AppOpenAttribution.Raise(link.dump());
  DeepLinkReceived.Raise(link.dump());
}

}  // namespace game
