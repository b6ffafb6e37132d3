// A bot's picture of the battle: the map as a grid of regions, each with numbers.
#pragma once

#include <algorithm>
#include <array>
#include <cstdlib>

#include "simulation/model/engine.h"

namespace game::simulation {

inline constexpr std::int32_t kInfluenceMapSide = 15;
inline constexpr std::int32_t kInfluenceMapCells = kInfluenceMapSide * kInfluenceMapSide;
using InfluenceGrid = std::array<FP, kInfluenceMapCells>;

struct InfluenceMap {
  InfluenceGrid defensiveMap;
  InfluenceGrid globalOffensiveMap;
  InfluenceGrid offensiveMap;
  InfluenceGrid strategicValueMap;
  InfluenceGrid tempMap;
  void Visit(Fields& fields);
};

struct ScheduledDefensiveMap {
  InfluenceGrid scheduledDefensiveMap;  // squads that are to hold a region
  InfluenceGrid squadDefensiveMap;
  InfluenceGrid squadOffensiveMap;
  void Visit(Fields& fields);
};

// Regions are numbered row by row, from the corner with the greatest x and z. A position off the map can have any
// number.
std::int32_t FromPositionToArrayIndex(const Frame& frame, FPVector3 position);
FPVector3 FromRegionIndexToPosition(const Frame& frame, std::int32_t regionIndex);  // its middle

constexpr bool IsRegion(std::int32_t index) { return 0 <= index && index < kInfluenceMapCells; }

// In columns or rows, whichever are more: 1 between neighbours.
constexpr std::int32_t GetRegionDistance(std::int32_t a, std::int32_t b) {
  return std::max(std::abs(a % kInfluenceMapSide - b % kInfluenceMapSide),
                  std::abs(a / kInfluenceMapSide - b / kInfluenceMapSide));
}

// 0 off the map.
constexpr FP ValueAt(const InfluenceGrid& grid, std::int32_t region) {
  return IsRegion(region) ? grid[static_cast<std::size_t>(region)] : FP();
}

}  // namespace game::simulation
