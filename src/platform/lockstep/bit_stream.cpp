/*
 * Packs records into bits and unpacks them, with the same functions for both directions. Serialize
 * takes a value apart by its field type, down to texts, lists and plain values, and these end in
 * SerializeBits, which copies the bits and moves _position on. Writing fills _buffer; reading
 * overwrites the values from _bytes. No names or types are sent, so both peers must describe a
 * record by the same fields in the same order.
 */
#include "platform/lockstep/bit_stream.h"

#include <algorithm>
#include <cstring>

#include "platform/core/errors.h"
#include "platform/lockstep/fields.h"

namespace game::lockstep {
namespace {

// A list without add has a fixed length that isn't sent, so bytes count here only in a list that
// can grow.
bool IsBytes(const FieldType& type) {
  return type.kind == FieldKind::List && type.add && type.element().kind == FieldKind::Unsigned &&
         type.element().size == 1;
}

}  // namespace

// The buffer begins as zeros, which SerializeBits relies on: it only ors bits in.
BitStream::BitStream(std::size_t capacity) : _isWriting(true), _buffer(capacity), _size(capacity * 8) {}

// Only a view is kept, so the bytes must outlive the stream.
BitStream::BitStream(std::span<const std::uint8_t> bytes) : _isWriting(false), _bytes(bytes), _size(bytes.size() * 8) {}

std::vector<std::uint8_t> BitStream::Written() const {
  return {_buffer.begin(), _buffer.begin() + static_cast<std::ptrdiff_t>((_position + 7) / 8)};
}

// Splits the value at byte borders: 16 bits from position 1 go as 7, 8 and 1. The check comes
// first, so a value that doesn't fit moves nothing.
void BitStream::SerializeBits(std::uint64_t& value, int count) {
  if (static_cast<std::size_t>(count) > RemainingBits()) {
    if (_isWriting) throw InvalidOperationException("The record is too long.");
    throw FormatException("The record ends early.");
  }
  if (!_isWriting) value = 0;
  for (int done = 0; done < count;) {
    const auto byte = _position / 8;
    const auto bit = static_cast<int>(_position % 8);
    const int part = std::min(8 - bit, count - done);
    const std::uint64_t mask = (1u << part) - 1;
    if (_isWriting)
      _buffer[byte] |= static_cast<std::uint8_t>((value >> done & mask) << bit);
    else
      value |= (static_cast<std::uint64_t>(_bytes[byte]) >> bit & mask) << done;
    done += part;
    _position += static_cast<std::size_t>(part);
  }
}

bool BitStream::SerializeBit(bool value) {
  std::uint64_t bit = value;
  SerializeBits(bit, 1);
  return bit != 0;
}

std::size_t BitStream::SerializeCount(std::size_t count, int bits) {
  // In 16 bits a count may be up to 65535; in 32 bits it must stay below 2^31.
  if (count >> (bits - (bits == 32 ? 1 : 0))) throw InvalidOperationException("The list is too long.");
  std::uint64_t number = count;
  SerializeBits(number, bits);
  return number;
}

void BitStream::SerializeText(std::string& text) {
  if (SerializeBit(false)) return text.clear();
  const auto count = SerializeCount(text.size(), 16);
  // Checked before the resize, so that a short record that claims 65535 bytes doesn't get them
  // allocated.
  if (!_isWriting && count * 8 > RemainingBits()) throw FormatException("The text is longer than the record.");
  text.resize(count);
  for (auto& c : text) {
    std::uint64_t byte = static_cast<std::uint8_t>(c);
    SerializeBits(byte, 8);
    c = static_cast<char>(byte);
  }
}

void BitStream::SerializeList(void* value, const FieldType& type) {
  const auto& element = type.element();
  auto count = type.count(value);
  if (type.add) {
    const bool isBytes = IsBytes(type);
    const bool isPresent = !isBytes || SerializeBit(true);
    count = isPresent ? SerializeCount(count, isBytes ? 16 : 32) : 0;
    if (!_isWriting) {
      // An element takes a bit at least, so that a forged length can't fill the memory.
      if (count > RemainingBits()) throw FormatException("The list is longer than the record.");
      type.clear(value);
    }
  }
  // When reading a list that can grow, add appends a default element and returns its address to be
  // filled; otherwise the elements are there already.
  for (std::size_t i = 0; i < count; ++i)
    Serialize(_isWriting || !type.add ? type.at(value, i) : type.add(value, {}), element);
}

void BitStream::Serialize(void* value, const FieldType& type) {
  switch (type.kind) {
    case FieldKind::Bool: {
      auto& flag = *static_cast<bool*>(value);
      flag = SerializeBit(flag);
      break;
    }
    case FieldKind::Signed:
    case FieldKind::Unsigned:
    case FieldKind::Enum:
    case FieldKind::Value:
      // The machines that this runs on are little-endian.
      for (std::size_t at = 0; at < type.size; at += 8) {
        const auto size = std::min<std::size_t>(8, type.size - at);
        // Zeroed because the last piece may be shorter than 8 bytes: a value of 12 bytes goes as
        // 64 bits and then 32.
        std::uint64_t part = 0;
        std::memcpy(&part, static_cast<std::byte*>(value) + at, size);
        SerializeBits(part, static_cast<int>(size * 8));
        std::memcpy(static_cast<std::byte*>(value) + at, &part, size);
      }
      break;
    case FieldKind::Text: SerializeText(*static_cast<std::string*>(value)); break;
    case FieldKind::Record:
      detail::ForEachPart(type, value, [this](const FieldType& part, void* field) { Serialize(field, part); });
      break;
    case FieldKind::List: SerializeList(value, type); break;
    case FieldKind::Optional: {
      // Texts and arrays of bytes say themselves whether they are there; anything else gets a bit in front.
      const auto& element = type.element();
      const bool isText = element.kind == FieldKind::Text;
      // The bit means "absent" for a text and "present" otherwise, hence both comparisons with
      // isText: a text that is there sends 0, and 0 != true gives present again.
      const bool isPresent = SerializeBit((type.count(value) > 0) != isText) != isText;
      if (!isPresent) {
        type.clear(value);
        break;
      }
      // Steps back, because the element handles the same bit itself. Writing ors in the same value
      // twice, which changes nothing.
      if (isText || IsBytes(element)) --_position;
      Serialize(_isWriting ? type.at(value, 0) : type.add(value, {}), element);
      break;
    }
    case FieldKind::Single:
    case FieldKind::Double:
    case FieldKind::Map:
    case FieldKind::Reference: throw NotSupportedException("Peers don't exchange fields of this kind.");
  }
}

}  // namespace game::lockstep
