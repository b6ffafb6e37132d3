// Squads that fly or drive in: their units follow curves to where they land.
#pragma once

#include "platform/lockstep/math/curve.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct DelayedAppearingData;

enum class DelayedAppearingState : std::int32_t { Appearing, Landing };

struct DelayedAppearingUnit {
  AssetRef<DelayedAppearingData> assetConf;
  FP currentTime;  // seconds since it began
  FPVector3 targetPoint;
  std::int32_t index = 0;  // in the squad's list of units
  DelayedAppearingState state = DelayedAppearingState::Appearing;
  void Visit(Fields& fields);
};

struct DelayedAppearingSquad {};

// Offsets from the landing point, over seconds.
struct DelayedAppearingAnimationCurve {
  FPCurve spawnCurveX;
  FPCurve spawnCurveY;
  FPCurve spawnCurveZ;
  FP landingStartSec;
  void Visit(Fields& fields);
};

struct DelayedAppearingData : Asset {
  std::vector<DelayedAppearingAnimationCurve> curvesByUnitIndex;  // units beyond the last one take the first
  bool inverseXZ = false;                                         // mirrored for team 2
  FP stopUpdateLookAfterSec;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
