// A daily quest.
#pragma once

#include "protomodel/quest/quest.proto.h"

namespace protomodel::quest {

struct DailyQuestConfig final : DailyQuestConfigFields {
  bool IsSubscription() const { return complexity == 5; }
};

}  // namespace protomodel::quest
