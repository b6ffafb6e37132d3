/*
 * Logs the player in with stored credentials, else with a social network, else by signing up, one
 * request per attempt. Authenticate first finds out which backend answers, because its identity is
 * part of the keys under which id and secret are stored, then opens the store, and then lets LogIn
 * choose the way. Credentials are held in memory once read and fetched again through Read when the
 * held copy is empty. IsSuccess and Fail report the outcomes through the events, and a successful
 * login or a refusal may change the stored pair for the next attempt.
 */
#include "net/auth/authenticator.h"

#include <chrono>
#include <utility>

#include "framework/logging/log_manager.h"
#include "net/relay/relay_messages.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/combine.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using protomodel::Any;
using protomodel::common::ClientPlatform;
using protomodel::rpc::SignInRequest;
using protomodel::rpc::SignUpRequest;
using Result = LoginResponse::LoginResult;

constexpr std::chrono::seconds kLongestWaitForToken{10};

const LoggerOf<Authenticator> s_log;

void LogSuccess(std::string_view call) { Console::Log("Server \"<color=green>{0}</color>\" call successful.", call); }
void LogFail(std::string_view call, std::string_view cause) {
  Console::Log("Server \"<color=red>{0}</color>\" call failed: {1}", call, cause);
}

// Whatever isn't one of the two phone platforms counts as standalone, the editor or a new platform
// included.
ClientPlatform Platform() {
  switch (Application::Platform()) {
    case RuntimePlatform::Android: return ClientPlatform::Android;
    case RuntimePlatform::IPhone: return ClientPlatform::Ios;
    default: return ClientPlatform::Standalone;
  }
}

}  // namespace

Authenticator::Authenticator(std::shared_ptr<ICredentialStore> credentials, std::shared_ptr<IConfigCache> configs,
                             std::shared_ptr<IDeviceInfo> device, std::shared_ptr<ServerSettings> settings)
    : _credentials(std::move(credentials)),
      _configs(std::move(configs)),
      _device(std::move(device)),
      _settings(std::move(settings)) {}

protomodel::rpc::ClientInfo Authenticator::GetClientInfo() const {
  const auto system = _device->GetNumericOsVersion();
  protomodel::rpc::ClientInfo info;
  info.version = _settings->Version();
  info.platform = Platform();
  info.platformVersion = Application::Version();
  info.simVersion = Build.simVersion;
  info.store = Build.store;
  info.branch = Build.branch;
  info.deviceName = _device->GetDeviceModelName();
  // Decimal megabytes: 16'000'000'000 gives 16000.
  info.deviceRamMb = _device->GetSystemMemory() / 1'000'000;
  info.opSystemVersionMajor = system.Major;
  info.opSystemVersionMinor = system.Minor;
  info.crashedLastSession = Build.crashedLastSession;
  return info;
}

std::string Authenticator::PlayerId() { return Read(_playerId); }

Task<bool> Authenticator::HasAccount() {
  // The backend comes first, as its identity is part of the key that PlayerId reads with, and the
  // store must be unlocked before that.
  co_await IdentifyBackend();
  co_await _credentials->Unlock();
  co_return !PlayerId().empty();
}

void Authenticator::ChangeAuthenticationData(const std::string& playerId, const std::string& secret) {
  // Compared before the held id is overwritten. Another player hasn't been authenticated yet, so
  // his first sign-in mustn't be marked as a reconnection.
  if (playerId != PlayerId()) _authenticatedBefore = false;
  _playerId.held = playerId;
  _secret.held = secret;
  // Id and secret go into one call, so they are handed to the store as a pair.
  _credentials->Set({{KeyOf(_playerId), playerId}, {KeyOf(_secret), secret}});
}

std::string Authenticator::Prove(std::string_view challenge) { return relay::ProofOf(Read(_secret), challenge); }

void Authenticator::Reset() {
  // Empty values count as none, so the next login that reads them goes on to a social network or a
  // sign-up. The held copies aren't touched here; PutCredentialsAside clears them itself
  // beforehand.
  _credentials->Set({{KeyOf(_playerId), ""}, {KeyOf(_secret), ""}});
  Console::Log("Credentials have been cleared");
}

void Authenticator::SetAuthenticatedNetworks(std::vector<SocialNetwork> networks, NetworkGetter networkToRegister) {
  _authenticatedNetworks = std::move(networks);
  _networkToRegister = std::move(networkToRegister);
}

Task<LoginResult> Authenticator::Authenticate(std::shared_ptr<IAuthenticationClient> client) {
  _isOtherPlayer = false;
  const auto identified = IdentifyBackend();
  // Waits without throwing. The error is kept for later, because trouble with the credentials is
  // to be reported first.
  co_await identified.Ended();
  const auto silence = identified.Error();

  // Signing up without the stored credentials would leave the player's account behind. Who holds them isn't asked for
  // the keyring's password again, in the middle of a battle for example.
  const bool holdsThem = !_playerId.held.empty() && !_secret.held.empty();
  // The task lives until this attempt ends and keeps its result with it, so the reservation also
  // covers the storing of a new account's credentials.
  const auto reservation = holdsThem ? FromResult(std::shared_ptr<void>()) : _credentials->Reserve();
  co_await reservation.Ended();
  const auto unlocked = holdsThem ? CompletedTask() : _credentials->Unlock();
  co_await unlocked.Ended();
  if (const auto error = unlocked.Error()) {
    s_log.Error(error, "The credentials can't be read");
    co_return Fail(ClientException::Code::AuthenticationFailed, "The credentials can't be read", error);
  }
  // The loading screen has read the id already, and another client of this folder may have changed the account since.
  if (!holdsThem) {
    _playerId.held.clear();
    _secret.held.clear();
  }
  // Only now: where the disk is full, a backend on this machine doesn't answer either, and the player hears why.
  if (silence) {
    // A malformed answer is still an answer, so it counts as a failed authentication; any other
    // error counts as a failed connection.
    const bool hasAnswered = IsError<FormatException>(silence);
    co_return Fail(hasAnswered ? ClientException::Code::AuthenticationFailed : ClientException::Code::ConnectionFailed,
                   "The backend can't be identified", silence);
  }
  const auto login = co_await LogIn(client);
  if (login.response && login.response->result == Result::Success) {
    // Read after the login, which may have brought a new account. With "A" before and "B" now the
    // player has changed; the first success of a run has no predecessor and doesn't count as a
    // change. Failed attempts leave the last player as he was.
    const auto last = std::exchange(_lastPlayerId, PlayerId());
    _isOtherPlayer = !last.empty() && last != _lastPlayerId;
  }
  co_return login;
}

Task<> Authenticator::IdentifyBackend() {
  // Without an identifier the backend's part of the keys stays empty.
  if (!_identifyBackend) co_return;
  const auto backend = co_await _identifyBackend();
  // The new identity is stored and compared with the old in one step. If it differs, the held pair
  // belongs to other keys and must go, while the stored one stays for that backend's return.
  if (std::exchange(_backend, backend) == backend) co_return;
  _authenticatedBefore = false;
  _playerId.held.clear();
  _secret.held.clear();
}

LoginResult Authenticator::Fail(ClientException::Code code, const char* reason, const std::exception_ptr& error) {
  const auto login =
      LoginResult::Failure(ServerException(std::make_exception_ptr(ClientException(code, reason, error))));
  // Raised here because these failures end before IsSuccess, which reports those of the requests.
  OnAuthenticationFail.Raise(*login.stats.Exception);
  return login;
}

Task<LoginResult> Authenticator::LogIn(std::shared_ptr<IAuthenticationClient> client) {
  // Half a pair is no use: an id without its secret leads to the other ways in. The list of
  // networks shrinks with each answered attempt, so signing up is reached when none is left.
  if (!Read(_playerId).empty() && !Read(_secret).empty()) return LoginWithProfileId(client);
  return _authenticatedNetworks.empty() ? RegisterNewAccount(client) : LoginWithSocial(client);
}

Task<LoginResult> Authenticator::LoginWithProfileId(std::shared_ptr<IAuthenticationClient> client) {
  SignInRequest request;
  request.playerId = Read(_playerId);
  request.secret = Read(_secret);
  request.info = GetClientInfo();
  request.reconnect = _authenticatedBefore;
  for (const auto& hash : _configs->Hashes()) request.configHashes.emplace_back(hash);
  const auto login = co_await client->SendAuthentication(RpcMethod::SignIn, Any::Pack(request));
  // Silence and refusals other than wrong credentials leave the stored pair alone, so the next
  // attempt uses it again.
  if (IsSuccess(login, "SignIn", OnAuthenticationDecline)) {
    _authenticatedBefore = true;
    _triesRefused = false;
  } else if (login.response && login.response->result == Result::WrongCredentials) {
    // One of several backends may lack an account that another has just made or let in. The next start asks once more.
    if (_lastPlayerId.empty())
      PutCredentialsAside();
    else
      Application::RequestQuit();
  }
  co_return login;
}

// Whoever refuses credentials may not be the backend that has issued them. So they are kept, and tried once more when
// their successors are refused too.
void Authenticator::PutCredentialsAside() {
  const auto keyOfId = KeyOf(_playerId) + ".refused";
  const auto keyOfSecret = KeyOf(_secret) + ".refused";
  const auto earlierId = _credentials->Get(keyOfId);
  const auto earlierSecret = _credentials->Get(keyOfSecret);
  // The new value is worked out from the old one before the exchange returns that. A second try is
  // thus never followed directly by another, which would swap the two pairs for ever.
  const bool isSecondTry = std::exchange(_triesRefused, !_triesRefused && !earlierId.empty());
  // Must come after the earlier pair is read, which it overwrites, and before the held pair is
  // cleared.
  if (!isSecondTry) _credentials->Set({{keyOfId, Read(_playerId)}, {keyOfSecret, Read(_secret)}});
  _playerId.held.clear();
  _secret.held.clear();
  if (_triesRefused)
    ChangeAuthenticationData(earlierId, earlierSecret);
  else
    Reset();
}

Task<LoginResult> Authenticator::LoginWithSocial(std::shared_ptr<IAuthenticationClient> client) {
  // A copy, since the element itself is erased from the list further down.
  const auto network = _authenticatedNetworks.front();
  SignInRequest request;
  request.network = network;
  // Its token is from the start. Since then it may have expired, or there was no line then.
  if (_networkToRegister) {
    // A getter that fails or takes longer than ten seconds doesn't stop the login: the token from
    // the start is sent instead. The same happens if it names another type of network or has no
    // token.
    const auto asked = WithTimeout(_networkToRegister(), kLongestWaitForToken);
    co_await asked.Ended();
    if (const auto current = asked.Error() ? nullptr : asked.Result();
        current && current->networkType == network.networkType && !current->token.empty())
      request.network = *current;
  }
  request.info = GetClientInfo();
  for (const auto& hash : _configs->Hashes()) request.configHashes.emplace_back(hash);
  const auto login = co_await client->SendAuthentication(RpcMethod::SignIn, Any::Pack(request));
  // Only an answer uses the network up: without it the next attempt would sign up, though the player has an account.
  if (login.response) std::erase(_authenticatedNetworks, network);
  // Called first, so that the outcome is reported whatever the answer contains. A success without
  // an id or secret leaves the stored pair unchanged.
  if (IsSuccess(login, "SignIn", OnAuthenticationDecline) && !IsBlank(login.response->playerId) &&
      !IsBlank(login.response->secret))
    ChangeAuthenticationData(login.response->playerId, login.response->secret);
  co_return login;
}

Task<LoginResult> Authenticator::RegisterNewAccount(std::shared_ptr<IAuthenticationClient> client) {
  SignUpRequest request;
  request.info = GetClientInfo();
  // Without a getter, or when it has no network, the account is made unbound.
  if (_networkToRegister)
    if (const auto network = co_await _networkToRegister()) request.networkToBind = *network;
  const auto login = co_await client->SendAuthentication(RpcMethod::SignUp, Any::Pack(request));
  if (IsSuccess(login, "SignUp", OnRegistrationDecline))
    ChangeAuthenticationData(login.response->playerId, login.response->secret);
  co_return login;
}

// True guarantees a response, which the callers then use unchecked. The caller passes the event
// for a refusal, because sign-in and sign-up have different ones.
bool Authenticator::IsSuccess(const LoginResult& login, std::string_view call,
                              Event<std::shared_ptr<LoginResponse>>& declined) {
  if (!login.response) {
    // With neither a response nor an error the login just counts as failed, and no event is
    // raised.
    if (const auto& error = login.stats.Exception) {
      LogFail(call, error->Message());
      OnAuthenticationFail.Raise(*error);
    }
    return false;
  }
  if (login.response->result != Result::Success) {
    LogFail(call, ToString(login.response->result));
    declined.Raise(login.response);
    return false;
  }
  LogSuccess(call);
  return true;
}

std::string Authenticator::KeyOf(const Credential& credential) const {
  // For example, server "eu" and backend "7" give "PlayerIdeu7", so a pair is found again only
  // with the same server and backend.
  return Format("{0}{1}{2}", credential.name, _settings->Server(), _backend);
}

const std::string& Authenticator::Read(Credential& credential) {
  // An empty held value means unread, so a credential that is missing is looked up anew at each
  // call.
  if (!credential.held.empty()) return credential.held;
  const auto key = KeyOf(credential);
  if (const auto unprotected = PlayerPrefs::GetString(key); !unprotected.empty()) {  // as earlier clients kept it
    // Stored before it is deleted: if storing throws, the old entry is still there for the next
    // time.
    _credentials->Set({{key, unprotected}});
    PlayerPrefs::DeleteKey(key);
  }
  credential.held = _credentials->Get(key);
  return credential.held;
}

}  // namespace game
