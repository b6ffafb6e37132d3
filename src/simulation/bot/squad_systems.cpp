/*
 * Moves bots' squads outside their regular orders, in two independent systems that run every so
 * many ticks and skip predicted frames. One sends badly hurt infantry to the player's retreat
 * point, with a health limit that is stored on the squad as a component when first needed. The
 * other compares the enemy's strength with the bot's own in a squad's region and sends the squad
 * to a house nearby. The OccupyHouse task marks such a squad, so that a later pass can recognise
 * it and call it back.
 */
#include "simulation/bot/squad_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/influence_map.h"
#include "simulation/covers/cover_systems.h"
#include "simulation/flow/teams.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/movement/own_place.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// In ticks
constexpr std::int32_t kRetreatPeriod = 50;
// Three times the retreat period, so each tick that checks covers checks retreats too.
constexpr std::int32_t kCoverPeriod = 150;

bool IsInfantry(const Frame& frame, const Squad& squad) {
  const auto* const data = frame.Find(squad.assetConf);
  return data && IsInfantry(data->UnitType);
}

// Drawn once for each squad.
FP GetRetreatHealth(Frame& frame, EntityRef squad, const BotRetreatSettings& settings) {
  // Looking here first keeps the drawn limit stable. A new draw at each check would sooner or
  // later hit a high value and make the squad retreat early.
  if (const auto* const known = frame.Get<BotSquadRetreatHealth>(squad)) return known->value;
  const auto percent = frame.Rng().NextInclusive(settings.retreatMinHealth, settings.retreatMaxHealth);
  frame.Set(squad, BotSquadRetreatHealth{percent / 100});
  return percent / 100;
}

// The first point of the player that is found counts; without one the result is the zero vector.
FPVector3 GetRetreatPosition(const Frame& frame, PlayerRef player) {
  for (const auto [entity, point, owner, transform] : frame.Filter<RetreatPoint, PlayerComponent, Transform3D>())
    if (owner.value == player) return transform.position;
  return {};
}

void RetreatDamagedSquads(Frame& frame, const Bot& bot, PlayerRef player) {
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    if (owner.value != player || !squad.isAlive || !IsInfantry(frame, squad)) continue;
    const auto threshold = GetRetreatHealth(frame, entity, bot.retreatSettings);
    // A limit of zero or less means the squad doesn't retreat. With a limit of 0.3 and a maximum
    // of 200, a squad retreats at 60 health and stays at 61. Nothing marks a squad as retreating,
    // so the order is repeated at each check while its health stays that low.
    if (threshold <= 0 || threshold * squad.maxHealth < squad.health) continue;
    const auto home = GetRetreatPosition(frame, player);
    const auto target = TryCorrectTargetWithNavMesh(frame, entity, home).value_or(home);
    MoveTo(frame, entity, {.target = FindOwnPlace(frame, entity, target), .retreat = true});
  }
}

// A house with room in the region or beside it.
EntityRef TryGetValidCoverInRegion(const Frame& frame, PlayerRef player, std::int32_t region) {
  // Takes the first house that fits, not the nearest. It must belong to nobody or to the player's
  // team, and lie at most one region away.
  for (const auto [entity, cover, owner, transform] :
       frame.Filter<Cover, PlayerComponent, Transform3D>(Without<Unit>())) {
    const auto itsRegion = FromPositionToArrayIndex(frame, transform.position);
    if (!cover.isIgnoredByAI && (!owner.value || ArePlayersInSameTeam(frame, owner.value, player)) &&
        IsRegion(itsRegion) && GetRegionDistance(itsRegion, region) <= 1 && !IsFull(frame, cover))
      return entity;
  }
  return {};
}

void CallBack(Frame& frame, EntityRef squad, std::int32_t region) {
  // The squad must have a UnitAI, which the caller has checked. Clearing the task makes the squad
  // free for other tasks again.
  frame.Get<UnitAI>(squad)->task.type = AITaskType::None;
  MoveSquadsGroup(frame, std::span(&squad, 1), {.target = FromRegionIndexToPosition(frame, region)});
}

// Says whether a squad was sent into a house.
bool UseCovers(Frame& frame, const InfluenceMap& map, PlayerRef player, FP threshold) {
  for (const auto [entity, squad, coverable, owner, transform] :
       frame.Filter<Squad, Coverable, PlayerComponent, Transform3D>()) {
    if (!squad.isAlive || owner.value != player || coverable.isInCover) continue;
    const auto region = FromPositionToArrayIndex(frame, transform.position);
    const auto defensive = ValueAt(map.defensiveMap, region);
    // Keeps the division below from dividing by zero.
    if (defensive == 0) continue;
    // The threshold is the enemy's relative advantage: 30 against 20 gives 30 / 20 - 1 = 0.5,
    // which is a threat at a threshold of 0.5 but not at 0.6.
    const bool isThreatened = ValueAt(map.offensiveMap, region) / defensive - 1 >= threshold;
    const auto* const ai = frame.Get<UnitAI>(entity);
    // Squads already inside were passed over above, so only those still on their way are called
    // back. This doesn't end the pass, so several can be called back in one.
    if (ai && ai->task.type == AITaskType::OccupyHouse) {
      if (!isThreatened) CallBack(frame, entity, region);
      continue;
    }
    const auto cover = isThreatened ? TryGetValidCoverInRegion(frame, player, region) : EntityRef();
    if (!cover) continue;
    // With a timer of its own: that of an earlier task may have run out, and would end this one at once.
    BeginTask(frame, entity)->type = AITaskType::OccupyHouse;
    squad.activeCommandTarget = cover;
    MoveSquadsGroup(frame, std::span(&entity, 1), {.target = frame.Get<Transform3D>(cover)->position, .inCover = true});
    return true;
  }
  return false;
}

}  // namespace

void BotRetreatSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Number() % kRetreatPeriod != 0) return;
  for (const auto [entity, bot, owner] : frame.Filter<Bot, PlayerComponent>())
    if (bot.isBot) RetreatDamagedSquads(frame, bot, owner.value);
}

void InCoverHouseBotSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Number() % kCoverPeriod != 0) return;
  for (const auto [entity, bot, map, owner] : frame.Filter<Bot, InfluenceMap, PlayerComponent>()) {
    if (!bot.isBot) continue;
    const auto& personality = GetCurrentPersonality(frame, bot, owner.value);
    // Ends the pass for the remaining bots too: one squad is sent per pass among all bots.
    if (UseCovers(frame, map, owner.value, personality.offensiveDefensivePercentInRegionDiffToOccupy)) return;
  }
}

}  // namespace game::simulation
