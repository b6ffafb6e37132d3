#pragma once

#include <cstdint>

namespace game {

// The meaning of a player's mark on the map, for his allies.
enum class SignalType : std::uint8_t { None, Attack, NeedHelp, Attention };

}  // namespace game
