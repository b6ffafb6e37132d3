/*
 * Packs glyphs, shrunken icons and other pictures into shared square textures. Get and Shrunken
 * look in their maps first; on a miss Draw or Shrink writes the pixels, in room that Atlas::Take
 * finds or that a vanished icon has left. Take may begin a new page, so Page must be asked after
 * it, not before. Clear empties everything and keeps only the first page, which makes all places
 * given out before it worthless; Clearings lets their holders notice. The one atlas has no lock.
 */
#include "platform/text/glyph_atlas.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <tuple>
#include <unordered_map>
#include <vector>

namespace game {
namespace {

constexpr int kPageSize = 1024;
constexpr int kWhiteSize = 4;
// White though clear, so that smoothing across a picture's edge changes its opacity and doesn't
// darken it.
constexpr Color32 kClear{255, 255, 255, 0};
constexpr int kGap = 1;  // around every picture, so that neighbours don't shine through
constexpr int kLargestIcon = 96;
constexpr int kLargestOriginal = 256;  // portraits would fill the page that letters and icons share

struct Key {
  InstanceId font;
  std::uint32_t glyph;
  int size;
  GlyphShadow shadow;
  bool operator==(const Key&) const = default;
};

// A part of a texture, in its pixels, and how many of them along each side become one.
struct IconKey {
  InstanceId texture;
  int left, top, right, bottom;
  int shrinking = 1;
  auto operator<=>(const IconKey&) const = default;
};

struct Icon {
  // Becomes null when the texture has gone, which frees the place for Shrink. left and top lie
  // inside the repeated edge.
  Ref<Texture> original;
  Ref<Texture> page;
  int left, top, width, height;
};

struct HashKey {
  std::size_t operator()(const Key& key) const {
    // Size, depth and opacity get bits of their own as long as the last two stay below 256. Keys
    // that still collide are told apart by ==.
    const auto look = static_cast<std::size_t>(key.size << 16 | key.shadow.depth << 8 | key.shadow.opacity);
    return ((key.font * 31 + key.glyph) * 1'000'003 + look) * 0x9E3779B97F4A7C15u >> 7;
  }
};

// Pictures of about the same height stand in a row.
struct Row {
  int top;
  int height;
  int width;  // of what stands in it
};

struct Atlas {
  std::vector<std::shared_ptr<Texture>> pages;
  std::unordered_map<Key, GlyphPicture, HashKey> glyphs;
  std::map<IconKey, Icon> icons;
  std::vector<Row> rows;  // of the last page
  int clearings = 0;

  Texture& Page() {
    if (pages.empty()) AddPage();
    return *pages.back();
  }

  void AddPage() {
    pages.push_back(New<Texture>("Glyphs", kPageSize, kPageSize, kClear));
    BeginPage();
  }

  void BeginPage() {
    // The white square has a row to itself: Take rounds heights to multiples of 8, so nothing else
    // matches its height of 4.
    rows = {{0, kWhiteSize, kWhiteSize + kGap}};
    const auto pixels = pages.back()->Edit();
    for (int row = 0; row < kWhiteSize; ++row)
      std::ranges::fill(pixels.subspan(pages.back()->IndexOf(0, row), kWhiteSize), Color32());
  }

  // The first page stays, because fresh memory is slow.
  void Clear() {
    ++clearings;
    glyphs.clear();
    icons.clear();
    if (pages.empty()) return;
    // The others go first, so that the lines below clear the first page and paint its white square
    // again.
    pages.resize(1);
    std::ranges::fill(pages.back()->Edit(), kClear);
    BeginPage();
  }

  // Takes room on the last page, or on a new one, and returns its top left.
  std::pair<int, int> Take(int width, int height) {
    constexpr int kStep = 8;  // of the rows' heights
    Page();
    // Rounded up, so that similar heights share a row: 13 becomes 16.
    const auto least = (height + kStep - 1) / kStep * kStep;
    auto row = std::ranges::find_if(
        rows, [&](const Row& one) { return one.height == least && one.width + width + kGap <= kPageSize; });
    if (row == rows.end()) {
      // AddPage replaces the rows, so the next line then counts from the new page's white square
      // and begins at 0 + 4 + 1 = 5.
      if (rows.back().top + rows.back().height + kGap + least + kGap > kPageSize) AddPage();
      row = rows.insert(rows.end(), {rows.back().top + rows.back().height + kGap, least, 0});
    }
    // The old width is the picture's left: in a row filled to 20, a picture 10 wide stands at 20
    // and the row grows to 31.
    return {std::exchange(row->width, row->width + width + kGap), row->top};
  }
};

Rect UvOf(int left, int top, int width, int height) {
  constexpr auto kPixel = 1.0f / kPageSize;
  return {static_cast<float>(left) * kPixel, static_cast<float>(top) * kPixel, static_cast<float>(width) * kPixel,
          static_cast<float>(height) * kPixel};
}

// Never destroyed, because textures are used until the program's end.
Atlas& Glyphs() {
  static auto& atlas = *new Atlas;
  return atlas;
}

GlyphPicture Draw(const Font& font, std::uint32_t glyph, int size, GlyphShadow shadow) {
  auto* const face = font.Face();
  // All sizes of a font share one face, so the size is set before every glyph.
  FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(size));
  if (FT_Load_Glyph(face, glyph, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT)) return {};
  const auto& bitmap = face->glyph->bitmap;
  // Shadows also reach around the glyph, so that a light one stands out from light ground.
  const auto edge = (shadow.depth + 2) / 3;
  // At depth 4 the edge is 2, so a glyph of 10 by 12 takes 14 by 18; without a shadow nothing is
  // added.
  const auto width = static_cast<int>(bitmap.width) + 2 * edge;
  const auto rows = static_cast<int>(bitmap.rows);
  const auto height = edge + rows + shadow.depth;
  // A space has no pixels and takes no room. Get remembers the empty result too, so it isn't tried
  // again.
  if (bitmap.width == 0 || rows == 0 || std::max(width, height) + 2 * kGap > kPageSize) return {};

  auto& atlas = Glyphs();
  const auto [left, top] = atlas.Take(width, height);
  auto& page = atlas.Page();
  const auto pixels = page.EditRows(top, top + height);
  const auto opacityAt = [&](int row, int column) -> int {
    const bool isInside = row >= 0 && row < rows && column >= 0 && column < width - 2 * edge;
    return isInside ? bitmap.buffer[row * bitmap.pitch + column] : 0;
  };
  const auto shadeAt = [&](int row, int column) {
    int shade = 0;
    // The shadow is the strongest of nine shifted copies of the glyph, reaching further down than
    // up.
    for (const int down : {-edge, 0, shadow.depth})
      for (const int across : {-edge, 0, edge}) shade = std::max(shade, opacityAt(row - down, column - across));
    return shade;
  };
  for (int row = 0; row < height; ++row) {
    for (int column = 0; column < width; ++column) {
      const int own = opacityAt(row - edge, column - edge);
      const int shade = shadow.depth > 0 && own < 255 ? shadeAt(row - edge, column - edge) : 0;
      // Lays the white glyph over its black shadow in one pixel. With own 128, shade 255 and full
      // shadow opacity, whole is 128 + 127 = 255 and light is 128, a middle grey.
      const int whole = own + shade * shadow.opacity * (255 - own) / (255 * 255);
      // The test also catches a whole of 0, by which it would divide, and keeps clear pixels
      // white.
      const auto light = static_cast<std::uint8_t>(whole == own ? 255 : 255 * own / whole);
      pixels[page.IndexOf(left + column, top + row)] = {light, light, light, static_cast<std::uint8_t>(whole)};
    }
  }
  // The last rectangle starts at the lower left, measured upwards from the baseline: with
  // bitmap_top 12, edge 2 and height 18 it begins at -4.
  return {
      &page,
      UvOf(left, top, width, height),
      {static_cast<float>(face->glyph->bitmap_left - edge), static_cast<float>(face->glyph->bitmap_top + edge - height),
       static_cast<float>(width), static_cast<float>(height)}};
}

// The mean colour of a square, to which clear pixels add nothing.
Color32 MeanOf(const Texture& texture, int left, int top, int size) {
  int r = 0, g = 0, b = 0, a = 0;
  for (int y = 0; y < size; ++y) {
    for (const auto pixel : texture.Pixels().subspan(texture.IndexOf(left, top + y), static_cast<std::size_t>(size))) {
      // Weighted by opacity: one opaque red pixel among three clear ones gives full red with
      // opacity (255 + 2) / 4 = 64, not a dull red.
      r += pixel.r * pixel.a;
      g += pixel.g * pixel.a;
      b += pixel.b * pixel.a;
      a += pixel.a;
    }
  }
  // Nothing to divide by, so the first pixel's colour is kept.
  if (a == 0) return texture.Pixels()[texture.IndexOf(left, top)];
  const auto byte = [](int sum, int count) { return static_cast<std::uint8_t>((sum + count / 2) / count); };
  return {byte(r, a), byte(g, a), byte(b, a), byte(a, size * size)};
}

// Its edge is repeated around it, so that it ends as it does in a texture of its own.
Icon Shrink(Texture& texture, const IconKey& key) {
  constexpr int kEdge = 1;
  auto& atlas = Glyphs();
  const auto width = (key.right - key.left) / key.shrinking;
  const auto height = (key.bottom - key.top) / key.shrinking;
  // Textures are loaded anew again and again, so an icon takes the place of one of its size that has gone.
  const auto free = std::ranges::find_if(atlas.icons, [&](const auto& one) {
    return !one.second.original && one.second.width == width && one.second.height == height;
  });
  Icon icon{&texture, nullptr, 0, 0, width, height};
  if (free != atlas.icons.end()) {
    // Copied before the erase, which destroys the entry. The place may lie on an earlier page,
    // hence icon.page below instead of the last page.
    icon = free->second;
    icon.original = &texture;
    atlas.icons.erase(free);
  } else {
    const auto [x, y] = atlas.Take(width + 2 * kEdge, height + 2 * kEdge);
    icon.left = x + kEdge;
    icon.top = y + kEdge;
    icon.page = &atlas.Page();
  }
  auto& page = *icon.page;
  const auto left = icon.left - kEdge;
  const auto top = icon.top - kEdge;
  const auto pixels = page.EditRows(top, top + height + 2 * kEdge);
  for (int row = 0; row < height + 2 * kEdge; ++row) {
    // Clamped, so the rows around the icon repeat its first and last: at height 10, row 0 reads 0
    // and row 11 reads 9.
    const auto y = key.top + std::clamp(row - kEdge, 0, height - 1) * key.shrinking;
    for (int column = 0; column < width + 2 * kEdge; ++column) {
      const auto x = key.left + std::clamp(column - kEdge, 0, width - 1) * key.shrinking;
      pixels[page.IndexOf(left + column, top + row)] = MeanOf(texture, x, y, key.shrinking);
    }
  }
  return icon;
}

}  // namespace

const GlyphPicture& GlyphAtlas::Get(const Font& font, std::uint32_t glyph, int size, GlyphShadow shadow) {
  const Key key{font.GetInstanceId(), glyph, size, shadow};
  auto& glyphs = Glyphs().glyphs;
  const auto known = glyphs.find(key);
  // The map's elements don't move when it grows, so the reference holds until Clear.
  return known != glyphs.end() ? known->second : glyphs.emplace(key, Draw(font, glyph, size, shadow)).first->second;
}

std::pair<Ref<Texture>, Rect> GlyphAtlas::White() {
  // A point amid the white square, far enough from its border that smoothing meets only white.
  constexpr auto kMiddle = static_cast<float>(kWhiteSize) / 2 / kPageSize;
  return {&Glyphs().Page(), {kMiddle, kMiddle, 0, 0}};
}

// Finds a whole number of pixels to merge that divides both sides: 90 by 60 shown at 20 by 15
// begins with 4, which doesn't divide 90, and ends with 3, an icon of 30 by 20.
std::pair<Ref<Texture>, Rect> GlyphAtlas::Shrunken(Ref<Texture> texture, const Rect& uv, Vector2 pixels) {
  const auto pixelAt = [](float part, int size) {
    return static_cast<int>(std::lround(std::clamp(part, 0.0f, 1.0f) * static_cast<float>(size)));
  };
  IconKey key{texture->GetInstanceId(), pixelAt(uv.x, texture->Width()), pixelAt(uv.y, texture->Height()),
              pixelAt(uv.Max().x, texture->Width()), pixelAt(uv.Max().y, texture->Height())};
  const auto width = key.right - key.left;
  const auto height = key.bottom - key.top;
  // An empty or reversed part has a side below 1 and is given back unchanged, as is one that is
  // too large.
  if (std::min({pixels.x, pixels.y, static_cast<float>(width), static_cast<float>(height)}) < 1 ||
      std::max(width, height) > kLargestOriginal)
    return {texture, uv};

  // The smallest that needn't grow.
  key.shrinking =
      static_cast<int>(std::min(static_cast<float>(width) / pixels.x, static_cast<float>(height) / pixels.y));
  while (key.shrinking > 1 && (width % key.shrinking != 0 || height % key.shrinking != 0)) --key.shrinking;
  // It is 0 when the part would have to grow: 64 pixels shown at 100 give 0.64, cut to 0. Then the
  // texture itself is used.
  if (key.shrinking < 1 || std::max(width, height) / key.shrinking > kLargestIcon) return {texture, uv};
  auto& icons = Glyphs().icons;
  const auto known = icons.find(key);
  const auto& icon = known != icons.end() ? known->second : icons.emplace(key, Shrink(*texture, key)).first->second;
  return {icon.page, UvOf(icon.left, icon.top, icon.width, icon.height)};
}

// Keeps no record: the same picture added twice takes room twice, and after Clear it must be added
// again. It has to fit on a page, with width times height pixels.
std::pair<Ref<Texture>, Rect> GlyphAtlas::Add(const Texture::Picture& picture) {
  auto& atlas = Glyphs();
  const auto [left, top] = atlas.Take(picture.width, picture.height);
  auto& page = atlas.Page();
  const auto pixels = page.EditRows(top, top + picture.height);
  const auto width = static_cast<std::size_t>(picture.width);
  for (int row = 0; row < picture.height; ++row)
    std::ranges::copy(std::span(picture.pixels).subspan(static_cast<std::size_t>(row) * width, width),
                      pixels.subspan(page.IndexOf(left, top + row)).begin());
  return {&page, UvOf(left, top, picture.width, picture.height)};
}

void GlyphAtlas::Clear() { Glyphs().Clear(); }

int GlyphAtlas::Clearings() { return Glyphs().clearings; }

}  // namespace game
