// The progress of a quest.
#pragma once

#include "protomodel/quest/quest.proto.h"

namespace protomodel::config {
struct Config;
}

namespace protomodel::quest {

struct QuestProgression final : QuestProgressionFields {
  // Whether every step is completed. A step that the configuration lacks is a key-not-found error.
  bool IsCompleted(const config::Config& config) const;
};

}  // namespace protomodel::quest
