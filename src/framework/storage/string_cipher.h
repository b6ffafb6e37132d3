// The ciphers of the client's own data.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace game {

// Texts under a pass phrase, as local files hold them. Each call draws new salt, so that equal texts differ.
class StringCipher {
 public:
  static std::string Encrypt(const std::string& plainText, const std::string& passPhrase);
  // Raises an error for a text that isn't one of Encrypt's with the same pass phrase.
  static std::string Decrypt(const std::string& cipherText, const std::string& passPhrase);
};

class AesTool {
 public:
  // AES-256 in CBC mode. The data begins with the initialisation vector.
  static std::vector<std::uint8_t> Decrypt(const std::vector<std::uint8_t>& key, const std::vector<std::uint8_t>& data);
};

}  // namespace game
