#include "platform/lockstep/navigation/navigation_system.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {
namespace {

// Of all searches together in one tick, at about a third of a microsecond each. Who comes too late waits.
constexpr int kMostSteps = 10'000;

// Units can stand a little beside the mesh, and be sent there.
constexpr FP kReach = 2;

const NavAgentConfig& ConfigOf(const Frame& frame, const PathFinder& finder) {
  static const NavAgentConfig kDefault;
  const auto* const config = frame.Find(finder.config);
  return config ? *config : kDefault;
}

}  // namespace

void NavAgentConfig::Visit(Fields& fields) {
  fields("defaultWaypointDetectionDistance", defaultWaypointDetectionDistance);
  fields("avoidanceRadius", avoidanceRadius);
}

void PathFinder::SetTarget(FPVector3 newTarget, std::int32_t onMesh) {
  target = newTarget;
  mesh = onMesh;
  isActive = isSearching = true;
}

void PathFinder::Stop() {
  isActive = isSearching = false;
  waypointCount = waypointIndex = 0;
}

void PathFinder::Visit(Fields& fields) {
  fields("config", config);
  fields("regions", regions.bits);
  fields("target", target);
  fields("waypoints", waypoints);
  fields("waypointDetectionDistanceSquared", waypointDetectionDistanceSquared);
  fields("waypointCount", waypointCount);
  fields("waypointIndex", waypointIndex);
  fields("mesh", mesh);
  fields("isActive", isActive);
  fields("isSearching", isSearching);
  fields("endsAtTarget", endsAtTarget);
}

void Steering::Visit(Fields& fields) {
  fields("velocity", velocity);
  fields("acceleration", acceleration);
  fields("maxSpeed", maxSpeed);
}

void AvoidanceObstacle::Visit(Fields& fields) { fields("radius", radius); }

void NavigationState::Visit(Fields& fields) {
  fields("openRegions", openRegions.bits);
  fields("nextSearch", nextSearch);
}

NavigationSystem::NavigationSystem(const MapGeometry& map) : _regions(map.regions) {
  for (const auto& settings : map.navMeshes) _meshes.emplace_back(settings, map);
  for (const auto& mesh : _meshes) _searches.emplace_back(mesh);
}

NavigationSystem& NavigationSystem::Of(const Frame& frame) { return *frame.FindSystem<NavigationSystem>(); }

std::int32_t NavigationSystem::FindMesh(std::string_view name) const {
  for (std::size_t i = 0; i < _meshes.size(); ++i)
    if (_meshes[i].Name() == name) return static_cast<std::int32_t>(i);
  return -1;
}

const NavigationState* NavigationSystem::StateOf(const Frame& frame) const {
  const auto* const state = frame.Get<NavigationState>(_state);
  return state ? state : frame.Get<NavigationState>(frame.Singleton<NavigationState>());
}

void NavigationSystem::OpenRegion(Frame& frame, std::string_view name, bool open) const {
  const auto region = std::find(_regions.begin(), _regions.end(), name);
  auto* const state = frame.Get<NavigationState>(frame.Singleton<NavigationState>());
  if (state && region != _regions.end()) state->openRegions.Set(static_cast<int>(region - _regions.begin()), open);
}

RegionMask NavigationSystem::OpenRegions(const Frame& frame) const {
  const auto* const state = StateOf(frame);
  return state ? state->openRegions : RegionMask();
}

void NavigationSystem::OnInit(Frame& frame) { frame.Set(frame.Create(), NavigationState()); }

void NavigationSystem::Update(Frame& frame) {
  _state = frame.Singleton<NavigationState>();
  SearchPaths(frame);
  TakeInObstacles(frame);
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>()) {
    if (!finder.isActive || finder.waypointCount == 0) continue;
    const auto way = finder.Waypoint() - transform.position.XZ();
    if (way.SquaredLength() <= finder.waypointDetectionDistanceSquared && !ReachWaypoint(frame, entity, finder))
      continue;
    frame.Signal(&ISignalOnNavMeshMoveAgent::OnNavMeshMoveAgent, entity,
                 DirectionOf(frame, entity, finder, transform.position.XZ()));
  }
}

void NavigationSystem::SearchPaths(Frame& frame) {
  auto* const state = frame.Get<NavigationState>(_state);
  if (!state) return;
  _waiting.clear();
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>())
    if (finder.isActive && finder.isSearching) _waiting.push_back(entity);
  const auto first = std::find_if(_waiting.begin(), _waiting.end(),
                                  [&](EntityRef entity) { return entity.index >= state->nextSearch; });
  std::rotate(_waiting.begin(), first, _waiting.end());

  for (auto& search : _searches) search.Forget();
  int steps = 0;
  auto next = _waiting.begin();
  for (; next != _waiting.end() && steps < kMostSteps; ++next) steps += SearchPath(frame, *next);
  state->nextSearch = next == _waiting.end() ? 0 : next->index;
}

// Says how many steps it took.
int NavigationSystem::SearchPath(Frame& frame, EntityRef entity) {
  auto* const finder = frame.Get<PathFinder>(entity);
  const auto* const transform = frame.Get<Transform3D>(entity);
  if (!finder || !transform || !finder->isSearching) return 0;  // somebody heard of an earlier search
  finder->isSearching = false;
  const auto path = FindPath(frame, *finder, transform->position.XZ());
  if (path.empty()) {
    finder->Stop();
    frame.Signal(&ISignalOnNavMeshSearchFailed::OnNavMeshSearchFailed, entity, true);
    return 1;
  }
  const auto count = std::min(path.size(), finder->waypoints.size());
  std::copy_n(path.begin(), count, finder->waypoints.begin());
  finder->waypointCount = static_cast<std::int32_t>(count);
  finder->waypointIndex = 0;
  finder->endsAtTarget = count == path.size();
  return _searches[static_cast<std::size_t>(finder->mesh)].Steps();
}

std::span<const FPVector2> NavigationSystem::FindPath(const Frame& frame, const PathFinder& finder, FPVector2 from) {
  const auto mesh = static_cast<std::size_t>(finder.mesh);
  if (mesh >= _meshes.size()) return {};
  const auto regions = RegionsOf(frame, finder);
  const auto start = _meshes[mesh].FindNearest(from, kReach, regions);
  const auto end = _meshes[mesh].FindNearest(finder.target.XZ(), kReach, regions);
  if (!start.found || !end.found) return {};
  return _searches[mesh].FindAlike(start.position, end.position, regions);
}

// Says whether the unit goes on.
bool NavigationSystem::ReachWaypoint(Frame& frame, EntityRef entity, PathFinder& finder) {
  const auto waypoint = FPVector3::FromXZ(finder.Waypoint());
  auto flags = WaypointFlags::None;
  if (++finder.waypointIndex == finder.waypointCount) {
    // The way may have led to an earlier target.
    flags = finder.endsAtTarget && !finder.isSearching ? WaypointFlags::Target : WaypointFlags::Repath;
    finder.waypointCount = finder.waypointIndex = 0;
    finder.isActive = finder.isSearching = flags == WaypointFlags::Repath;
  }
  frame.Signal(&ISignalOnNavMeshWaypointReached::OnNavMeshWaypointReached, entity, waypoint, flags, !finder.isActive);
  return finder.isActive && finder.waypointCount > 0;
}

void NavigationSystem::TakeInObstacles(Frame& frame) {
  _obstacles.clear();
  _obstacleEntities.clear();
  _bounds.clear();
  const auto add = [&](EntityRef entity, FPVector2 position, FPVector2 velocity, FP radius) {
    _obstacles.push_back({position, velocity, radius});
    _obstacleEntities.push_back(entity);
    _bounds.push_back({position, {radius, radius}});
  };
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>()) {
    const auto* const steering = frame.Get<Steering>(entity);
    add(entity, transform.position.XZ(), steering ? steering->velocity : FPVector2(),
        ConfigOf(frame, finder).avoidanceRadius);
  }
  for (auto [entity, obstacle, transform] : frame.Filter<AvoidanceObstacle, Transform3D>())
    add(entity, transform.position.XZ(), {}, obstacle.radius);
  _obstacleGrid.Build(_bounds);
}

FPVector2 NavigationSystem::DirectionOf(Frame& frame, EntityRef entity, const PathFinder& finder, FPVector2 position) {
  const auto way = finder.Waypoint() - position;
  const auto* const steering = frame.Get<Steering>(entity);
  if (!steering || steering->maxSpeed <= 0) return way;
  const auto speed = steering->maxSpeed * frame.DeltaTime();
  const RoundObstacle self{position, steering->velocity, ConfigOf(frame, finder).avoidanceRadius};

  // Others may come as far to meet this one as it goes itself.
  const auto reach = self.radius + speed * 2 * kTicksAhead;
  _near.clear();
  _obstacleGrid.VisitBox({position, {reach, reach}}, [&](std::uint32_t i) {
    if (_obstacleEntities[i] != entity) _near.push_back(_obstacles[i]);
    return false;
  });
  return KeepClear(self, way, speed, _near);
}

}  // namespace game::lockstep
