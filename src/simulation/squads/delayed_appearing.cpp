/*
 * Hands the members of the types for delayed appearance to a Fields visitor, each under its own
 * name, so a member has to be listed here to be reached that way; the nested curves are described
 * by their own Visit.
 */
#include "simulation/squads/delayed_appearing.h"

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"

namespace game::simulation {

void DelayedAppearingUnit::Visit(Fields& fields) {
  fields("assetConf", assetConf);
  fields("currentTime", currentTime);
  fields("targetPoint", targetPoint);
  fields("index", index);
  fields("state", state);
}

void DelayedAppearingAnimationCurve::Visit(Fields& fields) {
  fields("spawnCurveX", spawnCurveX);
  fields("spawnCurveY", spawnCurveY);
  fields("spawnCurveZ", spawnCurveZ);
  fields("landingStartSec", landingStartSec);
}

void DelayedAppearingData::Visit(Fields& fields) {
  fields("curvesByUnitIndex", curvesByUnitIndex);
  fields("inverseXZ", inverseXZ);
  fields("stopUpdateLookAfterSec", stopUpdateLookAfterSec);
}

}  // namespace game::simulation
