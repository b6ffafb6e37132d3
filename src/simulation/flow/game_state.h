// The course of a battle.
#pragma once

#include <cstdint>

namespace game::simulation {

enum class GameState : std::int32_t { None, Init, Ready, Battle, Ending, Stopped };

enum class DefeatReason : std::int32_t { OutOfPoints = 0, LostBuildings = 1, Surrender = 3, None = 10 };

}  // namespace game::simulation
