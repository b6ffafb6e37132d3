/*
 * Changes a team's victory points and announces defeat when they run out. The two losses per tick
 * turn a rate per second into this tick's share and pass it to ChangeVictoryPoints, which adds it,
 * clamps the result, raises the event and then checks for defeat.
 */
#include "simulation/flow/victory_points.h"

#include <algorithm>

#include "platform/lockstep/frame.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/events.h"
#include "simulation/flow/globals.h"
#include "simulation/flow/signals.h"
#include "simulation/model/runtime_config.h"
#include "simulation/scenario/need_events.h"

namespace game::simulation {
namespace {

// Null makes both losses per tick do nothing.
const VictoryPointData* DataOf(const Frame& frame) { return frame.Find(frame.Setup<RuntimeConfig>().victoryPointData); }

}  // namespace

void ChangeVictoryPoints(Frame& frame, Team& team, const VictoryPointData& data, FP difference) {
  team.state.victoryPoints += difference;
  // Clamped before the event and the defeat check, so both see the final number: 3 points less 5
  // with a threshold of 1 become 1, and the team plays on.
  ClampByThreshold(frame, team, data);
  frame.Raise<EventOnPlayerVictoryPointChange>(team.index, team.state.victoryPoints);
  ProcessChangedPoints(frame, team);
}

// Losses are rounded against the team.
void AutoDeductVictoryPoints(Frame& frame, Team& team) {
  const auto* const data = DataOf(frame);
  // The minus belongs to the rate, before the multiplication; negating the product instead could
  // round the other way.
  if (data && data->autoDeductPerSec > 0)
    ChangeVictoryPoints(frame, team, *data, -data->autoDeductPerSec * frame.DeltaTime());
}

void VictoryPointsChange(Frame& frame, Team& team) {
  if (const auto* const data = DataOf(frame))
    ChangeVictoryPoints(frame, team, *data, -data->chargePerSec * frame.DeltaTime());
}

void ClampByThreshold(const Frame& frame, Team& team, const VictoryPointData& data) {
  auto& points = team.state.victoryPoints;
  // In a tutorial, points below the protected number are raised to it, and the team's own
  // threshold isn't looked at.
  if (frame.Setup<RuntimeConfig>().isTutorial && points < data.tutorialProtectedTreshold) {
    points = data.tutorialProtectedTreshold;
    return;
  }
  const auto found = std::ranges::find(data.thresholdsByTeams, team.index, &VictoryPointThresholdByTeam::teamIndex);
  // A team without an entry has no lower limit here, and its points may fall below zero.
  if (found != data.thresholdsByTeams.end()) points = Max(points, found->threshold);
}

void ProcessChangedPoints(Frame& frame, const Team& team) {
  // Not a test for exactly zero, since a tick's loss can overshoot: 0.25 less 0.5 leaves -0.25.
  if (team.state.victoryPoints > 0) return;
  SendNeedEvent(frame, NeedType::PlayerFailGame, {.value = team.index});
  frame.Raise<EventOnPlayerDefeated>(team.index, DefeatReason::OutOfPoints);
  HighlightBuilding(frame, team);
  SendTookVictoryPointsEvent(frame);
  frame.Signal(&ISignalOnGameStateChanged::OnGameStateChanged, GameState::Ending);
}

}  // namespace game::simulation
