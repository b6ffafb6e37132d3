/*
 * Sends requests through the transport client, repeats those that fail, and turns the events of
 * the client and the authenticator into its own. The constructor subscribes to both and lets the
 * frame loop drive the client. A successful authentication starts a thread of pings, which a later
 * one replaces and Dispose ends. Failed requests, and pings refused because of a login elsewhere,
 * meet in one method that logs them, acts on a few types and tells the listeners.
 */
#include "net/service/service_manager.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::rpc::RpcErrorType;

constexpr auto kAttemptCooldown = 1000ms;

const LoggerOf<ServiceManager> s_log;

// Keeps the connection alive: that of a websocket also while the main thread is busy.
void PingUntil(const std::stop_token& end, IRpcClient& client, std::chrono::seconds period) {
  // It guards no data: the wait just needs a lock. Nobody notifies and the predicate stays false,
  // so that a wait ends after the period, or at once when a stop is requested.
  std::mutex mutex;
  std::condition_variable_any ended;
  std::unique_lock lock(mutex);
  while (!end.stop_requested()) {
    if (client.IsAuthenticated()) client.Ping();
    ended.wait_for(lock, end, period, [] { return false; });
  }
}

// True only for an error without a ClientError: a failure on the client's own side is no refusal,
// whatever type it has.
bool IsRefused(const RpcStats& stats, RpcErrorType type) {
  return stats.Exception && !stats.Exception->ClientError() && stats.Exception->ErrorType() == type;
}

}  // namespace

ServiceManager::ServiceManager(std::shared_ptr<IRpcClient> client, std::shared_ptr<Authenticator> authenticator,
                               std::shared_ptr<ServerSettings> settings)
    : _client(std::move(client)), _authenticator(std::move(authenticator)), _settings(std::move(settings)) {
  _authenticator->OnAuthenticationDecline.Subscribe(this, &ServiceManager::OnAuthenticationDecline);
  _authenticator->OnRegistrationDecline.Subscribe(this, &ServiceManager::OnRegistrationDecline);
  _authenticator->OnAuthenticationFail.Subscribe(this, &ServiceManager::OnNotAuthenticate);
  _client->OnRequestFinished.PassTo(this, OnRequestFinished);
  _client->OnNoNetwork.Subscribe(this, &ServiceManager::OnNotAuthenticate);
  _client->OnDisconnect.Subscribe(this, &ServiceManager::OnDisconnect);
  _client->OnMaintenance.Subscribe(this, &ServiceManager::OnMaintenance);
  _client->OnPingFailed.Subscribe(this, &ServiceManager::OnPingFail);
  _client->OnLoginAccepted.Subscribe(this, &ServiceManager::OnLogin);
  _client->OnAuthenticationSuccess.Subscribe(this, &ServiceManager::OnAuthenticate);
  Application::Quits().Subscribe(this, &ServiceManager::Dispose);
  // Holds the client and not the manager, so that a frame never reaches a manager that is gone.
  _updates = FrameLoop::AddListener(FramePhase::Update, [client = _client] { client->Update(GameTime::Delta()); });
}

ServiceManager::~ServiceManager() = default;

void ServiceManager::Dispose() {
  _updates.End();
  // Assigning an empty thread requests the stop and joins, so this waits for a ping under way.
  // None can run beside the Disconnect below.
  _pings = {};
  _authenticator->OnAuthenticationDecline.Unsubscribe(this, &ServiceManager::OnAuthenticationDecline);
  _authenticator->OnRegistrationDecline.Unsubscribe(this, &ServiceManager::OnRegistrationDecline);
  _authenticator->OnAuthenticationFail.Unsubscribe(this, &ServiceManager::OnNotAuthenticate);
  _client->OnLoginAccepted.Unsubscribe(this, &ServiceManager::OnLogin);
  _client->OnAuthenticationSuccess.Unsubscribe(this, &ServiceManager::OnAuthenticate);
  _client->OnNoNetwork.Unsubscribe(this, &ServiceManager::OnNotAuthenticate);
  // Comes before Disconnect, so that the manager's own goodbye isn't raised as a lost connection.
  _client->OnDisconnect.Unsubscribe(this, &ServiceManager::OnDisconnect);
  _client->Disconnect();
}

Task<ServiceManager::ConnectOutcome> ServiceManager::ConnectImmediate() {
  auto [response, stats] = co_await _client->Connect();
  // An open connection counts as success. Callers get an empty response instead of null.
  if (stats.Exception && stats.Exception->Is(ClientException::Code::AlreadyConnected))
    co_return {true, std::make_shared<LoginResponse>(), stats};
  // Only a missing response or wrong credentials count as not connected; any other login result
  // passes, and the caller has to look at it.
  const bool isConnected = response && response->result != LoginResponse::LoginResult::WrongCredentials;
  co_return {isConnected, response, stats};
}

// The retries come on top of the first attempt: with 3, a request that keeps failing is sent four
// times with three pauses of a second between. The last result is returned, also when the loop is
// left early.
Task<RpcResult<void>> ServiceManager::SendRequest(RpcRequest request, int retries) {
  // Taken before the loop, which counts retries down. An owed request passes over three of the
  // four stops below; a final refusal or its cancelled token still ends it.
  const bool isOwed = retries == kUntilAnswered;  // a battle's result, for example
  auto result = co_await SendOnce(request);
  for (; !result.response && retries > 0; --retries) {
    // The backend will never accept this request. Most other errors may pass.
    if (request.options.isRefusalFinal && IsRefused(result.stats, RpcErrorType::InvalidRequest)) break;
    // The player goes on with another device, and may do it there. It mustn't happen once more when he comes back.
    if (!isOwed && IsRefused(result.stats, RpcErrorType::ConcurrentAccess)) break;
    // A maintenance may bring other prices, which the player hasn't seen yet.
    if (!isOwed && IsRefused(result.stats, RpcErrorType::Maintenance)) break;
    // The transport has repeated it often enough. The websocket also ends what was under way when its line is left.
    if (!isOwed && request.options.repeats > 0 && result.stats.Exception && result.stats.Exception->ClientError())
      break;
    try {
      co_await Delay(kAttemptCooldown, request.options.token);
    } catch (const OperationCancelledException&) {
      if (!request.options.token.IsCancelled()) throw;  // the program ends
      break;
    }
    // Sends a copy again, because the request must last for a further attempt.
    result = co_await SendOnce(request);
  }
  co_return result;
}

Task<RpcResult<void>> ServiceManager::SendOnce(RpcRequest request) {
  // Copied first, since the request is moved away by the next line and the log still needs its
  // method.
  const auto method = request.method;
  const auto result = co_await _client->Send(std::move(request));
  const auto& [response, stats] = result;
  if (response) {
    const auto elapsed = std::chrono::duration<double, std::milli>(stats.Duration).count();
    s_log.Information("Server \"<color=green>{0}</color>\" call successful. Time elapsed: {1} ms", method, elapsed);
  } else if (stats.Exception) {
    // Runs for each failed attempt, so that one request with several retries can raise
    // OnErrorReceived several times.
    OnReceiveError(method, *stats.Exception);
  } else {
    // No listener hears of this, but SendRequest takes it for a failure and tries again.
    s_log.Information("Server call has unexpected result. No response, no exception.");
  }
  co_return result;
}

void ServiceManager::OnAuthenticate(std::shared_ptr<LoginResponse> response) {
  _authenticated = true;
  // Lets the next loss of the connection be raised again.
  _isDisconnected = false;
  // Whole seconds, and at least one: with 0 the ping thread would run without a pause.
  const std::chrono::seconds period(std::max(1, static_cast<int>(_settings->PingDelay())));
  // The assignment stops and joins the thread of an earlier login, so that two don't go on side by
  // side.
  _pings = std::jthread([client = _client, period](const std::stop_token& end) { PingUntil(end, *client, period); });
  OnAuthenticatedSuccess.Raise(response);
}

void ServiceManager::OnAuthenticationDecline(std::shared_ptr<LoginResponse> response) {
  _client->ResetAuth();
  _authenticated = false;
  OnAuthenticationDeclined.Raise(response);
}

// Serves failed logins and a missing network alike. A failed or timed out connection raises two
// events, the general one first.
void ServiceManager::OnNotAuthenticate(const ServerException& error) {
  _authenticated = false;
  OnAuthenticatedFail.Raise(error);
  if (error.Is(ClientException::Code::ConnectionFailed) || error.Is(ClientException::Code::ConnectionTimeout))
    OnConnectionFail.Raise(*error.ClientError());
}

void ServiceManager::OnDisconnect() {
  // Several reports of the same loss raise one event, until the next authentication.
  if (_isDisconnected) return;
  s_log.Warning("NetworkServiceManager.OnDisconnected");
  _isDisconnected = true;
  OnDisconnected.Raise();
}

// An idle client hears only so that its player has logged in elsewhere. All else is told by the next call.
void ServiceManager::OnPingFail(const ServerException& error) {
  if (error.ErrorType() == RpcErrorType::ConcurrentAccess) OnReceiveError(RpcMethod::Ping, error);
}

void ServiceManager::OnReceiveError(RpcMethod method, const ServerException& error) {
  const auto warn = [&](std::string_view text) { s_log.Warning(text, method, error.Description()); };
  switch (error.ErrorType()) {
    case RpcErrorType::Unknown: warn("Unknown error for method <color=red>\"{0}\"</color> error: {1}"); break;
    case RpcErrorType::InvalidRequest: warn("Invalid request for method <color=red>\"{0}\"</color> error: {1}"); break;
    case RpcErrorType::NotAuthenticated:
      warn("Non authenticated. Last method was <color=red>\"{0}\"</color> error: {1}");
      break;
    case RpcErrorType::ConcurrentAccess:
      warn("Concurrent access. Last method was <color=orange>\"{0}\"</color> error: {1}");
      // The line is left before the listeners hear of the error below.
      Disconnect(true);
      break;
    case RpcErrorType::Technical: warn("Technical error. Last method was <color=red>\"{0}\"</color> error: {1}"); break;
    case RpcErrorType::Maintenance:
      warn("Maintenance. Last method was <color=orange>\"{0}\"</color> error: {1}");
      OnServerMaintenance.Raise(error.MaintenanceEnds());
      break;
    default: s_log.Warning("Unknown rpc exception type: {0}", error); break;
  }
  // Raised for all types, after their own steps: a maintenance raises OnServerMaintenance first
  // and then this.
  OnErrorReceived.Raise(error.ErrorType());
}

}  // namespace game
