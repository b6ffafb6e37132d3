// Rijndael with blocks and keys of 256 bits, in CBC mode with PKCS#7 padding. AES kept only its 128-bit block, so no
// common library has this one.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace game {

using Rijndael256Block = std::array<std::uint8_t, 32>;

std::string EncryptRijndael256(std::string_view plain, const Rijndael256Block& key, const Rijndael256Block& iv);

// Nullopt when the text isn't whole blocks or the padding is wrong, as with another key.
std::optional<std::string> DecryptRijndael256(std::string_view cipher, const Rijndael256Block& key,
                                              const Rijndael256Block& iv);

}  // namespace game
