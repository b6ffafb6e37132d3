// The triangles of a map's ground and water. Any thread may build them.
#pragma once

#include <vector>

#include "battle/land/land_layout.h"
#include "platform/world/mesh.h"

namespace game::land {

// Texture coordinates go from 0 to 1 between -reach and reach.
struct LandMeshes {
  std::vector<Geometry> ground;  // in tiles, so that a camera draws only those that it sees
  std::vector<Geometry> water;
  Geometry sides;  // of a cut-out

  static LandMeshes ToHorizon(const LandLayout& land, float reach);
  static LandMeshes CutOut(const LandLayout& land, float reach);
  static constexpr float kCutDepth = 14;
};

}  // namespace game::land
