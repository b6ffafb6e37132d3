/*
 * Collects errors, hangs and the mark of the last run's crash in one waiting list, and hands them
 * on from the main thread at the end of a frame. Errors and hangs can come from other threads, so
 * a mutex guards the list, the breadcrumbs and the remembered messages. Reports wait until
 * StartCrashReports supplies the function that tags and posts them. The same frame listener counts
 * frames, and the watchdog takes a count that stands still for a hang.
 */
#include "telemetry/crashes/crash_reporter.h"

#include <algorithm>
#include <condition_variable>

#include "framework/feature_flags/feature_flags.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/auth/authenticator.h"
#include "net/settings/server_settings.h"
#include "net/transport/call_failures.h"
#include "platform/core/container.h"
#include "platform/core/exact_error.h"
#include "platform/core/text.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/rpc/rpcBase.proto.h"
#include "services/app/build_info.h"
#include "telemetry/collector/collector.h"
#include "telemetry/metrics/metric_json.h"
#include "telemetry/metrics/store_info.h"

namespace game {
namespace {

constexpr std::size_t kMostBreadcrumbs = 100;
constexpr std::size_t kMostWaitingReports = 32;
constexpr std::size_t kRememberedMessages = 31;
constexpr std::int64_t kLogBytesOfCrash = 16000;
constexpr std::chrono::seconds kLongestFrame{5};
constexpr auto kHangTrackingKey = "SentryAnrTrackingEnabled";
// OnFrame also recognizes the last run's crash by this word, so no other report may use it.
constexpr auto kSignalMechanism = "signal";

// Weak, so that it doesn't keep the reporter alive: Current gives null once the owners have let
// go.
std::weak_ptr<CrashReporter> s_current;

bool IsNameResolutionFailure(const std::exception_ptr& error) {
  return IsExactly<Exception>(error) && MessageOf(error).starts_with("Error: NameResolutionFailure");
}

std::vector<std::string> FingerprintOf(const std::exception_ptr& error) {
  std::vector<std::string> parts;
  VisitError<ServerException>(error, [&](const ServerException& refusal) {
    const auto& cause = refusal.ClientError();
    parts = {"{{ default }}", ToString(refusal.ErrorType()), refusal.Description(), cause ? cause->Message() : ""};
  });
  return parts;
}

std::string ToReportJson(const CrashReport& report, const std::string& tags, const ServerSettings& backend) {
  JsonObjectText user;
  if (const auto profile = MetaServer::ProfileThatAvailableAfterInitialize())
    user.Add("id", std::string(profile->Id())).Add("username", std::string(profile->Tag()));
  if (const auto config = MetaServer::ConfigThatAvailableAfterInitialize())
    user.Add("segment", std::string(config->tag));
  return JsonObjectText()
      .Add("mechanism", report.mechanism)
      .Add("handled", report.wasHandled)
      .Add("error", report.error)
      .Add("fingerprint", report.fingerprint)
      .AddJson("user", user.Text())
      .AddJson("tags", tags)
      .Add("serverName", backend.ServerUrl())
      .Add("environment", backend.Server())
      .Add("breadcrumbs", report.breadcrumbs)
      .Text();
}

}  // namespace

CrashReporter::CrashReporter(const std::filesystem::path& folder) : _marker(folder / "last-crash.txt") {
  s_current = SharedOf(this);
  // The crash goes in first, so a full list can't turn it away.
  if (const auto& crash = _marker.LastCrash()) _reports.push_back({kSignalMechanism, false, *crash});
}

std::shared_ptr<CrashReporter> CrashReporter::Current() { return s_current.lock(); }

bool CrashReporter::LastSessionWasCrashed() {
  const auto reporter = Current();
  const bool hasCrashed = reporter && reporter->_marker.LastCrash();
  LoggerOf<CrashReporter>().Information("LastSessionWasCrashed: {0}", reporter ? Format("{0}", hasCrashed) : "");
  return hasCrashed;
}

void CrashReporter::AddBreadcrumb(const std::string& message, const std::string&, BreadcrumbLevel) {
  const std::lock_guard lock(_mutex);
  if (_breadcrumbs.size() == kMostBreadcrumbs) _breadcrumbs.pop_front();
  _breadcrumbs.push_back(message);
}

void CrashReporter::CaptureException(const std::exception_ptr& exception, bool wasHandled,
                                     const std::string& mechanism) {
  // IsRecentDuplicate and Add lock the mutex themselves, so it must not be held here. A failed
  // name resolution returns first and takes no place among the remembered messages.
  if (IsNameResolutionFailure(exception) || IsRecentDuplicate(MessageOf(exception))) return;
  Add({mechanism, wasHandled, Describe(exception), FingerprintOf(exception)});
}

// Also remembers a new message, so ask once per error. The window is counted in messages, not in
// time: a repeat doesn't renew its place, and is reported again once 31 different messages have
// followed the first. Blank ones never count as duplicates.
bool CrashReporter::IsRecentDuplicate(const std::string& message) {
  if (IsBlank(message)) return false;
  auto key = ToLower(message);
  const std::lock_guard lock(_mutex);
  if (std::ranges::find(_recentMessages, key) != _recentMessages.end()) return true;
  if (_recentMessages.size() == kRememberedMessages) _recentMessages.pop_front();
  _recentMessages.push_back(std::move(key));
  return false;
}

// Copies the breadcrumbs at once, before later ones push out those that led to the error. When 32
// reports wait, a new one is dropped and the earliest stay.
void CrashReporter::Add(CrashReport report) {
  const std::lock_guard lock(_mutex);
  report.breadcrumbs.assign(_breadcrumbs.begin(), _breadcrumbs.end());
  if (_reports.size() < kMostWaitingReports) _reports.push_back(std::move(report));
}

// Looks several times within the limit, because a stop begins at any moment.
void CrashReporter::WatchForHangs(std::chrono::milliseconds limit) {
  // The thread is the last member and so is destroyed first: it is stopped and joined while the
  // counter, the mutex and the list still exist.
  _watchdog = std::jthread([this, limit](const std::stop_token& stop) {
    constexpr int kLooks = 5;
    std::mutex mutex;
    std::condition_variable_any sleep;
    std::unique_lock lock(mutex);
    auto last = _frameCount.load();
    for (int looksWithoutFrame = 0; !stop.stop_requested();) {
      // The predicate is always false, so only the time or a stop ends the wait. A stop wakes it
      // early, which keeps the join short.
      sleep.wait_for(lock, stop, limit / kLooks, [] { return false; });
      const auto now = _frameCount.load();
      looksWithoutFrame = now == std::exchange(last, now) ? looksWithoutFrame + 1 : 0;
      // Equality gives one report per hang, because the count runs on past five until a frame
      // resets it. With a limit of 5 s, frames that stop at 0.4 s still show a new count at the
      // look at 1 s; the looks at 2 to 6 s find none, and the last of them reports.
      if (looksWithoutFrame == kLooks)
        Add({"watchdog", false, Format("The application has not responded for {0} ms.", limit.count())});
    }
  });
}

void CrashReporter::SendReportsTo(std::function<void(const CrashReport&)> send) {
  _send = std::move(send);
  _frames = FrameLoop::AddListener(FramePhase::Last, [this] { OnFrame(); });
}

void CrashReporter::OnFrame() {
  ++_frameCount;
  std::unique_lock lock(_mutex);
  // The list is taken out under the lock and sent without it: if sending logs or captures an
  // error, this thread needs the mutex again and would block itself.
  auto reports = std::exchange(_reports, {});
  lock.unlock();
  for (auto& report : reports) {
    if (report.mechanism == kSignalMechanism) report.breadcrumbs = {LogManager::GetBackupLogs(kLogBytesOfCrash)};
    _send(report);
  }
}

void NameSourcesInCrashes(Resolver&) { CrashMarker::NameSources(DevSettingsProvider().GetBuildInfo().BranchName); }

void StartCrashReports(Resolver& services) {
  const auto reporter = CrashReporter::Current();
  if (!reporter) return;
  const DevSettingsProvider build;
  const auto tags = JsonObjectText()
                        .Add("BuildPreset", build.GetBuildInfo().BuildPresetName)
                        .Add("BranchName", build.GetBuildInfo().BranchName)
                        .Add("Store", StoreInfo::GetCurrentStore());
  // Weak, because the reporter keeps the function and must not keep the services alive through it.
  // Reports that come after their end are dropped.
  const std::weak_ptr weakServices = SharedOf(&services);
  reporter->SendReportsTo([tags, weakServices](const CrashReport& report) {
    const auto alive = weakServices.lock();
    if (!alive) return;
    auto allTags = tags;
    try {
      allTags.Add("PlayerId", alive->Resolve<Authenticator>()->PlayerId());
    } catch (const Exception&) {  // Unreadable credentials may be the very thing that is being reported.
    }
    if (const auto profile = MetaServer::ProfileThatAvailableAfterInitialize())
      allTags.Add("PlayerTag", std::string(profile->Tag()));
    alive->Resolve<ICollector>()->Post("crashes",
                                       ToReportJson(report, allTags.Text(), *alive->Resolve<ServerSettings>()));
  });
  // The feature flags come later in start-up, so the value stored by an earlier run decides;
  // without one, hangs are watched.
  if (PlayerPrefs::GetInt(kHangTrackingKey, 1) != 0) reporter->WatchForHangs(kLongestFrame);
}

void ConfigureHangTracking(Resolver& services) {
  PlayerPrefs::SetInt(kHangTrackingKey, services.Resolve<IFeatureFlags>()->IsActive("feature_anrTracking_enabled"));
}

}  // namespace game
