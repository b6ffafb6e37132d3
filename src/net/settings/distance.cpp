/*
 * Judges an address by its text alone, without looking a name up: scheme and port are cut off, and
 * the rest is matched with loopback, then with the private networks, and otherwise counts as the
 * internet.
 */
#include "net/settings/distance.h"

#include <arpa/inet.h>

#include <algorithm>
#include <string>

namespace game {
namespace {

constexpr struct {
  std::uint32_t network;
  int bits;
} kPrivateNetworks[] = {{0x0A000000, 8}, {0xAC100000, 12}, {0xC0A80000, 16}, {0xA9FE0000, 16}};

}  // namespace

Distance DistanceTo(std::string_view address) {
  if (const auto scheme = address.find("://"); scheme != std::string_view::npos) address.remove_prefix(scheme + 3);
  if (address.starts_with("[::1]")) return Distance::ThisMachine;
  const std::string host(address.substr(0, address.find_first_of(":/")));
  if (host == "localhost") return Distance::ThisMachine;
  in_addr bytes{};
  if (inet_pton(AF_INET, host.c_str(), &bytes) != 1) return Distance::Internet;
  const auto number = ntohl(bytes.s_addr);
  if (number >> 24 == 127) return Distance::ThisMachine;
  const auto contains = [number](const auto& one) { return (number ^ one.network) >> (32 - one.bits) == 0; };
  return std::ranges::any_of(kPrivateNetworks, contains) ? Distance::PrivateNetwork : Distance::Internet;
}

}  // namespace game
