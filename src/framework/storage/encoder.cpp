/*
 * Encrypts stored texts under a password that is looked up at the first use and then kept in
 * memory. Encode and Decode both fetch it through Password, which tries the password file, then
 * the build settings, then a random draw.
 */
#include "framework/storage/encoder.h"

#include <random>

#include "framework/logging/log_manager.h"
#include "framework/storage/build_settings.h"
#include "framework/storage/string_cipher.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"

namespace game {
namespace {

const LoggerOf<CryptEncoder> s_log;

std::string DrawPassword() {
  constexpr std::string_view kCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789!?";
  constexpr int kLength = 15;
  std::random_device random;  // unlike generators with a seed, fit for secrets
  std::string password;
  // The 64 characters divide the 2^32 values of a draw evenly, so the remainder favours none of
  // them.
  for (int i = 0; i < kLength; ++i) password += kCharacters[random() % kCharacters.size()];
  return password;
}

}  // namespace

CryptEncoder::CryptEncoder()
    : CryptEncoder(Application::PersistentDataFolder() / "cipher-password",
                   Application::ContentFolder() / "BuildSettings.json") {}

std::string CryptEncoder::Encode(const std::string& sourceData) {
  return sourceData.empty() ? "" : StringCipher::Encrypt(sourceData, Password());
}

std::string CryptEncoder::Decode(const std::string& sourceData) {
  if (sourceData.empty()) return "";
  try {
    return StringCipher::Decrypt(sourceData, Password());
  } catch (...) {
    s_log.Error(std::current_exception(), "Failed to decrypt. Return not decrypted");
    return sourceData;
  }
}

std::string CryptEncoder::Password() {
  // Held during the file work too, so that two threads at the first use can't draw different
  // passwords.
  const std::lock_guard lock(_mutex);
  if (!_password.empty()) return _password;
  if (std::filesystem::exists(_passwordFile)) {
    _password = ReadFile(_passwordFile);
    // With nothing but line ends, npos + 1 is 0 and the whole text goes, so the settings are asked
    // next.
    _password.erase(_password.find_last_not_of("\r\n") + 1);  // left by a text editor
  }
  if (_password.empty()) _password = BuildSettings::Get("GAME_CIPHER_PASSWORD", _settingsFile);
  if (_password.empty()) {
    const auto drawn = DrawPassword();
    // Written before it is remembered: if this throws, _password stays empty and nothing is
    // encrypted under a password that would be lost.
    ReplaceFile(_passwordFile, drawn);
    _password = drawn;
  }
  return _password;
}

}  // namespace game
