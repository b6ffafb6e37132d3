// The player's account: its credentials, and logging in with them.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "framework/services/device_info.h"
#include "net/auth/credential_store.h"
#include "net/settings/server_settings.h"
#include "net/transport/rpc_client.h"
#include "protomodel/social/social.proto.h"

namespace game {

using protomodel::social::SocialNetwork;

// The game's configuration as far as a login needs it: the sections that the client keeps between runs.
class IConfigCache : public virtual Object {
 public:
  virtual std::vector<std::string> Hashes() = 0;
  // Completes the configuration that a successful login has brought in part.
  virtual Task<> OnPartialConfig(std::shared_ptr<LoginResponse> response) = 0;
};

// The description of this build for the backend. Start-up fills it in before the first connection.
struct BuildDescription {
  std::string simVersion;  // of battles: players meet only within one
  std::string branch;
  std::string store = "Steam";
  bool crashedLastSession = false;
};

// Signs in with the stored credentials, with a social network of the player's, or signs up for a new account.
class Authenticator final : public Object {
 public:
  // Asked at sign-up for the network that the new account is bound to, and at a sign-in by it for a fresh token; it may
  // have none.
  using NetworkGetter = std::function<Task<std::shared_ptr<SocialNetwork>>()>;

  Authenticator(std::shared_ptr<ICredentialStore> credentials, std::shared_ptr<IConfigCache> configs,
                std::shared_ptr<IDeviceInfo> device, std::shared_ptr<ServerSettings> settings);

  Event<std::shared_ptr<LoginResponse>> OnAuthenticationDecline;
  Event<std::shared_ptr<LoginResponse>> OnRegistrationDecline;
  Event<const ServerException&> OnAuthenticationFail;  // no answer

  BuildDescription Build;
  protomodel::rpc::ClientInfo GetClientInfo() const;

  std::string PlayerId();   // empty when none is known
  Task<bool> HasAccount();  // with this backend; may ask the player to unlock his keyring
  void ChangeAuthenticationData(const std::string& playerId, const std::string& secret);
  // Answers the relay's challenge, which only the owner of the account's secret can.
  std::string Prove(std::string_view challenge);
  void Reset();  // forgets the stored credentials

  // The networks that the player is signed in to on this device, in the order in which they are tried.
  void SetAuthenticatedNetworks(std::vector<SocialNetwork> networks, NetworkGetter networkToRegister);

  // Where several backends can answer at one address, this tells them apart before each login. Each then has
  // credentials of its own, and none is offered those of another.
  void SetBackendIdentifier(std::function<Task<std::string>()> identify) { _identifyBackend = std::move(identify); }

  // One attempt on the transport's open connection.
  Task<LoginResult> Authenticate(std::shared_ptr<IAuthenticationClient> client);

  // Whether the login has just changed the player. What the one before him has left unsent mustn't be sent any more.
  bool IsOtherPlayer() const { return _isOtherPlayer; }

  // Has the configuration of a successful login completed.
  Task<> CompleteConfig(std::shared_ptr<LoginResponse> response) { return _configs->OnPartialConfig(response); }

 private:
  struct Credential {
    std::string_view name;
    std::string held;  // in memory
  };

  Task<> IdentifyBackend();
  LoginResult Fail(ClientException::Code code, const char* reason, const std::exception_ptr& error);
  Task<LoginResult> LogIn(std::shared_ptr<IAuthenticationClient> client);
  Task<LoginResult> LoginWithProfileId(std::shared_ptr<IAuthenticationClient> client);
  void PutCredentialsAside();
  Task<LoginResult> LoginWithSocial(std::shared_ptr<IAuthenticationClient> client);
  Task<LoginResult> RegisterNewAccount(std::shared_ptr<IAuthenticationClient> client);
  bool IsSuccess(const LoginResult& login, std::string_view call, Event<std::shared_ptr<LoginResponse>>& declined);

  std::string KeyOf(const Credential& credential) const;
  const std::string& Read(Credential& credential);

  std::shared_ptr<ICredentialStore> _credentials;
  std::shared_ptr<IConfigCache> _configs;
  std::shared_ptr<IDeviceInfo> _device;
  std::shared_ptr<ServerSettings> _settings;

  Credential _playerId{"PlayerId", {}};
  Credential _secret{"Secret", {}};
  std::function<Task<std::string>()> _identifyBackend;
  std::string _backend;  // Its identity, which is part of the credentials' keys.
  bool _authenticatedBefore = false;
  bool _triesRefused = false;  // with credentials that were refused earlier
  std::string _lastPlayerId;   // who was logged in
  bool _isOtherPlayer = false;
  std::vector<SocialNetwork> _authenticatedNetworks;
  NetworkGetter _networkToRegister;
};

}  // namespace game
