// For tests: draws the interface without a screen or a graphics card.
#pragma once

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>

#include "platform/ui/picture.h"
#include "platform/ui/screen.h"

namespace game {

// Paints the interface's quads in the constructor, range by range, so that a later range lies over
// an earlier one. Each quad is split into two triangles, and the pixels inside them are blended
// with the texture's colour. At and Save only read the finished picture.
class Painter {
 public:
  explicit Painter(Color32 background = {18, 23, 31})
      : _width(static_cast<int>(Screen::Size().x)),
        _height(static_cast<int>(Screen::Size().y)),
        _picture(New<Texture>("Picture", _width, _height, background)),
        _pixels(_picture->Edit()) {
    UIPicture::Update();
    for (const auto& range : UIPicture::Ranges())
      range.IsLayered() ? Paint(range, UIPicture::LayeredVertices()) : Paint(range, UIPicture::Vertices());
  }

  // Takes the coordinates of the vertices, since PaintPixel turns the rows round in the same way.
  // Both must lie inside the picture.
  Color32 At(int x, int y) const { return _pixels[_picture->IndexOf(x, _height - 1 - y)]; }

  void Save(const std::filesystem::path& file) const {
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << _picture->ToPng();
  }

 private:
  static float Cross(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }

  template <class Vertex>
  void Paint(const UIPicture::Range& range, const std::vector<Vertex>& vertices) {
    // Four vertices in a row make one quad: a range from 8 to 16 paints those that begin at 8 and
    // 12.
    for (auto i = range.first; i < range.end; i += 4) PaintQuad(&vertices[i], *range.texture);
  }

  template <class Vertex>
  void PaintQuad(const Vertex* quad, const Texture& texture) {
    // The box around the quad, cut to the picture, bounds the pixels to try: from 3.2 to 5.1 they
    // are 3, 4 and 5. The second triangle is tried only where the first painted nothing, so the
    // shared diagonal isn't blended twice.
    const auto [left, right] =
        std::minmax({quad[0].position.x, quad[1].position.x, quad[2].position.x, quad[3].position.x});
    const auto [low, high] =
        std::minmax({quad[0].position.y, quad[1].position.y, quad[2].position.y, quad[3].position.y});
    for (int y = std::max(0, static_cast<int>(low)); y < std::min(_height, static_cast<int>(std::ceil(high))); ++y)
      for (int x = std::max(0, static_cast<int>(left)); x < std::min(_width, static_cast<int>(std::ceil(right))); ++x)
        if (!PaintPixel(x, y, quad[0], quad[1], quad[2], texture)) PaintPixel(x, y, quad[0], quad[2], quad[3], texture);
  }

  bool PaintPixel(int x, int y, const UIVertex& a, const UIVertex& b, const UIVertex& c, const Texture& texture) {
    // A little beside the pixel's middle: a pixel on an edge belongs to one side alone.
    const Vector2 point{static_cast<float>(x) + 0.5f + 1.0f / 512, static_cast<float>(y) + 0.5f - 1.0f / 1024};
    // Twice the triangle's area, signed by its direction. Dividing by it gives the same parts for
    // both directions; a triangle without area must leave before that division.
    const auto area = Cross(b.position - a.position, c.position - a.position);
    if (area == 0) return false;
    // With a at (0, 0), b at (4, 0), c at (0, 4) and the point at (1, 1), the area is 16; B and C
    // get 4 / 16 each and A the other half. A negative part means that the point is outside.
    const auto partB = Cross(point - a.position, c.position - a.position) / area;
    const auto partC = Cross(b.position - a.position, point - a.position) / area;
    const auto partA = 1 - partB - partC;
    if (partA < 0 || partB < 0 || partC < 0) return false;
    const auto mix = [&](auto channel) { return channel(a) * partA + channel(b) * partB + channel(c) * partC; };
    const auto texel = Sample(texture, {mix([](auto& v) { return v.uv.x; }), mix([](auto& v) { return v.uv.y; })});
    const Color source{mix([](auto& v) { return v.color.r / 255.0f; }) * texel.r,
                       mix([](auto& v) { return v.color.g / 255.0f; }) * texel.g,
                       mix([](auto& v) { return v.color.b / 255.0f; }) * texel.b,
                       mix([](auto& v) { return v.color.a / 255.0f; }) * texel.a};
    auto& pixel = _pixels[_picture->IndexOf(x, _height - 1 - y)];
    const auto blend = [&](std::uint8_t under, float over) {
      return static_cast<float>(under) / 255 * (1 - source.a) + over * source.a;
    };
    pixel = Color32::From({blend(pixel.r, source.r), blend(pixel.g, source.g), blend(pixel.b, source.b), 1});
    return true;
  }

  // Smoothly between the four texels around the point.
  static Color Sample(const Texture& texture, Vector2 uv) {
    // Texels have their middles at halves: at 0.5 in a texture four wide, x is 1.5, so columns 1
    // and 2 count half each.
    const auto x = uv.x * static_cast<float>(texture.Width()) - 0.5f;
    const auto y = uv.y * static_cast<float>(texture.Height()) - 0.5f;
    const auto left = std::floor(x);
    const auto top = std::floor(y);
    Color all{0, 0, 0, 0};
    for (const int dy : {0, 1}) {
      for (const int dx : {0, 1}) {
        const auto part = (dx ? x - left : 1 - x + left) * (dy ? y - top : 1 - y + top);
        // Past the border the outermost texel is repeated.
        const auto column = std::clamp(static_cast<int>(left) + dx, 0, texture.Width() - 1);
        const auto row = std::clamp(static_cast<int>(top) + dy, 0, texture.Height() - 1);
        const auto texel = texture.Pixels()[texture.IndexOf(column, row)];
        all = {all.r + static_cast<float>(texel.r) / 255 * part, all.g + static_cast<float>(texel.g) / 255 * part,
               all.b + static_cast<float>(texel.b) / 255 * part, all.a + static_cast<float>(texel.a) / 255 * part};
      }
    }
    return all;
  }

  int _width;
  int _height;
  std::shared_ptr<Texture> _picture;
  // Points into _picture. Members are initialised in this order, so it must stay declared after
  // it.
  std::span<Color32> _pixels;
};

}  // namespace game
