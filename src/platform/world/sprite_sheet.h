// The one sheet of pictures that all particles, lines and ground marks are cut from.
#pragma once

#include <cstdint>

#include "platform/graphics/texture.h"

namespace game {

enum class WorldSprite : std::uint8_t {
  Puff,
  OtherPuff,
  Glow,
  Line,  // soft along both sides
  Crater,
  Chunk,
  Flash,
  Disc,
  Solid,
  Ring,
  Cross,
  Chevron,  // points up the picture, which on the ground is forward
  Star,
  Streak,  // a drop that is thickest near its top
  Crosshair,
  Shield,
};

// The picture of a line is opaque only in its middle. What is to look a metre wide is drawn this much wider.
constexpr float kWidthWithSoftSides = 1.35f;

struct SpriteSheet {
  static Ref<Texture> Picture();  // its colours are multiplied by their alpha
  static Rect UvOf(WorldSprite sprite);
};

}  // namespace game
