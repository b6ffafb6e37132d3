/*
 * Finds a step's need by two lookups, from stepId to the configured step and from its needId to
 * the need, and lets the need judge param.
 */
#include "protomodel/quest/quest_step_progression.h"

#include "platform/logging/console.h"
#include "protomodel/config/config.h"
#include "protomodel/quest/need_config.h"

namespace protomodel::quest {

std::shared_ptr<const NeedConfig> QuestStepProgression::GetNeed(const config::Config& config) const {
  const auto& step = config.questSteps.Get(stepId);
  if (!step) {
    game::Console::Error("[QuestStepProgression::GetNeed] Can't find step by id: {0}", stepId);
    return nullptr;
  }
  const auto& need = config.needs.Get(step->needId);
  if (!need) game::Console::Error("[QuestStepProgression::GetNeed] Can't find need by id: {0}", step->needId);
  // A missing need is logged but doesn't return early; the null that IsStepCompleted tests for
  // comes from here.
  return need.Hold();
}

bool QuestStepProgression::IsStepCompleted(const config::Config& config) const {
  const auto need = GetNeed(config);
  return need && need->CompareValue(param);
}

bool QuestStepProgression::IsCompleted(const config::Config& config) const {
  // Logs nothing itself, as a failed lookup raises before CompareValue runs.
  return config.needs.At(config.questSteps.At(stepId)->needId)->CompareValue(param);
}

}  // namespace protomodel::quest
