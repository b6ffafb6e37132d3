// The store of the player's credentials between runs.
#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <string>

#include "net/auth/keyring.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

// Texts by key that no other user can read. They never show up in logs.
class ICredentialStore : public virtual Object {
 public:
  using Values = std::map<std::string, std::string>;

  // Waits until no other client of this data folder is logging in, and keeps the others out while the result lives. The
  // next Unlock then reads what they have stored, so that two clients that start together make one account.
  virtual Task<std::shared_ptr<void>> Reserve() = 0;

  // Makes the store readable; the system may ask the player for a password. Fails while the store stays locked or out
  // of reach, which doesn't mean that it is empty.
  virtual Task<> Unlock() = 0;

  virtual std::string Get(const std::string& key) = 0;  // empty when there is none, or it isn't readable yet
  // Stores all of the values or none, and tries again while there is no room for them. An empty value clears its key.
  virtual void Set(const Values& values) = 0;
};

// The store for a folder of player's data: the keyring where there is one, otherwise a file that only the user can
// read. The choice is made at the first Unlock and stays.
std::shared_ptr<ICredentialStore> OpenCredentialStore(const std::filesystem::path& folder,
                                                      Keyring keyring = SystemKeyring());

}  // namespace game
