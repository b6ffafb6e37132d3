// The log's way into crash reports.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <string>

#include "platform/core/errors.h"
#include "platform/logging/logger_factory.h"

namespace game {

enum class BreadcrumbLevel : std::uint8_t { Info, Warning, Error };

// The service that gathers crashes and errors from players' devices. Called from any thread.
class ICrashReportingService : public virtual Object {
 public:
  // Notes an event before a crash or error, which goes along with the next report.
  virtual void AddBreadcrumb(const std::string& message, const std::string& category, BreadcrumbLevel level) = 0;
  // Reports an error. The mechanism says what caught it.
  virtual void CaptureException(const std::exception_ptr& exception, bool wasHandled, const std::string& mechanism) = 0;
};

// Stands for an error that was logged without an exception.
class LogErrorException : public Exception {
  using Exception::Exception;
};

// The message of an entry whose exception no code caught.
inline constexpr const char* kUnhandledException = "Unhandled engine exception";

// Leaves each entry as a breadcrumb and reports errors. What the service itself logs meanwhile doesn't come back to it.
class CrashReportBreadcrumbProcessor final : public Implements<ILogSink> {
 public:
  explicit CrashReportBreadcrumbProcessor(std::shared_ptr<ICrashReportingService> service)
      : _service(std::move(service)) {}
  void Post(const LogEntry& entry) override;

 private:
  std::shared_ptr<ICrashReportingService> _service;
};

}  // namespace game
