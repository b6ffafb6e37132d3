// The pictures of all letters, small icons and small boxes that are being shown, many to a texture: what lies in one
// texture is drawn in one go.
#pragma once

#include <cstdint>
#include <utility>

#include "platform/graphics/texture.h"
#include "platform/text/font.h"

namespace game {

struct GlyphPicture {
  Ref<Texture> texture;  // null when there is nothing to see, as of a space
  Rect uv;
  Rect place;  // in pixels, from the point on the line where the glyph begins
};

// The glyph once more in black and behind it: some pixels further down, and a third as far around it.
struct GlyphShadow {
  int depth = 0;
  std::uint8_t opacity = 0;
  bool operator==(const GlyphShadow&) const = default;
};

class GlyphAtlas {
 public:
  static const GlyphPicture& Get(const Font& font, std::uint32_t glyph, int size, GlyphShadow shadow = {});
  // An area without any picture, for boxes that are drawn together with texts.
  static std::pair<Ref<Texture>, Rect> White();
  // A part of a texture that fills so many pixels of the screen. What is too large for the atlas is answered as it is.
  static std::pair<Ref<Texture>, Rect> Shrunken(Ref<Texture> texture, const Rect& uv, Vector2 pixels);
  // Adds a small picture that is painted already.
  static std::pair<Ref<Texture>, Rect> Add(const Texture::Picture& picture);
  // Forgets all, when other sizes are needed from now on: what shows any of it has to ask anew.
  static void Clear();
  static int Clearings();  // So far: whoever keeps what Add has answered finds out that it's gone.
};

}  // namespace game
