// Streams of packed bits, in which peers exchange records: written and read by their list of fields.
//
// Numbers take the bits that their type has, lowest first; a bool one bit; plain values such as FP their bytes. A text
// is a bit that says that it is absent, the number of its bytes in 16 bits, and the bytes; an array of bytes begins
// with a bit that says that it is present; other lists begin with their number in 32 bits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/fields.h"

namespace game::lockstep {

// This is the largest record or command that a peer may send.
inline constexpr std::size_t kMostRecordBytes = 8192;

class BitStream {
 public:
  // Writes; raises an error when the record needs more bytes.
  explicit BitStream(std::size_t capacity = kMostRecordBytes);
  // Reads what a peer sent: raises a FormatException when it ends early or holds a length that can't be.
  explicit BitStream(std::span<const std::uint8_t> bytes);

  // One function for both directions.
  template <class T>
  void Serialize(T& value) {
    Serialize(&value, FieldTypeOf<T>());
  }
  void SerializeBits(std::uint64_t& value, int count);

  std::vector<std::uint8_t> Written() const;  // in whole bytes, the spare bits zero
  std::size_t RemainingBits() const { return _size - _position; }

 private:
  void Serialize(void* value, const FieldType& type);
  void SerializeList(void* value, const FieldType& type);
  void SerializeText(std::string& text);
  std::size_t SerializeCount(std::size_t count, int bits);
  bool SerializeBit(bool value);

  const bool _isWriting;
  std::vector<std::uint8_t> _buffer;
  std::span<const std::uint8_t> _bytes;
  std::size_t _size;  // in bits, as the position
  std::size_t _position = 0;
};

template <class T>
std::vector<std::uint8_t> ToBytes(const T& record, std::size_t capacity = kMostRecordBytes) {
  BitStream stream(capacity);
  stream.Serialize(const_cast<T&>(record));  // writing doesn't change it
  return stream.Written();
}

// Raises a FormatException when the bytes aren't exactly one record.
template <class T>
void FromBytes(std::span<const std::uint8_t> bytes, T& record) {
  BitStream stream(bytes);
  stream.Serialize(record);
  if (stream.RemainingBits() >= 8) throw FormatException("The bytes go on behind the record.");
}

}  // namespace game::lockstep
