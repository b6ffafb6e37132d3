/*
 * Ages the tasks of bots' squads and resets those that are over. Update adds up the time on each
 * tick but looks for reasons to end a task only once in kCheckRate ticks. The capture of a point
 * ends the tasks aimed at it at once, through the signal. An ended task becomes a default AITask,
 * whose type is None.
 */
#include "simulation/behaviour/unit_ai_systems.h"

#include "platform/lockstep/frame.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot_data.h"
#include "simulation/bot/influence_map.h"
#include "simulation/economy/capture_points.h"
#include "simulation/flow/teams.h"
#include "simulation/scenario/need_checker.h"

namespace game::simulation {
namespace {

constexpr std::int32_t kCheckRate = 60;  // ticks
constexpr FP kLifeTime = 60;             // seconds

// Nothing is left in the region that the squad holds.
bool IsRegionWorthless(const Frame& frame, const AITask& task, PlayerRef player) {
  // The range check must stay ahead of the lookup, since the value is used as an index into the
  // map.
  if (task.type != AITaskType::HoldRegion || task.value < 0 || task.value >= kInfluenceMapCells) return false;
  for (const auto [entity, map, owner] : frame.Filter<InfluenceMap, PlayerComponent>())
    if (owner.value == player) return map.strategicValueMap[static_cast<std::size_t>(task.value)] == 0;
  // Without an influence map for the player the region counts as still worth holding.
  return false;
}

bool IsDone(const Frame& frame, const AITask& task, PlayerRef player) {
  const auto* const data = task.type == AITaskType::None ? nullptr : frame.Find(task.taskData);
  // A task without needs is never done by this rule; with several, one that is met is enough.
  return data && !data->completeTaskNeedsOr.empty() &&
         CheckNeed(frame, data->completeTaskNeedsOr, NeedMode::Any, player);
}

}  // namespace

void UnitAISystem::Update(Frame& frame) {
  if (frame.Globals<Globals>().freezeBotLogic || frame.IsPredicted()) return;
  const bool isCheckDue = frame.Number() % kCheckRate == 0;
  for (auto [entity, ai, owner] : frame.Filter<UnitAI, PlayerComponent>()) {
    ai.taskTimer += frame.DeltaTime();
    if (!isCheckDue) continue;
    // Exactly 60 seconds is not yet too old.
    const bool isTooOld = !ai.task.ignoreTaskTimer && ai.taskTimer > kLifeTime;
    if (isTooOld || IsRegionWorthless(frame, ai.task, owner.value) || IsDone(frame, ai.task, owner.value)) ai.task = {};
  }
}

void UnitAISystem::OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) {
  const auto* const point = frame.Get<CapturePoint>(entityRef);
  const auto* const holder = frame.Get<PlayerComponent>(entityRef);
  if (!point || !holder) return;
  for (auto [entity, ai, owner] : frame.Filter<UnitAI, PlayerComponent>())
    if (ai.task.type == AITaskType::CapturePoint && ai.task.target == entityRef &&
        GetExtendedCaptureState(frame, *point, holder->value, owner.value) == CaptureExtendedState::Captured)
      ai.task = {};
}

}  // namespace game::simulation
