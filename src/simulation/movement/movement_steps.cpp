// How soldiers and vehicles choose their speed in each tick.
#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/detection.h"
#include "simulation/model/math.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

// Soldiers
constexpr FP kAngleOnTargetRotateOnPlace = 10;
// Between these two distances a follower's extra speed grows from nothing to the full factor.
constexpr FP kMoveDistanceMin = 2;
constexpr FP kCatchUpDistance = 5;
constexpr FP kCatchUpFactor = 0.75_fp;
constexpr FP kPushOutSpeed = 50;

// Vehicles
constexpr FP kStoppingDistanceToNavmeshHole = 1;
constexpr FP kDistanceToWaypointBeforeCheckSteepAngle = 5;
// Already a square, unlike the distance above: about 3.87.
constexpr FP kDistanceToObstacleMaxSqr = 15;

// Units move along the way they look, so turning is what steers them. A negative distance leads
// backward.
FPVector3 PositionAhead(const MovingUnit& unit, FP distance) {
  return unit.transform.position + unit.transform.Forward() * distance;
}

// Also false when the leader is gone: then there is no one to catch up with.
bool IsFollower(const MovingUnit& unit) {
  const auto* const squad = SquadOf(unit.frame, unit.entity);
  return squad && squad->leader != unit.entity && unit.frame.IsValid(squad->leader);
}

FPVector3 PushedOutOfObstacles(const MovingUnit& unit, FPVector3 position) {
  for (const auto [entity, obstacle, transform] : unit.frame.Filter<AvoidanceObstacle, Transform3D>()) {
    if (entity == unit.entity ||
        SquaredDistance(position.XZ(), transform.position.XZ()) >= obstacle.radius * obstacle.radius)
      continue;
    const auto rim = transform.position - (transform.position - position).Normalized() * obstacle.radius;
    // At most 2.5 in a tick of 0.05. A soldier 1 from the middle of a radius of 3 is out at once,
    // as he needs 2; with a radius of 5 he needs 4 and takes longer.
    position = MoveTowards(position, rim, kPushOutSpeed * unit.frame.DeltaTime());
  }
  return position;
}

}  // namespace

// Turns the soldier and changes his speed, but only returns the new place; the caller checks it
// against the ground before it is used.
FPVector3 HumanMovableData::CalcNewPosition(const MovingUnit& unit) const {
  if (unit.stats.state == State::Moving)
    MoveForward(unit);
  else
    ChangeMoveSpeed(unit, 0);
  const auto speed = unit.stats.movement.moveSpeed;
  const auto position = PositionAhead(unit, speed * unit.frame.DeltaTime());
  // Soldiers who stand aren't pushed, or they would slide without walking.
  return speed == 0 ? position : PushedOutOfObstacles(unit, position);
}

void HumanMovableData::MoveForward(const MovingUnit& unit) const {
  // Turns first; what follows works with the angle that is returned.
  const auto angle = RotateToMoveDirection(unit);
  // From a standstill he turns on the spot. Once he walks, he keeps walking while he turns.
  if (unit.stats.movement.moveSpeed == 0 && angle > kAngleOnTargetRotateOnPlace) return;

  // Also limits the speed at the end: with 0.1 left and a tick of 0.05 it is at most 2.
  const auto distance = Distance(unit.stats.moveWaypoint, unit.transform.position.XZ());
  const auto stoppingDistance = GetStoppingDistance(unit.frame, unit.stats);
  if (angle > angleOnTargetBeforeDeceleration)
    return ChangeMoveSpeed(unit, stoppingDistance >= distance ? 0 : forwardMovement.minDecelerationSpeed);

  auto factor = unit.stats.movement.moveSpeedMaxFactor;
  // A follower 3.5 away is halfway between 2 and 5, so 0.375 is added: a maximum of 8 becomes 11.
  // From 5 on it is 14. He stops hurrying once he has to brake.
  if (stoppingDistance < distance && distance >= kMoveDistanceMin && IsFollower(unit))
    factor += Lerp(0, kCatchUpFactor, InverseLerp(kMoveDistanceMin, kCatchUpDistance, distance));
  // Never past the waypoint.
  ChangeMoveSpeed(unit, Min(GetMoveMaxSpeed(unit) * factor, distance / unit.frame.DeltaTime()));
}

FPVector3 WheeledMovableData::CalcNewPosition(const MovingUnit& unit) const {
  auto& stats = unit.stats;
  if (stats.state == State::Moving) {
    // Checked before the turn, so that the vehicle turns for the direction it will really take. It
    // doesn't go back to reversing under this order.
    if (stats.moveBackward && IsObstacleNear(unit, false)) stats.moveBackward = false;
    const auto angle = RotateToMoveDirection(unit);
    if (stats.moveBackward)
      MoveBackward(unit, angle);
    else if (WillStopInNavMeshHole(unit) || IsObstacleNear(unit, true))
      ChangeMoveSpeed(unit, forwardMovement.minDecelerationSpeed);
    else
      MoveForward(unit, angle);
  } else {
    // The next order decides anew.
    stats.moveBackward = false;
    ChangeMoveSpeed(unit, 0);
  }
  // The speed is negative in reverse, which puts the new place behind the vehicle.
  return PositionAhead(unit, stats.movement.moveSpeed * unit.frame.DeltaTime());
}

void WheeledMovableData::MoveForward(const MovingUnit& unit, FP angle) const {
  const auto& stats = unit.stats;
  const auto stoppingDistance = GetStoppingDistance(unit.frame, stats);
  // Squares are compared to spare a root. From 8 with a deceleration of 20 it takes 1.6 to stop,
  // so a waypoint 1.5 away is close.
  const bool isClose =
      stoppingDistance * stoppingDistance >= SquaredDistance(unit.transform.position.XZ(), stats.moveWaypoint);
  const bool isLast = stats.moveWaypoint == stats.moveTarget;
  // A waypoint straight ahead is passed at speed. One that lies aside by more than a third of the
  // angle is braked for, since the vehicle would curve around it.
  if (isClose && (isLast || angle > angleOnTargetBeforeDeceleration / 3)) return ChangeMoveSpeed(unit, 0);
  if (angle > angleOnTargetBeforeDeceleration) return ChangeMoveSpeed(unit, forwardMovement.minDecelerationSpeed);
  auto factor = stats.movement.moveSpeedMaxFactor;
  // Min keeps a factor that is already lower.
  if (!isLast && IsSharpTurnAhead(unit)) factor = Min(factor, minSpeedPercentForMaxRotationBetweenWaypoint);
  ChangeMoveSpeed(unit, GetMoveMaxSpeed(unit) * factor);
}

void WheeledMovableData::MoveBackward(const MovingUnit& unit, FP angle) const {
  const auto& stats = unit.stats;
  const auto stoppingDistance = GetStoppingDistance(unit.frame, stats);
  const bool isClose =
      stoppingDistance * stoppingDistance >= SquaredDistance(unit.transform.position.XZ(), stats.moveWaypoint);
  // Waypoints on the way are passed even when they lie aside; reversing brakes for the target
  // alone.
  if (isClose && stats.moveWaypoint == stats.moveTarget) return ChangeMoveSpeed(unit, 0);
  const bool isTurning = angle > angleOnTargetBeforeDeceleration;
  ChangeMoveSpeed(unit, isTurning ? -backwardMovement.minDecelerationSpeed
                                  : -(GetMoveMaxSpeed(unit) * stats.movement.moveSpeedMaxFactor));
}

bool WheeledMovableData::IsSharpTurnAhead(const MovingUnit& unit) const {
  const auto* const finder = unit.frame.Get<PathFinder>(unit.entity);
  // A corner needs a waypoint after the current one.
  if (!finder || finder->waypointIndex + 1 >= finder->waypointCount) return false;
  const auto waypoint = finder->Waypoint();
  if (SquaredDistance(unit.transform.position.XZ(), waypoint) >
      kDistanceToWaypointBeforeCheckSteepAngle * kDistanceToWaypointBeforeCheckSteepAngle)
    return false;
  const auto next = finder->waypoints[static_cast<std::size_t>(finder->waypointIndex) + 1];
  // Compares the way the vehicle looks now with the leg behind the waypoint, not with the leg it
  // is on.
  return AngleDegrees(unit.transform.Forward().XZ(), next - waypoint) > angleOnTargetBeforeDeceleration;
}

bool WheeledMovableData::WillStopInNavMeshHole(const MovingUnit& unit) const {
  const auto* const finder = unit.frame.Get<PathFinder>(unit.entity);
  if (!finder || unit.stats.movement.moveSpeed == 0) return false;
  const auto stoppingDistance = GetStoppingDistance(unit.frame, unit.stats);
  // Looks at the one point where braking would end, not at the ground before it. A stopping
  // distance below 1 isn't checked, so a slow vehicle can still creep up to an edge.
  return stoppingDistance >= kStoppingDistanceToNavmeshHole &&
         !NavGround(unit.frame, *this, *finder).Contains(PositionAhead(unit, stoppingDistance).XZ());
}

// Soldiers get out of the way.
bool WheeledMovableData::IsObstacleNear(const MovingUnit& unit, bool forward) const {
  const auto& frame = unit.frame;
  const auto* const rays = frame.Get<SideRaycasts>(unit.entity);
  if (!rays) return false;
  for (const auto& hit :
       PhysicsSystem::Of(frame).Queries().HitsOf(forward ? rays->forwardRaycast : rays->backwardRaycast)) {
    // The vehicle's own body, the fallen and hits from about 3.87 on don't count.
    if (hit.entity == unit.entity || HasFallen(frame, hit) ||
        SquaredDistance(hit.point, unit.transform.position) >= kDistanceToObstacleMaxSqr)
      continue;
    const auto* const movable = frame.Get<Movable>(hit.entity);
    // Whatever has no Movable is an obstacle, and so is a unit whose data isn't found, because the
    // cast gives null for it.
    if (!movable || !dynamic_cast<const HumanMovableData*>(frame.Find(movable->assetMovable))) return true;
  }
  return false;
}

}  // namespace game::simulation
