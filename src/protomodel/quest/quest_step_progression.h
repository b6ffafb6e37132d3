// The progress of a quest's step.
#pragma once

#include <memory>

#include "protomodel/quest/quest.proto.h"

namespace protomodel::config {
struct Config;
}

namespace protomodel::quest {

struct QuestStepProgression final : QuestStepProgressionFields {
  // Null, with an error on the console, when the configuration lacks the step or its need.
  std::shared_ptr<const NeedConfig> GetNeed(const config::Config& config) const;

  // Whether the need is met. Without a need the first answers no, the second raises a key-not-found error.
  bool IsStepCompleted(const config::Config& config) const;
  bool IsCompleted(const config::Config& config) const;
};

}  // namespace protomodel::quest
