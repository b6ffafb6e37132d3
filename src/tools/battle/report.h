// Tables about battles, for people. Each ends with a line break.
#pragma once

#include <string>

#include "tools/battle/local_battle.h"

namespace game::simulation {

std::string FormatDuration(FP seconds);  // "7:05"

// What each player did: a line for each player, and one for each kind of squad that he has had.
std::string DescribeStatistics(const Frame& frame);
// The share of each system in the time, the dearest first. See LocalBattle::MeasureSystems.
std::string DescribeSystemTimes(const LocalBattle& battle);
// Every kind of thing that the rules know, by groups; then those that no battle has used.
std::string DescribeCoverage(const Coverage& coverage);

}  // namespace game::simulation
