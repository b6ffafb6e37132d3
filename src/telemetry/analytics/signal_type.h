#pragma once

#include <cstdint>

namespace game {

// What a player tells the allies by marking the map.
enum class SignalType : std::uint8_t { None, Attack, NeedHelp, Attention };

}  // namespace game
