#include "protomodel/quest/need_config.h"

#include "platform/core/errors.h"

namespace protomodel::quest {

bool NeedConfig::CompareValue(int progress) const {
  switch (comparison) {
    case 0: return progress == value;
    case 1: return progress > value;
    case 2: return progress >= value;
    case 3: return progress < value;
    case 4: return progress <= value;
    default: throw game::ArgumentOutOfRangeException("comparison");
  }
}

}  // namespace protomodel::quest
