/*
 * Decodes and encodes the tagged values of the wire format. Reader's inline methods handle
 * one-byte numbers and tags and leave the rest to the functions here, which check the bounds and
 * raise a FormatException on broken bytes. Writer works towards the front of its buffer: a value
 * goes in before its length, and the length before its tag. Grow therefore keeps the written bytes
 * at the buffer's end.
 */
#include "protomodel/runtime/wire.h"

#include <algorithm>

#include "platform/core/errors.h"

namespace protomodel {
namespace {

[[noreturn]] void Raise(const char* message) { throw game::FormatException(message); }

template <class T>
T Load(const char* at) {
  T value;
  std::memcpy(&value, at, sizeof(T));
  return value;
}

// Nearly all texts are short ids: words that overlap spare them a loop over bytes.
bool IsAscii(std::string_view text) {
  const auto* const at = text.data();
  const auto size = text.size();
  std::uint64_t all = 0;
  if (size >= 8) {
    all = Load<std::uint64_t>(at) | Load<std::uint64_t>(at + size - 8);
    // With 20 bytes, the words at 0 and 12 are loaded above and the loop adds the one at 8. It
    // stops once the last word covers the rest.
    for (std::size_t i = 8; i + 8 < size; i += 8) all |= Load<std::uint64_t>(at + i);
  } else if (size >= 4) {
    all = Load<std::uint32_t>(at) | Load<std::uint32_t>(at + size - 4);
  } else {
    for (const char c : text) all |= static_cast<unsigned char>(c);
  }
  return (all & 0x8080808080808080u) == 0;
}

bool IsUtf8(std::string_view text) {
  const auto* at = reinterpret_cast<const unsigned char*>(text.data());
  const auto* const end = at + text.size();
  while (at != end) {
    const auto first = *at++;
    if (first < 0x80) continue;
    // A stray continuation byte, C0 and C1, which begin only long forms, and everything from F5 on
    // can't start a character.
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

constexpr int kLongestVarint = 10;

template <int Size>
char* PutBytes(char* end, std::uint64_t value) {
  // The low seven bits go to the front, and all bytes but the last carry the mark that more
  // follow: 300 becomes AC 02.
  for (int i = Size; i > 1; --i, value >>= 7) end[-i] = static_cast<char>(value | 0x80);
  end[-1] = static_cast<char>(value);
  return end - Size;
}

// Writes the number so that it ends at `end`, and says where it begins. Branches, which the processor foresees, are
// faster here than a size that every later write has to wait for.
template <int Size = 1>
[[gnu::always_inline]] inline char* PutVarint(char* end, std::uint64_t value) {
  // The limit also keeps the shift below 64: the last test, for nine bytes, shifts by 63.
  if constexpr (Size < kLongestVarint)
    if (value >> (7 * Size) != 0) return PutVarint<Size + 1>(end, value);
  return PutBytes<Size>(end, value);
}

}  // namespace

void Reader::RaiseTruncated() { Raise("A message ends within a value."); }
void Reader::RaiseTooLarge() { Raise("A message has too many parts."); }

std::uint64_t Reader::LongVarint() {
  std::uint64_t value = 0;
  const auto* at = _at;
  // Ten bytes at most, with shifts from 0 to 63; of the tenth byte only the lowest bit still fits.
  for (int shift = 0; shift < 70; shift += 7) {
    if (at == _end) RaiseTruncated();
    const auto byte = static_cast<unsigned char>(*at++);
    value |= static_cast<std::uint64_t>(byte & 0x7F) << shift;
    if (byte >= 0x80) continue;
    _at = at;
    return value;
  }
  Raise("A number in a message has too many bytes.");
}

std::uint32_t Reader::ShortVarint() {
  const auto* const start = _at;
  const auto value = Varint();
  // Counts the bytes, not the value: 85 00 is a valid 5, but the same number padded to six bytes
  // is refused.
  if (_at - start > 5) Raise("A tag or a length in a message has too many bytes.");
  return static_cast<std::uint32_t>(value);
}

std::size_t Reader::Length() {
  const auto length = ShortVarint();
  if (length > static_cast<std::size_t>(_end - _at)) RaiseTruncated();
  return length;
}

Tag Reader::LongTag() {
  const Tag tag(ShortVarint());
  // ReadTag handles only first bytes from 8 to 127 itself, so a tag below 8, whose number is 0,
  // ends up here.
  if (tag.Number() == 0) Raise("A message holds a field without a number.");
  return tag;
}

std::string_view Reader::Text() {
  const auto text = Bytes();
  if (!IsAscii(text) && !IsUtf8(text)) Raise("A text in a message isn't UTF-8.");
  return text;
}

void Reader::Descend() {
  // From 100 levels, the 101st descent raises. A nested Reader counts on its own copy, but a
  // skipped group uses this one and must give its level back.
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
      // An end with another number goes to Skip, which raises on it; so an unbalanced group can't
      // pass.
      for (auto inner = ReadTag(); inner != Tag(tag.Number(), WireType::GroupEnd); inner = ReadTag()) Skip(inner);
      ++_levels;
      return;
    default: Raise("A message holds an unknown kind of value.");
  }
}

void Writer::Varint(std::uint64_t value) {
  Reserve(kLongestVarint);
  _at = PutVarint(_at, value);
}

void Writer::TagAndVarint(Tag tag, std::uint64_t value) {
  Reserve(2 * kLongestVarint);
  _at = PutVarint(PutVarint(_at, value), tag.value);
}

void Writer::Text(std::uint32_t number, std::string_view bytes) {
  // Backwards, so the bytes come before their length and tag: field 1 with "abc" reads 0A 03 61 62
  // 63.
  Bytes(bytes);
  TagAndVarint({number, WireType::Bytes}, bytes.size());
}

void Writer::Grow(std::size_t size) {
  const auto written = Size();
  // Doubling keeps repeated growth cheap, and the other bound covers one large value: 20 bytes for
  // an empty writer give bit_ceil(532) = 1024.
  const auto capacity = std::max(2 * _capacity, std::bit_ceil(written + size + 512));
  auto buffer = std::make_unique_for_overwrite<char[]>(capacity);
  auto* const at = buffer.get() + capacity - written;
  // A new writer has a null position, which memcpy must not get.
  if (written != 0) std::memcpy(at, _at, written);
  _buffer = std::move(buffer);
  _capacity = capacity;
  _at = at;
}

}  // namespace protomodel
