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
  CryptEncoder();
  // The file holds the password. Where there is none, the first use draws one and keeps it there.
  explicit CryptEncoder(std::filesystem::path passwordFile) : _passwordFile(std::move(passwordFile)) {}

  std::string Encode(const std::string& sourceData) override;
  std::string Decode(const std::string& sourceData) override;

 private:
  std::string Password();

  const std::filesystem::path _passwordFile;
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
