// The ground that one unit can walk on.
#pragma once

#include "platform/lockstep/navigation/navigation_system.h"
#include "simulation/movement/movable_data.h"

namespace game::simulation {

// Lives no longer than the tick. On a map without a mesh for this kind of unit all ground is open.
class NavGround {
 public:
  NavGround(const Frame& frame, const MovableData& data, const PathFinder& finder);

  std::int32_t Mesh() const { return _mesh; }  // as path finders name it
  bool Contains(FPVector2 point) const { return !_navMesh || _navMesh->Contains(point, _regions); }
  bool IsLineOpen(FPVector2 from, FPVector2 to) const { return !_navMesh || _navMesh->IsLineOpen(from, to, _regions); }
  // Where the unit comes to that wants to go there.
  FPVector2 MoveInto(FPVector2 from, FPVector2 to) const {
    return _navMesh ? _navMesh->MoveInto(from, to, 1, _regions) : to;
  }
  // The place itself or the nearest one on this ground; for one that is far from any, where the unit comes to.
  FPVector2 PlaceNear(FPVector2 from, FPVector2 place) const;
  NavMesh::Nearest FindNearest(FPVector2 point, FP radius) const {
    return _navMesh ? _navMesh->FindNearest(point, radius, _regions) : NavMesh::Nearest();
  }

 private:
  std::int32_t _mesh;
  const NavMesh* _navMesh;
  RegionMask _regions;
};

const NavAgentConfig& GetAgentConfig(const Frame& frame, const PathFinder& finder);

}  // namespace game::simulation
