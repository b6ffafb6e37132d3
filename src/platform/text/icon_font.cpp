/*
 * Paints one icon as a white square picture whose alpha holds the glyph's coverage. HarfBuzz turns
 * the icon's name into a glyph index, FreeType renders that index at the wanted size, and the
 * bitmap is copied into the square.
 */
#include "platform/text/icon_font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <hb.h>

#include <memory>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/text/font.h"

namespace game {
namespace {

// The font joins the letters of an icon's name into one glyph.
std::uint32_t GlyphOf(const Font& font, const std::string& name) {
  const std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> letters(hb_buffer_create(), &hb_buffer_destroy);
  hb_buffer_add_utf8(letters.get(), name.c_str(), -1, 0, -1);
  hb_buffer_set_script(letters.get(), HB_SCRIPT_LATIN);
  hb_buffer_set_direction(letters.get(), HB_DIRECTION_LTR);
  hb_shape(font.Shaper(), letters.get(), nullptr, 0);
  // A name the font doesn't join stays several glyphs, and an empty one gives none: both end here.
  if (hb_buffer_get_length(letters.get()) != 1) throw KeyNotFoundException(Format("There is no icon {0}.", name));
  // After shaping, this field holds the glyph's index in the font, no longer a character, which is
  // what FT_Load_Glyph takes.
  return hb_buffer_get_glyph_infos(letters.get(), nullptr)->codepoint;
}

}  // namespace

Texture::Picture DrawIcon(const std::string& name, int size) {
  const auto font = Fonts::Find("MaterialIcons-Regular");
  if (!font) throw KeyNotFoundException("The icon font isn't installed: scripts/install does it.");
  FT_Set_Pixel_Sizes(font->Face(), 0, static_cast<FT_UInt>(size));
  if (FT_Load_Glyph(font->Face(), GlyphOf(*font, name), FT_LOAD_RENDER | FT_LOAD_NO_HINTING))
    throw FormatException(Format("The icon {0} can't be drawn.", name));

  const auto& glyph = *font->Face()->glyph;
  Texture::Picture picture{size, size, std::vector(static_cast<std::size_t>(size * size), Color32{255, 255, 255, 0})};
  for (int row = 0; row < static_cast<int>(glyph.bitmap.rows); ++row) {
    for (int column = 0; column < static_cast<int>(glyph.bitmap.width); ++column) {
      const auto x = glyph.bitmap_left + column;
      // The baseline is the lower edge of the square: at size 24, a glyph reaching 20 pixels up
      // starts in row 4.
      const auto y = size - glyph.bitmap_top + row;
      if (x < 0 || x >= size || y < 0 || y >= size) continue;
      picture.pixels[static_cast<std::size_t>(y * size + x)].a = glyph.bitmap.buffer[row * glyph.bitmap.pitch + column];
    }
  }
  return picture;
}

}  // namespace game
