// When and where bots use the skills of their generals.
#include <tuple>

#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_data.h"
#include "simulation/bot/squad_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_system.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/movement/position_utils.h"
#include "simulation/movement/squads_group.h"
#include "simulation/skills/skill_effects.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"

namespace game::simulation {
namespace {

// The first skill that is ready and finds a target.
void CheckSkillsUsage(Frame& frame, EntityRef bot, const BotGeneralSkillsUsageData& data, PlayerRef player) {
  // Entries are tried in the order the data lists them, so an earlier entry wins over a later one.
  // An entry without usage data, not ready or without a target is passed over, and after one
  // activation the function ends: no more than one skill is tried per check.
  for (const auto& entry : data.skillUsageOrder) {
    const auto id = entry.skillConnector.idHashcode;
    const auto* const usage = frame.Find(entry.usage);
    // The state of the skill is asked for first because FindTarget may go through all squads on
    // the map.
    if (!usage || GetSkillState(frame, player, id) != SkillStateType::ReadyToUse) continue;
    if (const auto target = usage->FindTarget(frame, player)) {
      TryActivateSkill(frame, player, bot, id, *target);
      return;
    }
  }
}

bool HasJustFired(const Frame& frame, const Squad& squad, FP seconds) {
  // A time of zero stands for a squad that hasn't fired. Without the first test such a squad would
  // count early in a battle: at second 2 with a window of 3, 2 - 0 <= 3 holds.
  return squad.lastFireTime > 0 && frame.GameTime() - squad.lastFireTime <= seconds;
}

}  // namespace

std::optional<SkillInput> BattlingPlayerSquadsVariant::FindTarget(const Frame& frame, PlayerRef player) const {
  const auto* const state = TryGetPlayerState(frame, player);
  if (!state) return {};
  std::int32_t fighting = 0;
  FP latest;
  SkillInput target;  // an aimed skill helps where somebody has just fired
  for (const auto [entity, squad, owner, transform] : frame.Filter<Squad, PlayerComponent, Transform3D>()) {
    // The data is looked up only for the player's own squads, so one null check turns away both
    // foreign squads and those without data.
    const auto* const data = owner.value == player ? frame.Find(squad.assetConf) : nullptr;
    if (!data || !HasJustFired(frame, squad, lastFireTimeBattleDetectionSeconds)) continue;
    fighting += data->TeamPointsCost;
    // The cost has been added by now, so each fighting squad counts towards the total, while only
    // the one that fired last gives the position. On equal times the first one found stays.
    if (squad.lastFireTime <= latest) continue;
    latest = squad.lastFireTime;
    target.position = transform.position;
  }
  // Where armies may be larger, as many squads as elsewhere are enough: hardly more of them are in one fight.
  const auto share = frame.Setup<RuntimeConfig>().GlobalBattleModifiers.ApplyModifier(
      NumericModifierKey::TeampointsMaxModifier, fighting);
  // The percentage is a fraction of the player's maximum of team points: with 0.5 and a maximum of
  // 40, fighting squads must come to 20 points after the modifier.
  return share >= squadsInBattlePercentage * state->teamPointsMax ? std::optional(target) : std::nullopt;
}

std::optional<SkillInput> OneCapturePointAttackVariant::FindTarget(const Frame& frame, PlayerRef player) const {
  std::optional<SkillInput> target;
  // With equal numbers of squads the healthier ones win, and after that those that were found first.
  std::tuple<std::int32_t, FP, std::int32_t> most;
  for (const auto [point, component, transform, owner] : frame.Filter<CapturePoint, Transform3D, PlayerComponent>()) {
    // All takes in points that nobody owns as well. Any other holder needs an owner, who is then
    // compared with the player.
    if (holder != PlayerTarget::All && !(owner.value && IsProperPlayer(holder, frame, player, owner.value))) continue;
    std::int32_t count = 0;
    std::int32_t first = 0;
    FP health;
    for (const auto [entity, squad, place, owner] : frame.Filter<Squad, AtTheCapturePoint, PlayerComponent>()) {
      if (place.capturePointRef != point || ArePlayersInSameTeam(frame, owner.value, player)) continue;
      // Remembers the index of the first enemy squad at this point, which settles ties below.
      if (count++ == 0) first = entity.index;
      health += squad.health;
    }
    // Tuples compare from left to right, and the index is negated so that the lower one wins: (3,
    // 200, -7) beats (3, 200, -9), but (3, 250, -9) beats both.
    const std::tuple crowd(count, health, -first);
    if (count == 0 || (target && crowd <= most)) continue;
    most = crowd;
    target = SkillInput{.position = transform.position, .targetRef = point};
  }
  return target;
}

std::optional<SkillInput> TargetedLowHealthIdlingEnemySquadVariant::FindTarget(const Frame& frame,
                                                                               PlayerRef player) const {
  std::optional<SkillInput> target;
  auto lowest = FP::kMax;
  const auto* const home = frame.Get<Transform3D>(GetPlayerTeam(frame, player).state.headquartersRef);
  const auto forbiddenZone = GetForbiddenZone(frame, player);
  for (const auto [entity, squad, idling, owner, transform] :
       frame.Filter<Squad, SquadMovementIdlingTime, PlayerComponent, Transform3D>()) {
    // The threshold is a share of full health, but among squads below it the lowest absolute
    // health wins. With a threshold of 0.5, a squad with 40 of 100 is preferred to one with 60 of
    // 200, though the latter has lost a larger share.
    if (!squad.isAlive || ArePlayersInSameTeam(frame, owner.value, player) ||
        IsPositionInsideForbiddenZone(transform.position, forbiddenZone) || idling.seconds < idlingTimeSeconds ||
        squad.health / squad.maxHealth > squadHealthThreshold || squad.health >= lowest)
      continue;
    lowest = squad.health;
    target = SkillInput{.position = transform.position};
    // The direction is flat, without the height. If the headquarters have no transform, it keeps
    // its default.
    if (home) target->direction = (transform.position - home->position).XZ();  // a carpet of bombs goes on from there
  }
  return target;
}

void BotGeneralSkillsUsageSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  const auto now = frame.Globals<Globals>().timestampSeconds;
  for (auto [entity, bot, user, owner] : frame.Filter<Bot, BotGeneralSkillsUser, PlayerComponent>()) {
    const auto* const data = bot.isBot ? frame.Find(user.generalSkillsUsageData) : nullptr;
    if (!data || data->skillUsageOrder.empty() || now - user.lastCheckAttemptSeconds < data->checkPeriodSeconds)
      continue;
    // Set before the draw, so a draw that fails costs a whole period too: with a period of 5
    // seconds, a bot that checks at 100 waits until 105, whether or not it used a skill.
    user.lastCheckAttemptSeconds = now;
    if (frame.Rng().Next() <= data->variability) CheckSkillsUsage(frame, entity, *data, owner.value);
  }
}

}  // namespace game::simulation
