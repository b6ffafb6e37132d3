#include "platform/text/glyph_atlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace game {
namespace {

constexpr int kPageSize = 1024;
constexpr int kWhiteSize = 4;
constexpr int kGap = 1;  // around every picture, so that neighbours don't shine through

struct Key {
  InstanceId font;
  std::uint32_t glyph;
  int size;
  bool operator==(const Key&) const = default;
};

struct HashKey {
  std::size_t operator()(const Key& key) const {
    return ((key.font * 31 + key.glyph) * 1'000'003 + static_cast<std::size_t>(key.size)) * 0x9E3779B97F4A7C15u >> 7;
  }
};

// Pictures stand in rows as high as their highest one.
struct Atlas {
  std::vector<std::shared_ptr<Texture>> pages;
  std::unordered_map<Key, GlyphPicture, HashKey> glyphs;
  int x = 0;
  int y = 0;
  int rowHeight = 0;

  Texture& Page() {
    if (pages.empty()) AddPage();
    return *pages.back();
  }

  void AddPage() {
    pages.push_back(New<Texture>("Glyphs", kPageSize, kPageSize, Color32{255, 255, 255, 0}));
    x = kWhiteSize + kGap;
    y = 0;
    rowHeight = kWhiteSize;
    const auto pixels = pages.back()->Edit();
    for (int row = 0; row < kWhiteSize; ++row)
      std::ranges::fill(pixels.subspan(pages.back()->IndexOf(0, row), kWhiteSize), Color32());
  }

  // Finds room on the last page, or on a new one.
  void MakeRoom(int width, int height) {
    Page();
    if (x + width + kGap > kPageSize) {
      x = 0;
      y += rowHeight + kGap;
      rowHeight = 0;
    }
    if (y + height + kGap > kPageSize) AddPage();
    rowHeight = std::max(rowHeight, height);
  }
};

// Textures may be looked at until the very end.
Atlas& Glyphs() {
  static auto& atlas = *new Atlas;
  return atlas;
}

GlyphPicture Draw(const Font& font, std::uint32_t glyph, int size) {
  auto* const face = font.Face();
  FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(size));
  if (FT_Load_Glyph(face, glyph, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT)) return {};
  const auto& bitmap = face->glyph->bitmap;
  const auto width = static_cast<int>(bitmap.width);
  const auto height = static_cast<int>(bitmap.rows);
  if (width == 0 || height == 0 || std::max(width, height) + 2 * kGap > kPageSize) return {};

  auto& atlas = Glyphs();
  atlas.MakeRoom(width, height);
  auto& page = atlas.Page();
  const auto pixels = page.Edit();
  for (int row = 0; row < height; ++row)
    for (int column = 0; column < width; ++column)
      pixels[page.IndexOf(atlas.x + column, atlas.y + row)].a = bitmap.buffer[row * bitmap.pitch + column];

  constexpr auto kPixel = 1.0f / kPageSize;
  const auto left = static_cast<float>(atlas.x);
  const auto top = static_cast<float>(atlas.y);
  const auto w = static_cast<float>(width);
  const auto h = static_cast<float>(height);
  atlas.x += width + kGap;
  return {&page,
          {left * kPixel, top * kPixel, w * kPixel, h * kPixel},
          {static_cast<float>(face->glyph->bitmap_left), static_cast<float>(face->glyph->bitmap_top) - h, w, h}};
}

}  // namespace

const GlyphPicture& GlyphAtlas::Get(const Font& font, std::uint32_t glyph, int size) {
  const Key key{font.GetInstanceId(), glyph, size};
  auto& glyphs = Glyphs().glyphs;
  const auto known = glyphs.find(key);
  return known != glyphs.end() ? known->second : glyphs.emplace(key, Draw(font, glyph, size)).first->second;
}

std::pair<Ref<Texture>, Rect> GlyphAtlas::White() {
  constexpr auto kMiddle = static_cast<float>(kWhiteSize) / 2 / kPageSize;
  return {&Glyphs().Page(), {kMiddle, kMiddle, 0, 0}};
}

void GlyphAtlas::Clear() { Glyphs() = {}; }

}  // namespace game
