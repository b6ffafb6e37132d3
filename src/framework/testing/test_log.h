// Logs in tests.
#pragma once

#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <string_view>

#include "framework/logging/log_manager.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/logging/console.h"

namespace game {

// Keeps all that is logged in the program, in place of printing it.
class TestLog final : public Implements<ILogManager, ILogger, IConsoleHandler> {
 public:
  static TestLog& Install() {
    static const auto log = New<TestLog>();
    LogManager::SetImplementation(log);
    Console::SetHandler(log);
    return *log;
  }

  std::string Text() const {
    const std::lock_guard lock(_mutex);
    return _text;
  }
  void Clear() {
    const std::lock_guard lock(_mutex);
    _text.clear();
  }

  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return true; }
  void Log(LogLevel, const std::string& message, const std::exception_ptr& exception) override {
    Add(exception ? message + " " + Describe(exception) : message);
  }
  void LogFormat(ConsoleMessageType, std::string_view format, std::span<const FormatArgument> arguments) override {
    Add(FormatSpan(format, arguments));
  }
  void LogException(const std::exception_ptr& exception) override { Add(Describe(exception)); }

 private:
  void Add(const std::string& line) {
    const std::lock_guard lock(_mutex);
    if (_text.size() < 1 << 20) _text += line + "\n";
  }
  mutable std::mutex _mutex;
  std::string _text;
};

}  // namespace game
