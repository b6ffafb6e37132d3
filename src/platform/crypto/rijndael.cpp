/*
 * Encrypts and decrypts texts in blocks of 32 bytes, each chained to the encrypted block before
 * it. The substitution tables are computed at compile time; Cipher expands the key into 15 round
 * keys once, and its two directions only read them. Encryption pads the text before the first
 * block, and decryption checks and removes the padding after the last. A change to a table, a
 * shift or the order of steps makes texts encrypted earlier unreadable.
 */
#include "platform/crypto/rijndael.h"

#include <algorithm>
#include <bit>

namespace game {
namespace {

using Byte = std::uint8_t;
using Block = Rijndael256Block;  // 8 columns of 4 bytes

constexpr int kRounds = 14;
constexpr int kColumns = 8;
// How many columns each row moves. Blocks of 8 columns take 1, 3, 4 where AES with its 4 columns
// has 1, 2, 3.
constexpr std::array<int, 4> kRowShifts{0, 1, 3, 4};

// Multiplies by 2 in the cipher's field of 256 elements. A bit pushed out at the top is folded
// back in: 0x40 gives 0x80, and 0x80 gives 0x1B.
constexpr Byte Double(Byte x) { return static_cast<Byte>((x << 1) ^ (x & 0x80 ? 0x1B : 0)); }

// Two tables that undo each other: inverse[forward[x]] is x.
struct Substitution {
  std::array<Byte, 256> forward{};
  std::array<Byte, 256> inverse{};
};

// Walks through all elements of the field, each beside its multiplicative inverse.
constexpr Substitution MakeSubstitution() {
  Substitution result;
  Byte element = 1;
  Byte inverse = 1;
  // The powers of 3 run through all 255 elements but zero before they return to 1, so each entry
  // is set once. The first step gives element 3 with inverse 0xF6, and so forward[3] = 0x7B.
  do {
    element = static_cast<Byte>(element ^ Double(element));  // times 3
    inverse = static_cast<Byte>(inverse ^ (inverse << 1));   // divided by 3
    inverse = static_cast<Byte>(inverse ^ (inverse << 2));
    inverse = static_cast<Byte>(inverse ^ (inverse << 4));
    if (inverse & 0x80) inverse ^= 0x09;
    const auto value = static_cast<Byte>(inverse ^ std::rotl(inverse, 1) ^ std::rotl(inverse, 2) ^
                                         std::rotl(inverse, 3) ^ std::rotl(inverse, 4) ^ 0x63);
    result.forward[element] = value;
    result.inverse[value] = element;
  } while (element != 1);
  // Zero has no inverse and the walk never meets it, so its entries are set by hand.
  result.forward[0] = 0x63;
  result.inverse[0x63] = 0;
  return result;
}

constexpr Substitution kSubstitution = MakeSubstitution();

// Exclusive or undoes itself, so both directions use the same function.
void Add(Block& block, const Block& other) {
  for (std::size_t i = 0; i < block.size(); ++i) block[i] ^= other[i];
}

// The text must hold a whole block from the position on; both callers make sure that its size is a
// multiple of 32.
Block BlockAt(const std::string& text, std::size_t position) {
  Block block;
  std::copy_n(&text[position], block.size(), block.begin());
  return block;
}

void MixColumns(Block& block) {
  for (std::size_t i = 0; i < block.size(); i += 4) {
    Byte* const c = &block[i];
    // c[0] has changed by the time the last row needs it. The other rows read only their own byte
    // and the next, which are still old.
    const Byte first = c[0];
    const Byte all = c[0] ^ c[1] ^ c[2] ^ c[3];
    for (int row = 0; row < 3; ++row) c[row] ^= all ^ Double(c[row] ^ c[row + 1]);
    c[3] ^= all ^ Double(c[3] ^ first);
  }
}

void UnmixColumns(Block& block) {
  for (std::size_t i = 0; i < block.size(); i += 4) {
    Byte* const c = &block[i];
    // This step beforehand turns the mixing that follows into its own inverse, so UnmixColumns
    // needs no multiplications by larger factors.
    const Byte even = Double(Double(c[0] ^ c[2]));
    const Byte odd = Double(Double(c[1] ^ c[3]));
    c[0] ^= even;
    c[1] ^= odd;
    c[2] ^= even;
    c[3] ^= odd;
  }
  MixColumns(block);
}

class Cipher {
 public:
  explicit Cipher(const Block& key) {
    _roundKeys[0] = key;
    Byte constant = 1;
    for (std::size_t round = 1; round < _roundKeys.size(); ++round) {
      const Block& last = _roundKeys[round - 1];
      Block& next = _roundKeys[round];
      next = last;
      // Takes the last column of the previous key turned by one byte: bytes 29, 30, 31, 28.
      for (std::size_t i = 0; i < 4; ++i) next[i] ^= kSubstitution.forward[last[28 + (i + 1) % 4]];
      next[0] ^= constant;
      // Works in place and must go upwards, as each column builds on the finished one before it.
      // Column 4, bytes 16 to 19, is substituted once more, as keys of this length require.
      for (std::size_t i = 4; i < next.size(); ++i)
        next[i] ^= i / 4 == 4 ? kSubstitution.forward[next[i - 4]] : next[i - 4];
      constant = Double(constant);
    }
  }

  void Encrypt(Block& block) const {
    Add(block, _roundKeys[0]);
    for (int round = 1; round <= kRounds; ++round) {
      // The rows move while the block is being written, so the bytes must come from a copy. Byte
      // 26, which is column 6 in row 2, comes from column (6 + 3) % 8 = 1, byte 6.
      const Block old = block;
      for (int column = 0; column < kColumns; ++column)
        for (int row = 0; row < 4; ++row)
          block[column * 4 + row] = kSubstitution.forward[old[(column + kRowShifts[row]) % kColumns * 4 + row]];
      if (round < kRounds) MixColumns(block);
      Add(block, _roundKeys[round]);
    }
  }

  // Takes the steps of Encrypt backwards, with the round keys from last to first. The last round
  // of Encrypt doesn't mix, so the first one here doesn't unmix.
  void Decrypt(Block& block) const {
    for (int round = kRounds; round > 0; --round) {
      Add(block, _roundKeys[round]);
      if (round < kRounds) UnmixColumns(block);
      const Block old = block;
      for (int column = 0; column < kColumns; ++column)
        for (int row = 0; row < 4; ++row)
          block[(column + kRowShifts[row]) % kColumns * 4 + row] = kSubstitution.inverse[old[column * 4 + row]];
    }
    Add(block, _roundKeys[0]);
  }

 private:
  std::array<Block, kRounds + 1> _roundKeys;
};

}  // namespace

std::string EncryptRijndael256(std::string_view plain, const Rijndael256Block& key, const Rijndael256Block& iv) {
  const Cipher cipher(key);
  Block block = iv;
  // From 1 to 32, never 0, so that there is always padding to remove: 5 bytes get 27 more, and 32
  // bytes get a whole further block.
  const auto padding = block.size() - plain.size() % block.size();
  std::string text(plain);
  text.append(padding, static_cast<char>(padding));
  for (std::size_t at = 0; at < text.size(); at += block.size()) {
    // Here `block` still holds the previous encrypted block, or the iv at first.
    Add(block, BlockAt(text, at));
    cipher.Encrypt(block);
    std::copy(block.begin(), block.end(), &text[at]);
  }
  return text;
}

std::optional<std::string> DecryptRijndael256(std::string_view cipherText, const Rijndael256Block& key,
                                              const Rijndael256Block& iv) {
  // Encryption gives at least one block, so an empty text can't be its result; text.back() below
  // relies on this too.
  if (cipherText.empty() || cipherText.size() % iv.size() != 0) return std::nullopt;
  const Cipher cipher(key);
  Block last = iv;
  std::string text(cipherText);
  for (std::size_t at = 0; at < text.size(); at += last.size()) {
    // Kept because the text is overwritten in place, while the next block needs these encrypted
    // bytes.
    const Block encrypted = BlockAt(text, at);
    Block block = encrypted;
    cipher.Decrypt(block);
    Add(block, last);
    std::copy(block.begin(), block.end(), &text[at]);
    last = encrypted;
  }
  // Through Byte, because a negative char would become a huge size. The range is checked before a
  // string of that length is made.
  const std::size_t padding = static_cast<Byte>(text.back());
  if (padding == 0 || padding > last.size() || !text.ends_with(std::string(padding, text.back()))) return std::nullopt;
  text.resize(text.size() - padding);
  return text;
}

}  // namespace game
