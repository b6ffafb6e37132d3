// Stand-ins for the services of an Authenticator, for tests.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "net/auth/authenticator.h"

namespace game {

// Keeps credentials in a plain map that tests fill and read directly, past the interface.
class MemoryCredentials final : public Implements<ICredentialStore> {
 public:
  Task<std::shared_ptr<void>> Reserve() override { return FromResult(std::shared_ptr<void>()); }
  Task<> Unlock() override { return unlock(); }
  // A key that was not set reads as an empty string, and the lookup leaves an entry for it in the
  // map.
  std::string Get(const std::string& key) override { return values[key]; }
  void Set(const Values& changes) override {
    for (const auto& [key, value] : changes) values[key] = value;
  }

  // Run at each Unlock, so a test can swap it midway to lock or open the store.
  std::function<Task<>()> unlock = &CompletedTask;
  std::map<std::string, std::string> values;
};

class FakeConfigCache final : public Implements<IConfigCache> {
 public:
  // LoginServer in the login tests expects just this one hash in a sign-in.
  std::vector<std::string> Hashes() override { return {"hash"}; }
  Task<> OnPartialConfig(std::shared_ptr<LoginResponse>) override { return complete(); }

  std::function<Task<>()> complete = &CompletedTask;
};

// Lets everybody in.
class FakeLogins final : public Implements<IAuthenticationClient> {
 public:
  Task<LoginResult> SendAuthentication(RpcMethod, protomodel::Any) override {
    return FromResult(LoginResult{std::make_shared<LoginResponse>(), {}});
  }
};

}  // namespace game
