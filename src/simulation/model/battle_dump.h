// A whole battle as text: what it was started with, who plays, and its frame.
#pragma once

#include <string>

#include "simulation/model/engine.h"
#include "simulation/model/flags.h"

namespace game::simulation {

enum class DumpFlags : std::int32_t {
  None = 0,
  NoSimulationConfig = 2,
  NoRuntimeConfig = 8,
  NoRuntimePlayers = 32,
  NoIsVerified = 2048,
};
constexpr bool IsFlags(DumpFlags) { return true; }

std::string DumpBattle(const Frame& frame, DumpFlags flags = DumpFlags::None);

}  // namespace game::simulation
