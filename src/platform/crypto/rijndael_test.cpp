#include "platform/crypto/rijndael.h"

#include <gtest/gtest.h>

namespace game {
namespace {

std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (std::size_t i = 0; i < hex.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  return bytes;
}

// Players' files can only be read with exactly this cipher.
TEST(RijndaelTest, GivesTheKnownBlock) {
  const std::string plain(32, '\0');
  const auto cipher = EncryptRijndael256(plain, {}, {});
  EXPECT_EQ(cipher.substr(0, 32), FromHex("c6227e7740b7e53b5cb77865278eab0726f62366d9aabad908936123a1fc8af3"));
  EXPECT_EQ(DecryptRijndael256(cipher, {}, {}), plain);
}

}  // namespace
}  // namespace game
