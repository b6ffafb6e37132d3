// A condition that a quest's step must meet.
#pragma once

#include "protomodel/quest/quest.proto.h"

namespace protomodel::quest {

struct NeedConfig final : NeedConfigFields {
  // Whether the progress meets the need.
  bool CompareValue(int progress) const;
};

}  // namespace protomodel::quest
