#pragma once

#include <cstdint>

namespace game {

// How the player has come to a screen that sells something. The names are what analytics get.
enum class NavigationType : std::uint8_t { shards, tab, icon, notEnoughCurrency, other, customPopup };

}  // namespace game
