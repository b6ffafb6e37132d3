// Finds out which squads together are enough for a region.
#pragma once

#include <functional>
#include <span>

#include "simulation/model/engine.h"

namespace game::simulation {

// A squad that can be sent. None of its values is negative.
struct SquadPower {
  EntityRef squad;
  std::int32_t power = 0;
  FP lethality;
  bool isConqueror = false;
};

// The strength that a region needs.
struct RegionNeed {
  FP power;
  FP lethality;
  bool conqueror = false;
};

// Squads that are enough together, by their places in the list, as they were chosen.
struct SquadsMatching {
  static constexpr std::size_t kMostSquads = 16;

  std::uint64_t squads = 0;  // four bits for each
  std::int32_t length = 0;
  std::int32_t totalPower = 0;

  std::size_t operator[](std::int32_t i) const { return squads >> 4 * i & 15; }
  SquadsMatching With(std::size_t squad, std::int32_t power) const {
    return {squads | std::uint64_t{squad} << 4 * length, length + 1, totalPower + power};
  }
  friend bool operator==(const SquadsMatching&, const SquadsMatching&) = default;
};

// Calls back for each matching, up to so many, and says how many it were. A matching that is enough isn't extended, and
// one squad alone is sent only if it is the last one.
using MatchingVisitor = std::function<void(const SquadsMatching& matching)>;
std::size_t FindMatchings(std::span<const SquadPower> squads, const RegionNeed& need, std::size_t limit,
                          const MatchingVisitor& visit);

}  // namespace game::simulation
