// The screen as the interface sees it. Units are pixels, from the bottom left.
#pragma once

#include <functional>
#include <memory>

#include "platform/core/event.h"
#include "platform/graphics/texture.h"

namespace game {

class Screen {
 public:
  static Vector2 Size();
  static Rect SafeArea();  // without notches, round corners and system bars

  // The picture on the screen, as of the frame that was drawn last; black without a renderer.
  static std::shared_ptr<Texture> Capture();

  // Called by the window.
  static void SetCapture(std::function<std::shared_ptr<Texture>()> capture);
  static void SetSize(Vector2 size);
  static void SetSize(Vector2 size, const Rect& safeArea);
  static Event<>& Changed();
};

}  // namespace game
