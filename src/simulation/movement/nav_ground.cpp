/*
 * Ties a unit to the navigation mesh of its surface type: the constructor looks the mesh up by
 * name once, and the queries then work on the stored pointer and region mask.
 */
#include "simulation/movement/nav_ground.h"

#include "platform/core/errors.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {
namespace {

const char* GetNavMeshSurfaceName(NavMeshSurface surfaceType) {
  switch (surfaceType) {
    case NavMeshSurface::Tank: return "NavMeshTank";
    case NavMeshSurface::Human: return "NavMeshHuman";
  }
  throw ArgumentOutOfRangeException("surfaceType");
}

}  // namespace

NavGround::NavGround(const Frame& frame, const MovableData& data, const PathFinder& finder) {
  const auto& navigation = NavigationSystem::Of(frame);
  _mesh = navigation.FindMesh(GetNavMeshSurfaceName(data.navMeshSurface));
  _navMesh = _mesh >= 0 ? &navigation.MeshAt(_mesh) : nullptr;
  _regions = navigation.RegionsOf(frame, finder);
}

FPVector2 NavGround::PlaceNear(FPVector2 from, FPVector2 place) const {
  // Each radius is tried only if the smaller ones found nothing, so ground 3 away costs two
  // searches, 1 and 4.
  for (const FP radius : {1, 4, 16, 64})  // wide searches are dear, and seldom needed
    if (const auto nearest = FindNearest(place, radius); nearest.found) return nearest.position;
  return MoveInto(from, place);
}

const NavAgentConfig& GetAgentConfig(const Frame& frame, const PathFinder& finder) {
  static const NavAgentConfig kDefault;
  // The default is static because the caller gets a reference to it.
  const auto* const config = frame.Find(finder.config);
  return config ? *config : kDefault;
}

}  // namespace game::simulation
