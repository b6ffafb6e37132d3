/*
 * Keeps pictures as rows of four-byte pixels, reads and writes them as PNG through libpng, and
 * notes which rows were edited. An edit raises the version and widens one range of changed rows;
 * taking that range empties it. Release leaves a texture of size 0 by 0.
 */
#include "platform/graphics/texture.h"

#include <png.h>

#include <algorithm>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {

Color32 Color32::From(const Color& color) {
  // Adding a half rounds to the nearest step: 0.5 gives 127.5 + 0.5 = 128, and 1 gives 255.5, cut
  // to 255.
  const auto byte = [](float part) { return static_cast<std::uint8_t>(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
  return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

Texture::Texture(std::string name, int width, int height, Color32 color)
    : Asset(std::move(name)),
      _width(width),
      _height(height),
      _pixels(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), color) {}

Texture::Texture(std::string name, Picture picture)
    : Asset(std::move(name)), _width(picture.width), _height(picture.height), _pixels(std::move(picture.pixels)) {}

std::span<Color32> Texture::EditRows(int first, int end) {
  // One range covers all edits: rows 2 to 4 and then 10 to 12 are reported as 2 to 12, with the
  // rows between them.
  ++_version;
  _firstChanged = std::min(_firstChanged, first);
  _endOfChanged = std::max(_endOfChanged, end);
  return _pixels;
}

void Texture::Exchange(std::vector<Color32>& pixels) {
  pixels.resize(_pixels.size());
  Edit();
  _pixels.swap(pixels);
}

std::pair<int, int> Texture::TakeChangedRows() {
  // Leaves the range (height, 0), so that the next min and max take over an edit's rows as they
  // are. Without an edit the caller gets that empty range, whose first row lies past its end.
  return {std::exchange(_firstChanged, _height), std::exchange(_endOfChanged, 0)};
}

Texture::Picture Texture::Release() {
  return {std::exchange(_width, 0), std::exchange(_height, 0), std::exchange(_pixels, {})};
}

Texture::Picture Texture::Decode(const std::string& name, std::string_view png) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  if (!png_image_begin_read_from_memory(&image, png.data(), png.size()))
    throw FormatException(Format("{0} isn't a PNG picture: {1}", name, image.message));
  image.format = PNG_FORMAT_RGBA;
  Picture picture{static_cast<int>(image.width), static_cast<int>(image.height), {}};
  picture.pixels.resize(std::size_t{image.width} * image.height);
  // A row stride of 0 means rows packed without gaps, and Color32 has its four bytes in the order
  // of PNG_FORMAT_RGBA.
  if (!png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr))
    throw FormatException(Format("{0} is damaged: {1}", name, image.message));
  return picture;
}

std::string Texture::ToPng() const {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = static_cast<png_uint_32>(_width);
  image.height = static_cast<png_uint_32>(_height);
  image.format = PNG_FORMAT_RGBA;
  // Room for the largest possible result; the write sets size to the bytes used, and the string is
  // then cut to it.
  std::string png(PNG_IMAGE_PNG_SIZE_MAX(image), '\0');
  png_alloc_size_t size = png.size();
  if (!png_image_write_to_memory(&image, png.data(), &size, 0, _pixels.data(), 0, nullptr))
    throw InvalidOperationException(image.message);
  png.resize(size);
  return png;
}

Ref<Texture> Texture::White() {
  static const auto white = New<Texture>("White", 4, 4);
  return white.get();
}

}  // namespace game
