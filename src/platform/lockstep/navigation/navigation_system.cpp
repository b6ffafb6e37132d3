/*
 * Leads units along paths over the meshes, once a tick. Update first searches paths for the units
 * that wait, as far as a shared budget of steps goes, then copies units and obstacles into lists
 * with a grid over them, and last tells active units with waypoints which direction to take, after
 * checking off a waypoint that they have reached. What has to outlast a tick is kept in components
 * of the frame. Handlers of the signals may change those midway, which SearchPath and
 * ReachWaypoint allow for.
 */
#include "platform/lockstep/navigation/navigation_system.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {
namespace {

// All searches of one tick share these steps, of about a third of a microsecond each. Later searches wait.
constexpr int kMostSteps = 10'000;

// Units can stand a little beside the mesh, and be sent there.
constexpr FP kReach = 2;

// Compared as a square, 0.0016, with the unit's own waypointDetectionDistanceSquared.
constexpr FP kCrawl = 0.04_fp;  // a tick

// Detours can lead into dead ends. After so many ticks of them a unit takes the straight way.
constexpr std::int32_t kPatienceWithUnits = 120;
// Longer than the patience with units: from 120 to 399 detour ticks a unit ignores other units but
// still goes around solids, and from 400 on it ignores both.
constexpr std::int32_t kPatienceWithSolids = 400;
constexpr std::int32_t kTicksBetweenChecks = 8;  // whether a detour has left the waypoint behind a wall

const NavAgentConfig& ConfigOf(const Frame& frame, const PathFinder& finder) {
  static const NavAgentConfig kDefault;
  const auto* const config = frame.Find(finder.config);
  return config ? *config : kDefault;
}

EntityRef PartyOf(EntityRef entity, const Steering* steering) {
  return steering && steering->party ? steering->party : entity;
}

}  // namespace

void NavAgentConfig::Visit(Fields& fields) {
  fields("defaultWaypointDetectionDistance", defaultWaypointDetectionDistance);
  fields("avoidanceRadius", avoidanceRadius);
}

// Setting the same target again keeps the count of detour ticks, so a caller that repeats its
// order doesn't renew the unit's patience. The old waypoints stay in place until SearchPath
// replaces them.
void PathFinder::SetTarget(FPVector3 newTarget, std::int32_t onMesh) {
  if (target != newTarget) detourTicks = 0;
  target = newTarget;
  mesh = onMesh;
  isActive = isSearching = true;
}

// With no waypoints left, Update passes the unit over until a new target has been set and searched
// for.
void PathFinder::Stop() {
  isActive = isSearching = false;
  waypointCount = waypointIndex = detourTicks = 0;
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
  fields("detourTicks", detourTicks);
  fields("isActive", isActive);
  fields("isSearching", isSearching);
  fields("endsAtTarget", endsAtTarget);
}

void Steering::Visit(Fields& fields) {
  fields("velocity", velocity);
  fields("acceleration", acceleration);
  fields("maxSpeed", maxSpeed);
  fields("party", party);
}

void AvoidanceObstacle::Visit(Fields& fields) { fields("radius", radius); }

void NavigationState::Visit(Fields& fields) {
  fields("openRegions", openRegions.bits);
  fields("nextSearch", nextSearch);
}

NavigationSystem::NavigationSystem(const MapGeometry& map) : _regions(map.regions) {
  for (const auto& settings : map.navMeshes) _meshes.emplace_back(settings, map);
  // A second loop, begun when _meshes has stopped growing and its elements stay where they are. A
  // mesh and its search share the same index.
  for (const auto& mesh : _meshes) _searches.emplace_back(mesh);
}

NavigationSystem& NavigationSystem::Of(const Frame& frame) { return *frame.FindSystem<NavigationSystem>(); }

std::int32_t NavigationSystem::FindMesh(std::string_view name) const {
  for (std::size_t i = 0; i < _meshes.size(); ++i)
    if (_meshes[i].Name() == name) return static_cast<std::int32_t>(i);
  return -1;
}

// _state is set by Update. Before the first one, or in a frame where that entity holds no
// NavigationState, the singleton is looked up instead.
const NavigationState* NavigationSystem::StateOf(const Frame& frame) const {
  const auto* const state = frame.Get<NavigationState>(_state);
  return state ? state : frame.Get<NavigationState>(frame.Singleton<NavigationState>());
}

// A region's number is its place in the map's list, so the third name sets bit 2 of the mask. Only
// the mask changes: ways found earlier are not searched again on account of it.
void NavigationSystem::OpenRegion(Frame& frame, std::string_view name, bool open) const {
  const auto region = std::find(_regions.begin(), _regions.end(), name);
  auto* const state = frame.Get<NavigationState>(frame.Singleton<NavigationState>());
  if (state && region != _regions.end()) state->openRegions.Set(static_cast<int>(region - _regions.begin()), open);
}

RegionMask NavigationSystem::OpenRegions(const Frame& frame) const {
  const auto* const state = StateOf(frame);
  // Without a state no region counts as open, which leaves the ground that is always open.
  return state ? state->openRegions : RegionMask();
}

void NavigationSystem::OnInit(Frame& frame) { frame.Set(frame.Create(), NavigationState()); }

void NavigationSystem::Update(Frame& frame) {
  _state = frame.Singleton<NavigationState>();
  SearchPaths(frame);
  // Has to come before the loop: IsAtWaypoint and DirectionOf both ask the grid. It also lets
  // later units steer by the same places as earlier ones, even if a handler has moved those in the
  // meantime.
  TakeInObstacles(frame);
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>()) {
    if (!finder.isActive || finder.waypointCount == 0) continue;
    // If waypoints remain, the unit goes on at once and gets a direction to the next one in the
    // same tick.
    if (IsAtWaypoint(frame, finder, transform.position.XZ()) && !ReachWaypoint(frame, entity, finder)) continue;
    // Adding the index spreads the checks over the ticks: a unit with index 5 has its turn in
    // ticks 3, 11 and 19.
    const bool mayBeOffItsWay = finder.detourTicks > 0 && (frame.Number() + entity.index) % kTicksBetweenChecks == 0;
    if (mayBeOffItsWay && !IsLineOpen(frame, finder, transform.position.XZ(), finder.Waypoint())) finder.SearchAgain();
    frame.Signal(&ISignalOnNavMeshMoveAgent::OnNavMeshMoveAgent, entity,
                 DirectionOf(frame, entity, finder, transform.position.XZ()));
  }
}

void NavigationSystem::SearchPaths(Frame& frame) {
  auto* const state = frame.Get<NavigationState>(_state);
  if (!state) return;
  // The units are gathered before the first search, because searches send signals, whose handlers
  // may change the components that the filter goes through.
  _waiting.clear();
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>())
    if (finder.isActive && finder.isSearching) _waiting.push_back(entity);
  // Puts the unit that missed its turn at the front. If 3, 8 and 12 wait and nextSearch is 8, the
  // order becomes 8, 12, 3. If no index is that high, first is the end and the order stays as it
  // is.
  const auto first = std::find_if(_waiting.begin(), _waiting.end(),
                                  [&](EntityRef entity) { return entity.index >= state->nextSearch; });
  std::rotate(_waiting.begin(), first, _waiting.end());

  for (auto& search : _searches) search.Forget();
  int steps = 0;
  auto next = _waiting.begin();
  // The budget is looked at before a search, not during it, so one that starts at step 9,999 still
  // runs to its end and the total can exceed the limit.
  for (; next != _waiting.end() && steps < kMostSteps; ++next) steps += SearchPath(frame, *next);
  state->nextSearch = next == _waiting.end() ? 0 : next->index;
}

// Says how many steps it took.
int NavigationSystem::SearchPath(Frame& frame, EntityRef entity) {
  auto* const finder = frame.Get<PathFinder>(entity);
  const auto* const transform = frame.Get<Transform3D>(entity);
  if (!finder || !transform || !finder->isSearching) return 0;  // a handler of an earlier search has changed it
  // Cleared before the outcome is known, so a unit whose search fails doesn't wait in the list for
  // ever.
  finder->isSearching = false;
  const auto path = FindPath(frame, *finder, transform->position.XZ());
  if (path.empty()) {
    // Comes before the signal, so that a new target set by a handler isn't wiped out again.
    finder->Stop();
    frame.Signal(&ISignalOnNavMeshSearchFailed::OnNavMeshSearchFailed, entity, true);
    return 1;
  }
  // Of a path with 11 corners the first 8 are kept and endsAtTarget becomes false. ReachWaypoint
  // then asks for a new search at the eighth.
  const auto count = std::min(path.size(), finder->waypoints.size());
  std::copy_n(path.begin(), count, finder->waypoints.begin());
  finder->waypointCount = static_cast<std::int32_t>(count);
  finder->waypointIndex = 0;
  finder->endsAtTarget = count == path.size();
  return _searches[static_cast<std::size_t>(finder->mesh)].Steps();
}

std::span<const FPVector2> NavigationSystem::FindPath(const Frame& frame, const PathFinder& finder, FPVector2 from) {
  const auto mesh = static_cast<std::size_t>(finder.mesh);
  // A mesh of -1, which FindMesh gives for an unknown name, becomes a huge index here and ends as
  // a failed search.
  if (mesh >= _meshes.size()) return {};
  const auto regions = RegionsOf(frame, finder);
  const auto start = _meshes[mesh].FindNearest(from, kReach, regions);
  // Both ends are drawn onto open ground, at most kReach away. The last waypoint can therefore lie
  // a little beside the target, and a target farther from the ground fails.
  const auto end = _meshes[mesh].FindNearest(finder.target.XZ(), kReach, regions);
  if (!start.found || !end.found) return {};
  return _searches[mesh].FindAlike(start.position, end.position, regions);
}

bool NavigationSystem::IsLineOpen(const Frame& frame, const PathFinder& finder, FPVector2 from, FPVector2 to) const {
  return MeshAt(finder.mesh).IsLineOpen(from, to, RegionsOf(frame, finder));
}

bool NavigationSystem::IsAtWaypoint(const Frame& frame, const PathFinder& finder, FPVector2 position) const {
  const auto waypoint = finder.Waypoint();
  const auto distance = SquaredDistance(position, waypoint);
  if (distance <= finder.waypointDetectionDistanceSquared) return true;
  const auto next = finder.waypointIndex + 1;
  // The last waypoint has no corner to cut, so only the unit's own detection distance counts for
  // it.
  if (next == finder.waypointCount) return false;

  // A unit that sees past a corner needn't touch it: it might circle it for ever.
  const auto near = ConfigOf(frame, finder).defaultWaypointDetectionDistance;
  if (distance <= near * near)
    return IsLineOpen(frame, finder, position, finder.waypoints[static_cast<std::size_t>(next)]);

  // Meshes know nothing of solid obstacles. A corner below one is passed when the unit gets no nearer.
  return finder.waypointDetectionDistanceSquared <= kCrawl * kCrawl &&
         _obstacleGrid.VisitBox({waypoint, {}}, [&](std::uint32_t i) {
           // The box has no extent, so it asks for obstacles over the waypoint itself. One with a
           // radius of 2.5 lets the unit pass the corner once it is less than 4.5 from the centre.
           const auto& obstacle = _obstacles[i];
           return obstacle.isSolid && Distance(waypoint, obstacle.position) < obstacle.radius &&
                  Distance(position, obstacle.position) < obstacle.radius + kReach;
         });
}

// Says whether the unit goes on.
bool NavigationSystem::ReachWaypoint(Frame& frame, EntityRef entity, PathFinder& finder) {
  // Taken before the index moves on, as the signal reports the waypoint just reached.
  const auto waypoint = FPVector3::FromXZ(finder.Waypoint());
  auto flags = WaypointFlags::None;
  finder.detourTicks = 0;
  if (++finder.waypointIndex == finder.waypointCount) {
    // The way may have led to an earlier target.
    flags = finder.endsAtTarget && !finder.isSearching ? WaypointFlags::Target : WaypointFlags::Repath;
    finder.waypointCount = finder.waypointIndex = 0;
    // A repath leaves the unit active but without waypoints, so it gets no direction until
    // SearchPaths has found the next part.
    finder.isActive = finder.isSearching = flags == WaypointFlags::Repath;
  }
  frame.Signal(&ISignalOnNavMeshWaypointReached::OnNavMeshWaypointReached, entity, waypoint, flags, !finder.isActive);
  // Read after the signal, since a handler may have stopped the unit or given it another target.
  return finder.isActive && finder.waypointCount > 0;
}

void NavigationSystem::TakeInObstacles(Frame& frame) {
  // The three lists run in parallel: index i means the same unit or obstacle in each, and is also
  // what the grid hands to its visitors.
  _obstacles.clear();
  _obstacleParties.clear();
  _bounds.clear();
  const auto add = [&](EntityRef party, const RoundObstacle& obstacle) {
    _obstacles.push_back(obstacle);
    _obstacleParties.push_back(party);
    _bounds.push_back({obstacle.position, {obstacle.radius, obstacle.radius}});
  };
  // Units that aren't active are taken in as well, so that others walk around those that stand.
  for (auto [entity, finder, transform] : frame.Filter<PathFinder, Transform3D>()) {
    const auto* const steering = frame.Get<Steering>(entity);
    add(PartyOf(entity, steering), {transform.position.XZ(), steering ? steering->velocity : FPVector2(),
                                    ConfigOf(frame, finder).avoidanceRadius});
  }
  for (auto [entity, obstacle, transform] : frame.Filter<AvoidanceObstacle, Transform3D>())
    add(entity, {.position = transform.position.XZ(), .radius = obstacle.radius, .isSolid = true});
  _obstacleGrid.Build(_bounds);
}

FPVector2 NavigationSystem::DirectionOf(Frame& frame, EntityRef entity, PathFinder& finder, FPVector2 position) {
  const auto way = finder.Waypoint() - position;
  const auto* const steering = frame.Get<Steering>(entity);
  // The plain way is returned at its full length, up to the waypoint; it isn't cut to a tick's
  // step.
  if (!steering || steering->maxSpeed <= 0 || finder.detourTicks >= kPatienceWithSolids) return way;
  // Turns a speed per second into one per tick: 4 with a tick of 0.05 seconds gives 0.2.
  const auto speed = steering->maxSpeed * frame.DeltaTime();
  const RoundObstacle self{position, steering->velocity, ConfigOf(frame, finder).avoidanceRadius};

  // Others may come as far to meet this one as it goes itself; units that are too slow for that needn't be looked at.
  const auto reach = self.radius + speed * 2 * kTicksAhead;
  // Looks at each axis by itself, so it may let through some that won't meet, but it's cheap. Two
  // radii of 0.5 make touching 1.1, to which comes the ground that both can cover in kTicksAhead.
  const auto canMeet = [&](const RoundObstacle& other) {
    constexpr FP kMargin = 0.1_fp;  // more than is lost by rounding
    const auto offset = other.position - position;
    const auto touching = self.radius + other.radius + kMargin;
    return Abs(offset.x) < touching + (speed + Abs(other.velocity.x)) * kTicksAhead &&
           Abs(offset.y) < touching + (speed + Abs(other.velocity.y)) * kTicksAhead;
  };
  _near.clear();
  _obstacleGrid.VisitBox({position, {reach, reach}}, [&](std::uint32_t i) {
    const auto& other = _obstacles[i];
    const bool isMinded = other.isSolid || finder.detourTicks < kPatienceWithUnits;
    // Both comparisons are needed: a unit is listed under its party if it has one, but under its
    // own entity if it is an AvoidanceObstacle too.
    if (isMinded && _obstacleParties[i] != entity && _obstacleParties[i] != steering->party && canMeet(other))
      _near.push_back(other);
    return false;
  });
  const auto direction = KeepClear(self, way, speed, _near, MeshAt(finder.mesh), RegionsOf(frame, finder));
  // Adds one for a tick in which the unit was led aside. Straight ticks don't lower the count; a
  // reached waypoint, a different target or Stop sets it back to 0.
  finder.detourTicks += direction != way;
  return direction;
}

}  // namespace game::lockstep
