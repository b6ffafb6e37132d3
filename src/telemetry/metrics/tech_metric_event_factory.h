#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "framework/http/analytic_tech_stream.h"
#include "platform/core/date_time.h"

namespace game {

class IDeviceInfo;

// "2024-02-09 07:05:03.45" with two digits. The fraction is cut, not rounded.
std::string FormatTimestamp(DateTime utc, int fractionDigits);

// The player id that is stored on the device; it is empty before the first login.
using GetCachedPlayerId = std::function<std::string()>;

// Knows the facts that go along with every message to the queue.
class TechMetricEventFactory final : public Object {
 public:
  TechMetricEventFactory(std::shared_ptr<IDeviceInfo> deviceInfo, GetCachedPlayerId getPlayerId, int buildNumber);

  // One flat JSON object: the metric's own fields, then the common ones.
  std::string Create(const MetricEvent& metric, DateTime eventTime);

  std::string GetPlatform() const;
  const std::string& GetSessionId() const { return _sessionId; }
  static std::string GetTimestamp(DateTime utc) { return FormatTimestamp(utc, 2); }
  static std::int64_t GetAppActiveTimeMinutes();

 private:
  const std::string& GetCountry();

  const std::shared_ptr<IDeviceInfo> _deviceInfo;
  const GetCachedPlayerId _getPlayerId;
  const int _buildNumber;
  const std::string _sessionId;
  std::string _device;
  std::optional<std::string> _country;
};

}  // namespace game
