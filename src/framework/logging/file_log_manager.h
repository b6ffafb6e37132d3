// The log of the running client.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "framework/logging/crash_reports.h"
#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/logging/logger_factory.h"

namespace game {

// Sends all entries to the console, the file "logs.log" and, where there is such a service, to crash reports. What code
// writes straight to the console is taken into the log too. The previous run's file stays as "Backuplogs.log".
class FileLogManager final : public Implements<ILogManager, IConsoleHandler> {
 public:
  explicit FileLogManager(std::shared_ptr<ICrashReportingService> crashReporting = nullptr,
                          const std::filesystem::path& folder = Application::PersistentDataFolder());

  std::shared_ptr<ILogger> GetLogger(const std::string& categoryName) override;
  std::string GetLogs(std::int64_t sizeOfChunkFromEnd) override;
  std::string GetBackupLogs(std::int64_t sizeOfChunkFromEnd) override;

  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override;
  void LogException(const std::exception_ptr& exception) override;

 private:
  void Close() { _loggerFactory->Dispose(); }

  const std::filesystem::path _logFullFileName;
  const std::filesystem::path _backUpLogFullFileName;
  std::shared_ptr<LoggerFactory> _loggerFactory;
  std::shared_ptr<ILogger> _globalLogger;  // for what comes from the console
  std::shared_ptr<IConsoleHandler> _previousHandler;
};

}  // namespace game
