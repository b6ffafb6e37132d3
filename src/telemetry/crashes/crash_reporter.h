// Gathers errors, hangs and the last run's crash, and posts a report of each once the client's services are there.
#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "framework/logging/crash_reports.h"
#include "platform/core/subscription.h"
#include "telemetry/crashes/crash_marker.h"

namespace game {

class Resolver;

struct CrashReport {
  std::string mechanism;  // what has noticed it
  bool wasHandled = false;
  std::string error;
  std::vector<std::string> fingerprint;  // reports with equal ones are grouped; empty for the usual grouping
  std::vector<std::string> breadcrumbs;  // the last lines of the log
};

// The program makes it first of all, and hands it to the log.
class CrashReporter final : public Implements<ICrashReportingService> {
 public:
  explicit CrashReporter(const std::filesystem::path& folder);

  static std::shared_ptr<CrashReporter> Current();  // null in a program that has none
  static bool LastSessionWasCrashed();

  void AddBreadcrumb(const std::string& message, const std::string& category, BreadcrumbLevel level) override;
  // An error that was reported a short while ago, and the failure to resolve a name, are left out.
  void CaptureException(const std::exception_ptr& exception, bool wasHandled, const std::string& mechanism) override;

  // Reports every time that the frames stop for longer than the limit. One that is less than a fifth longer may escape.
  void WatchForHangs(std::chrono::milliseconds limit);
  // Hands all reports to the function on the main thread, those that have waited first.
  void SendReportsTo(std::function<void(const CrashReport&)> send);

 private:
  bool IsRecentDuplicate(const std::string& message);
  void Add(CrashReport report);
  void OnFrame();

  const CrashMarker _marker;
  std::function<void(const CrashReport&)> _send;
  Subscription _frames;
  std::atomic<std::int64_t> _frameCount = 0;

  std::mutex _mutex;  // of the three below
  std::deque<std::string> _breadcrumbs;
  std::deque<std::string> _recentMessages;
  std::vector<CrashReport> _reports;

  std::jthread _watchdog;
};

// The steps of start-up. The first needs no consent, because it only marks crashes for later. The second says what
// reports carry and where they go. The third runs once the feature flags are known, and decides whether the next run
// watches for hangs.
void NameSourcesInCrashes(Resolver& services);
void StartCrashReports(Resolver& services);
void ConfigureHangTracking(Resolver& services);

}  // namespace game
