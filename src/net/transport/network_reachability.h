// The reachability of any network at all from this device.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

namespace game {

enum class NetworkReachability : std::uint8_t { NotReachable, ViaCarrierDataNetwork, ViaLocalAreaNetwork };

NetworkReachability InternetReachability();

// Asks each time while there is no network, and every five seconds once there is one.
class NetworkReachabilityChecker {
 public:
  explicit NetworkReachabilityChecker(std::function<NetworkReachability()> report) : _report(std::move(report)) {}
  // For an address: this very device can always be reached.
  explicit NetworkReachabilityChecker(std::string_view address);

  bool IsNetworkReachable();

 private:
  std::function<NetworkReachability()> _report;
  NetworkReachability _cached = NetworkReachability::NotReachable;
  std::chrono::nanoseconds _lastCheck{};
};

}  // namespace game
