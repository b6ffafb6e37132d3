// A team's victory points: a team that has none left has lost the battle.
#pragma once

#include "simulation/model/engine.h"

namespace game::simulation {

struct Team;
struct VictoryPointData;

// The loss of every team in this tick.
void AutoDeductVictoryPoints(Frame& frame, Team& team);
// The loss of a team in this tick to the team that holds more points of the map.
void VictoryPointsChange(Frame& frame, Team& team);

// Changes them as far as the battle lets them fall, and ends the battle when nothing is left.
void ChangeVictoryPoints(Frame& frame, Team& team, const VictoryPointData& data, FP difference);

// Doesn't let the points fall below what the battle protects.
void ClampByThreshold(const Frame& frame, Team& team, const VictoryPointData& data);
// To be called after every change: ends the battle when nothing is left.
void ProcessChangedPoints(Frame& frame, const Team& team);

}  // namespace game::simulation
