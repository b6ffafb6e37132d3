/*
 * Runs the scripted placements of a bot's squads, checking the list of sceneries at a fixed
 * interval of ticks. A scenery goes from waiting to active once one of its needs is met and
 * ProcessScenery has found all its squads, and from active to completed when one of its closing
 * needs is met. Both states are kept as indices in collections that OnAdded allocates before
 * Update can resolve them.
 */
#include <algorithm>

#include "platform/lockstep/frame.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/bot/short_list.h"
#include "simulation/bot/troops_data.h"
#include "simulation/bot/troops_systems.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/players.h"
#include "simulation/movement/movement_controller.h"
#include "simulation/scenario/need_checker.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kSceneryPeriod = 50;  // ticks
constexpr std::size_t kMaxSquadAmount = 32;

void ResetTasksOfAllUnits(Frame& frame, PlayerRef player) {
  for (auto [entity, ai, owner] : frame.Filter<UnitAI, PlayerComponent>())
    if (owner.value == player) ai.task = {};
}

void Deploy(Frame& frame, EntityRef squad, AssetRef<BotSquadTaskData> order) {
  // If the asset isn't found, the squad gets no move order but is still given the task to hold its
  // position.
  if (const auto* const data = frame.Find(order))
    MoveSquadsGroup(frame, std::span(&squad, 1), {.target = data->position, .lookDirection = data->rotation});
  if (auto* const task = BeginTask(frame, squad)) {
    task->type = AITaskType::HoldPosition;
    task->ignoreTaskTimer = true;
    task->taskData = order;
  }
}

}  // namespace

void SceneryTroopsAllocationSystemAdd::OnAdded(Frame& frame, EntityRef, SceneryTroopsAllocation& allocation) {
  frame.Allocate(allocation.activeSceneries);
  frame.Allocate(allocation.completedSceneries);
}

void SceneryTroopsAllocationSystem::Update(Frame& frame) {
  if (frame.IsPredicted() || frame.Number() % kSceneryPeriod != 0 || frame.Globals<Globals>().freezeBotLogic) return;
  for (const auto [entity, allocation, bot, owner] : frame.Filter<SceneryTroopsAllocation, Bot, PlayerComponent>()) {
    const auto* const sceneries = bot.isBot ? frame.Find(allocation.info) : nullptr;
    if (!sceneries) continue;
    const auto active = frame.Resolve(allocation.activeSceneries);
    const auto completed = frame.Resolve(allocation.completedSceneries);
    for (std::int32_t i = 0; i < std::ssize(sceneries->sceneries); ++i) {
      const auto* const scenery = frame.Find(sceneries->sceneries[static_cast<std::size_t>(i)]);
      // An index stays in active after completion, so completed has to be checked first.
      if (!scenery || completed.Contains(i)) continue;
      if (active.Contains(i)) {
        // An empty list means that the scenery stays active for good, and CheckNeed isn't asked
        // about it.
        if (!scenery->completedNeedsOr.empty() &&
            CheckNeed(frame, scenery->completedNeedsOr, NeedMode::Any, owner.value))
          completed.Add(i, true);
      } else if (CheckNeed(frame, scenery->activatedNeedsOr, NeedMode::Any, owner.value) &&
                 ProcessScenery(frame, owner.value, *scenery)) {
        // The value true carries nothing; the key alone marks the scenery. Its closing needs are
        // first checked in the next pass, 50 ticks later.
        active.Add(i, true);
      }
    }
  }
}

// Starts only when all squads that it wants are there.
bool SceneryTroopsAllocationSystem::ProcessScenery(Frame& frame, PlayerRef player,
                                                   const SceneryTroopsAllocationData& scenery) {
  ResetTasksOfAllUnits(frame, player);
  const auto& entries = scenery.troopsInfo;
  _missing.resize(entries.size());
  std::ranges::transform(entries, _missing.begin(), &AllocatedTroopsInfo::amount);
  ShortList<std::pair<EntityRef, AssetRef<BotSquadTaskData>>, kMaxSquadAmount> squads;
  for (const auto [entity, squad, owner] : frame.Filter<Squad, PlayerComponent>()) {
    // A null here covers three cases: another player's squad, a dead squad and a squad whose asset
    // isn't found.
    const auto* const data = owner.value == player && squad.isAlive ? frame.Find(squad.assetConf) : nullptr;
    if (!data) continue;
    // A squad goes to the first entry of its kind that still lacks some. With entries for 1 and 2
    // squads of one kind, the first squad found fills the former and the next two the latter.
    std::size_t i = 0;
    while (i < entries.size() && (_missing[i] < 1 || entries[i].id.idHashcode != data->metaConnector.idHashcode)) ++i;
    if (i == entries.size()) continue;
    --_missing[i];
    if (squads.IsFull()) {
      frame.Log(Severity::Error, "Number of units is more than MaxSquadAmount. Please increase this constant");
      break;
    }
    squads.Add({entity, entries[i].task});
  }
  // Squads have only been noted down so far, so giving up here leaves none of them with a new move
  // order.
  if (std::ranges::any_of(_missing, [](std::int32_t count) { return count > 0; })) return false;
  for (const auto& [squad, task] : squads.All()) Deploy(frame, squad, task);
  return true;
}

}  // namespace game::simulation
