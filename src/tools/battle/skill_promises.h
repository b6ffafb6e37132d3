// Tries out what skills do, beside what their texts say.
#pragma once

#include <iosfwd>

#include "tools/battle/arena.h"

namespace game::simulation {

// For each general what his troops gain by his level, and what each of his skills has changed after five seconds, at
// the first level and at the last.
void TryGeneralsSkills(const Arena& arena, std::ostream& out, const Simulation::Log& log);

// For each skill of units the cards that can have it but on which it doesn't act, whatever happens to them.
void TryUnitsSkills(const Arena& arena, std::ostream& out, const Simulation::Log& log);

}  // namespace game::simulation
