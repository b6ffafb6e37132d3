#pragma once

#include <cstdint>
#include <string_view>

namespace game {

enum class Distance : std::uint8_t { ThisMachine, PrivateNetwork, Internet };

// How far away the host of an address is, with which a URL may begin. Private networks are those of RFC 1918 and
// link-local addresses, all of IPv4, as the relay's. Names other than "localhost" count as the internet, whatever they
// stand for at the moment.
Distance DistanceTo(std::string_view address);

}  // namespace game
