/*
 * Carries out the orders of a player. Orders to squads first pass the selection through
 * ValidateSelected and then act on what is left, one by one or as a group. Orders to recruit go
 * through Recruit, which checks who owns the creator, makes the squad and raises the event. Each
 * Execute checks what the command refers to before it changes anything, and does nothing if that
 * does not hold. The Visit methods hand the fields of a command to a visitor by name.
 */
#include "simulation/squads/commands.h"

#include <algorithm>
#include <ranges>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_behaviour.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/movement/position_utils.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/events.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/hits.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

// Calls back for each squad that the player may order, the last one first.
template <class Order>
void ForEachOwn(const Frame& frame, PlayerRef player, std::vector<EntityRef>& selected, const Order& order) {
  // Changes the caller's list. Entries may be empty afterwards, which is why they are checked
  // again below.
  ValidateSelected(frame, player, selected);
  for (const auto squad : std::views::reverse(selected))
    if (squad) order(squad);
}

// The player's squads of which a unit stands near the place, outside of covers.
std::vector<EntityRef> FindSquadsAround(const Frame& frame, PlayerRef player, FPVector3 place, FP radius) {
  // Distance is measured to single units, so one near unit brings in its whole squad. The search
  // in the list keeps a squad with several near units from being added twice. The order is that in
  // which the filter meets the units, and it decides who gets a place when there are too few.
  std::vector<EntityRef> squads;
  for (const auto [entity, movable, unit, transform, owner] :
       frame.Filter<Movable, Unit, Transform3D, PlayerComponent>()) {
    const auto* const coverable = frame.Get<Coverable>(unit.squad);
    if (owner.value == player && coverable && !coverable->isInCover &&
        SquaredDistance(place, transform.position) <= radius * radius &&
        std::ranges::find(squads, unit.squad) == squads.end())
      squads.push_back(unit.squad);
  }
  return squads;
}

// Squads of an ally that ride in this one get out.
void LetAlliesOut(Frame& frame, EntityRef carrier, PlayerRef player) {
  for (const auto unit : frame.Resolve(frame.Get<Squad>(carrier)->units)) {
    const auto* const cover = frame.Get<Cover>(unit);
    const auto riders = cover ? frame.Resolve(cover->squad) : List<EntityRef>();
    // Runs backwards, so that a squad that gets out and leaves the list does not shift those still
    // to come. The player's own riders are not told to get out.
    for (auto i = riders.Count(); i-- > 0;)
      if (const auto* const squad = frame.Get<Squad>(riders[i]); squad && OwnerOf(frame, riders[i]) != player)
        PassiveAIAction_OutOfCover().Update(frame, squad->leader);
  }
}

// The squad follows its curves to where it was recruited, if it has any.
void BeginToAppear(Frame& frame, EntityRef entity) {
  const auto* const data = SquadDataOf(frame, entity);
  // Squads without such data simply stand where they were recruited.
  if (!data || !data->delayedAppearingDataRef) return;
  const auto units = frame.Resolve(frame.Get<Squad>(entity)->units);
  // The units must have been placed already: where they stand now becomes the point they are to
  // reach.
  for (std::int32_t i = 0; i < units.Count(); ++i)
    frame.Set(units[i], DelayedAppearingUnit{.targetPoint = frame.Get<Transform3D>(units[i])->position, .index = i});
  frame.Set(entity, DelayedAppearingSquad{});
}

EntityRef Recruit(Frame& frame, const Recruitment& recruitment) {
  const auto creator = recruitment.creator;
  // The creator comes from the command, so it has to exist and belong to the player who gave the
  // order. Otherwise nothing is recruited and no event is raised.
  const auto* const owner = frame.IsValid(creator) ? frame.Get<PlayerComponent>(creator) : nullptr;
  if (!owner || owner->value != recruitment.player) return {};
  const auto squad = TryRecruitUnit(frame, recruitment);
  if (!squad) return {};
  // Only a targeted recruitment sets a spawn point, so all others skip the appearing.
  if (recruitment.spawnPoint) BeginToAppear(frame, squad);
  frame.Raise<EventOnSquadRecruited>(recruitment.player, squad);
  return squad;
}

bool IsTargetedSpawn(const Frame& frame, const TargetedRecruitSquadCommand& command) {
  // Follows the references from the recruiter through its recruit and config to the description.
  // If any link is missing, the answer is no. The recruiter's own list decides, so a hash that it
  // does not offer is refused.
  const auto* const recruiter = frame.Get<Recruiter>(command.creatorRef);
  const auto* const recruit = recruiter ? frame.Resolve(recruiter->recruits).Find(command.squadHash) : nullptr;
  const auto* const config = recruit ? frame.Find(*recruit) : nullptr;
  const auto* const description = config ? frame.Find(config->info.descriptionAsset) : nullptr;
  return description && description->isTargetedSpawn;
}

}  // namespace

void AttackOnArea::Execute(Frame& frame, PlayerRef player) {
  ForEachOwn(frame, player, selected,
             [&](EntityRef squad) { AttackOnAreaCommand(frame, squad, ClampToMap(frame, area)); });
}

void AttackUnit::Execute(Frame& frame, PlayerRef player) {
  // Checked once for all squads, before the selection is touched.
  if (!IsValidTarget(frame, unitRef)) return;
  ForEachOwn(frame, player, selected, [&](EntityRef squad) { AttackTargetCommand(frame, squad, unitRef); });
}

void MoveCommand::Execute(Frame& frame, PlayerRef player) {
  // The squads go over in one call, not one by one, so that they can be moved as a group.
  ValidateSelected(frame, player, selected);
  MoveSquadsGroup(frame, selected, {.target = target, .lookDirection = lookDirection, .attackAllowed = attackAllowed});
}

void StopCommand::Execute(Frame& frame, PlayerRef player) {
  ForEachOwn(frame, player, selected, [&](EntityRef squad) {
    // Removed separately, so that a retreat still pending does not follow the stop.
    frame.Remove<DeployedSquadDelayedRetreat>(squad);
    CancelCurrentCommand(frame, squad);
  });
}

void RetreatCommand::Execute(Frame& frame, PlayerRef player) { InvokeRetreat(frame, player, selected); }

void DisbandCommand::Execute(Frame& frame, PlayerRef player) {
  ForEachOwn(frame, player, selected, [&](EntityRef squad) {
    // The order matters: LetAlliesOut reads the units of the squad, so it has to run before the
    // squad is disbanded.
    frame.Get<Squad>(squad)->activeCommand = UnitCommand::Stop;
    LetAlliesOut(frame, squad, player);
    Disband(frame, squad);
  });
}

void GatherIntoCarrierCommand::Execute(Frame& frame, PlayerRef player) {
  const auto* const carrier = frame.IsValid(squadWithCover) ? frame.Get<Squad>(squadWithCover) : nullptr;
  const auto* const transform = frame.Get<Transform3D>(squadWithCover);
  const auto units = carrier ? frame.Resolve(carrier->units) : List<EntityRef>();
  // The first unit stands for the whole carrier: its cover gives the capacity, and the squads are
  // sent to it. A carrier without units gives no cover and ends the command below.
  const auto* const cover = units.Count() > 0 ? frame.Get<Cover>(units[0]) : nullptr;
  const auto* const owner = frame.Get<PlayerComponent>(squadWithCover);
  // The carrier may belong to an ally, but the squads that are gathered are the player's own.
  if (!transform || !cover || !owner || !ArePlayersInSameTeam(frame, player, owner->value)) return;
  // The radius comes from the command and is squared later. The upper limit keeps the square from
  // overflowing, and the lower one keeps a negative radius from matching: -5 squared would count
  // as 5. With extents of 64 the limit is 256.
  const auto widest = GetMapSize(frame).extents.x * 4;
  auto squads = FindSquadsAround(frame, player, transform->position, Clamp(radius, 0, widest));
  // With a capacity of 3 and 1 squad inside, 2 places are free, so of 5 squads found the first 2
  // go. The lower bound of 0 matters because a negative number would become a huge size.
  const auto free = std::max(cover->squadCapacity - frame.Resolve(cover->squad).Count(), 0);
  // Taking the smaller size means that resize only shortens the list and never fills it up with
  // empty entries.
  squads.resize(std::min(squads.size(), static_cast<std::size_t>(free)));
  MoveToCover(frame, player, squads, units[0]);
  // Raised even if no squad was found or no place was free.
  frame.Raise<EventOnGatherIntoCarrierCalled>(squadWithCover);
}

void RecruitSquadCommand::Execute(Frame& frame, PlayerRef player) {
  Recruit(frame, {.player = player, .creator = creatorRef, .squadHash = squadHash});
}

void RecruitAndMoveSquadCommand::Execute(Frame& frame, PlayerRef player) {
  // Recruit has raised its own event by the time the second one follows, so a success raises both.
  // If it fails, there is neither a move nor an event.
  const auto squad = Recruit(frame, {.player = player, .creator = creatorRef, .squadHash = squadHash});
  if (!squad) return;
  // A group of one, so that the new squad moves by the same rules as selected ones.
  MoveSquadsGroup(frame, {&squad, 1},
                  {.target = target, .lookDirection = lookDirection, .attackAllowed = attackAllowed});
  frame.Raise<EventOnSquadRecruitedAndMoved>(player, squad, ClampToMap(frame, target));
}

void TargetedRecruitSquadCommand::Execute(Frame& frame, PlayerRef player) {
  // Tests the target as it was sent, before it is clamped: a place outside the map is refused, not
  // moved to the edge. The data must also allow a targeted spawn, and the place must not lie in an
  // enemy base.
  if (!IsTargetedSpawn(frame, *this) || !GetMapSize(frame).Contains(target.XZ()) ||
      IsInEnemyBase(frame, player, target.XZ()))
    return;
  Recruit(frame,
          {.player = player, .creator = creatorRef, .squadHash = squadHash, .spawnPoint = ClampToMap(frame, target)});
}

void SetRallyPointCommand::Execute(Frame& frame, PlayerRef player) {
  // All recruiters of the player share one rally point, and each raises an event of its own.
  for (auto [entity, owner, recruiter] : frame.Filter<PlayerComponent, Recruiter>()) {
    if (owner.value != player) continue;
    recruiter.rallyPoint = ClampToMap(frame, point);
    frame.Raise<EventOnRallyPointSet>(entity);
  }
}

// Commands with a selection call this first and then add their own fields.
void AbstractUnitsCommand::Visit(Fields& fields) { fields("selected", selected); }

void AttackOnArea::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("area", area);
}

void AttackUnit::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("unitRef", unitRef);
}

void MoveCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("target", target);
  fields("lookDirection", lookDirection);
  fields("attackAllowed", attackAllowed);
}

void GatherIntoCarrierCommand::Visit(Fields& fields) {
  AbstractUnitsCommand::Visit(fields);
  fields("squadWithCover", squadWithCover);
  fields("radius", radius);
}

// Has no selection to hand over, only its own fields.
void RecruitSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
}

// The player is not among the fields: Execute gets it as an argument.
void RecruitAndMoveSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
  fields("target", target);
  fields("lookDirection", lookDirection);
  fields("attackAllowed", attackAllowed);
}

// No spawn point is handed over under that name: Execute makes it from the target.
void TargetedRecruitSquadCommand::Visit(Fields& fields) {
  fields("creatorRef", creatorRef);
  fields("squadHash", squadHash);
  fields("target", target);
}

void SetRallyPointCommand::Visit(Fields& fields) { fields("point", point); }

}  // namespace game::simulation
