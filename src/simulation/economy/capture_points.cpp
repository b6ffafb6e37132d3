#include "simulation/economy/capture_points.h"

#include "platform/core/errors.h"

namespace game::simulation {

CaptureExtendedState GetExtendedCaptureState(const CapturePoint& point, bool isMyPlayerHoldPoint) {
  using enum CaptureExtendedState;
  if (point.lastConquerState == ConquerState::Fight) return isMyPlayerHoldPoint ? EnemyFighting : Fighting;
  switch (point.state) {
    case CaptureState::Neutral: return Neutral;
    case CaptureState::Capturing: return isMyPlayerHoldPoint ? Capturing : EnemyCapturing;
    case CaptureState::Captured: return isMyPlayerHoldPoint ? Captured : EnemyCaptured;
  }
  throw ArgumentOutOfRangeException("state");
}

}  // namespace game::simulation
