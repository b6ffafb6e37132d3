// The pictures of all letters that are being shown, many to a texture.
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
  // Forgets all, when other sizes are needed from now on: what shows glyphs has to ask for them anew.
  static void Clear();
};

}  // namespace game
