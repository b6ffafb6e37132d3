/*
 * Keeps a player's squads in groups behind a leader and joins groups that share a purpose. A group
 * exists only through the SquadsGroup components that name the same leader, so a new leader has to
 * be written into each of them. On unpredicted frames whose number divides by 30, squads that have
 * stopped are dropped and leaderless groups repaired, and then at most one pair is merged, which
 * relies on those repairs. The death of a unit in a leading squad is answered at once, outside
 * that rhythm.
 */
#include "simulation/movement/squads_group_systems.h"

#include <array>

#include "platform/lockstep/transform.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/formations.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/movement/squads_group.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kMergeRate = 30;  // ticks
constexpr FP kMergeDistanceOfTargets = 10;
constexpr FP kMergeDistanceOfCenters = 30;
constexpr FP kArrivalDistance = 5;  // Who finds his place taken, or behind a wall, stands beside it.

// The squads of one or two groups, as many as can be arranged.
class Members {
 public:
  // For a single group the same leader is passed twice. Squads beyond the fifteenth are left out,
  // while ReplaceLeader goes through all of them.
  Members(const Frame& frame, EntityRef leader, EntityRef secondLeader) {
    for (const auto [entity, group] : frame.Filter<SquadsGroup>())
      if ((group.leader == leader || group.leader == secondLeader) && _count < _squads.size())
        _squads[_count++] = entity;
  }
  operator std::span<const EntityRef>() const { return {_squads.data(), _count}; }  // NOLINT: stands for them
  const EntityRef* begin() const { return _squads.data(); }
  const EntityRef* end() const { return begin() + _count; }

 private:
  std::array<EntityRef, 15> _squads;
  std::size_t _count = 0;
};

// The mean of the members' places: (0, 0) and (10, 20) give (5, 10). When no member has a
// transform, the leader's own place stands in, or the origin if he has none either.
FPVector2 GetSquadsGroupCenter(const Frame& frame, EntityRef leader) {
  FPVector2 sum;
  std::int32_t count = 0;
  for (const auto [entity, group, transform] : frame.Filter<SquadsGroup, Transform3D>()) {
    if (group.leader != leader) continue;
    sum += transform.position.XZ();
    ++count;
  }
  if (count > 0) return {sum.x / count, sum.y / count};
  const auto* const transform = frame.Get<Transform3D>(leader);
  return transform ? transform->position.XZ() : FPVector2();
}

// Whether two groups do the same and were sent to the same place. Where they fight they may only have met.
bool BelongTogether(const Frame& frame, EntityRef first, EntityRef second) {
  const auto* const squad = frame.Get<Squad>(first);
  const auto* const other = frame.Get<Squad>(second);
  const auto* const unit = GetOfLeader<Unit>(frame, first);
  const auto* const otherUnit = GetOfLeader<Unit>(frame, second);
  // Both limits are inclusive and squared, which spares the roots: centres 18 apart along one axis
  // and 24 along the other give 324 + 576 = 900 and still pass.
  return squad && other && unit && otherUnit && unit->state == otherUnit->state &&
         SquaredDistance(squad->activeCommandPosition.XZ(), other->activeCommandPosition.XZ()) <=
             kMergeDistanceOfTargets * kMergeDistanceOfTargets &&
         SquaredDistance(GetSquadsGroupCenter(frame, first), GetSquadsGroupCenter(frame, second)) <=
             kMergeDistanceOfCenters * kMergeDistanceOfCenters;
}

void ReplaceLeader(Frame& frame, EntityRef oldLeader, EntityRef newLeader) {
  for (auto [entity, group] : frame.Filter<SquadsGroup>())
    if (group.leader == oldLeader) group.leader = newLeader;
}

// All keep the pace of the slowest.
void Join(Frame& frame, EntityRef leader, std::span<const EntityRef> squads) {
  const auto speed = GetMinSpeed(frame, squads);
  for (const auto squad : squads) {
    // Dereferenced unchecked: the squads must come from Members, which lists only entities with
    // this component.
    auto& group = *frame.Get<SquadsGroup>(squad);
    group.leader = leader;
    group.maxSpeed = speed;
  }
}

// Whether the squad is still on the way to where it was sent. Who has dug in stays, whatever he is told.
bool IsOnItsWay(const Frame& frame, const Squad& squad, const Transform3D& transform) {
  using enum UnitCommand;
  const bool isSent =
      squad.activeCommand == MoveDefensive || squad.activeCommand == MoveAggressive || squad.activeCommand == Retreat;
  // At a distance of exactly 5 the squad has already arrived.
  return isSent && !IsSquadDeployed(frame, squad) &&
         Distance(transform.position.XZ(), squad.activeCommandPosition.XZ()) > kArrivalDistance;
}

// Who has fallen or arrived, was sent elsewhere or does something else neither leads the others nor holds them up.
void RegroupWhoStayed(Frame& frame) {
  // All departures are cleared before the second pass reads a leader; in one pass a follower could
  // still find a leader that is about to go.
  for (auto [entity, group, squad, transform] : frame.Filter<SquadsGroup, Squad, Transform3D>())
    if (!IsOnItsWay(frame, squad, transform)) group.leader = {};
  for (const auto [entity, group] : frame.Filter<SquadsGroup>()) {
    const auto leader = group.leader;
    const auto* const ofLeader = frame.Get<SquadsGroup>(leader);
    const bool hasLeader = ofLeader && ofLeader->leader == leader;
    if (!leader || (hasLeader && leader != entity)) continue;  // once for each group
    // When the leader is gone, the first follower met gathers those who still name him. Of 20 such
    // squads 15 get a new leader together, and the other 5 form their own group later in the loop.
    // A group that kept its leader is joined anew too, which brings its speed up to date.
    const Members squads(frame, leader, leader);
    Join(frame, hasLeader ? leader : GetMostPowerfulSquad(frame, squads), squads);
  }
}

void MergeSquadsGroup(Frame& frame, EntityRef first, EntityRef second) {
  const Members squads(frame, first, second);
  // On equal defense the second leads.
  const bool isFirstStronger = GetDefenseOfSquadLeader(frame, second) < GetDefenseOfSquadLeader(frame, first);
  const auto leader = isFirstStronger ? first : second;
  const auto* const squad = frame.Get<Squad>(leader);
  const auto* const group = frame.Get<SquadsGroup>(leader);
  if (!squad || !group) return;

  if (frame.Setup<RuntimeConfig>().MovementCheats.UseCustomFormationCreation) return Join(frame, leader, squads);
  ReplaceLeader(frame, isFirstStronger ? second : first, leader);
  const auto target = TryGetSquadsGroupLeaderTarget(frame, *group).value_or(FPVector2());
  CreateFormation(frame, leader, squads, target);
  // The listed squads get the leader's order again; for MoveDefensive all three flags are false.
  MoveSquads(frame, squads,
             {.target = FPVector3::FromXZ(target),
              .attackAllowed = squad->activeCommand == UnitCommand::MoveAggressive,
              .retreat = squad->activeCommand == UnitCommand::Retreat,
              .inCover = squad->activeCommand == UnitCommand::InCover});
}

}  // namespace

void SquadsGroupSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Number() % kMergeRate != 0) return;
  RegroupWhoStayed(frame);
  // Stops at the first pair, since a merge rewrites the leaders these loops read; a third group
  // waits for the next pass, 30 ticks on. The leaders are passed by value, or ReplaceLeader could
  // change its own arguments.
  for (const auto [entity, group, owner] : frame.Filter<SquadsGroup, PlayerComponent>())
    for (const auto [otherEntity, other, otherOwner] : frame.Filter<SquadsGroup, PlayerComponent>())
      if (owner.value == otherOwner.value && group.leader != other.leader &&
          BelongTogether(frame, group.leader, other.leader))
        return MergeSquadsGroup(frame, group.leader, other.leader);
}

void SquadsGroupSystem::OnUnitDeath(Frame& frame, EntityRef unitRef) {
  const auto* const unit = frame.Get<Unit>(unitRef);
  const auto leader = unit ? unit->squad : EntityRef();
  const auto* const group = frame.Get<SquadsGroup>(leader);
  // Only a squad that names itself leads; a loss in a follower changes nothing here.
  if (!group || group->leader != leader) return;
  // Members and target have to be taken before ReplaceLeader: afterwards the squads name the new
  // leader, so a search for the old one would miss them and the group would no longer point to the
  // one whose destination is wanted.
  const Members squads(frame, leader, leader);
  const auto target = TryGetSquadsGroupLeaderTarget(frame, *group).value_or(FPVector2());
  const auto newLeader = GetMostPowerfulSquad(frame, squads);
  ReplaceLeader(frame, leader, newLeader);
  CreateFormation(frame, newLeader, squads, target);
}

void SquadMovementIdlingTimeSystem::Update(Frame& frame) {
  for (auto [entity, squad, transform, idling] : frame.Filter<Squad, Transform3D, SquadMovementIdlingTime>()) {
    // Compared exactly, so the smallest step resets the time to 0. The place is stored after the
    // comparison, or each squad would seem to stand still.
    idling.seconds = transform.position == idling.previousPosition ? idling.seconds + frame.DeltaTime() : 0;
    idling.previousPosition = transform.position;
  }
}

}  // namespace game::simulation
