// The geometry of a map, for physics and navigation.
#pragma once

#include <string>
#include <vector>

#include "platform/lockstep/physics/collision_world.h"

namespace game::lockstep {

struct NavMeshSettings {
  std::string name;
  FP clearance = 0.5_fp;               // how far the middle of a unit stays away from obstacles
  std::uint32_t obstacleLayers = ~0U;  // one bit each

  void Visit(Fields& fields);
};

// Part of a map's data. Its meshes are made from the colliders when a battle starts.
struct MapGeometry {
  std::int32_t size = 0;  // of the square around the origin, in whole units
  std::vector<StaticCollider> colliders;
  std::vector<std::string> regions;  // an obstacle with this name stands in the way only until the region is opened
  std::vector<NavMeshSettings> navMeshes;

  void Visit(Fields& fields);
};

}  // namespace game::lockstep
