// Fingers are wider than many controls. Around its middle each control hears them at least as far as a finger is wide,
// or half the way to its neighbour, and at the edge of the screen as far as that.
#pragma once

#include "platform/scene/math.h"

namespace game {

inline constexpr float kFingerWidth = 0.354f;  // inches, which are 9 mm

// The way from a finger to the control that it means, in pixels. It is zero when the finger hits one, unless a smaller
// one stands on that and is nearer than its middle, and when there is none for it.
Vector2 AimOfFinger(Vector2 finger, float fingerWidth);

}  // namespace game
