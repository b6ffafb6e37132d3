// Pictures in memory. The renderer copies their pixels when the version has changed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/scene/asset.h"
#include "platform/scene/math.h"

namespace game {

// A colour as pixels and vertices have it.
struct Color32 {
  std::uint8_t r = 255;
  std::uint8_t g = 255;
  std::uint8_t b = 255;
  std::uint8_t a = 255;

  static Color32 From(const Color& color);
  bool operator==(const Color32&) const = default;
};

// Each channel as a part of the other's.
inline Color32 operator*(Color32 a, Color32 b) {
  const auto part = [](int x, int y) { return static_cast<std::uint8_t>((x * y + 127) / 255); };
  return {part(a.r, b.r), part(a.g, b.g), part(a.b, b.b), part(a.a, b.a)};
}

class Texture final : public Asset {
 public:
  struct Picture {
    int width = 0;
    int height = 0;
    std::vector<Color32> pixels;
  };

  Texture(std::string name, int width, int height, Color32 color = {});
  Texture(std::string name, Picture picture);

  // On any thread. Raises a FormatException when the text isn't a PNG picture.
  static Picture Decode(const std::string& name, std::string_view png);
  std::string ToPng() const;
  // Stands in where something needs a picture and has none.
  static Ref<Texture> White();

  int Width() const { return _width; }
  int Height() const { return _height; }

  // Row by row from the top left, where texture coordinates have their (0, 0) too.
  std::span<const Color32> Pixels() const { return _pixels; }
  std::span<Color32> Edit() { return EditRows(0, _height); }
  std::span<Color32> EditRows(int first, int end);  // all pixels, of which only those rows are to be changed
  // Takes these pixels, which must be as many, and gives the ones before.
  void Exchange(std::vector<Color32>& pixels);
  // The rows that have changed since the last call, from the first to the end, for a renderer that keeps a copy.
  std::pair<int, int> TakeChangedRows();
  std::size_t IndexOf(int x, int y) const {
    return static_cast<std::size_t>(y) * static_cast<std::size_t>(_width) + static_cast<std::size_t>(x);
  }
  std::uint32_t Version() const { return _version; }
  Picture Release();  // gives the pixels away, and is empty from now on

  // For pictures that are often shown much smaller than they are. It counts when the texture is first drawn.
  bool UsesMipmaps = false;

 private:
  int _width;
  int _height;
  std::vector<Color32> _pixels;
  std::uint32_t _version = 1;
  int _firstChanged = 0;
  int _endOfChanged = _height;
};

}  // namespace game
