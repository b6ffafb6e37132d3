/*
 * Splits an IVF file into packets and has dav1d decode them into pixels. The constructor checks
 * the headers and keeps views into the file; nothing is decoded until a picture is asked for.
 * TryGetPicture turns a moment into a picture's number and feeds the decoder all packets up to it
 * in order, since later pictures build on earlier ones. Only the wanted one is converted.
 */
#include "platform/media/film.h"

#include <dav1d/dav1d.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <new>

#include "platform/core/errors.h"
#include "platform/core/format.h"

namespace game {
namespace {

constexpr std::size_t kFileHeader = 32;
constexpr std::size_t kPictureHeader = 12;
constexpr int kLongestSide = 4096;

// Copies the bytes, because a number may lie at an unaligned place. Callers check the range first.
template <class T>
T Read(std::string_view file, std::size_t at) {
  T value;
  std::memcpy(&value, file.data() + at, sizeof value);
  return value;
}

constexpr int kOne = 4096;

// BT.709 with the range of television. Two pixels share their colour.
void ToPixels(const Dav1dPicture& picture, std::vector<Color32>& pixels) {
  const auto width = static_cast<std::size_t>(picture.p.w);
  pixels.resize(width * static_cast<std::size_t>(picture.p.h));
  const auto line = [&](int plane, int row) {
    return static_cast<const std::uint8_t*>(picture.data[plane]) + row * picture.stride[plane == 0 ? 0 : 1];
  };
  const auto byte = [](int value) { return static_cast<std::uint8_t>(std::clamp(value / kOne, 0, 255)); };
  for (int row = 0; row < picture.p.h; ++row) {
    const auto* const light = line(0, row);
    const auto* const blue = line(1, row / 2);
    const auto* const red = line(2, row / 2);
    auto* const out = &pixels[static_cast<std::size_t>(row) * width];
    for (std::size_t i = 0; i < width / 2; ++i) {
      const int u = blue[i] - 128;
      const int v = red[i] - 128;
      const auto pixel = [&](int y) -> Color32 {
        // Fixed point with 4096 as one; adding half of it makes the division round. Without
        // colour, a light of 235 gives 219 * 4769 + 2048 = 1046459, which is 255 after the
        // division, and 16 gives 0.
        y = (y - 16) * 4769 + kOne / 2;
        return {byte(y + 7343 * v), byte(y - 873 * u - 2183 * v), byte(y + 8652 * u), 255};
      };
      out[2 * i] = pixel(light[2 * i]);
      out[2 * i + 1] = pixel(light[2 * i + 1]);
    }
  }
}

}  // namespace

Film::Film(std::string_view file) {
  if (file.size() < kFileHeader || !file.starts_with("DKIF") || file.substr(8, 4) != "AV01")
    throw FormatException("This isn't an IVF file with AV1.");
  _width = Read<std::uint16_t>(file, 12);
  _height = Read<std::uint16_t>(file, 14);
  // A divisor of 0 gives infinity or NaN, and the check of the rate below refuses both.
  _rate = static_cast<float>(Read<std::uint32_t>(file, 16)) / static_cast<float>(Read<std::uint32_t>(file, 20));
  for (auto at = kFileHeader; at + kPictureHeader <= file.size();) {
    const auto size = Read<std::uint32_t>(file, at);
    at += kPictureHeader;
    // Comparing with what is left can't overflow, and the loop's condition keeps that from going
    // below zero.
    if (size == 0 || size > file.size() - at) throw FormatException("The film is cut or damaged.");
    _pictures.push_back(file.substr(at, size));
    at += size;
  }
  // ToPixels writes pixels in pairs, hence the even width. The longest side keeps width times
  // height within an int in Begin.
  const bool isFit = std::min(_width, _height) > 0 && std::max(_width, _height) <= kLongestSide && _width % 2 == 0;
  if (_pictures.empty() || !isFit || !(_rate >= 1 && _rate <= 120))
    throw FormatException(Format("A film of {0} pictures, {1} by {2}, {3} a second, can't be played.", _pictures.size(),
                                 _width, _height, _rate));
}

void Film::Begin() {
  Dav1dSettings settings;
  dav1d_default_settings(&settings);
  settings.n_threads = 1;
  // Without a delay, a packet's picture comes out before the next packet goes in, so _next can
  // count both.
  settings.max_frame_delay = 1;
  settings.frame_size_limit = static_cast<unsigned>(_width * _height);
  settings.logger = {};
  Dav1dContext* decoder = nullptr;
  if (dav1d_open(&decoder, &settings) != 0) throw InvalidOperationException("The decoder of films doesn't start.");
  _decoder = {decoder, [](Dav1dContext* one) { dav1d_close(&one); }};
  _next = 0;
}

bool Film::TryGetPicture(float second, std::vector<Color32>& pixels) {
  const auto last = static_cast<float>(_pictures.size() - 1);
  const auto wanted = static_cast<std::size_t>(std::clamp(second * _rate, 0.0f, last));
  // After picture 4, _next is 5: asking for 4 again returns false, 7 decodes 5 to 7, and 2 begins
  // anew with 0.
  if (_decoder && wanted + 1 == _next) return false;
  if (!_decoder || wanted < _next) Begin();
  bool isThere = false;
  for (; _next <= wanted; ++_next) isThere = Decode(_pictures[_next], _next == wanted ? &pixels : nullptr);
  return isThere;
}

// Returns whether the packet held a picture. Sets the pixels to it, when they are given.
bool Film::Decode(std::string_view packet, std::vector<Color32>* pixels) {
  Dav1dData data{};
  auto* const bytes = dav1d_data_create(&data, packet.size());
  if (!bytes) throw std::bad_alloc();
  std::ranges::copy(packet, bytes);
  bool isThere = false;
  int result = 0;
  while (result == 0) {
    if (data.sz > 0) result = dav1d_send_data(_decoder.get(), &data);
    if (result != 0 && result != DAV1D_ERR(EAGAIN)) break;  // that one asks to take pictures first
    Dav1dPicture picture{};
    result = dav1d_get_picture(_decoder.get(), &picture);
    if (result != 0) break;
    isThere = picture.p.layout == DAV1D_PIXEL_LAYOUT_I420 && picture.p.bpc == 8 && picture.p.w == _width &&
              picture.p.h == _height;
    if (isThere && pixels) ToPixels(picture, *pixels);
    dav1d_picture_unref(&picture);
    if (!isThere) result = DAV1D_ERR(EINVAL);
  }
  const bool isTaken = data.sz == 0;
  dav1d_data_unref(&data);
  // A good packet ends with the decoder asking for more data and nothing of the packet left over.
  if (result != DAV1D_ERR(EAGAIN) || !isTaken) throw FormatException("The film is damaged.");
  return isThere;
}

}  // namespace game
