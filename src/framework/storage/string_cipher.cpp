/*
 * Encrypts texts under a pass phrase and packs them as Base64, and decrypts AES data that comes
 * with a ready key. Encrypt puts its random salt and initialisation vector in front of the
 * encrypted bytes, and Decrypt cuts them off again to derive the same key. The Base64 functions
 * are strict: a text is accepted only if encoding its bytes again gives the same text.
 */
#include "framework/storage/string_cipher.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <algorithm>
#include <memory>

#include "framework/storage/base64.h"
#include "platform/core/format.h"
#include "platform/crypto/rijndael.h"

namespace game {
namespace {

// Part of the format: with another count, the same pass phrase gives another key and stored texts
// can't be decrypted.
constexpr int kDerivationIterations = 1000;

// Salt, initialisation vector, then the encrypted text.
constexpr std::size_t kBlock = sizeof(Rijndael256Block);
constexpr std::size_t kHeader = 2 * kBlock;

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }
const unsigned char* Bytes(const std::string& text) { return reinterpret_cast<const unsigned char*>(text.data()); }

Rijndael256Block Generate256BitsOfRandomEntropy() {
  Rijndael256Block bytes;
  // On failure the block would hold no random bytes, so it must not be returned.
  if (RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) != 1) throw Exception("There are no random numbers.");
  return bytes;
}

Rijndael256Block DeriveKey(const std::string& passPhrase, const Rijndael256Block& salt) {
  Rijndael256Block key;
  if (PKCS5_PBKDF2_HMAC_SHA1(passPhrase.data(), static_cast<int>(passPhrase.size()), salt.data(),
                             static_cast<int>(salt.size()), kDerivationIterations, static_cast<int>(key.size()),
                             key.data()) != 1)
    throw Exception("The key can't be derived.");
  return key;
}

// The caller makes sure that a whole block lies at the position; nothing is checked here.
Rijndael256Block BlockAt(const std::string& bytes, std::size_t position) {
  Rijndael256Block block;
  std::copy_n(bytes.begin() + static_cast<std::ptrdiff_t>(position), block.size(), block.begin());
  return block;
}

}  // namespace

std::string ToBase64(const std::string& bytes) {
  // Each started group of 3 bytes takes 4 characters: 4 bytes give (4 + 2) / 3 * 4 = 8.
  // EVP_EncodeBlock also writes a zero, which the resize cuts off.
  std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // with a zero at the end
  text.resize(static_cast<std::size_t>(EVP_EncodeBlock(Bytes(text), Bytes(bytes), static_cast<int>(bytes.size()))));
  return text;
}

std::string FromBase64(const std::string& text) {
  std::string bytes(text.size() / 4 * 3 + 3, '\0');
  const int size = EVP_DecodeBlock(Bytes(bytes), Bytes(text), static_cast<int>(text.size()));
  if (size >= 0) {
    // EVP_DecodeBlock counts padding as bytes: "QUI=" gives 3, and less one "=" the 2 real ones
    // remain. The limit of 2 keeps "====" from taking the size below zero.
    const auto padding = text.size() - text.find_last_not_of('=') - 1;
    bytes.resize(static_cast<std::size_t>(size) - std::min<std::size_t>(padding, 2));
    if (ToBase64(bytes) == text) return bytes;  // OpenSSL overlooks line ends behind the text, and "=" within it
  }
  throw FormatException("The text isn't Base64.");
}

std::string StringCipher::Encrypt(const std::string& plainText, const std::string& passPhrase) {
  const auto salt = Generate256BitsOfRandomEntropy();
  const auto iv = Generate256BitsOfRandomEntropy();
  std::string bytes(salt.begin(), salt.end());
  bytes.append(iv.begin(), iv.end());
  return ToBase64(bytes + EncryptRijndael256(plainText, DeriveKey(passPhrase, salt), iv));
}

std::string StringCipher::Decrypt(const std::string& cipherText, const std::string& passPhrase) {
  const auto bytes = FromBase64(cipherText);
  // Must come before BlockAt, which would read past the end of a shorter text.
  if (bytes.size() < kHeader) throw FormatException("The text is too short.");
  const auto key = DeriveKey(passPhrase, BlockAt(bytes, 0));
  const auto plain = DecryptRijndael256(std::string_view(bytes).substr(kHeader), key, BlockAt(bytes, kBlock));
  if (!plain) throw FormatException("The text is damaged or has another pass phrase.");
  return *plain;
}

std::vector<std::uint8_t> AesTool::Decrypt(const std::vector<std::uint8_t>& key,
                                           const std::vector<std::uint8_t>& data) {
  constexpr std::size_t kKeySize = 32;
  constexpr std::size_t kIvSize = 16;
  if (data.empty()) throw ArgumentNullException("data cannot be empty");
  if (key.size() != kKeySize) throw ArgumentException(Format("{0} must be length of {1}", "key", kKeySize), "key");
  // In shorter data the vector would be read past the end, and the subtraction below would wrap
  // around.
  if (data.size() < kIvSize) throw FormatException("The data is too short.");

  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                &EVP_CIPHER_CTX_free);
  // Decrypting needs room for the encrypted bytes and one block more; the 16 bytes of the vector,
  // counted here as well, are that block.
  std::vector<std::uint8_t> plain(data.size());
  int size = 0;
  int rest = 0;
  // Update holds the last block back, and Final checks its padding and writes the rest. One block
  // with "abc" gives size 0 and rest 3.
  if (EVP_DecryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, key.data(), data.data()) != 1 ||
      EVP_DecryptUpdate(context.get(), plain.data(), &size, data.data() + kIvSize,
                        static_cast<int>(data.size() - kIvSize)) != 1 ||
      EVP_DecryptFinal_ex(context.get(), plain.data() + size, &rest) != 1)
    throw FormatException("The data is damaged or has another key.");
  plain.resize(static_cast<std::size_t>(size) + static_cast<std::size_t>(rest));
  return plain;
}

}  // namespace game
