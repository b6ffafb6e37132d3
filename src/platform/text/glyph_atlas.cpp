#include "platform/text/glyph_atlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace game {
namespace {

constexpr int kPageSize = 1024;
constexpr int kWhiteSize = 4;
constexpr int kGap = 1;  // around every picture, so that neighbours don't shine through
constexpr int kLargestIcon = 96;
constexpr int kLargestOriginal = 256;
constexpr int kIconStep = 8;  // icons that grow don't need a new picture for every pixel

struct Key {
  InstanceId font;
  std::uint32_t glyph;
  int size;
  bool operator==(const Key&) const = default;
};

// A part of a texture, in its pixels, and the size that it is shrunken to.
struct IconKey {
  InstanceId texture;
  int left, top, right, bottom;
  int width, height;
  auto operator<=>(const IconKey&) const = default;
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
  std::map<IconKey, std::pair<Ref<Texture>, Rect>> icons;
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

  // Takes room on the last page, or on a new one, and returns its top left.
  std::pair<int, int> Take(int width, int height) {
    Page();
    if (x + width + kGap > kPageSize) {
      x = 0;
      y += rowHeight + kGap;
      rowHeight = 0;
    }
    if (y + height + kGap > kPageSize) AddPage();
    rowHeight = std::max(rowHeight, height);
    return {std::exchange(x, x + width + kGap), y};
  }
};

Rect UvOf(int left, int top, int width, int height) {
  constexpr auto kPixel = 1.0f / kPageSize;
  return {static_cast<float>(left) * kPixel, static_cast<float>(top) * kPixel, static_cast<float>(width) * kPixel,
          static_cast<float>(height) * kPixel};
}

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
  const auto [left, top] = atlas.Take(width, height);
  auto& page = atlas.Page();
  const auto pixels = page.Edit();
  for (int row = 0; row < height; ++row)
    for (int column = 0; column < width; ++column)
      pixels[page.IndexOf(left + column, top + row)].a = bitmap.buffer[row * bitmap.pitch + column];
  return {&page,
          UvOf(left, top, width, height),
          {static_cast<float>(face->glyph->bitmap_left), static_cast<float>(face->glyph->bitmap_top - height),
           static_cast<float>(width), static_cast<float>(height)}};
}

// The mean colour of an area in pixels, to which clear ones add nothing.
Color32 MeanOf(const Texture& texture, const Rect& area) {
  const auto end = area.Max();
  Color sum{0, 0, 0, 0};
  for (auto y = std::floor(area.y); y < end.y; ++y) {
    const auto height = std::min(y + 1, end.y) - std::max(y, area.y);
    for (auto x = std::floor(area.x); x < end.x; ++x) {
      const auto pixel = texture.Pixels()[texture.IndexOf(static_cast<int>(x), static_cast<int>(y))];
      const auto weight = height * (std::min(x + 1, end.x) - std::max(x, area.x)) * static_cast<float>(pixel.a);
      sum.r += weight * static_cast<float>(pixel.r);
      sum.g += weight * static_cast<float>(pixel.g);
      sum.b += weight * static_cast<float>(pixel.b);
      sum.a += weight;
    }
  }
  if (sum.a == 0) return texture.Pixels()[texture.IndexOf(static_cast<int>(area.x), static_cast<int>(area.y))];
  const auto scale = 1 / (sum.a * 255);
  return Color32::From({sum.r * scale, sum.g * scale, sum.b * scale, sum.a / (area.width * area.height * 255)});
}

// Its edge is repeated around it, so that it ends as it does in a texture of its own.
std::pair<Ref<Texture>, Rect> Shrink(const Texture& texture, const IconKey& key) {
  constexpr int kEdge = 1;
  auto& atlas = Glyphs();
  const auto [left, top] = atlas.Take(key.width + 2 * kEdge, key.height + 2 * kEdge);
  auto& page = atlas.Page();
  const auto pixels = page.Edit();
  const auto width = static_cast<float>(key.right - key.left) / static_cast<float>(key.width);
  const auto height = static_cast<float>(key.bottom - key.top) / static_cast<float>(key.height);
  for (int row = -kEdge; row < key.height + kEdge; ++row) {
    const auto y = static_cast<float>(std::clamp(row, 0, key.height - 1)) * height;
    for (int column = -kEdge; column < key.width + kEdge; ++column) {
      const auto x = static_cast<float>(std::clamp(column, 0, key.width - 1)) * width;
      pixels[page.IndexOf(left + kEdge + column, top + kEdge + row)] =
          MeanOf(texture, {static_cast<float>(key.left) + x, static_cast<float>(key.top) + y, width, height});
    }
  }
  return {&page, UvOf(left + kEdge, top + kEdge, key.width, key.height)};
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

std::pair<Ref<Texture>, Rect> GlyphAtlas::Shrunken(Ref<Texture> texture, const Rect& uv, Vector2 pixels) {
  const auto width = static_cast<float>(texture->Width());
  const auto height = static_cast<float>(texture->Height());
  if (std::max(width, height) > kLargestOriginal || std::max(pixels.x, pixels.y) > kLargestIcon ||
      std::min(pixels.x, pixels.y) <= 0)
    return {texture, uv};
  const auto round = [](float value) { return static_cast<int>(std::lround(value)); };
  IconKey key{texture->GetInstanceId(),
              round(uv.x * width),
              round(uv.y * height),
              round(uv.Max().x * width),
              round(uv.Max().y * height),
              0,
              0};
  const auto step = [](float size, int original) {
    return std::min(static_cast<int>(std::ceil(size / kIconStep)) * kIconStep, original);
  };
  key.width = step(pixels.x, key.right - key.left);
  key.height = step(pixels.y, key.bottom - key.top);
  auto& icons = Glyphs().icons;
  const auto known = icons.find(key);
  return known != icons.end() ? known->second : icons.emplace(key, Shrink(*texture, key)).first->second;
}

void GlyphAtlas::Clear() { Glyphs() = {}; }

}  // namespace game
