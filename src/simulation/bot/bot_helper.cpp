/*
 * Answers what bots ask while they plan: which bot plays for a player, which personality applies,
 * where a conqueror is still wanted and which squads are free. The questions leave the frame as it
 * is; BeginTask alone writes to it, and hands its caller the squad's task to fill in. HasNoTask is
 * its counterpart, since a squad counts as busy once the caller has set a type.
 */
#include "simulation/bot/bot_helper.h"

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/influence_map.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/teams.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/squad.h"

namespace game::simulation {
namespace {

// A conqueror counts from the moment it has the task, even on its way there, and an ally's counts
// like the player's own.
bool IsHeldByConqueror(const Frame& frame, PlayerRef player, std::int32_t regionIndex) {
  for (const auto [entity, squad, conqueror, ai, owner] : frame.Filter<Squad, Conqueror, UnitAI, PlayerComponent>())
    if (squad.isAlive && ai.task.type == AITaskType::HoldRegion && ai.task.value == regionIndex &&
        ArePlayersInSameTeam(frame, owner.value, player))
      return true;
  return false;
}

}  // namespace

EntityRef TryGetBotRef(const Frame& frame, PlayerRef player) {
  for (const auto [entity, bot, owner] : frame.Filter<Bot, PlayerComponent>())
    if (owner.value == player) return entity;
  return {};
}

const AIPData::AIPersonality& GetCurrentPersonality(const Frame& frame, const Bot& bot, PlayerRef player) {
  // Lives as long as the program, because callers get a reference to it.
  static const AIPData::AIPersonality kNone;
  const auto* const data = frame.Find(bot.aipData);
  if (!data) return kNone;
  for (std::size_t i = 0; i < data->personalities.size(); ++i) {
    const auto& personality = data->personalities[i];
    if (!CheckNeed(frame, personality.needsAnd, NeedMode::All, player)) continue;
    if (frame.Setup<RuntimeConfig>().debugMode && bot.debugAIP)
      frame.Log(Severity::Warning, Format("Bot use aip: {0}; index: {1}", data->Path(), i));
    return personality;
  }
  return kNone;
}

bool IsConquerorRequired(const Frame& frame, PlayerRef player, std::int32_t regionIndex) {
  for (const auto [entity, point, owner, transform] : frame.Filter<CapturePoint, PlayerComponent, Transform3D>())
    if (FromPositionToArrayIndex(frame, transform.position) == regionIndex) {
      if (!IsHeldByConqueror(frame, player, regionIndex)) return true;
      // The first point found in the region decides. When it is held the search goes on below, as
      // a neutral package can still call for a conqueror.
      break;
    }
  for (const auto [entity, package, transform] : frame.Filter<ResourcePackagePoint, Transform3D>())
    if (package.state == ResourcePackagePointState::Neutral &&
        FromPositionToArrayIndex(frame, transform.position) == regionIndex)
      return true;
  return false;
}

bool HasNoTask(const Frame& frame, EntityRef squad) {
  const auto* const ai = frame.Get<UnitAI>(squad);
  return !ai || ai->task.type == AITaskType::None;
}

AITask* BeginTask(Frame& frame, EntityRef squad) {
  auto* const ai = frame.IsValid(squad) ? frame.GetOrAdd<UnitAI>(squad) : nullptr;
  if (!ai) return nullptr;
  // Only the timer starts anew; the old task's values stay until the caller overwrites them.
  ai->taskTimer = 0;
  return &ai->task;
}

}  // namespace game::simulation
