/*
 * Asks the steps in turn and stops at the first incomplete one; a quest without steps counts as
 * completed.
 */
#include "protomodel/quest/quest_progression.h"

#include <algorithm>

#include "protomodel/quest/quest_step_progression.h"

namespace protomodel::quest {

bool QuestProgression::IsCompleted(const config::Config& config) const {
  return std::ranges::all_of(steps, [&](const auto& step) { return step.second->IsCompleted(config); });
}

}  // namespace protomodel::quest
