// Navigation as the systems of a battle see it: units that find their way over the meshes of a map.
//
//   const auto& navigation = NavigationSystem::Of(frame);
//   finder.SetTarget(target, navigation.FindMesh("Human"));       // searched for in one of the next steps
//   position = navigation.MeshAt(finder.mesh).MoveInto(position, next, 1, navigation.RegionsOf(frame, finder));
//
// The step only tells where to go; the handlers of its signals move the units.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/navigation/avoidance.h"
#include "platform/lockstep/navigation/path_search.h"
#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"

namespace game::lockstep {

class NavAgentConfig : public Asset {
 public:
  FP defaultWaypointDetectionDistance = 1;
  FP avoidanceRadius = 0.5_fp;

  void Visit(Fields& fields);
};

// Leads a unit to its target, waypoint by waypoint.
struct PathFinder {
  static constexpr std::size_t kMostWaypoints = 8;

  AssetRef<NavAgentConfig> config;
  RegionMask regions = RegionMask::All();  // where the unit may go
  FPVector3 target;
  std::array<FPVector2, kMostWaypoints> waypoints;  // longer ways are searched in parts
  FP waypointDetectionDistanceSquared;              // within which a waypoint counts as reached
  std::int32_t waypointCount = 0;
  std::int32_t waypointIndex = 0;
  std::int32_t mesh = 0;
  std::int32_t detourTicks = 0;  // for which it was led aside since the last waypoint
  std::int32_t reserved = 0;
  Bool32 isActive;
  Bool32 isSearching;   // goes on along the old way until the new one is found
  Bool32 endsAtTarget;  // and not where the next search starts

  void SetTarget(FPVector3 newTarget, std::int32_t onMesh);
  void SearchAgain() { isSearching = isActive; }  // for a unit that has left its way
  void Stop();
  FPVector2 Waypoint() const { return waypoints[static_cast<std::size_t>(waypointIndex)]; }

  void Visit(Fields& fields);
};

// How a unit moves, for others to keep clear of it.
struct Steering {
  FPVector2 velocity;  // a tick
  FP acceleration;
  FP maxSpeed;      // a second; 0 for a unit that doesn't keep clear
  EntityRef party;  // those of one party walk together, and are never in each other's way

  void Visit(Fields& fields);
};

struct AvoidanceObstacle {
  FP radius;
  void Visit(Fields& fields);
};

// The navigation's state in a battle, on an entity of its own.
struct NavigationState {
  RegionMask openRegions;
  std::int32_t nextSearch = 0;  // the entity that comes first in the next step
  std::int32_t reserved = 0;

  void Visit(Fields& fields);
};

enum class WaypointFlags : std::int32_t { None = 0, Target = 1, Repath = 2 };

// `resetAgent` tells that the unit has no way to go any more.
class ISignalOnNavMeshSearchFailed : public ISignal {
 public:
  virtual void OnNavMeshSearchFailed(Frame& frame, EntityRef entity, bool resetAgent) = 0;
};
class ISignalOnNavMeshWaypointReached : public ISignal {
 public:
  virtual void OnNavMeshWaypointReached(Frame& frame, EntityRef entity, FPVector3 waypoint, WaypointFlags flags,
                                        bool resetAgent) = 0;
};
// In every tick that a unit has a way to go. The direction leads to its waypoint, or past the units in between.
class ISignalOnNavMeshMoveAgent : public ISignal {
 public:
  virtual void OnNavMeshMoveAgent(Frame& frame, EntityRef entity, FPVector2 desiredDirection) = 0;
};

class NavigationSystem : public System {
 public:
  explicit NavigationSystem(const MapGeometry& map);
  static NavigationSystem& Of(const Frame& frame);

  std::span<const NavMesh> Meshes() const { return _meshes; }
  const NavMesh& MeshAt(std::int32_t mesh) const { return _meshes[static_cast<std::size_t>(mesh)]; }
  std::int32_t FindMesh(std::string_view name) const;  // -1 for none

  // Does nothing where the map has no such region.
  void OpenRegion(Frame& frame, std::string_view name, bool open = true) const;
  RegionMask OpenRegions(const Frame& frame) const;
  RegionMask RegionsOf(const Frame& frame, const PathFinder& finder) const {
    return OpenRegions(frame) & finder.regions;
  }

  void OnInit(Frame& frame) override;
  void Update(Frame& frame) override;

 private:
  const NavigationState* StateOf(const Frame& frame) const;
  void TakeInObstacles(Frame& frame);
  void SearchPaths(Frame& frame);
  int SearchPath(Frame& frame, EntityRef entity);
  std::span<const FPVector2> FindPath(const Frame& frame, const PathFinder& finder, FPVector2 from);
  bool IsLineOpen(const Frame& frame, const PathFinder& finder, FPVector2 from, FPVector2 to) const;
  bool IsAtWaypoint(const Frame& frame, const PathFinder& finder, FPVector2 position) const;
  bool ReachWaypoint(Frame& frame, EntityRef entity, PathFinder& finder);
  FPVector2 DirectionOf(Frame& frame, EntityRef entity, PathFinder& finder, FPVector2 position);

  const std::vector<std::string> _regions;
  std::vector<NavMesh> _meshes;
  std::vector<PathSearch> _searches;  // one a mesh

  EntityRef _state;  // the entity with the NavigationState; looked up in each step

  // These lists last for one tick.
  Scratch<EntityRef> _waiting;
  Scratch<RoundObstacle> _obstacles;
  Scratch<EntityRef> _obstacleParties;  // a unit without a party is one by itself
  Scratch<FPBounds2> _bounds;
  BoxGrid _obstacleGrid;
  Scratch<RoundObstacle> _near;
};

}  // namespace game::lockstep
