// Where the player's credentials lie between runs.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "net/auth/keyring.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

// Texts by key that no other user can read. They never show up in logs.
class ICredentialStore : public virtual Object {
 public:
  // Makes the store readable; the system may ask the player for a password. Fails while the store stays locked or out
  // of reach, which doesn't mean that it is empty.
  virtual Task<> Unlock() = 0;

  virtual std::string Get(const std::string& key) = 0;  // empty when there is none, or it isn't readable yet
  virtual void Set(const std::string& key, const std::string& value) = 0;  // an empty value clears the key
};

// The store for a folder of player's data: the keyring where there is one, otherwise a file that only the user can
// read. The choice is made at the first Unlock and stays.
std::shared_ptr<ICredentialStore> OpenCredentialStore(const std::filesystem::path& folder,
                                                      Keyring keyring = SystemKeyring());

}  // namespace game
