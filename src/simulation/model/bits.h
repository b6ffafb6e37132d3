// Sets of bits, as they lie in the memory of a frame.
#pragma once

#include <array>
#include <cstdint>

#include "platform/core/errors.h"

namespace game::simulation {

// A set of Size bits in 64-bit words, all clear at first. The word count is rounded up: 4 bits
// take one word, 128 take two.
template <int Size>
struct BitSet {
  std::array<std::uint64_t, (Size + 63) / 64> bits{};

  void Set(int bit) { Word(bit) |= Mask(bit); }
  void Clear(int bit) { Word(bit) &= ~Mask(bit); }
  // The cast lets reading share Word and its range check; nothing is written.
  bool IsSet(int bit) const { return (const_cast<BitSet*>(this)->Word(bit) & Mask(bit)) != 0; }
  friend bool operator==(const BitSet&, const BitSet&) = default;

 private:
  // The one has to be 64 bits wide, or shifts past an int's width would be undefined. Bit 70 is
  // bit 6 of word 1.
  static std::uint64_t Mask(int bit) { return std::uint64_t{1} << (bit % 64); }
  std::uint64_t& Word(int bit) {
    // Checks against Size, not the word: BitSet4 refuses bit 4.
    if (bit < 0 || bit >= Size) throw ArgumentOutOfRangeException("bit");
    return bits[static_cast<std::size_t>(bit) / 64];
  }
};

using BitSet4 = BitSet<4>;
using BitSet128 = BitSet<128>;
using BitSet256 = BitSet<256>;
using BitSet512 = BitSet<512>;
using BitSet2048 = BitSet<2048>;

constexpr bool IsBitSet(std::uint8_t flags, int bit) { return (flags >> bit & 1) != 0; }
// Changes flags in place and also returns them: 5 with bit 1 set becomes 7. The bit must be 0 to
// 7.
constexpr std::uint8_t SetBit(std::uint8_t& flags, int bit, bool value) {
  return flags = static_cast<std::uint8_t>(value ? flags | 1 << bit : flags & ~(1 << bit));
}

}  // namespace game::simulation
