/*
 * Ranks graphics presets by number, which the quality controller sorts by.
 */
#pragma once

#include <cstdint>

namespace game {

enum class PresetTier : std::uint8_t { LowUltra = 5, Low = 10, Mid = 20, High = 30, HighUltra = 35 };

}  // namespace game
