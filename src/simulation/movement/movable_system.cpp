/*
 * Takes units along the way that navigation finds for them. Orders leave a target in MovableStats,
 * and the next Update turns it into a search or a straight walk, moves the unit, then turns it,
 * lets it fall and reports its place. The signal handlers move nothing: they set moveWaypoint or
 * the state, and Update acts on that. When moveWaypoint equals moveTarget the unit is on its last
 * leg, and that equality decides whether it may stop as arrived.
 */
#include "simulation/movement/movable_system.h"

#include "platform/lockstep/culling_system.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/scenario/need_events.h"
#include "simulation/skills/general.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Compared with a squared distance, so it counts as a square too; at 1 the two are the same.
constexpr FP kDistanceToConsiderWeAreAtDestination = 1;
constexpr FP kDistanceEpsilon = FP::FromRaw(6553);  // 0.1, rounded down
constexpr FP kTargetRecheckTime = 10;

// False without a squad. Such a unit takes its waypoints as they come, and its Steering gets a
// maximum speed of 0.
bool IsLeader(const Frame& frame, EntityRef entity) {
  const auto* const squad = SquadOf(frame, entity);
  return squad && squad->leader == entity;
}

// One unit's tick.
class Step {
 public:
  // Writes through _unit change the components themselves, although the member is const. The step
  // must not outlive the pass of the loop that made it.
  Step(Frame& frame, EntityRef entity, Movable& movable, Transform3D& transform, const MovableData& data,
       PathFinder& finder)
      : _unit{frame, entity, movable.stats, transform}, _data(data), _finder(finder), _ground(frame, data, finder) {}

  void Initialize() {
    const auto position = Clamped(Position());
    if (!_unit.stats.moveTargetChanged) _unit.stats.moveTarget = position;  // an early order stands
    _unit.transform.position = OnGround(position);
    const auto* const unit = _unit.frame.Get<Unit>(_unit.entity);
    // The squad goes in once here; ApplyNewPosition rewrites the whole component later and carries
    // party over.
    if (auto* const steering = _unit.frame.Get<Steering>(_unit.entity); steering && unit) steering->party = unit->squad;
  }

  // There is a new target.
  void InvalidateMoveTarget() {
    // No way begins off the ground, where a door or a parachute may have left it.
    _unit.transform.position = FPVector3::FromXZ(_ground.PlaceNear(Position(), Position()), _unit.transform.position.y);
    auto& stats = _unit.stats;
    // The unit is put on the ground first because Clamped looks for a place as seen from
    // Position(). The distance below is measured to the corrected target, not to the one that was
    // asked for.
    const auto target = stats.moveTarget = Clamped(stats.moveTarget);
    stats.moveTargetChanged = false;
    stats.moveTargetRecheckTimer = kTargetRecheckTime;
    const auto distance = SquaredDistance(target, Position());
    const auto near = GetAgentConfig(_unit.frame, _finder).defaultWaypointDetectionDistance;
    // An order to 0.05 away ends here: 0.0025 is less than about 0.01. The unit doesn't start at
    // all.
    if (distance <= kDistanceEpsilon * kDistanceEpsilon) {
      _finder.Stop();
      return stats.GiveUp();
    }
    // Far targets need a search, and moveWaypoint isn't touched. A unit that was at rest still has
    // the invalid waypoint, so Move leaves it standing until navigation names one. Near targets
    // are walked to directly, without the finder.
    if (distance > near * near) {
      _finder.SetTarget(FPVector3::FromXZ(target), _ground.Mesh());
    } else {
      _finder.Stop();
      stats.moveWaypoint = target;
    }
    stats.state = State::Moving;
    // Decided once for an order, from the way the unit looks at its start.
    stats.moveBackward = _data.CanMoveBackward(_unit.transform, target);
    stats.stuckTimer = 0;
  }

  void Move() {
    auto& stats = _unit.stats;
    if (stats.IsMoving() && !stats.IsWaypointInvalid()) {
      // Being close counts on the last leg alone. A path that passes its target on the other side
      // of a wall must go on.
      if (stats.moveWaypoint == stats.moveTarget &&
          SquaredDistance(stats.moveTarget, Position()) <= kDistanceToConsiderWeAreAtDestination)
        stats.RequestStop();
      ApplyNewPosition(_data.CalcNewPosition(_unit));
    }
    // A stuck unit keeps its target and its path, so that it can go on later. One at rest takes
    // its own place as target and drops the waypoint, which keeps the block above from running.
    if (stats.IsMoving() || stats.IsStuck()) return;
    stats.moveTarget = Position();
    stats.moveWaypoint = MovableStats::kInvalidWaypoint;
    stats.moveTargetRecheckTimer = 0;
    if (_finder.isActive) _finder.Stop();
  }

  // A unit that moves has turned already.
  void Face() {
    if (_unit.stats.IsMoving()) return;
    // A stuck unit looks to where it wants to go on, but Waypoint() is read only when the path has
    // one.
    if (!_unit.stats.IsStuck())
      _data.RotateToLookDirection(_unit);
    else if (_finder.waypointCount > 0)
      _data.RotateToPoint(_unit, _finder.Waypoint());
  }

  // The fall has a constant speed: with a gravity of 10 and a tick of 0.05, it is 0.5 a tick.
  // MoveTowards ends exactly at the ground.
  void AttachToTheGround(FP maxFall) {
    auto& height = _unit.transform.position.y;
    height = MoveTowards(height, GroundLevel(), maxFall);
  }

  void TellWhereItIs() {
    auto& last = _unit.stats.lastCheckedPosition;
    const auto position = Position();
    // The event goes out when the unit enters another square of side 1: from 3.9 to 4.1 it does,
    // from 4.1 to 4.9 it doesn't. Floor keeps -0.2 and 0.2 apart.
    if (Floor(position.x) == Floor(last.x) && Floor(position.y) == Floor(last.y)) return;
    last = position;
    SendNeedEvent(_unit.frame, NeedType::SquadInRadius, {.entityRef = _unit.entity});
  }

 private:
  FPVector2 Position() const { return _unit.transform.position.XZ(); }
  FP GroundLevel() const { return _unit.frame.Setup<RuntimeConfig>().mapGroundLevel; }
  FPVector3 OnGround(FPVector2 position) const { return FPVector3::FromXZ(position, GroundLevel()); }

  // The nearest place where the unit can stand.
  FPVector2 Clamped(FPVector2 place) const {
    for (const auto [entity, obstacle, transform] : _unit.frame.Filter<AvoidanceObstacle, Transform3D>()) {
      const auto middle = transform.position.XZ();
      // The unit's own obstacle would push it away from itself. A place exactly on the rim is
      // outside.
      if (entity == _unit.entity || SquaredDistance(place, middle) >= obstacle.radius * obstacle.radius) continue;
      // The exact middle is equally near to all of the rim: then the unit's own side is taken.
      if (place == middle) place = Position() == middle ? middle + FPVector2{0, 1} : Position();
      // With the middle at (0, 0), a radius of 2 and a place at (1, 0), the result is (2, 0). The
      // next obstacle sees the place already moved.
      place = middle - (middle - place).Normalized() * obstacle.radius;
    }
    // Comes last, since leaving an obstacle can lead off the ground.
    return _ground.PlaceNear(Position(), place);
  }

  void ApplyNewPosition(FPVector3 next) {
    const auto old = Position();
    _unit.transform.position = OnGround(_ground.MoveInto(old, next.XZ()));
    if (Position() != next.XZ()) _finder.SearchAgain();  // it has run into a wall
    // The way really made, after walls, not the one wished for. At a speed of 8 and a tick of 0.05
    // it is 0.4, so the finder gets 0.16.
    const auto way = Position() - old;
    // A waypoint counts as reached when it lies within a tick's way.
    _finder.waypointDetectionDistanceSquared = way.SquaredLength();
    auto* const steering = _unit.frame.Get<Steering>(_unit.entity);
    if (!steering) return;
    const auto& data = _data.MovementDataOf(!_unit.stats.moveBackward);
    // Only leaders keep clear of others, which is dear; without a speed there is nothing to find out.
    const auto maxSpeed = IsLeader(_unit.frame, _unit.entity) ? data.GetMaxSpeed(_unit.frame, _unit.entity) : 0;
    *steering = {way, data.GetMoveAcceleration(_unit.frame), maxSpeed, steering->party};
  }

  const MovingUnit _unit;
  const MovableData& _data;
  PathFinder& _finder;
  const NavGround _ground;
};

}  // namespace

void MovableSystem::Update(Frame& frame) {
  const auto maxFall = PhysicsSystem::Of(frame).Settings().gravity.Length() * frame.DeltaTime();
  const auto& culling = CullingSystem::Of(frame);
  for (auto [entity, movable, transform, finder] : frame.Filter<Movable, Transform3D, PathFinder>()) {
    // Nothing of a culled unit changes, so a waiting order or the first setup happens when it is
    // back.
    if (culling.IsCulled(entity)) continue;
    auto& stats = movable.stats;
    const auto* const unit = frame.Get<Unit>(entity);
    // A squad that casts a skill stands still, and then goes on with whatever it is doing.
    const bool isCasting = unit && frame.Has<DelayedSpawnSkill>(unit->squad);
    if (movable.disabled || movable.isFrozen != FrozenBy::None || isCasting) {
      // Target, waypoint and state stay, so the unit goes on afterwards, but from a standstill.
      stats.movement.moveSpeed = stats.movement.rotationSpeed = 0;
      continue;
    }
    const auto* const data = frame.Find(movable.assetMovable);
    // Leaves before isInitialized is set, so the setup is still to come once there is data.
    if (!data) continue;
    Step step(frame, entity, movable, transform, *data, finder);
    if (!movable.isInitialized) step.Initialize();
    movable.isInitialized = true;

    // A new target isn't looked at in cover. Its flag stays set, and the way begins in the first
    // tick outside.
    if (unit && IsInCover(frame, *unit)) {
      stats.RequestStop();
    } else {
      if (stats.moveTargetChanged) step.InvalidateMoveTarget();
      step.Move();
    }
    // Has to follow Move, which settles whether the unit is still moving.
    step.Face();
    step.AttachToTheGround(maxFall);
    step.TellWhereItIs();
  }
}

// Orders that came since the search began stand.
void MovableSystem::OnNavMeshSearchFailed(Frame& frame, EntityRef entity, bool) {
  if (auto* const movable = frame.Get<Movable>(entity)) movable->stats.GiveUp();
}

void MovableSystem::OnNavMeshWaypointReached(Frame& frame, EntityRef entity, FPVector3, WaypointFlags flags, bool) {
  auto* const movable = frame.Get<Movable>(entity);
  // Makes the two equal, even if the path ended a little beside the target, so that Move can see
  // the arrival.
  if (movable && flags == WaypointFlags::Target) movable->stats.moveWaypoint = movable->stats.moveTarget;
}

// Leaders keep clear of others; their squads follow the way itself.
void MovableSystem::OnNavMeshMoveAgent(Frame& frame, EntityRef entity, FPVector2 desiredDirection) {
  auto* const movable = frame.Get<Movable>(entity);
  if (!movable) return;
  auto& stats = movable->stats;
  const auto& finder = *frame.Get<PathFinder>(entity);
  const auto waypoint = finder.Waypoint();
  // No data stands for both cases: followers, and leaders whose asset isn't found, go straight for
  // the waypoint.
  const auto* const data = IsLeader(frame, entity) ? frame.Find(movable->assetMovable) : nullptr;
  if (!data) {
    stats.moveWaypoint = waypoint;
    return;
  }

  const auto& cheats = frame.Setup<RuntimeConfig>().MovementCheats;
  const auto position = frame.Get<Transform3D>(entity)->position.XZ();
  const auto steered = position + desiredDirection;
  const auto distance = SquaredDistance(steered, waypoint);
  auto near = GetAgentConfig(frame, finder).avoidanceRadius;
  if (cheats.UseStoppingDistanceInsteadOfAvoidanceRadius) near = Max(near, data->GetStoppingDistance(frame, stats));
  // Close to the waypoint, avoidance gives way to it. With near at 2, a steered place 3 away is
  // taken (9 > 4), while one 1.5 away is replaced by the waypoint.
  auto next = distance > near * near ? steered : waypoint;
  if (cheats.IsNavmeshCorrectionOn) next = NavGround(frame, *data, finder).MoveInto(next, next);
  // The leader is stuck when avoidance would take him farther from his waypoint than he is: from 5
  // to 5.5 away, 25 < 30.25. The timer adds up until a step gets through.
  if (cheats.IsStuckRegistrationOn && next != waypoint && SquaredDistance(position, waypoint) < distance) {
    stats.RequestStop();
    stats.stuckTimer += frame.DeltaTime();
    return;
  }
  if (stats.IsStuck()) stats.state = State::Moving;
  stats.stuckTimer = 0;
  stats.moveWaypoint = next;
}

}  // namespace game::simulation
