#pragma once

#include <string>

#include "protomodel/mastery/mastery.proto.h"

namespace game {

// A unit's figure as screens write it: rounded to hundredths, with its unit. Shares are in percent.
std::string FormatUnitParameter(protomodel::mastery::UnitParameter type, double value);

}  // namespace game
