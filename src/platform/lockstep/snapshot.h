// A frame as bytes, from which any device with the same program can go on.
//
// A snapshot is the gzip of six blocks, each behind its length in 32 bits, all numbers with their lowest byte first:
// the mode, the frame's number, its checksum, the players' records as a bit stream, the frame's memory behind a
// fingerprint of the rules, and the assets made during the battle, of which there are none.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/lockstep/input.h"

namespace game::lockstep {

// The fields of a frame lie one behind the other, without gaps or pointers, so both ways come to the same bytes.
enum class SerializeMode : std::int32_t { FieldWise, Raw };

namespace detail {

struct SnapshotBlocks {
  SerializeMode mode = SerializeMode::Raw;
  std::int32_t number = 0;
  std::uint64_t checksum = 0;
  std::vector<Input> players;  // their data, by rising index
  std::uint64_t fingerprint = 0;
  std::span<const std::uint8_t> memory;

  std::vector<std::uint8_t> Join() const;
  // Raises a FormatException for bytes that Join didn't write so. The memory stays where it is, in the bytes.
  static SnapshotBlocks Split(std::span<const std::uint8_t> bytes);
};

// Appends to what the buffer holds.
void Gzip(std::span<const std::uint8_t> bytes, std::vector<std::uint8_t>& buffer);
// Raises a FormatException for anything but one whole stream of at most so many bytes.
std::vector<std::uint8_t> Gunzip(std::span<const std::uint8_t> packed, std::size_t mostBytes);

}  // namespace detail
}  // namespace game::lockstep
