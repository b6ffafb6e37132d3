/*
 * Turns an order for several squads into one order for each. MoveSquadsGroup brings the target
 * onto the map and the walkable ground, then sends a single squad directly or lays out places,
 * which travel in each squad's SquadsGroup. Depending on a switch, these are places on the map or
 * offsets from the target. Retreats take the same path, but a squad that has to pack up first gets
 * a component that keeps the order for later.
 */
#include "simulation/movement/movement_controller.h"

#include <algorithm>

#include "platform/lockstep/transform.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/formations.h"
#include "simulation/movement/nav_ground.h"
#include "simulation/movement/own_place.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/signals.h"
#include "simulation/squads/squad_evaluation.h"

namespace game::simulation {
namespace {

constexpr FP kCorrectionRadius = 10;

// Squads that have to pack up first retreat afterwards.
void MoveOrDelay(Frame& frame, EntityRef squad, const MoveOrder& order, bool mustWait) {
  // Waiting matters to retreats alone; other orders go out at once, deployed or not.
  if (order.retreat && mustWait)
    frame.Set(squad, DeployedSquadDelayedRetreat{order.lookDirection, order.target});
  else
    MoveTo(frame, squad, order);
}

// Each squad has its own place around the target.
void CreateFormationAndMove(Frame& frame, std::span<const EntityRef> squads, MoveOrder order) {
  // The places are laid out first, then corrected for the owner of the strongest squad. The loop
  // below reads the result from SquadsGroup.
  CreateCustomFormation(frame, squads, order.target.XZ());
  if (const auto* const owner = frame.Get<PlayerComponent>(GetMostPowerfulSquad(frame, squads)))
    CorrectPlaces(frame, owner->value, squads, order.target.XZ());
  const bool onlyArranges = frame.Setup<RuntimeConfig>().MovementCheats.DisableMovementForCustomFormation;
  for (const auto entity : squads) {
    const auto* const squad = frame.Get<Squad>(entity);
    const auto* const group = frame.Get<SquadsGroup>(entity);
    if (!squad || !group) continue;
    // Here positionOffset is a place on the map and replaces the target. In MoveSquads it is added
    // to the target.
    order.target = FPVector3::FromXZ(group->positionOffset);
    order.lookDirection = FPVector3::FromXZ(group->direction);
    const bool mustWait = IsSquadDeployedOrDeploying(frame, *squad) && !CanDeployedSquadRetreat(frame, *squad);
    if (onlyArranges && !(order.retreat && mustWait)) return;
    MoveOrDelay(frame, entity, order, mustWait);
  }
}

}  // namespace

void MoveSquadsGroup(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order) {
  const auto count = std::ranges::count_if(squads, [](EntityRef squad) { return static_cast<bool>(squad); });
  if (count == 0) return;
  auto corrected = order;
  corrected.target = ClampToMap(frame, order.target);
  // The walkable ground is judged by the first squad. Without a correction the clamped target
  // stays.
  corrected.target = TryCorrectTargetWithNavMesh(frame, squads[0], corrected.target).value_or(corrected.target);
  // A retreat goes on below even for one squad, because the check for deployed squads is there.
  if ((count == 1 || order.inCover) && !order.retreat) {
    const auto only = *std::ranges::find_if(squads, [](EntityRef squad) { return static_cast<bool>(squad); });
    // A squad that is sent alone leaves its group, and with it the group's places and speed.
    frame.Remove<SquadsGroup>(only);
    if (!order.inCover) corrected.target = FindOwnPlace(frame, only, corrected.target);
    for (const auto squad : squads) MoveTo(frame, squad, corrected);
    return;
  }
  // Can still be set for a retreat; other orders into cover have returned above.
  corrected.inCover = false;
  if (frame.Setup<RuntimeConfig>().MovementCheats.UseCustomFormationCreation)
    return CreateFormationAndMove(frame, squads, corrected);
  InitSquadsGroup(frame, squads, corrected.target.XZ());
  MoveSquads(frame, squads, corrected);
}

void MoveSquads(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order) {
  for (const auto entity : squads) {
    const auto* const squad = frame.Get<Squad>(entity);
    const auto* const group = frame.Get<SquadsGroup>(entity);
    // Without a leading squad on the map the group has no one to keep together with, so the order
    // skips this member.
    if (!squad || !group || !frame.Has<Transform3D>(group->leader)) continue;
    auto own = order;
    own.target += FPVector3::FromXZ(TurnedTo(group->direction, group->positionOffset));
    // The common target may be walkable while this squad's own place beside it is not.
    own.target = TryCorrectTargetWithNavMesh(frame, entity, own.target).value_or(own.target);
    own.lookDirection = FPVector3::FromXZ(group->direction);
    MoveOrDelay(
        frame, entity, own,
        IsSquadDeploying(frame, *squad) || (IsSquadDeployed(frame, *squad) && !CanDeployedSquadRetreat(frame, *squad)));
  }
}

void InvokeRetreat(Frame& frame, PlayerRef player, std::span<EntityRef> squads) {
  for (const auto [entity, point, owner, transform] : frame.Filter<RetreatPoint, PlayerComponent, Transform3D>()) {
    if (owner.value != player) continue;
    // Comes before the move because it works on the same span that the order is then given to.
    ValidateSelected(frame, player, squads);
    MoveSquadsGroup(frame, squads, {.target = transform.position, .retreat = true});
    // Told for squads whose retreat is delayed too, not just for those that set off.
    for (const auto squad : squads) frame.Signal(&ISignalOnSquadRetreat::OnSquadRetreat, squad);
    return;
  }
}

std::optional<FPVector3> TryCorrectTargetWithNavMesh(const Frame& frame, EntityRef squad, FPVector3 target) {
  const auto* const movable = GetOfLeader<Movable>(frame, squad);
  const auto* const finder = GetOfLeader<PathFinder>(frame, squad);
  const auto* const data = movable ? frame.Find(movable->assetMovable) : nullptr;
  // The leader stands for the whole squad: his data and his finder choose the mesh. If one is
  // missing, nothing is corrected.
  if (!data || !finder) return {};
  const auto nearest = NavGround(frame, *data, *finder).FindNearest(target.XZ(), kCorrectionRadius);
  // Empty when there is no ground within 10, and also when the target already lies in a cell.
  // Callers then keep the target they had.
  if (!nearest.found || nearest.cell >= 0) return {};
  return FPVector3::FromXZ(nearest.position);
}

}  // namespace game::simulation
