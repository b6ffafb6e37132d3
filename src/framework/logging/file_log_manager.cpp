#include "framework/logging/file_log_manager.h"

#include <algorithm>

#include "platform/storage/files.h"

namespace game {
namespace {

// Crash reports and the upload of logs read the levels out of this.
constexpr auto kPrefix = "[{0}] [{1}] [{2}] ";
constexpr auto kBracketsInPrefix = 3;

LogLevel ToLogLevel(ConsoleMessageType type) {
  switch (type) {
    case ConsoleMessageType::Error:
    case ConsoleMessageType::Assert:
    case ConsoleMessageType::Exception: return LogLevel::Error;
    case ConsoleMessageType::Warning: return LogLevel::Warning;
    case ConsoleMessageType::Log: return LogLevel::Debug;
  }
  throw ArgumentOutOfRangeException("type");
}

// The last bytes of a file, from the first character that is whole.
std::string ReadEnd(const std::filesystem::path& file, std::int64_t size) {
  const bool exists = std::filesystem::exists(file);
  Console::Log("ReadFile {0} fileExist {1}", file.string(), exists);
  if (!exists) return "";
  const auto length = static_cast<std::int64_t>(std::filesystem::file_size(file));
  const auto from = length - std::clamp<std::int64_t>(size, 0, length);
  auto text = ReadFile(file, from).substr(0, length - from);  // The log may have grown since it was measured.
  const auto isInCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
  if (from > 0) text.erase(text.begin(), std::ranges::find_if_not(text, isInCharacter));
  return text;
}

}  // namespace

FileLogManager::FileLogManager(std::shared_ptr<ICrashReportingService> crashReporting,
                               const std::filesystem::path& folder)
    : _logFullFileName(folder / "logs.log"), _backUpLogFullFileName(folder / "Backuplogs.log") {
  std::vector<std::shared_ptr<ILogSink>> sinks;
  if (crashReporting) sinks.push_back(New<CrashReportBreadcrumbProcessor>(std::move(crashReporting)));
  sinks.push_back(New<ConsoleLogSink>());
  std::string failure;  // Without a file the game still runs, and says on its screen what else it can't write.
  try {
    if (std::filesystem::exists(_logFullFileName)) std::filesystem::rename(_logFullFileName, _backUpLogFullFileName);
    sinks.push_back(New<FileLogSink>(_logFullFileName));
  } catch (const std::exception& error) {
    failure = error.what();
  }
  _loggerFactory = New<LoggerFactory>(LogLevel::Debug, kPrefix, std::move(sinks));
  _globalLogger = GetLogger("ConsoleCapture");
  if (!failure.empty()) _globalLogger->Log(LogLevel::Warning, "There is no log file: " + failure, nullptr);

  _previousHandler = Console::SetHandler(SharedOf<IConsoleHandler>(this));
  Application::Closes().Subscribe(this, &FileLogManager::Close);
}

std::shared_ptr<ILogger> FileLogManager::GetLogger(const std::string& categoryName) {
  return _loggerFactory->CreateLogger(categoryName);
}

std::string FileLogManager::GetLogs(std::int64_t sizeOfChunkFromEnd) {
  return ReadEnd(_logFullFileName, sizeOfChunkFromEnd);
}

std::string FileLogManager::GetBackupLogs(std::int64_t sizeOfChunkFromEnd) {
  return ReadEnd(_backUpLogFullFileName, sizeOfChunkFromEnd);
}

// The log's own lines come through here on their way to the console. Their prefix tells them apart.
void FileLogManager::LogFormat(ConsoleMessageType type, std::string_view format,
                               std::span<const FormatArgument> arguments) {
  const auto first = arguments.empty() ? "" : arguments.front().ToString("");
  if (arguments.empty() || std::ranges::count(first, '[') >= kBracketsInPrefix)
    return _previousHandler->LogFormat(type, format, arguments);
  _globalLogger->Log(ToLogLevel(type), FormatSpan(format, arguments), nullptr);
}

void FileLogManager::LogException(const std::exception_ptr& exception) {
  _globalLogger->Log(LogLevel::Error, kUnhandledException, exception);
}

}  // namespace game
