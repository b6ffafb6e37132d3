// Measures the bots that players meet one after another, from the easiest to the hardest.
#pragma once

#include <initializer_list>
#include <iosfwd>
#include <optional>

#include "tools/battle/arena.h"

namespace game::simulation {

// How many battles the first bot wins against the second one, or against a newcomer where there is none. One without an
// end counts as half a win. They are fought side by side on all cores.
double CountWins(const Arena& arena, Matchup matchup, std::int32_t battles,
                 std::initializer_list<AssetRef<EntityPrototype>> bots, const Simulation::Log& log);

// Each bot, or only that step counted from 1, fights so many battles against a newcomer and as many against the bot
// above. A line for each of them.
void MeasureLadder(const Arena& arena, Matchup matchup, std::int32_t battles, std::optional<std::int32_t> onlyStep,
                   std::ostream& out, const Simulation::Log& log);

}  // namespace game::simulation
