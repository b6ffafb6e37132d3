// Measures who beats whom: squads of one nation against squads of another that cost as much, on open ground.
#pragma once

#include <iosfwd>

#include "platform/lockstep/simulation.h"

namespace game::simulation {

// So many fights for each pair of kinds, side by side on all cores. A table for each nation, then whom each kind has to
// fear most.
void MeasureDuels(std::int32_t fights, std::int32_t seed, std::ostream& out, const lockstep::Simulation::Log& log);

}  // namespace game::simulation
