/*
 * Finds out the backend's status over HTTP and shares one answer among all callers. GetStatus
 * serves the cached status while it is fresh, and otherwise starts a refresh or joins the one
 * under way. RefreshStatus puts the default status in place of a failure or a missing answer, then
 * stores the result with its time of expiry. The attempts themselves are made in
 * RequestStatusFromMaster, which reports each through OnRequestFinished.
 */
#include "net/transport/master_server_caller.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "net/transport/maintenance_end.h"
#include "platform/core/date_time.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/http/http.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using StatusPtr = std::shared_ptr<const ServerStatus>;

constexpr std::chrono::milliseconds kCacheExpireTime = 300s;
constexpr std::chrono::milliseconds kShortestLifetime = 5s;

const LoggerOf<MasterServerCaller> s_log;

// One shared instance stands for every unknown status, so callers need no null check.
const StatusPtr& DefaultStatus() {
  static const StatusPtr status = std::make_shared<ServerStatus>();
  return status;
}

// Who waits for the end of a maintenance is let in then, and not minutes later. When it has come by this device's clock
// alone, or is late, the backend is soon asked again.
std::chrono::milliseconds LifetimeOf(const ServerStatus& status) {
  if (status.mode != ServerStatus::Mode::Maintenance || status.maintenanceEnds == 0) return kCacheExpireTime;
  const std::chrono::milliseconds end(MaintenanceEndInMilliseconds(status.maintenanceEnds));
  const auto now = std::chrono::floor<std::chrono::milliseconds>(DeviceClock::UtcNow().time_since_epoch());
  // An end 90 seconds away gives 90 seconds, one two hours away gives five minutes, and one that
  // passed 20 seconds ago gives five seconds instead of a negative time.
  return std::clamp(end - now, kShortestLifetime, kCacheExpireTime);
}

// The URL is taken by value, so that the coroutine owns it while it is suspended.
Task<std::string> Get(std::string url, std::chrono::seconds timeLimit) {
  auto response = co_await SendHttp({.url = std::move(url), .timeLimit = timeLimit});
  // Integer division lets 200 to 299 through; a 404 or 503 becomes the task's error.
  if (response.status / 100 != 2) throw Exception(Format("HTTP status {0}", response.status));
  co_return std::move(response.body);
}

}  // namespace

Task<StatusPtr> MasterServerCaller::GetStatus() {
  if (!_settings->Connection().masterCheckEnabled) co_return DefaultStatus();
  if (_cached && GameTime::SinceStart() < _expires) co_return _cached;
  // A finished refresh is replaced only here, after the cache has expired, so callers that come
  // during a request never start a second one.
  if (!_refresh || _refresh.IsDone()) _refresh = RefreshStatus();
  co_return co_await _refresh;
}

Task<StatusPtr> MasterServerCaller::RefreshStatus() {
  const auto request = RequestStatusFromMaster();
  // Waiting for the end alone raises nothing, so a failure can be handled as a value below.
  co_await request.Ended();
  if (const auto error = request.Error()) {
    s_log.Warning("Unable to get current server status: {0}", MessageOf(error));
    // The default is cached like a real answer, which keeps an unreachable server from being asked
    // on every call.
    _cached = DefaultStatus();
  } else {
    // The result is null when no URL is set or no attempt brought a body.
    _cached = request.Result() ? request.Result() : DefaultStatus();
  }
  // Reads the status just stored, so it has to follow both branches, neither of which leaves a
  // null.
  _expires = GameTime::SinceStart() + LifetimeOf(*_cached);
  co_return _cached;
}

Task<StatusPtr> MasterServerCaller::RequestStatusFromMaster() {
  const auto url = _settings->MasterServerUrl();
  if (!url || IsBlank(*url)) co_return nullptr;
  const auto connection = _settings->Connection();
  // Multiplied before the cast, so that parts of a second count: 0.5 becomes 500 milliseconds.
  const std::chrono::milliseconds pause(static_cast<int>(connection.masterCallAttemptsDelay * 1000));

  std::string body;
  // A successful response with an empty body counts as a failed attempt and is followed by
  // another, as long as attempts are left.
  for (int attempt = 0; body.empty() && attempt < connection.masterCallAttempts; ++attempt) {
    const auto start = std::chrono::steady_clock::now();
    const auto answer = Get(*url, std::chrono::seconds(connection.masterCallTimeout));
    co_await answer.Ended();
    RpcStats stats{.Path = *url};
    if (const auto error = answer.Error()) {
      s_log.Warning("Failed to get response from master server: {0}", MessageOf(error));
    } else {
      body = answer.Result();
      stats.ReceiveSize = static_cast<std::int64_t>(body.size());
    }
    stats.Duration = std::chrono::steady_clock::now() - start;
    OnRequestFinished.Raise(stats);
    co_await Delay(pause);
  }
  if (body.empty()) {
    s_log.Warning("Unable to get server status from master server");
    co_return nullptr;
  }
  s_log.Information("Successfully received server status: {0}", body);
  // An exception from parsing ends up as the error that RefreshStatus sees, and so as the default
  // status.
  co_return std::make_shared<ServerStatus>(FromJson<ServerStatus>(body));
}

}  // namespace game
