// Encoders of texts that are stored.
#pragma once

#include <filesystem>
#include <mutex>
#include <string>

#include "platform/core/object.h"

namespace game {

class IEncoder : public virtual Object {
 public:
  virtual std::string Encode(const std::string& sourceData) = 0;
  virtual std::string Decode(const std::string& sourceData) = 0;
};

// Encrypts under this installation's password. Empty texts stay empty, and one that can't be decrypted is taken as it
// is. From any thread.
class CryptEncoder final : public Implements<IEncoder> {
 public:
  // A build whose players have files of earlier versions names their password: GAME_CIPHER_PASSWORD (BuildSettings).
  CryptEncoder();
  // The first file holds the installation's own password. Where there is none, that of the build's settings counts. If
  // they don't name any either, the first use draws one and keeps it in that file.
  CryptEncoder(std::filesystem::path passwordFile, std::filesystem::path settingsFile)
      : _passwordFile(std::move(passwordFile)), _settingsFile(std::move(settingsFile)) {}

  std::string Encode(const std::string& sourceData) override;
  std::string Decode(const std::string& sourceData) override;

 private:
  std::string Password();

  const std::filesystem::path _passwordFile;
  const std::filesystem::path _settingsFile;
  std::mutex _mutex;
  std::string _password;
};

// Leaves texts as they are.
class GenericEncoder final : public Implements<IEncoder> {
 public:
  std::string Encode(const std::string& sourceData) override { return sourceData; }
  std::string Decode(const std::string& sourceData) override { return sourceData; }
};

}  // namespace game
