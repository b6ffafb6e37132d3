/*
 * Turns log entries into breadcrumbs and error reports. Post leaves the entry's text first and
 * then, if there is an error to report, the stack, so that both are in place before the exception
 * is captured.
 */
#include "framework/logging/crash_reports.h"

#include <execinfo.h>

#include <cstdlib>
#include <utility>

namespace game {
namespace {

BreadcrumbLevel ToBreadcrumbLevel(LogLevel level) {
  switch (level) {
    case LogLevel::Warning: return BreadcrumbLevel::Warning;
    case LogLevel::Error:
    case LogLevel::Critical: return BreadcrumbLevel::Error;
    default: return BreadcrumbLevel::Info;
  }
}

std::string StackTrace() {
  void* frames[64];
  const int count = backtrace(frames, 64);
  char** const names = backtrace_symbols(frames, count);
  std::string text;
  // backtrace_symbols gives null when it can't allocate, and the trace is then empty. Its names
  // share one block with the array, hence the single free.
  for (int i = 0; names && i < count; ++i) text += std::string(names[i]) + "\n";
  std::free(names);  // NOLINT: that is how it was allocated
  return text;
}

std::exception_ptr ErrorOf(const LogEntry& entry) {
  // An exception is reported at any level. Without one, an entry below Error gives null, which
  // ends Post after the breadcrumb.
  if (entry.exception || entry.level < LogLevel::Error) return entry.exception;
  const auto timeEnd = entry.text.find(']');
  // Cuts the time and the "] " after it: "[time] [Error] [Shop] no offers" becomes "[Error] [Shop]
  // no offers".
  return std::make_exception_ptr(LogErrorException(entry.text.substr(timeEnd + 2)));
}

}  // namespace

void CrashReportBreadcrumbProcessor::Post(const LogEntry& entry) {
  static thread_local bool s_isPosting = false;
  // A nested call on the same thread returns before it has an End of its own, so the flag stays
  // set for the outer call.
  if (std::exchange(s_isPosting, true)) return;
  struct End {
    // Runs on an exception from the service as well. Otherwise this thread would post nothing
    // more.
    ~End() { s_isPosting = false; }
  } const end;

  _service->AddBreadcrumb(entry.text, "app-logger", ToBreadcrumbLevel(entry.level));
  const auto error = ErrorOf(entry);
  if (!error) return;
  _service->AddBreadcrumb(StackTrace(), "stacktrace", BreadcrumbLevel::Error);
  const bool wasHandled = entry.text.find(kUnhandledException) == std::string::npos;
  _service->CaptureException(error, wasHandled, "AppLogger");
}

}  // namespace game
