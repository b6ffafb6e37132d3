// A bot's picture of the battle: the map as a grid of regions, each with numbers.
#pragma once

#include <array>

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

}  // namespace game::simulation
