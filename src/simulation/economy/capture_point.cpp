/*
 * Hands the fields of the capture point components and of their configuration to a Fields object,
 * each with its name. The components carry the state of a running battle, while CapturePointData
 * and VictoryPointData are assets with speeds, limits and thresholds.
 */
#include "simulation/economy/capture_point.h"

#include "platform/core/fields.h"

namespace game::simulation {

void CapturePoint::Visit(Fields& fields) {
  fields("capturePointData", capturePointData);
  fields("capturePlayers", capturePlayers);
  fields("timer", timer);
  fields("capturingPlayer", capturingPlayer);
  fields("state", state);
  fields("lastConquerState", lastConquerState);
  fields("idForFirstPlayer", idForFirstPlayer);
  fields("idForSecondPlayer", idForSecondPlayer);
}

// Both references are handed over, whichever of the two the squad is capturing.
void Conqueror::Visit(Fields& fields) {
  fields("capturePoint", capturePoint);
  fields("resourcePack", resourcePack);
}

void AtTheCapturePoint::Visit(Fields& fields) { fields("capturePointRef", capturePointRef); }

void CapturePointData::Visit(Fields& fields) {
  fields("timerMax", timerMax);
  fields("timerIncreaseSpeed", timerIncreaseSpeed);
  fields("timerDecreaseSpeed", timerDecreaseSpeed);
  fields("timerRecaptureSpeed", timerRecaptureSpeed);
  fields("timeRecoveredSpeed", timeRecoveredSpeed);
  fields("Thumbnail", Thumbnail);
}

// Describes one entry of thresholdsByTeams, the list that VictoryPointData hands over as a whole
// below.
void VictoryPointThresholdByTeam::Visit(Fields& fields) {
  fields("teamIndex", teamIndex);
  fields("threshold", threshold);
}

void VictoryPointData::Visit(Fields& fields) {
  fields("chargePerSec", chargePerSec);
  fields("autoDeductPerSec", autoDeductPerSec);
  fields("tutorialProtectedTreshold", tutorialProtectedTreshold);
  fields("thresholdsByTeams", thresholdsByTeams);
  fields("useNewSystem", useNewSystem);
}

}  // namespace game::simulation
