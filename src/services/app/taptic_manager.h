#pragma once

#include <memory>

#include "framework/storage/player_prefs_wrap.h"
#include "platform/core/event.h"
#include "platform/scene/math.h"
#include "services/app/taptic_config.h"

namespace game {

// Lets the device vibrate, unless the player has switched that off or the last vibration is too recent.
class TapticManager {
 public:
  static void SetConfig(TapticConfig config);
  static PlayerPrefsWrapBool& TapticOn();

  static void PlayTaptic(const TapticPattern& pattern);
  // A pattern may weaken with the distance between the position and what the camera looks at.
  static void PlayTaptic(const TapticPattern& pattern, const Vector3& position);

  // Raised for each vibration. A platform with a vibrator listens to it.
  static Event<const TapticPattern&>& Vibrations();
};

}  // namespace game
