// Swings a towed part behind what tows it: it lags in turns, straightens going forward and jackknifes in reverse.
#pragma once

#include "platform/scene/game_object.h"

namespace game::views {

// Angles are degrees. Thresholds of movement and of turns are for a sixtieth of a second.
class TrailerBehavior final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  // Yaw or pitch. Speed and forces are per second.
  struct Axis {
    float maxAngle;
    float speed;
    float straighteningForce = 25;
    float exaggeratingForce = 30;
    float angle = 0;
  };
  struct Motion {
    bool isForward;
    bool isBackward;
    float haste;  // from 0 at the low speed to 1
    float seconds;
    float frames;  // at 60 a second
  };

  void UpdateTrailerAxis(Axis& axis, float turn, const Motion& motion) const;
  float StraighteningStep(const Axis& axis, float goal, float turn, const Motion& motion) const;

  Ref<Transform> _targetObject;
  Axis _yaw{60, 500};
  Axis _pitch{40, 400};
  float _lowSpeedThreshold = 3;
  float _highSpeedThreshold = 12;
  float _maxSpeedCap = 25;
  float _minMovementThreshold = 0.0001f;
  float _forwardMovementThreshold = 0.05f;
  float _backwardMovementThreshold = -0.05f;
  float _baseRotationMultiplier = 1.2f;
  float _highSpeedRotationMultiplier = 5;
  float _minRotationEffectThreshold = 0.05f;
  float _significantTurnThreshold = 0.5f;
  float _majorTurnThreshold = 3;
  float _highSpeedStraighteningReduction = 0.9f;
  float _largeDeviationAngleThreshold = 15;
  float _straightMotionThreshold = 0.3f;
  float _largeDeviationStraighteningMultiplier = 2;
  float _backwardExaggerationMinAngle = 1;
  float _directAngleApplyThreshold = 0.2f;
  float _highSpeedAngleIncreaseFactor = 0.3f;
  float _highSpeedRotationSpeedMultiplier = 2;

  Vector3 _previousPosition;
  Vector3 _previousAngles;
};

}  // namespace game::views
