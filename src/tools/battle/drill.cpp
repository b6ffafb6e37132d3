/*
 * Makes up commands for one player, drawn at random but fitted to the state of the battle. Next is
 * the way in: on the player's own ticks it draws a kind of command by weight and calls its maker.
 * The makers read the frame, gather candidates with Squads and Enemies, choose among them with
 * Pick and return a command, or null if there is nothing to order. They share the random
 * generator, so adding, dropping or reordering a draw changes the commands that follow.
 */
#include "tools/battle/drill.h"

#include <algorithm>

#include "simulation/bot/commands.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/commands.h"
#include "simulation/combat/damageable.h"
#include "simulation/covers/commands.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/commands.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/commands.h"
#include "simulation/scenario/commands.h"
#include "simulation/scenario/tags.h"
#include "simulation/skills/commands.h"
#include "simulation/skills/general.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kTicksBetweenCommands = 10;
// Surrender gives up at this many points or fewer.
constexpr std::int32_t kHopelessVictoryPoints = 40;

// What scenarios call squads and places.
constexpr const char* kGuards = "guards";
constexpr const char* kRaiders = "raiders";
constexpr const char* kLookout = "lookout";
constexpr const char* kParcel = "parcel";

// Capture and Attack leave squads alone that are retreating or under a cover command.
bool IsFree(const Squad& squad) {
  return squad.activeCommand != UnitCommand::Retreat && squad.activeCommand != UnitCommand::InCover;
}

// Gives null only for a list without entries. A list with one empty reference still makes a
// command, and Shell and TakeCover rely on that when they write to the result without a check.
template <class T>
std::unique_ptr<T> Order(std::vector<EntityRef> squads) {
  if (squads.empty()) return nullptr;
  auto command = std::make_unique<T>();
  command->selected = std::move(squads);
  return command;
}

// Returns the base type, so that SteerScenario can keep commands of different types in one array.
template <class T, class Fill>
std::unique_ptr<Command> Make(const Fill& fill) {
  auto command = std::make_unique<T>();
  fill(*command);
  return command;
}

bool HasSquad(const Frame& frame, std::string_view wanted) {
  for (const auto [entity, squad, tag] : frame.Filter<Squad, TutorialStringTag>())
    if (tag.tag == wanted) return true;
  return false;
}

bool HasSpawnPoint(const Frame& frame, std::string_view wanted) {
  for (const auto [entity, point] : frame.Filter<TaggedSpawnPoint>())
    if (point.tag == wanted) return true;
  return false;
}

}  // namespace

// The weight counts in relation to the sum of all weights, so changing one shifts the odds of
// every choice.
struct Drill::Choice {
  std::int32_t weight;
  std::unique_ptr<Command> (Drill::*make)(const Frame& frame);
};

std::unique_ptr<Command> Drill::Next(const Frame& frame) {
  static constexpr Choice kChoices[] = {
      {30, &Drill::Recruit},        {30, &Drill::Capture},       {8, &Drill::Attack},
      {2, &Drill::Shell},           {3, &Drill::Retreat},        {1, &Drill::Stop},
      {3, &Drill::TakeCover},       {3, &Drill::LeaveCover},     {4, &Drill::Deploy},
      {2, &Drill::Repair},          {1, &Drill::Load},           {6, &Drill::Build},
      {1, &Drill::CancelBuilding},  {5, &Drill::UpgradeTier},    {6, &Drill::UseSkill},
      {3, &Drill::UseSquadSkill},   {1, &Drill::MoveRallyPoint}, {1, &Drill::Disband},
      {5, &Drill::RecruitForPoint}, {1, &Drill::CancelTier},     {8, &Drill::RecruitToPlace},
      {3, &Drill::Surrender},       {20, &Drill::SteerScenario},
  };
  // Gives each player its own tick: index 3 acts in frames 3, 13, 23 and so on. An index of 10 or
  // more would never get a turn.
  if (frame.Number() % kTicksBetweenCommands != _player.Index()) return nullptr;
  std::int32_t sum = 0;
  for (const auto& choice : kChoices) sum += choice.weight;
  // The weights add up to 147. A draw of 65 falls to 35 after Recruit, to 5 after Capture and to
  // -3 after Attack, so Attack is made. If that maker returns null, the turn passes without
  // another draw.
  auto drawn = _random.Next(0, sum);
  for (const auto& choice : kChoices)
    if ((drawn -= choice.weight) < 0) return (this->*choice.make)(frame);
  return nullptr;
}

EntityRef Drill::Pick(const std::vector<EntityRef>& entities) {
  // Drawn before the test for an empty list, so each Pick asks the generator once, whatever it is
  // given. An empty list yields an empty reference.
  const auto drawn = _random.Next(0, static_cast<std::int32_t>(entities.size()));
  return entities.empty() ? EntityRef() : entities[static_cast<std::size_t>(drawn)];
}

// Takes the player's own squads, not those of teammates.
template <class Predicate>
std::vector<EntityRef> Drill::Squads(const Frame& frame, Predicate matches) const {
  std::vector<EntityRef> squads;
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>())
    if (owner.value == _player && matches(entity, squad)) squads.push_back(entity);
  return squads;
}

std::vector<EntityRef> Drill::Squads(const Frame& frame) const {
  return Squads(frame, [](EntityRef, const Squad&) { return true; });
}

// Entities without an owner are left out, so a neutral capture point isn't an enemy here; Capture
// gathers its points without that test.
template <class T>
std::vector<EntityRef> Drill::Enemies(const Frame& frame) const {
  std::vector<EntityRef> enemies;
  for (const auto [entity, component, owner] : frame.Filter<T, PlayerComponent>())
    if (owner.value && !ArePlayersInSameTeam(frame, owner.value, _player)) enemies.push_back(entity);
  return enemies;
}

// Draws one of the cards that the player's recruiter holds, and gives null without a recruiter or
// cards. Whether the player can afford the squad isn't looked at.
template <class T>
std::unique_ptr<T> Drill::RecruitBy(const Frame& frame) {
  const auto recruiter = TryGetRecruiterRef(frame, _player);
  if (!recruiter) return nullptr;
  const auto cards = frame.Resolve(frame.Get<Recruiter>(recruiter)->recruitHashIndexes);
  if (cards.Count() == 0) return nullptr;
  auto command = std::make_unique<T>();
  command->creatorRef = recruiter;
  command->squadHash = cards[_random.Next(0, cards.Count())];
  return command;
}

std::unique_ptr<Command> Drill::Recruit(const Frame& frame) { return RecruitBy<RecruitSquadCommand>(frame); }

std::unique_ptr<Command> Drill::RecruitForPoint(const Frame& frame) {
  auto command = RecruitBy<RecruitAndMoveSquadCommand>(frame);
  if (command) command->target = PositionOf(frame, Pick(Enemies<CapturePoint>(frame)));
  return command;
}

// Sends a few squads to a point that isn't the team's.
std::unique_ptr<Command> Drill::Capture(const Frame& frame) {
  std::vector<EntityRef> points;
  for (const auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>())
    if (!ArePlayersInSameTeam(frame, owner.value, _player)) points.push_back(entity);
  auto squads = Squads(frame, [](EntityRef, const Squad& squad) { return IsFree(squad); });
  const auto point = Pick(points);
  if (!point) return nullptr;
  const auto target = PositionOf(frame, point);
  // With two free squads both go; with none, Order below returns null.
  const auto size = std::min(squads.size(), std::size_t{3});
  // Only the nearest squads need to be in order at the front, as the resize below cuts off the
  // rest.
  std::partial_sort(squads.begin(), squads.begin() + static_cast<std::ptrdiff_t>(size), squads.end(),
                    [&](EntityRef a, EntityRef b) {
                      const auto near = SquaredDistance(PositionOf(frame, a), target);
                      const auto far = SquaredDistance(PositionOf(frame, b), target);
                      // Equal distances are decided by entity index, so the choice doesn't depend
                      // on how the sort treats ties.
                      return near != far ? near < far : a.index < b.index;
                    });
  squads.resize(size);
  auto command = Order<MoveCommand>(std::move(squads));
  if (!command) return nullptr;
  command->target = target;
  // True for three draws out of four.
  command->attackAllowed = _random.Next(0, 4) != 0;
  return command;
}

std::unique_ptr<Command> Drill::Attack(const Frame& frame) {
  // One attack in four goes for a building, the others for a unit. All free squads get the same
  // target.
  const auto target = Pick(_random.Next(0, 4) == 0 ? Enemies<Building>(frame) : Enemies<Unit>(frame));
  auto command = Order<AttackUnit>(Squads(frame, [](EntityRef, const Squad& squad) { return IsFree(squad); }));
  if (!command || !target) return nullptr;
  command->unitRef = target;
  return command;
}

std::unique_ptr<Command> Drill::Shell(const Frame& frame) {
  auto command = Order<AttackOnArea>({Pick(Squads(frame))});
  command->area = PositionOf(frame, Pick(Enemies<Unit>(frame)));
  return command;
}

// Below a third of full health: with a maximum of 100, a squad at 33 retreats (99 < 100) and one
// at 34 stays (102).
std::unique_ptr<Command> Drill::Retreat(const Frame& frame) {
  return Order<RetreatCommand>(
      Squads(frame, [](EntityRef, const Squad& squad) { return squad.health * 3 < squad.maxHealth; }));
}

std::unique_ptr<Command> Drill::Stop(const Frame& frame) { return Order<StopCommand>({Pick(Squads(frame))}); }

std::unique_ptr<Command> Drill::TakeCover(const Frame& frame) {
  std::vector<EntityRef> covers;
  // Covers that belong to nobody or to the player's team qualify.
  for (const auto [entity, cover, owner] : frame.Filter<Cover, PlayerComponent>())
    if (!owner.value || ArePlayersInSameTeam(frame, owner.value, _player)) covers.push_back(entity);
  auto command = Order<InCoverCommand>({Pick(Squads(frame))});
  command->coverEntity = Pick(covers);
  return command;
}

std::unique_ptr<Command> Drill::LeaveCover(const Frame& frame) {
  return Order<OutOfCoverCommand>(Squads(frame, [&](EntityRef entity, const Squad&) {
    const auto* const coverable = frame.Get<Coverable>(entity);
    return coverable && coverable->isInCover;
  }));
}

std::unique_ptr<Command> Drill::Deploy(const Frame& frame) {
  // The deployment component sits on units, so the squad's leader is asked for it.
  auto command = Order<SwitchDeploymentModeCommand>(
      Squads(frame, [&](EntityRef, const Squad& squad) { return frame.Has<UnitDeployment>(squad.leader); }));
  // Deploys in two cases out of three and packs up in the third.
  if (command) command->deployed = _random.Next(0, 3) != 0;
  return command;
}

std::unique_ptr<Command> Drill::Repair(const Frame& frame) {
  // Every squad is selected, so the damaged one may be among its own repairers. The target stays
  // empty if no squad is damaged.
  auto command = Order<RepairSquad>(Squads(frame));
  if (command)
    command->targetRef = Pick(Squads(frame, [](EntityRef, const Squad& squad) { return squad.IsDamaged(); }));
  return command;
}

std::unique_ptr<Command> Drill::Load(const Frame& frame) {
  auto command = Order<GatherIntoCarrierCommand>(Squads(frame));
  if (!command) return nullptr;
  // The carrier is drawn from the player's squads too and thus is also among those told to get in.
  command->squadWithCover =
      Pick(Squads(frame, [&](EntityRef entity, const Squad&) { return frame.Has<CoverSquad>(entity); }));
  command->radius = 30;
  return command;
}

std::unique_ptr<Command> Drill::Build(const Frame& frame) {
  const auto* const player = frame.PlayerData<RuntimePlayer>(_player);
  std::vector<EntityRef> sites;
  // The sites of teammates count as well, not just the player's own.
  for (const auto [entity, site, owner] : frame.Filter<ConstructionPoint, PlayerComponent>())
    if (ArePlayersInSameTeam(frame, owner.value, _player)) sites.push_back(entity);
  if (!player || sites.empty()) return nullptr;
  auto command = std::make_unique<ConstructBuildingByIdCommand>();
  command->constructionSiteRef = Pick(sites);
  // Most cards are squads, which can't be built.
  const auto card = _random.Next(0, static_cast<std::int32_t>(player->cards.size()));
  command->buildingIdHashcode = player->cards[static_cast<std::size_t>(card)].idHash;
  return command;
}

std::unique_ptr<Command> Drill::CancelBuilding(const Frame& frame) {
  auto command = std::make_unique<CancelConstructBuildingCommand>();
  // The last unfinished building found wins. With none, the command goes out with its reference
  // unset.
  for (const auto [entity, building, owner] : frame.Filter<Building, PlayerComponent>())
    if (owner.value == _player && !building.isBuilt) command->buildingRef = entity;
  return command;
}

std::unique_ptr<Command> Drill::UpgradeTier(const Frame&) { return std::make_unique<TierUpgradeCommand>(); }

std::unique_ptr<Command> Drill::CancelTier(const Frame&) { return std::make_unique<TierUpgradeCancelCommand>(); }

std::unique_ptr<Command> Drill::UseSkill(const Frame& frame) {
  const auto* const player = frame.PlayerData<RuntimePlayer>(_player);
  if (!player) return nullptr;
  auto command = std::make_unique<ActivateSkillCommand>();
  const auto skill = _random.Next(0, static_cast<std::int32_t>(player->general.skillIds.size()));
  command->skillHashCode = player->general.skillIds[static_cast<std::size_t>(skill)];
  // Drawn even if a unit is aimed at below, because the point serves as targetRef either way.
  const auto point = Pick(Enemies<CapturePoint>(frame));
  const auto target = _random.Next(0, 2) == 0 ? Pick(Enemies<Unit>(frame)) : point;
  // The position is that of an enemy unit or of the point, half and half. Coverage notes capture
  // point effects only if targetRef is a capture point, so a unit there would leave them out.
  command->skillInput = {.position = PositionOf(frame, target), .direction = {1, 0}, .targetRef = point};
  return command;
}

std::unique_ptr<Command> Drill::UseSquadSkill(const Frame& frame) {
  auto command = std::make_unique<ActivateSquadSkillCommand>();
  // The command is returned even if no squad has a skill, with an empty reference.
  command->entityRef =
      Pick(Squads(frame, [&](EntityRef entity, const Squad&) { return frame.Has<SquadSkillApplier>(entity); }));
  return command;
}

std::unique_ptr<Command> Drill::MoveRallyPoint(const Frame& frame) {
  auto command = std::make_unique<SetRallyPointCommand>();
  command->point = PositionOf(frame, Pick(Squads(frame)));
  return command;
}

// Below a tenth of full health: with a maximum of 100, a squad at 9 goes (90 < 100) and one at 10
// stays.
std::unique_ptr<Command> Drill::Disband(const Frame& frame) {
  return Order<DisbandCommand>(
      Squads(frame, [](EntityRef, const Squad& squad) { return squad.health * 10 < squad.maxHealth; }));
}

std::unique_ptr<Command> Drill::RecruitToPlace(const Frame& frame) {
  auto command = RecruitBy<TargetedRecruitSquadCommand>(frame);
  // Aims at one of the player's own squads, whereas RecruitForPoint heads for an enemy point.
  if (command) command->target = PositionOf(frame, Pick(Squads(frame)));
  return command;
}

std::unique_ptr<Command> Drill::Surrender(const Frame& frame) {
  const auto* const team = TryGetTeam(frame, GetPlayerTeamIdx(frame, _player));
  if (!team || team->state.victoryPoints > kHopelessVictoryPoints) return nullptr;
  return std::make_unique<SurrenderCommand>();
}

// Anything that a mission could do, where there may be one.
std::unique_ptr<Command> Drill::SteerScenario(const Frame& frame) {
  const auto* const team = TryGetTeam(frame, GetPlayerTeamIdx(frame, _player));
  // In a battle without a script this choice always comes to nothing, which uses up 20 of 147
  // draws, about one in seven.
  if (!frame.Setup<RuntimeConfig>().IsScripted() || !team) return nullptr;
  const auto own = Pick(Squads(frame));
  const auto enemy = Pick(Enemies<Squad>(frame));
  const bool isOn = _random.Next(0, 2) != 0;
  // Own squads are tagged as guards and enemy ones as raiders. The tag stays with the squad, so
  // the commands below that go by tag depend on an earlier AddTagToSquadCommand or on the
  // scenario's own tags.
  const auto* const tag = isOn ? kGuards : kRaiders;
  // All candidates are built on each call and all but one are thrown away, so the draws made while
  // filling them happen whichever is chosen. An entry is null where its spawn point or tagged
  // squads don't exist, and drawing it gives no command.
  std::unique_ptr<Command> all[] = {
      Make<AddTagToSquadCommand>([&](auto& command) {
        command.Tag = tag;
        command.SquadRef = isOn ? own : enemy;
      }),
      HasSpawnPoint(frame, tag) ? Make<ActivateUnitSpawnPointCommand>([&](auto& command) { command.Tag = tag; })
                                : nullptr,
      Make<ActivateDetectionPropsSpawnPointCommand>([&](auto& command) { command.Tag = kLookout; }),
      Make<DestroyDetectionPropsCommand>([&](auto& command) { command.Tag = kLookout; }),
      Make<MoveSquadWithTagCommand>([&](auto& command) {
        command.Tag = tag;
        command.Target = PositionOf(frame, enemy);
        command.AttackAllowed = true;
      }),
      Make<SetDamagerTagRestrictionCommand>([&](auto& command) {
        command.DamagerTag = isOn ? kGuards : "";
        command.TargetTag = kRaiders;
      }),
      Make<SetInvulnerabilityThresholdCommand>([&](auto& command) {
        command.Entities = {Pick(Enemies<Unit>(frame))};
        // Either half of the health or zero.
        command.HpRatio = FP(isOn) / 2;
      }),
      Make<SetScoresCommand>([&](auto& command) {
        command.TeamIndex = GetPlayerTeamIdx(frame, _player);
        // Takes a quarter of the team's points away: 100 become 75. Repeated use brings the team
        // towards the limit at which Surrender acts.
        command.Scores = team->state.victoryPoints * 3 / 4;
      }),
      Make<TutorialAddResourceCommand>([&](auto& command) {
        command.resourceType = static_cast<std::int32_t>(BattleResourceType::Supply);
        command.amount = 20;
      }),
      Make<ActivateCustomResourcePackageSpawnPoint>([&](auto& command) {
        command.Tag = kParcel;
        command.Supply = 20;
      }),
      Make<FreezeBotLogicCommand>([&](auto& command) { command.freezeBotLogic = isOn; }),
      Make<FreezeVictoryPointsCommand>([&](auto& command) { command.freezeVictoryPoints = isOn; }),
      Make<SetMinSpeedForGroupCommand>([&](auto& command) { command.minSpeedForGroupDisabled = isOn; }),
      HasSquad(frame, kGuards) && HasSquad(frame, kRaiders) ? Make<AttackUnitWithTag>([&](auto& command) {
        command.Tag = kGuards;
        command.EnemyTag = kRaiders;
      })
                                                            : nullptr,
  };
  // An array element isn't moved implicitly on return, and a unique_ptr can't be copied, hence the
  // explicit move.
  return std::move(all[_random.Next(0, static_cast<std::int32_t>(std::size(all)))]);
}

}  // namespace game::simulation
