// Questions about capture points.
#pragma once

#include "simulation/economy/capture_point.h"

namespace game::simulation {

// As the side sees it that holds the point, or the other one.
CaptureExtendedState GetExtendedCaptureState(const CapturePoint& point, bool isMyPlayerHoldPoint);

}  // namespace game::simulation
