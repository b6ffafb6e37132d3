// Signals between systems about points.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Declares the callbacks by which systems learn about points: one passes the entity whose status
// changed, the other only a team index.
struct ISignalOnCapturePointStatusChanged : ISignal {
  virtual void OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) = 0;
};

struct ISignalOnPlayerLooseVictoryPoints : ISignal {
  virtual void OnPlayerLooseVictoryPoints(Frame& frame, std::int32_t teamIdx) = 0;
};

}  // namespace game::simulation
