// Loggers that write lines to several places at once.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "platform/logging/logger.h"

namespace spdlog {
class logger;
namespace details {
class thread_pool;
}
}  // namespace spdlog

namespace game {

struct LogEntry {
  LogLevel level;
  std::exception_ptr exception;
  std::string text;  // the whole line: prefix, message and, on lines of its own, the exception
};

// A place that entries go to. Called on the thread that logs.
class ILogSink : public virtual Object {
 public:
  virtual void Post(const LogEntry& entry) = 0;
  virtual void Close() {}
};

// Passes entries to each sink in turn. A sink that fails is named on the error stream; the caller never notices.
class LoggerFactory final : public Implements<IDisposable> {
 public:
  // The prefix is a template: {0} is the time in UTC, {1} the level and {2} the category.
  LoggerFactory(LogLevel minimumLevel, std::string prefix, std::vector<std::shared_ptr<ILogSink>> sinks);

  std::shared_ptr<ILogger> CreateLogger(std::string categoryName);

  // Returns when everything logged so far has been written. Loggers stay usable; closed sinks ignore them.
  void Dispose() override;

 private:
  friend class FactoryLogger;
  void Log(LogLevel level, const std::string& categoryName, const std::string& message,
           const std::exception_ptr& exception) const;

  const LogLevel _minimumLevel;
  const std::string _prefix;
  const std::vector<std::shared_ptr<ILogSink>> _sinks;
};

class ConsoleLogSink final : public Implements<ILogSink> {
 public:
  void Post(const LogEntry& entry) override;
};

// Appends to a file on a thread of its own.
class FileLogSink final : public Implements<ILogSink> {
 public:
  explicit FileLogSink(const std::filesystem::path& file);
  void Post(const LogEntry& entry) override;
  void Close() override;

 private:
  std::shared_ptr<spdlog::details::thread_pool> _thread;
  std::shared_ptr<spdlog::logger> _logger;
};

}  // namespace game
