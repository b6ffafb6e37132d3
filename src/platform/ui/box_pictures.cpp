#include "platform/ui/box_pictures.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/text/glyph_atlas.h"

namespace game {
namespace {

constexpr int kLargestBox = 8192;      // in pixels: painting takes time, and a larger box is seldom one of many
constexpr int kLongestSide = 512;      // lines across the screen have no room in the atlas
constexpr int kLargestArea = 1 << 20;  // of all pictures

// Puts quads that have no texture together to a picture, as the screen would do it.
class Painting {
 public:
  Painting(int width, int height)
      : _width(width),
        _height(height),
        _pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), Color{0, 0, 0, 0}) {}

  // Positions are pixels from the bottom left.
  void Add(const std::vector<UIVertex>& quads) {
    for (std::size_t i = 0; i < quads.size(); i += 4) {
      AddTriangle(quads[i], quads[i + 1], quads[i + 2]);
      AddTriangle(quads[i], quads[i + 2], quads[i + 3]);
    }
  }

  // Clear pixels have the colour of those beside them, with which they mix when the box is scaled.
  Texture::Picture Picture() const {
    Texture::Picture picture{_width, _height, {}};
    for (int y = 0; y < _height; ++y) {
      for (int x = 0; x < _width; ++x) {
        const auto own = At(x, y);
        auto color = own;
        for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
          if (color.a <= 0) color = At(x + dx, y + dy);
        const auto part = color.a > 0 ? 1 / color.a : 0;
        picture.pixels.push_back(Color32::From({color.r * part, color.g * part, color.b * part, own.a}));
      }
    }
    return picture;
  }

 private:
  Color At(int x, int y) const {
    if (x < 0 || x >= _width || y < 0 || y >= _height) return {0, 0, 0, 0};
    return _pixels[static_cast<std::size_t>(y) * static_cast<std::size_t>(_width) + static_cast<std::size_t>(x)];
  }

  void AddTriangle(const UIVertex& a, const UIVertex& b, const UIVertex& c) {
    // A little beside the pixel's middle, through which edges run: it lies on one side of each.
    constexpr Vector2 kMiddle{0.5f + 1.0f / 512, 0.5f - 1.0f / 1024};
    const auto cross = [](Vector2 u, Vector2 v) { return u.x * v.y - u.y * v.x; };
    const auto ab = b.position - a.position;
    const auto ac = c.position - a.position;
    const auto area = cross(ab, ac);
    if (area == 0) return;
    const auto [left, right] = std::minmax({a.position.x, b.position.x, c.position.x});
    const auto [low, high] = std::minmax({a.position.y, b.position.y, c.position.y});
    for (int y = std::max(0, static_cast<int>(low)); y < std::min(_height, static_cast<int>(std::ceil(high))); ++y) {
      for (int x = std::max(0, static_cast<int>(left)); x < std::min(_width, static_cast<int>(std::ceil(right))); ++x) {
        const auto point = Vector2{static_cast<float>(x), static_cast<float>(y)} + kMiddle - a.position;
        const auto partB = cross(point, ac) / area;
        const auto partC = cross(ab, point) / area;
        if (partB < 0 || partC < 0 || partB + partC > 1) continue;
        const auto mix = [&](std::uint8_t Color32::* channel) {
          return (static_cast<float>(a.color.*channel) * (1 - partB - partC) +
                  static_cast<float>(b.color.*channel) * partB + static_cast<float>(c.color.*channel) * partC) /
                 255;
        };
        Cover(_pixels[static_cast<std::size_t>(_height - 1 - y) * static_cast<std::size_t>(_width) +
                      static_cast<std::size_t>(x)],
              {mix(&Color32::r), mix(&Color32::g), mix(&Color32::b), mix(&Color32::a)});
      }
    }
  }

  static void Cover(Color& pixel, const Color& color) {
    const auto rest = 1 - color.a;
    pixel = {pixel.r * rest + color.r * color.a, pixel.g * rest + color.g * color.a, pixel.b * rest + color.b * color.a,
             pixel.a * rest + color.a};
  }

  int _width;
  int _height;
  std::vector<Color> _pixels;  // their colours are multiplied by their opacity
};

struct Store {
  std::map<BoxLook, std::pair<Ref<Texture>, Rect>> pictures;
  int area = 0;
  int clearings = GlyphAtlas::Clearings();
  std::array<std::size_t, 1024> seen{};

  // Boxes that grow or change their colour have other looks all the time. A look is remembered until another takes its
  // place.
  bool IsRepeated(const BoxLook& look) {
    const auto hash = std::hash<std::string_view>()({reinterpret_cast<const char*>(look.data()), sizeof(look)});
    return std::exchange(seen[hash % seen.size()], hash) == hash;
  }
};

Store& Known() {
  static auto& store = *new Store;
  if (store.clearings != GlyphAtlas::Clearings()) store = {};
  return store;
}

}  // namespace

bool BoxPictures::TryAdd(UIMesh& mesh, const BoxLook& look, const Rect& place, float pixel,
                         const std::function<void(UIMesh&)>& build) {
  auto& store = Known();
  auto known = store.pictures.find(look);
  if (known == store.pictures.end()) {
    const auto width = static_cast<int>(std::lround(place.width / pixel));
    const auto height = static_cast<int>(std::lround(place.height / pixel));
    if (std::max(width, height) > kLongestSide || width * height > kLargestBox ||
        store.area + width * height > kLargestArea || !store.IsRepeated(look))
      return false;
    UIMesh quads;
    build(quads);
    for (auto& vertex : quads.Vertices) vertex.position = (vertex.position - place.Min()) * (1 / pixel);
    Painting painting(width, height);
    painting.Add(quads.Vertices);
    known = store.pictures.emplace(look, GlyphAtlas::Add(painting.Picture())).first;
    store.area += width * height;
  }
  mesh.AddQuad(known->second.first, place, known->second.second, Color32());
  return true;
}

}  // namespace game
