// The wire format: tagged values, one behind the other.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace protomodel {

static_assert(std::endian::native == std::endian::little, "numbers are copied as they lie in memory");

enum class WireType : std::uint8_t { Varint, Fixed64, Bytes, GroupStart, GroupEnd, Fixed32 };

struct Tag {
  std::uint32_t value;

  constexpr Tag(std::uint32_t number, WireType type) : value(number << 3 | static_cast<std::uint32_t>(type)) {}
  explicit constexpr Tag(std::uint32_t value) : value(value) {}
  std::uint32_t Number() const { return value >> 3; }
  WireType Type() const { return static_cast<WireType>(value & 7); }
  bool operator==(const Tag&) const = default;
};

// Goes through the bytes of one message. Everything raises a FormatException when the bytes are broken.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : _at(bytes.data()), _end(bytes.data() + bytes.size()) {}
  Reader(const Reader&) = delete;

  bool AtEnd() const { return _at == _end; }
  const char* Position() const { return _at; }

  Tag ReadTag() {
    if (_at != _end && static_cast<signed char>(*_at) >= 8) return Tag(static_cast<std::uint32_t>(*_at++));
    return LongTag();
  }
  std::uint64_t Varint() {
    if (_at != _end && static_cast<signed char>(*_at) >= 0) return static_cast<std::uint64_t>(*_at++);
    return LongVarint();
  }
  template <class T>
  T Fixed() {
    T value;
    std::memcpy(&value, Take(sizeof(T)), sizeof(T));
    return value;
  }
  std::string_view Bytes() {
    const auto size = Length();
    return {Take(size), size};
  }
  std::string_view Text();  // checked to be UTF-8
  // A reader of the message that stands here, which must end first.
  Reader Nested() { return Reader(*this, Bytes()); }

  // Passes over the value behind the tag.
  void Skip(Tag tag);

  // Accounts for a part that is made. Two bytes can ask for hundreds: what would swell beyond all reason is refused.
  void Claim(std::size_t memory) {
    if (memory > *_room) RaiseTooLarge();
    *_room -= memory;
  }

 private:
  Reader(Reader& outer, std::string_view bytes) : Reader(bytes) {
    _room = outer._room;
    _levels = outer._levels;
    Descend();
  }

  Tag LongTag();
  std::size_t Length();
  std::uint64_t LongVarint();
  std::uint32_t ShortVarint();  // of at most five bytes
  void Descend();
  const char* Take(std::size_t size) {
    if (size > static_cast<std::size_t>(_end - _at)) RaiseTruncated();
    return std::exchange(_at, _at + size);
  }
  [[noreturn]] static void RaiseTruncated();
  [[noreturn]] static void RaiseTooLarge();

  const char* _at;
  const char* _end;
  std::size_t _ownRoom = 256 << 20;
  std::size_t* _room = &_ownRoom;  // that of the outermost message
  int _levels = 100;               // as deep as messages may still be nested
};

// Writes a message from its last byte to its first: the length of a part is known when it is needed.
class Writer {
 public:
  // Begins anew, in the same buffer. Sorted: maps are written in the order of their keys.
  void Reset(bool sorted) {
    _at = _buffer.get() + _capacity;
    _sorted = sorted;
  }

  bool Sorted() const { return _sorted; }
  std::size_t Size() const { return static_cast<std::size_t>(_buffer.get() + _capacity - _at); }
  std::string Text() const { return {_at, Size()}; }

  void Varint(std::uint64_t value);
  template <class T>
  void Fixed(T value) {
    std::memcpy(Prepend(sizeof(T)), &value, sizeof(T));
  }
  void Bytes(std::string_view bytes) {
    if (!bytes.empty()) std::memcpy(Prepend(bytes.size()), bytes.data(), bytes.size());
  }
  void WriteTag(Tag tag) { Varint(tag.value); }

  // Whole fields.
  void Number(std::uint32_t number, std::uint64_t value) { TagAndVarint({number, WireType::Varint}, value); }
  void Text(std::uint32_t number, std::string_view bytes);
  // Makes a field of what was written since the size was `behind`.
  void Enclose(std::uint32_t number, std::size_t behind) { TagAndVarint({number, WireType::Bytes}, Size() - behind); }

 private:
  void TagAndVarint(Tag tag, std::uint64_t value);
  void Reserve(std::size_t size) {
    if (size > static_cast<std::size_t>(_at - _buffer.get())) Grow(size);
  }
  char* Prepend(std::size_t size) {
    Reserve(size);
    return _at -= size;
  }
  void Grow(std::size_t size);

  std::unique_ptr<char[]> _buffer;
  std::size_t _capacity = 0;
  char* _at = nullptr;
  bool _sorted = false;
};

}  // namespace protomodel
