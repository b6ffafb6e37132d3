// Compares what cards and texts promise with what units, buildings and skills do in a battle.
#pragma once

#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

#include "tools/battle/arena.h"

namespace game::simulation {

struct Promise {
  std::string_view figure;
  double says;
  double does;
  double tolerance = 0.02;  // the share that the length of a tick may change

  bool IsKept() const;
};

struct CardPromises {
  std::string card;
  std::int32_t mastery;
  std::vector<Promise> promises;
};

// Each building, and each unit as it is at first and with all of its mastery, on a range where nobody shoots back.
std::vector<CardPromises> MeasureCards(const Arena& arena, const Simulation::Log& log);

// Prints that table; for each general's skill what has changed soon after, with its text; and for each unit's skill the
// cards that can have it and on which it never acts.
void MeasurePromises(const Arena& arena, std::ostream& out, const Simulation::Log& log);

}  // namespace game::simulation
