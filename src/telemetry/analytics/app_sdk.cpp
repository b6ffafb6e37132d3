/*
 * Writes analytics events and cloud calls as JSON text for the collector, and keeps the outcome of
 * the dependency check.
 */
#include "telemetry/analytics/app_sdk.h"

#include "framework/logging/log_manager.h"
#include "telemetry/analytics/analytics_properties.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"

namespace game {

Task<DependencyStatus> StandInAppSdk::CheckDependencies() {
  return FromResult(_collector->IsAvailable() ? DependencyStatus::Available : DependencyStatus::UnavailableDisabled);
}

void StandInAppSdk::LogEvent(const std::string& name, const AnalyticsProperties& parameters) {
  JsonObjectText members;
  for (const auto& [key, value] : parameters.All()) {
    std::visit(
        [&]<class T>(const T& held) {
          // A property without a value is written as JSON null, so its key still shows up in the
          // event.
          if constexpr (std::is_same_v<T, std::monostate>)
            members.AddJson(key, "null");
          else
            members.Add(key, held);
        },
        value);
  }
  _collector->Post("analytics",
                   JsonObjectText().Add("event", name).Add("user", _userId).AddJson("values", members.Text()).Text());
}

Task<> StandInAppSdk::CallFunction(std::string name, std::string json) {
  // The given json goes in as it is, not as quoted text, so it has to be valid JSON already.
  co_await _collector->Ask("analytics", JsonObjectText().Add("function", name).AddJson("data", json).Text());
}

Task<> AppSdkService::Initialize() {
  const LoggerOf<AppSdkService> log;
  // Set before the wait, so that the service reads as unavailable while the check runs and stays
  // so if the check throws.
  _status = DependencyStatus::UnavailableOther;
  try {
    _status = co_await _sdk->CheckDependencies();
    if (IsAvailable()) log.Information("App SDK dependencies are OK");
  } catch (...) {
    log.Error(std::current_exception(), "An error on App SDK dependencies. Dependency status {0}", _status);
  }
}

}  // namespace game
