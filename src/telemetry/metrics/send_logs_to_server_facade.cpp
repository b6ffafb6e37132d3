/*
 * Builds one metric out of the logs of this run and the previous one and hands it to the technical
 * stream. Two triggers, a feature flag and a start that takes too long, lead to SendLogs, which
 * can also be called directly with a reason. The server's config can forbid a reason or change how
 * much of each log is sent; until there is such a config, the defaults hold.
 */
#include "telemetry/metrics/send_logs_to_server_facade.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

// Applies to each of the two logs separately, so a metric may carry twice as much.
constexpr std::int64_t kDefaultSizeOfLogsInBytes = 201000;
constexpr std::chrono::seconds kLoadingTimeOvertime{45};

const LoggerOf<SendLogsToServerFacade> s_log;

struct SendLogsEvent {
  std::string Name = "sendLogs";
  std::string ReasonOfSending;
  std::string CurrentSessionLogs;
  std::string PreviousSessionLogs;
  int AmountOfLogError = 0;
  int AmountOfLogWarning = 0;

  void Visit(Fields& fields) {
    fields("name", Name);
    fields("reasonOfSending", ReasonOfSending);
    fields("currentSessionLogs", CurrentSessionLogs);
    fields("previousSessionLogs", PreviousSessionLogs);
    fields("amountOfLogError", AmountOfLogError);
    fields("amountOfLogWarning", AmountOfLogWarning);
  }
};

// The metric spells one of the reasons differently from the protocol.
std::string NameOf(ReasonOfSendingLogs reason) {
  return reason == ReasonOfSendingLogs::DontLoadGameInNSeconds ? "DontLoadGameInNseconds" : ToString(reason);
}

// Counts matches that do not overlap. In " [Error] [Error] " the two marks share a space, so the
// count is 1. The word must not be empty, or the search would stay at the same place for ever.
int CountOccurrences(std::string_view text, std::string_view word) {
  int count = 0;
  for (auto at = text.find(word); at != std::string_view::npos; at = text.find(word, at + word.size())) ++count;
  return count;
}

}  // namespace

void SendLogsToServerFacade::TrySendLogsIfFfWasEnabled() {
  if (_featureFlags->IsActive("feature_sendLogs_afterNextLogin_enabled"))
    SendLogs(ReasonOfSendingLogs::FeatureFlagWasEnabled);
}

// Cancelling the token is the good outcome here: it says that loading has ended, and nothing is
// sent. The coroutine uses this object after the wait, so the object has to live that long.
Task<> SendLogsToServerFacade::StartTrackingLoadingTimeToSendLogs(CancellationToken tokenOfEndLoading) {
  if (!co_await WaitUntil([&] { return tokenOfEndLoading.IsCancelled(); }, kLoadingTimeOvertime))
    SendLogs(ReasonOfSendingLogs::DontLoadGameInNSeconds);
}

void SendLogsToServerFacade::SendLogs(ReasonOfSendingLogs reason) {
  auto currentSize = kDefaultSizeOfLogsInBytes;
  auto previousSize = kDefaultSizeOfLogsInBytes;
  // Before the config has arrived no reason is disabled, so a start that hangs early can still be
  // reported.
  if (const auto config = MetaServer::ConfigThatAvailableAfterInitialize(); config && config->sendLogsConfig) {
    const auto& rules = *config->sendLogsConfig;
    // Checked before the logs are fetched, so a disabled reason costs no reading.
    if (std::ranges::count(rules.disabledReasonsOfSending, reason) > 0)
      return s_log.Information("Log wasn't sended becasue {0} reason was added to blacklist at SendLogsConfig", reason);
    currentSize = rules.sizeOfCurrentLogsInBytes;
    previousSize = rules.sizeOfPreviousLogsInBytes;
  }
  SendLogsEvent event{.ReasonOfSending = NameOf(reason),
                      .CurrentSessionLogs = LogManager::GetLogs(currentSize),
                      .PreviousSessionLogs = LogManager::GetBackupLogs(previousSize)};
  // Counts only within the part of this run's log that is sent; the previous run's is left out. It
  // has to happen before the event is moved into the stream.
  event.AmountOfLogError = CountOccurrences(event.CurrentSessionLogs, " [Error] ");
  event.AmountOfLogWarning = CountOccurrences(event.CurrentSessionLogs, " [Warning] ");
  _techStream->Send(std::move(event));
  s_log.Information("Log was send");
}

}  // namespace game
