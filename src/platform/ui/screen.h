// The screen as the interface sees it. Units are pixels, from the bottom left.
#pragma once

#include <cstdint>

#include "platform/core/event.h"
#include "platform/scene/math.h"

namespace game {

enum class ScreenOrientation : std::uint8_t { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

class Screen {
 public:
  static Vector2 Size();
  static Rect SafeArea();  // without notches, round corners and system bars
  static ScreenOrientation Orientation();

  // Called by whoever runs the window.
  static void SetSize(Vector2 size);
  static void SetSize(Vector2 size, const Rect& safeArea);
  static Event<>& Changed();
};

}  // namespace game
