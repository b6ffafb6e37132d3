/*
 * Holds the progress, on the left, against the needed value: comparison 2 with value 5 accepts 5
 * and more, but not 4.
 */
#include "protomodel/quest/need_config.h"

namespace protomodel::quest {

bool NeedConfig::CompareValue(int progress) const {
  switch (comparison) {
    case 0: return progress == value;
    case 1: return progress > value;
    case 2: return progress >= value;
    case 3: return progress < value;
    case 4: return progress <= value;
    default: return false;  // of a later version
  }
}

}  // namespace protomodel::quest
