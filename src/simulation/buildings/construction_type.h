// The kinds of buildings; of a construction site, those that it takes.
#pragma once

#include <cstdint>

#include "simulation/model/flags.h"

namespace game::simulation {

enum class ConstructionType : std::int32_t {
  None = 0,
  Headquarters = 1,
  Infrastructure = 2,   // watchtowers
  Fortification = 4,    // pillboxes
  HQFortification = 8,  // pillboxes beside the headquarters
};
constexpr bool IsFlags(ConstructionType) { return true; }
using ConstructionTypeMask = ConstructionType;  // where several of them are meant

}  // namespace game::simulation
