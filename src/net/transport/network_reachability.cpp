/*
 * Judges reachability from the device's list of network interfaces, without sending anything. The
 * checker keeps the last report and decides when a new one is due, so it can be asked often at
 * little cost.
 */
#include "net/transport/network_reachability.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <sys/socket.h>

#include "net/settings/distance.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

}  // namespace

NetworkReachability InternetReachability() {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return NetworkReachability::ViaLocalAreaNetwork;  // not known: let it be tried
  auto result = NetworkReachability::NotReachable;
  for (const auto* one = interfaces; one; one = one->ifa_next) {
    constexpr unsigned kNeeded = IFF_UP | IFF_RUNNING;
    // Interfaces without an address are listed with a null pointer, which must be tested before
    // the family is read.
    const bool hasAddress =
        one->ifa_addr && (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
    // Loopback is in the mask but not in the wanted value, so an interface that is up, running and
    // loopback doesn't match. A mobile connection is reported as a local network too.
    if (hasAddress && (one->ifa_flags & (kNeeded | IFF_LOOPBACK)) == kNeeded)
      result = NetworkReachability::ViaLocalAreaNetwork;
  }
  freeifaddrs(interfaces);
  return result;
}

// Interfaces don't matter for this very machine, and loopback wouldn't count as a network above,
// so a constant report takes their place.
NetworkReachabilityChecker::NetworkReachabilityChecker(std::string_view address)
    : _report(DistanceTo(address) == Distance::ThisMachine ? [] { return NetworkReachability::ViaLocalAreaNetwork; }
                                                           : &InternetReachability) {}

bool NetworkReachabilityChecker::IsNetworkReachable() {
  const auto now = GameTime::SinceStart();
  // The first call asks, as the cache starts out as not reachable. After a success at 10 seconds,
  // calls before 15 seconds get the cached answer.
  if (_cached == NetworkReachability::NotReachable || now - _lastCheck >= 5s) {
    _cached = _report();
    _lastCheck = now;
  }
  return _cached != NetworkReachability::NotReachable;
}

}  // namespace game
