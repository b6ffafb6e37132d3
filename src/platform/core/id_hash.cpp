#include "platform/core/id_hash.h"

namespace game {
namespace {

// The code point at the position, which moves behind it. A byte that begins none stands for itself.
char32_t TakeCodePoint(std::string_view text, std::size_t& at) {
  const auto first = static_cast<unsigned char>(text[at++]);
  const std::size_t following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC0 ? 1 : 0;
  if (text.size() - at < following) return first;
  char32_t point = following == 0 ? first : first & (0x3Fu >> following);
  for (std::size_t i = 0; i < following; ++i) point = point << 6 | (static_cast<unsigned char>(text[at++]) & 0x3Fu);
  return point;
}

}  // namespace

std::int32_t IdHash(std::string_view id) {
  std::uint32_t sums[] = {5381, 5381};  // of the UTF-16 units at even and at odd positions
  std::size_t position = 0;
  const auto add = [&](char32_t unit) {
    auto& sum = sums[position++ % 2];
    sum = (sum * 33) ^ unit;
  };
  for (std::size_t at = 0; at < id.size() && id[at] != 0;) {
    const auto point = TakeCodePoint(id, at);
    if (point < 0x10000) {
      add(point);
    } else {
      add(0xD800 + ((point - 0x10000) >> 10));
      add(0xDC00 + ((point - 0x10000) & 0x3FF));
    }
  }
  return static_cast<std::int32_t>(sums[0] + sums[1] * 1566083941u);
}

}  // namespace game
