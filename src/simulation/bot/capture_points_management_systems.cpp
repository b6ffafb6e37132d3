/*
 * Sends the squads of bots to capture points, with one decision per bot each time its own timer
 * runs out. Update walks the bot's ordered list of points and stops at the first entry that
 * TryServe can serve; failing that, it may fall back to one random enemy point. TryServe checks
 * conditions, point and squads, and Send gives the move order and records the task. Later passes
 * read that task through IsPointBusy to leave the point alone. The list of squads lives in storage
 * that belongs to the manager, so OnAdded must allocate it before Update resolves it.
 */
#include "simulation/bot/capture_points_management_systems.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/prototype.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/economy/capture_points.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/squad.h"

namespace game::simulation {
namespace {

// The first point that has this name for the player's team, if it is in this state.
EntityRef FindCapturePoint(const Frame& frame, PlayerRef player, CapturePointId id, CaptureExtendedState state) {
  // Each point carries one id per side. A player with team index 1 is matched by idForFirstPlayer,
  // a player with any other index by idForSecondPlayer.
  const bool isFirst = GetPlayerTeamIdx(frame, player) == 1;
  for (const auto [entity, point, owner, team] : frame.Filter<CapturePoint, PlayerComponent, TeamComponent>())
    if ((isFirst ? point.idForFirstPlayer : point.idForSecondPlayer) == id &&
        GetExtendedCaptureState(frame, point, owner.value, player) == state)
      return entity;
  return {};
}

bool IsCapturable(const Frame& frame, EntityRef point) {
  // A point without a BuffList counts as not capturable.
  const auto* const buffs = frame.Get<BuffList>(point);
  return buffs && !IsEffectApplied(frame, buffs->timedBuffs, EffectType::Uncapturable);
}

// Whether the team has already sent a squad there.
bool IsPointBusy(const Frame& frame, PlayerRef player, EntityRef point) {
  // A dead squad doesn't count even if its task still names the point, so the point can be served
  // again once its squad is lost.
  for (const auto [entity, squad, ai, owner] : frame.Filter<Squad, UnitAI, PlayerComponent>())
    if (squad.isAlive && ai.task.type == AITaskType::CapturePoint && ai.task.target == point &&
        ArePlayersInSameTeam(frame, owner.value, player))
      return true;
  return false;
}

// Its own squads, and those of the team's other bots. People lead theirs themselves.
bool MaySend(const Frame& frame, PlayerRef player, PlayerRef owner) {
  if (owner == player) return true;
  // The component alone isn't enough: isBot can be false on it, and then nobody but the owner may
  // send those squads.
  const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, owner));
  return bot && bot->isBot && ArePlayersInSameTeam(frame, owner, player);
}

void Send(Frame& frame, List<EntityRef> squads, EntityRef point, CaptureExtendedState state) {
  // A point without a transform gives no move order, but the squads still get their tasks below.
  if (const auto* const transform = frame.Get<Transform3D>(point))
    MoveSquadsGroup(frame, std::span(squads.begin(), squads.end()),
                    {.target = transform->position, .attackAllowed = true});
  for (const auto squad : squads)
    if (auto* const task = BeginTask(frame, squad)) {
      task->type = AITaskType::CapturePoint;
      task->target = point;
      // The meaning of value depends on the type of task: here it is the wanted capture state,
      // while for HoldRegion it is the index of a region.
      task->value = static_cast<std::int32_t>(state);
    }
}

EntityRef GetFirstFreeSquad(const Frame& frame, PlayerRef player) {
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>())
    if (owner.value == player && squad.isAlive && HasNoTask(frame, entity)) return entity;
  return {};
}

// Draws a random number even when there is no such point.
EntityRef GetRandomCapturePointWithState(Frame& frame, PlayerRef player, CaptureExtendedState state) {
  std::int32_t count = 0;
  for (const auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>())
    count += GetExtendedCaptureState(frame, point, owner.value, player) == state;
  // A draw of 0.5 with four matching points gives 2, so the countdown below passes two of them and
  // returns the third.
  auto chosen = (frame.Rng().Next() * count).ToInt();
  // The state is compared before the countdown, so points in another state don't use up a step.
  for (const auto [entity, point, owner] : frame.Filter<CapturePoint, PlayerComponent>())
    if (GetExtendedCaptureState(frame, point, owner.value, player) == state && chosen-- == 0) return entity;
  return {};
}

void AttackRandomPoint(Frame& frame, PlayerRef player, List<EntityRef> squads) {
  // The squad is looked for before the point, so a bot with no free squad draws no random number.
  const auto squad = GetFirstFreeSquad(frame, player);
  if (!squad) return;
  const auto point = GetRandomCapturePointWithState(frame, player, CaptureExtendedState::EnemyCaptured);
  if (!point) return;
  // The list is a handle to the manager's storage and may still hold squads gathered for an entry
  // that failed.
  squads.Clear();
  squads.Add(squad);
  Send(frame, squads, point, CaptureExtendedState::EnemyCaptured);
}

}  // namespace

void CapturePointsManagementSystemAdd::OnAdded(Frame& frame, EntityRef, CapturePointsManager& manager) {
  frame.Allocate(manager.units);
}

void CapturePointsManagementSystem::Update(Frame& frame) {
  if (frame.Globals<Globals>().freezeBotLogic) return;
  for (auto [entity, manager, bot, owner] : frame.Filter<CapturePointsManager, Bot, PlayerComponent>()) {
    if (!bot.isBot) continue;
    // From zero, with a rate of 1 and a step of 0.25, four updates only count and the fifth one
    // acts.
    if (manager.updateRateTimer < manager.updateRate) {
      manager.updateRateTimer += frame.DeltaTime();
      continue;
    }
    manager.updateRateTimer = 0;
    const auto* const order = frame.Find(manager.pointsOrderData);
    const auto squads = frame.Resolve(manager.units);
    const auto player = owner.value;
    // This predicate also acts: when it returns true, the squads are already on their way. none_of
    // stops at the first true, so at most one entry is served in a pass and earlier entries take
    // priority.
    const auto serves = [&](const CapturePointOrderInfo& entry) { return TryServe(frame, player, entry, squads); };
    if ((!order || std::ranges::none_of(order->pointsOrder, serves)) && !manager.blockNonSceneryBehaviour)
      AttackRandomPoint(frame, player, squads);
  }
}

bool CapturePointsManagementSystem::TryServe(Frame& frame, PlayerRef player, const CapturePointOrderInfo& entry,
                                             List<EntityRef> squads) {
  if (!CheckNeed(frame, entry.conditions, NeedMode::All, player)) return false;
  const auto point = FindCapturePoint(frame, player, entry.pointId, entry.state);
  if (!IsCapturable(frame, point) || IsPointBusy(frame, player, point) ||
      !TryGetUnitsToCapture(frame, player, entry, squads))
    return false;
  Send(frame, squads, point, entry.state);
  return true;
}

bool CapturePointsManagementSystem::TryGetUnitsToCapture(Frame& frame, PlayerRef player,
                                                         const CapturePointOrderInfo& entry, List<EntityRef> squads) {
  const auto& wanted = entry.squadsInfo;
  // Each number starts as the amount that the entry at the same index wants and drops by one for
  // each squad taken.
  _missing.resize(wanted.size());
  std::ranges::transform(wanted, _missing.begin(), &CapturePointsOrderData::SquadToCapture::amount);
  // Entries of one kind of squad are enough as soon as one of them is.
  const auto hasEnoughOf = [&](AssetRef<EntityPrototype> kind) {
    for (std::size_t i = 0; i < wanted.size(); ++i)
      if (wanted[i].squadAsset == kind && _missing[i] < 1) return true;
    return false;
  };
  const auto isNeeded = [&](std::size_t i, const Squad& squad) {
    // The wanted kind is named by a prototype, while a live squad knows its assetConf, so the two
    // are compared through the prototype's Squad component. An asset that isn't found, or has no
    // such component, matches nothing.
    const auto* const prototype = frame.Find(wanted[i].squadAsset);
    const auto* const kind = prototype ? prototype->Get<Squad>() : nullptr;
    return kind && kind->assetConf == squad.assetConf && !hasEnoughOf(wanted[i].squadAsset);
  };

  squads.Clear();
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    if (!squad.isAlive || !HasNoTask(frame, entity) || !MaySend(frame, player, owner.value)) continue;
    // The break lets a squad fill one entry at most. If two squads of a kind are wanted and three
    // are free, the third finds nothing that needs it and stays free.
    for (std::size_t i = 0; i < wanted.size(); ++i) {
      if (!isNeeded(i, squad)) continue;
      squads.Add(entity);
      --_missing[i];
      break;
    }
  }
  // On failure the list is left partly filled. The caller sends nothing then, and the next attempt
  // clears it.
  return std::ranges::all_of(_missing, [](std::int32_t count) { return count == 0; });
}

}  // namespace game::simulation
