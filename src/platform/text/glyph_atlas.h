// The pictures of all letters and small icons that are being shown, many to a texture: what lies in one texture is
// drawn in one go.
#pragma once

#include <cstdint>
#include <utility>

#include "platform/graphics/texture.h"
#include "platform/text/font.h"

namespace game {

struct GlyphPicture {
  Ref<Texture> texture;  // none when there is nothing to see, as of a space
  Rect uv;
  Rect place;  // in pixels, from the point on the line where the glyph begins
};

class GlyphAtlas {
 public:
  static const GlyphPicture& Get(const Font& font, std::uint32_t glyph, int size);
  // An area without any picture, for boxes that are drawn together with texts.
  static std::pair<Ref<Texture>, Rect> White();
  // A part of a texture that fills so many pixels of the screen. What is too large for the atlas is answered as it is.
  static std::pair<Ref<Texture>, Rect> Shrunken(Ref<Texture> texture, const Rect& uv, Vector2 pixels);
  // Forgets all, when other sizes are needed from now on: what shows any of it has to ask anew.
  static void Clear();
};

}  // namespace game
