// A whole battle as text: what it was started with, who plays, and its frame.
#pragma once

#include <string>

#include "simulation/model/engine.h"
#include "simulation/model/flags.h"

namespace game::simulation {

enum class DumpFlags : std::int32_t {
  None = 0,
  NoHeap = 1,
  NoSimulationConfig = 2,
  NoRuntimeConfig = 8,
  NoDeterministicSessionConfig = 16,
  NoRuntimePlayers = 32,
  NoDynamicDB = 64,
  ReadableDynamicDB = 128,
  PrintRawValues = 256,
  ComponentChecksums = 512,
  AssetDBCheckums = 1024,
  NoIsVerified = 2048,
};
constexpr bool IsFlags(DumpFlags) { return true; }

// Two dumps can be given to lockstep::CompareDumps.
std::string DumpFrame(const Frame& frame, DumpFlags flags);

}  // namespace game::simulation
