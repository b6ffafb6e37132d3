#pragma once

#include <string>

#include "protomodel/mastery/mastery.proto.h"

namespace game {

// A unit's figure as screens write it, with its unit. Shares are in percent. It is rounded to hundredths, and from 100
// on to tenths: the simulation's numbers are no more exact, and a rate of 240 may come as 240.01.
std::string FormatUnitParameter(protomodel::mastery::UnitParameter type, double value);

}  // namespace game
