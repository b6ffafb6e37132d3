// Patterns of the device's vibration.
#pragma once

#include <vector>

#include "platform/animation/curve.h"
#include "platform/core/fields.h"

namespace game {

// The pulses of one vibration, as two lists of equal length.
struct TapticPattern {
  std::vector<int> durations;  // In milliseconds.
  std::vector<int> amplitudes;
  bool decreaseAmplitudeWithDistance = false;

  void Visit(Fields& fields) {
    fields("durations", durations);
    fields("amplitudes", amplitudes);
    fields("decreaseAmplitudeWithDistance", decreaseAmplitudeWithDistance);
  }
};

struct TapticConfig {
  float cooldown = 0;   // The least time between two vibrations, in seconds.
  float maxRadius = 0;  // The distance from the camera's focus at which the curve is read at its end.
  AnimationCurve decreaseAmplitudeCurve;
  TapticPattern rectangleSelectionTapticConfig;
  TapticPattern UpgradeLevelTapticConfig;
  TapticPattern enemyFoundTapticConfig;

  void Visit(Fields& fields) {
    fields("cooldown", cooldown);
    fields("maxRadius", maxRadius);
    fields("decreaseAmplitudeCurve", decreaseAmplitudeCurve);
    fields("rectangleSelectionTapticConfig", rectangleSelectionTapticConfig);
    fields("UpgradeLevelTapticConfig", UpgradeLevelTapticConfig);
    fields("enemyFoundTapticConfig", enemyFoundTapticConfig);
  }
};

}  // namespace game
