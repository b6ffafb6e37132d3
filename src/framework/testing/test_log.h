// Logs in tests.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/logging/console.h"

namespace game {

// Keeps all that is logged in the program, by any thread, in place of printing it.
class TestLog final : public Implements<ILogManager, ILogger, IConsoleHandler> {
 public:
  // There is one for the whole program, because loggers keep the target that they got first.
  static TestLog& Install() {
    // Made on the first call and kept until the program ends, so what an earlier test logged is
    // still there; `Clear` gives a fresh start.
    static const auto log = New<TestLog>();
    LogManager::SetImplementation(log);
    Console::SetHandler(log);
    return *log;
  }

  // Hands out a copy made under the lock, so the caller can go on reading it while other threads
  // log.
  std::string Text() const {
    const std::lock_guard lock(_mutex);
    return _text;
  }
  std::vector<std::string> Errors() const {
    const std::lock_guard lock(_mutex);
    return _errors;
  }
  void Clear() {
    const std::lock_guard lock(_mutex);
    _text.clear();
    _errors.clear();
  }

  // Every name gets this same object, so lines of different loggers stand together in the order in
  // which they came.
  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return true; }
  // The error's description joins the message in one line, so a search through `Errors` finds
  // both.
  void Log(LogLevel level, const std::string& message, const std::exception_ptr& error) override {
    Add(error ? message + " " + Describe(error) : message, level);
  }
  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override {
    // Only `Log` and `Warning` keep their rank; the remaining types count as errors and so end up
    // in `Errors` too.
    Add(FormatSpan(format, arguments), type == ConsoleMessageType::Log       ? LogLevel::Information
                                       : type == ConsoleMessageType::Warning ? LogLevel::Warning
                                                                             : LogLevel::Error);
  }
  void LogException(const std::exception_ptr& error) override { Add(Describe(error), LogLevel::Error); }

 private:
  void Add(const std::string& line, LogLevel level) {
    const std::lock_guard lock(_mutex);
    // Levels from Error upward share one prefix. The warning "low" becomes "WARNING low", while
    // the list below takes an error's line without prefix or line end.
    _text += (level >= LogLevel::Error ? "ERROR " : level == LogLevel::Warning ? "WARNING " : "") + line + "\n";
    if (level >= LogLevel::Error) _errors.push_back(line);
  }

  mutable std::mutex _mutex;
  std::string _text;
  std::vector<std::string> _errors;
};

}  // namespace game
