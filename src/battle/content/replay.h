// A recorded battle in a file, with its result.
#pragma once

#include <cstdint>
#include <filesystem>

#include "platform/lockstep/input.h"

namespace game::simulation {

struct Replay {
  lockstep::Recording recording;
  std::uint64_t checksum = 0;  // of the last frame

  // Raises a FormatException for a file that isn't as Save wrote it.
  static Replay Load(const std::filesystem::path& file);
  void Save(const std::filesystem::path& file) const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
