/*
 * Lets a mission change a running battle, mostly by tag: a command turns its text into the string
 * type that squads and places carry, and compares it with theirs. What the two spawning commands
 * create gets the tag of its place, by which later commands order, restrict or remove it, so
 * spawning has to come first. Other commands go by entity, team or resource instead. Each Visit
 * hands over the members under their names; a member not listed there never reaches Fields.
 */
#include "simulation/scenario/commands.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/statistics.h"
#include "simulation/flow/teams.h"
#include "simulation/flow/victory_points.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/scenario/tags.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_lookup.h"
#include "simulation/squads/squad_orders.h"

namespace game::simulation {
namespace {

// A place for allies or enemies belongs to the first player of that side, or to the sender when it has none.
PlayerRef PlayerFor(const Frame& frame, SpawnTeamType type, PlayerRef sender) {
  // Opposite team 1 stands 2, and opposite any other index stands 1: for a sender in team 2 an
  // enemy's place goes to the first filled slot of team 1. The sender is passed over, so he gets
  // an ally's place only when no teammate is there.
  if (type != SpawnTeamType::Ally && type != SpawnTeamType::Enemy) return sender;
  const std::int32_t ownTeam = GetPlayerTeamIdx(frame, sender);
  const auto* const team = TryGetTeam(frame, type == SpawnTeamType::Ally ? ownTeam : ownTeam == 1 ? 2 : 1);
  if (team)
    for (const auto& slot : team->slots)
      if (slot.filled && slot.player && slot.player != sender) return slot.player;
  return sender;
}

void CountCreatedSquad(Frame& frame, EntityRef squad, PlayerRef player) {
  // Goes from the squad's data through its id to the player's recruits, and on to the recruit's
  // config. If a step finds nothing, the squad is left out of the statistics without notice.
  const auto* const data = SquadDataOf(frame, squad);
  const auto* const recruiter = TryGetRecruiter(frame, player);
  if (!data || !recruiter) return;
  const auto* const recruit = frame.Resolve(recruiter->recruits).Find(data->metaConnector.idHashcode);
  if (const auto* const config = recruit ? frame.Find(*recruit) : nullptr)
    ProcessSquadCreatedStatistics(frame, squad, player, *config);
}

std::string SpawnPointTags(const Frame& frame) {
  std::string tags;
  // Filters as the search does, so the message lists just the places that could have been found.
  for (const auto [entity, point, transform] : frame.Filter<TaggedSpawnPoint, Transform3D>())
    tags += std::string(point.tag) + "; ";
  return tags;
}

}  // namespace

void ActivateUnitSpawnPointCommand::Execute(Frame& frame, PlayerRef player) {
  const QString30 tag(Tag);
  for (const auto [entity, point, transform] : frame.Filter<TaggedSpawnPoint, Transform3D>()) {
    if (point.tag != tag) continue;
    frame.Log(Severity::Info, Format("Unit spawn point found with tag: {0}", Tag));
    const auto owner = PlayerFor(frame, point.TeamType, player);
    const auto squad = InstantiateUnitSquad(frame, point.squadAsset,
                                            {.player = owner,
                                             .position = transform.position,
                                             .rotation = transform.rotation,
                                             .destination = transform.position});
    // The place was found, so a failed creation ends here without the message about a missing tag.
    if (!squad) return;
    frame.Set(squad, TutorialStringTag{tag});
    frame.Set(squad, LastCheckedSquadPosition{});
    if (point.TeamType != SpawnTeamType::Neutral) return CountCreatedSquad(frame, squad, owner);
    // PlayerFor gives a neutral place to the sender, so the squad is created as his and loses its
    // owner and team only now. It isn't counted in his statistics.
    frame.Set(squad, TeamComponent{});
    frame.Set(squad, PlayerComponent{});
    return;
  }
  frame.Log(Severity::Error,
            Format("No unit spawn point found with tag: {0}. Current tags: {1}", Tag, SpawnPointTags(frame)));
}

void ActivateDetectionPropsSpawnPointCommand::Execute(Frame& frame, PlayerRef player) {
  const QString30 wanted(Tag);
  // Each matching place gets a prop, and running the command again adds more. The prop isn't given
  // PropsForDetectionSpawnPoint, so this search doesn't take it for a place, although it has the
  // other components.
  for (const auto [entity, point, tag, transform, view] :
       frame.Filter<PropsForDetectionSpawnPoint, TutorialStringTag, Transform3D, ViewRange>()) {
    if (tag.tag != wanted) continue;
    const auto prop = frame.Create();
    frame.Set(prop, PropsForDetection{});
    frame.Set(prop, transform);
    frame.Set(prop, view);
    // DestroyDetectionPropsCommand finds the prop by this tag.
    frame.Set(prop, tag);
    frame.Set(prop, PlayerComponent{player});
    frame.Set(prop, TeamComponent{GetPlayerTeamIdx(frame, player)});
  }
}

void DestroyDetectionPropsCommand::Execute(Frame& frame, PlayerRef) {
  const QString30 wanted(Tag);
  for (const auto [entity, prop, tag] : frame.Filter<PropsForDetection, TutorialStringTag>())
    if (tag.tag == wanted) frame.Destroy(entity);
}

void AddTagToSquadCommand::Execute(Frame& frame, PlayerRef) {
  // A squad that has gone in the meantime is passed over without a log entry.
  if (frame.IsValid(SquadRef)) frame.Set(SquadRef, TutorialStringTag{QString30(Tag)});
}

void AttackUnitWithTag::Execute(Frame& frame, PlayerRef) {
  const QString30 wanted(Tag);
  const QString30 enemy(EnemyTag);
  EntityRef attacker;
  EntityRef target;
  // One pass looks for both and stops when it has them. Until then a later squad with Tag replaces
  // an earlier one: in the order A1, A2, enemy the attacker is A2; in the order enemy, A1, A2 it
  // is A1. With equal tags the first branch takes every such squad, and no target is found.
  for (const auto [entity, squad, tag] : frame.Filter<Squad, TutorialStringTag>()) {
    if (tag.tag == wanted) {
      attacker = entity;
      if (target) break;
    } else if (tag.tag == enemy) {
      const auto units = frame.Resolve(squad.units);
      // The order aims at a single unit; an enemy squad without valid units is skipped and the
      // search goes on.
      const auto unit = std::find_if(units.begin(), units.end(), [&](EntityRef one) { return frame.IsValid(one); });
      if (unit != units.end()) target = *unit;
      if (attacker) break;
    }
  }
  if (!attacker)
    frame.Log(Severity::Error, Format("The squad with tag {0} was not found", Tag));
  else if (!target)
    frame.Log(Severity::Error, Format("The enemy unit with tag {0} was not found", EnemyTag));
  else
    AttackTargetCommand(frame, attacker, target);
}

void MoveSquadWithTagCommand::Execute(Frame& frame, PlayerRef) {
  const QString30 wanted(Tag);
  // Each squad gets its own order, as a group of one, and looks the way it has to go: from (10, 0,
  // 0) to (40, 0, 20) the direction is (30, 0, 20), not normalized here.
  for (const auto [entity, squad, transform, tag] : frame.Filter<Squad, Transform3D, TutorialStringTag>())
    if (tag.tag == wanted)
      MoveSquadsGroup(frame, {&entity, 1},
                      {.target = Target, .lookDirection = Target - transform.position, .attackAllowed = AttackAllowed});
}

void SetDamagerTagRestrictionCommand::Execute(Frame& frame, PlayerRef) {
  const QString30 wanted(TargetTag);
  for (const auto [entity, squad, tag] : frame.Filter<Squad, TutorialStringTag>()) {
    if (tag.tag != wanted) continue;
    // Written to the units the squad has now, replacing the restriction they had.
    for (const auto unit : frame.Resolve(squad.units))
      if (auto* const damageable = frame.Get<Damageable>(unit)) damageable->canBeDamagedBy = QString30(DamagerTag);
  }
}

void SetInvulnerabilityThresholdCommand::Execute(Frame& frame, PlayerRef) {
  for (const auto entity : Entities)
    if (auto* const damageable = frame.Get<Damageable>(entity)) damageable->hpThresholdWhenBecomeInvulnerable = HpRatio;
}

void SetScoresCommand::Execute(Frame& frame, PlayerRef) {
  auto* const team = TryGetTeam(frame, TeamIndex);
  if (!team) return;
  // The points are replaced, not added to, and must be in place before the team is handed on.
  team->state.victoryPoints = Scores;
  ProcessChangedPoints(frame, *team);
}

bool TutorialAddResourceCommand::CanExecute(const Frame& frame) const {
  return frame.Setup<RuntimeConfig>().isNewTutorial && ScenarioCommand::CanExecute(frame);
}

void TutorialAddResourceCommand::Execute(Frame& frame, PlayerRef player) {
  // The number is cast unchecked and may name no resource at all; everything but the two kinds
  // below is ignored silently.
  const auto type = static_cast<BattleResourceType>(resourceType);
  if (type == BattleResourceType::Supply || type == BattleResourceType::Battlepoints)
    TryAddResource(frame, player, type, amount, false);
}

void ActivateUnitSpawnPointCommand::Visit(Fields& fields) { fields("Tag", Tag); }
void ActivateDetectionPropsSpawnPointCommand::Visit(Fields& fields) { fields("Tag", Tag); }
void DestroyDetectionPropsCommand::Visit(Fields& fields) { fields("Tag", Tag); }
void AddTagToSquadCommand::Visit(Fields& fields) {
  fields("Tag", Tag);
  fields("SquadRef", SquadRef);
}
void AttackUnitWithTag::Visit(Fields& fields) {
  fields("Tag", Tag);
  fields("EnemyTag", EnemyTag);
}
void MoveSquadWithTagCommand::Visit(Fields& fields) {
  fields("Tag", Tag);
  fields("Target", Target);
  fields("AttackAllowed", AttackAllowed);
}
void SetDamagerTagRestrictionCommand::Visit(Fields& fields) {
  fields("DamagerTag", DamagerTag);
  fields("TargetTag", TargetTag);
}
void SetInvulnerabilityThresholdCommand::Visit(Fields& fields) {
  fields("Entities", Entities);
  fields("HpRatio", HpRatio);
}
void SetScoresCommand::Visit(Fields& fields) {
  fields("TeamIndex", TeamIndex);
  fields("Scores", Scores);
}
void TutorialAddResourceCommand::Visit(Fields& fields) {
  fields("resourceType", resourceType);
  fields("amount", amount);
}

}  // namespace game::simulation
