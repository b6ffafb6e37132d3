/*
 * Gives the rest of the game static access to the one living MetaServer and, through its IServer,
 * to the profile and configuration. Initialize must come first: it creates the server and
 * publishes the instance, without which most calls throw NotInitializedException. Connect then
 * logs in and brings the first profile and configuration. Edits go to the server first and are
 * announced by an event afterwards, so that listeners read the new state.
 */
#include "meta/server/meta_server.h"

#include "framework/logging/log_manager.h"
#include "meta/server/operations/operation.h"
#include "meta/server/player_team.h"
#include "meta/server/profile_observer.h"
#include "meta/server/remote_server.h"
#include "meta/server/triggered_rules.h"
#include "platform/core/container.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kConnectCooldown = 3000ms;
constexpr auto kLongestSave = 2500ms;

const LoggerOf<MetaServer> s_log;

// A weak pointer, so that this global doesn't keep the server alive. Once its owner lets it go,
// Instance throws again and Initialize can run anew.
std::weak_ptr<MetaServer> s_instance;

}  // namespace

NotInitializedException::NotInitializedException()
    : Exception("MetaServer is NotInitialized. Move your using point after .Initialization() call at Init") {}

MetaServer::MetaServer(std::shared_ptr<ITimeService> timeService, std::shared_ptr<MetaEventBus> dispatcher,
                       std::shared_ptr<ServiceManager> services, std::shared_ptr<ServerSettings> settings,
                       std::vector<std::shared_ptr<ITriggeredRules>> rules)
    : _timeService(std::move(timeService)),
      _dispatcher(std::move(dispatcher)),
      _services(std::move(services)),
      _settings(std::move(settings)),
      _rules(std::move(rules)) {}

std::shared_ptr<MetaServer> MetaServer::Instance() {
  if (auto instance = s_instance.lock()) return instance;
  throw NotInitializedException();
}

void MetaServer::Initialize(std::function<Task<>()> taskToRunAfterLoginButBeforeCallbacks) {
  if (!IsMainThread())
    s_log.Write(LogLevel::Critical, nullptr,
                "Try to Initialize not on main thread. It leads to race condition and double initialization and "
                "nullrefs after");
  // While an instance lives, a further call does nothing, and its task is dropped.
  if (!s_instance.expired()) return;
  // The rules subscribe before the server exists, so they miss none of its events.
  for (const auto& rules : _rules) rules->Subscribe(_dispatcher);
  _profileObserver = ProfileObserver::Initialize(_dispatcher);
  // The period is in seconds and may have a fraction: 0.5 becomes 500,000,000 nanoseconds. The
  // cast is explicit because the standard library doesn't turn floating-point durations into whole
  // ones by itself.
  const std::chrono::duration<float> savePeriod(_settings->SavePeriod());
  _server = New<RemoteServer>(_dispatcher, _timeService, _services, _rules,
                              std::chrono::duration_cast<std::chrono::nanoseconds>(savePeriod),
                              std::move(taskToRunAfterLoginButBeforeCallbacks));
  // Published only once _server is set, since the static methods use it without a check.
  s_instance = SharedOf(this);
  ProfileObserver::Subscribe();
}

// Takes a ready server in place of a RemoteServer. It doesn't subscribe the rules, and it replaces
// an earlier instance instead of leaving it.
void MetaServer::Initialize(std::shared_ptr<IServer> substituteServer) {
  _server = std::move(substituteServer);
  s_instance = SharedOf(this);
  _profileObserver = ProfileObserver::Initialize(_dispatcher);
}

// Returns null before Initialize where Instance would throw, so it can be asked at any time.
std::shared_ptr<protomodel::player::Profile> MetaServer::ProfileThatAvailableAfterInitialize() {
  const auto instance = s_instance.lock();
  return instance ? instance->_server->Profile() : nullptr;
}
std::shared_ptr<protomodel::config::Config> MetaServer::ConfigThatAvailableAfterInitialize() {
  const auto instance = s_instance.lock();
  return instance ? instance->_server->Config() : nullptr;
}

bool MetaServer::IsAuthenticated() {
  const auto instance = s_instance.lock();
  return instance && instance->_services->IsAuthenticated();
}

Task<MetaServer::ConnectOutcome> MetaServer::Connect() {
  using Result = rpc::LoginResponse::LoginResult;
  // The local copy keeps the services alive across the waits, even if the instance ends meanwhile.
  const auto services = Instance()->_services;
  // Runs until there is an answer that trying again wouldn't change. A failed connection isn't
  // such an answer: it is tried again after each pause, without a limit.
  while (true) {
    const auto [isConnected, response, stats] = co_await services->ConnectImmediate();
    // Maintenance is looked for before anything else, so it ends the attempts at once instead of
    // being retried like other connection errors.
    if (stats.Exception && stats.Exception->ErrorType() == rpc::RpcErrorType::Maintenance)
      co_return {false, ConnectResult::Maintenance};
    if (isConnected) {
      switch (response->result) {
        case Result::Success:
          if (Config() && Profile()) co_return {true, ConnectResult::Success};
          services->Disconnect();  // A player can do nothing without a configuration and a profile.
          // This leaves only the switch, so the loop goes on to the pause and a new login.
          break;
        case Result::UnsupportedVersion:
          s_log.Warning("Unsupported version detected. Stop loading");
          co_return {false, ConnectResult::UnsupportedVersion};
        case Result::VersionDowngrade: co_return {false, ConnectResult::VersionDowngrade};
        // Any other result counts as wrong credentials, including results that may be added later.
        default: co_return {false, ConnectResult::WrongCredentials};
      }
    }
    co_await Delay(kConnectCooldown);
  }
}

void MetaServer::Disconnect() {
  const auto instance = Instance();
  instance->_services->Disconnect();
  instance->_server->ResetFetchedProfileState();
}

Task<> MetaServer::SavePendingEdits() {
  // The save gets 2.5 seconds at most, so a slow backend can't hold up whoever waits for it.
  const auto save = WithTimeout(Instance()->_server->SavePendingEdits(), kLongestSave);
  // Waits for the end without passing on an error. A save that fails or comes too late only leaves
  // a warning.
  co_await save.Ended();
  if (save.Error()) s_log.Warning("The backend hasn't answered the player's last save in time");
}

void MetaServer::ModifyClientInfo(const ClientInfoEdit& action) {
  Instance()->_server->ModifyClientInfo(action);
  RaiseProfileChanged();
}

Task<> MetaServer::ModifyClientInfoAsync(ClientInfoEdit action, CancellationToken token) {
  // The event follows when the wait for the save is over, unlike in ModifyClientInfo, which raises
  // it at once.
  co_await Instance()->_server->ModifyClientInfoAsync(std::move(action), std::move(token));
  RaiseProfileChanged();
}

void MetaServer::UpdatePollCollection(std::vector<std::shared_ptr<protomodel::poll::Poll>> polls) {
  // Listeners to the profile are told before those who wait for the polls.
  ModifyClientInfo(nullptr);  // which has them already
  Raise<PollGeneratedEvent>(std::move(polls));
}

void RegisterMetaServer(ContainerBuilder& builder) {
  RegisterMetaEvents(builder);
  builder.Register<MetaServer>(Lifetime::Singleton);
  builder.Register<PlayerTeam>(Lifetime::Singleton);
  // Registered as functions and not as objects, because responses replace the profile and the
  // configuration. Who needs them must ask each time and expect null before the first login.
  builder.RegisterFunction<std::shared_ptr<protomodel::player::Profile>()>(
      &MetaServer::ProfileThatAvailableAfterInitialize);
  builder.RegisterFunction<std::shared_ptr<protomodel::config::Config>()>(
      &MetaServer::ConfigThatAvailableAfterInitialize);
  builder.RegisterFunction<std::shared_ptr<IYooMoneyServer>()>(&MetaServer::YooMoneyServer);
}

}  // namespace game
