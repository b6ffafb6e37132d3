#include "protomodel/runtime/wire.h"

#include <algorithm>

#include "platform/core/errors.h"

namespace protomodel {
namespace {

[[noreturn]] void Raise(const char* message) { throw game::FormatException(message); }

bool IsUtf8(std::string_view text) {
  const auto* at = reinterpret_cast<const unsigned char*>(text.data());
  const auto* const end = at + text.size();
  while (at != end) {
    if (end - at >= 8) {
      std::uint64_t eight;
      std::memcpy(&eight, at, sizeof(eight));
      if ((eight & 0x8080808080808080u) == 0) {
        at += 8;
        continue;
      }
    }
    const auto first = *at++;
    if (first < 0x80) continue;
    const int more = first < 0xC2 ? -1 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : first < 0xF5 ? 3 : -1;
    if (more < 0 || end - at < more) return false;
    // The second byte also excludes long forms, surrogates and what lies behind the last code point.
    const auto low = first == 0xE0 ? 0xA0 : first == 0xF0 ? 0x90 : 0x80;
    const auto high = first == 0xED ? 0x9F : first == 0xF4 ? 0x8F : 0xBF;
    if (*at < low || *at > high) return false;
    if (!std::all_of(at + 1, at + more, [](unsigned char c) { return (c & 0xC0) == 0x80; })) return false;
    at += more;
  }
  return true;
}

}  // namespace

void Reader::RaiseTruncated() { Raise("A message ends within a value."); }
void Reader::RaiseTooLarge() { Raise("A message has too many parts."); }

std::uint64_t Reader::LongVarint() {
  std::uint64_t value = 0;
  for (int shift = 0; shift < 70; shift += 7) {
    const auto byte = static_cast<unsigned char>(*Take(1));
    value |= static_cast<std::uint64_t>(byte & 0x7F) << shift;
    if (byte < 0x80) return value;
  }
  Raise("A number in a message has too many bytes.");
}

std::uint32_t Reader::ShortVarint() {
  const auto* const start = _at;
  const auto value = Varint();
  if (_at - start > 5) Raise("A tag or a length in a message has too many bytes.");
  return static_cast<std::uint32_t>(value);
}

std::size_t Reader::Length() {
  const auto length = ShortVarint();
  if (length > static_cast<std::size_t>(_end - _at)) RaiseTruncated();
  return length;
}

Tag Reader::ReadTag() {
  const Tag tag(ShortVarint());
  if (tag.Number() == 0) Raise("A message holds a field without a number.");
  return tag;
}

std::string_view Reader::Text() {
  const auto text = Bytes();
  if (!IsUtf8(text)) Raise("A text in a message isn't UTF-8.");
  return text;
}

void Reader::Descend() {
  if (--_levels < 0) Raise("A message is nested too deeply.");
}

void Reader::Skip(Tag tag) {
  switch (tag.Type()) {
    case WireType::Varint: Varint(); return;
    case WireType::Fixed64: Take(8); return;
    case WireType::Bytes: Bytes(); return;
    case WireType::Fixed32: Take(4); return;
    case WireType::GroupStart:
      Descend();
      for (auto inner = ReadTag(); inner != Tag(tag.Number(), WireType::GroupEnd); inner = ReadTag()) Skip(inner);
      ++_levels;
      return;
    default: Raise("A message holds an unknown kind of value.");
  }
}

void Writer::Grow(std::size_t size) {
  const auto written = Size();
  const auto capacity = std::max(2 * _capacity, std::bit_ceil(written + size + 64));
  auto buffer = std::make_unique_for_overwrite<char[]>(capacity);
  auto* const at = buffer.get() + capacity - written;
  if (written != 0) std::memcpy(at, _at, written);
  _buffer = std::move(buffer);
  _capacity = capacity;
  _at = at;
}

}  // namespace protomodel
