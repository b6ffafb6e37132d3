/*
 * Gives the whole program one log manager behind static calls, which may come from any thread.
 * Look-ups go through GetLogManager, which makes and keeps a console-only default when none is
 * set. A default logger handed out earlier goes on writing to the console after SetImplementation
 * has brought in another manager.
 */
#include "framework/logging/log_manager.h"

#include <mutex>
#include <utility>

#include "platform/core/errors.h"
#include "platform/logging/console.h"

namespace game {
namespace {

class DefaultEngineLogger final : public Implements<ILogger> {
 public:
  explicit DefaultEngineLogger(std::string categoryName) : _categoryName(std::move(categoryName)) {}

  // Advice for callers that ask first. Log doesn't check it and writes Trace like Debug.
  bool IsEnabled(LogLevel level) const override { return level > LogLevel::Trace; }

  void Log(LogLevel level, const std::string& message, const std::exception_ptr&) override {
    constexpr auto kText = "[{0}] {1}";
    switch (level) {
      case LogLevel::Trace:
      case LogLevel::Debug:
      case LogLevel::Information: return Console::Log(kText, _categoryName, message);
      case LogLevel::Warning: return Console::Warning(kText, _categoryName, message);
      case LogLevel::Error:
      case LogLevel::Critical: return Console::Error(kText, _categoryName, message);
      // Leads to the error below, as does a value outside the enum.
      case LogLevel::None: break;
    }
    throw ArgumentOutOfRangeException("logLevel");
  }

 private:
  std::string _categoryName;
};

struct State {
  std::mutex mutex;
  std::shared_ptr<ILogManager> manager;
};

// The state is made on the first call, so code that logs before main, while other files' statics
// are set up, finds it ready.
State& Current() {
  static auto& state = *new State;  // never destroyed: other threads log to the program's very end
  return state;
}

}  // namespace

std::shared_ptr<ILogger> DefaultEngineLogManager::GetLogger(const std::string& categoryName) {
  return New<DefaultEngineLogger>(categoryName);
}

void LogManager::SetImplementation(std::shared_ptr<ILogManager> logManager) {
  // The mutex isn't recursive, so a thread that logs through LogManager while holding it would
  // block itself. The parameter outlives this lock, and the old manager goes with the parameter.
  const std::lock_guard lock(Current().mutex);
  std::swap(Current().manager, logManager);  // the old one may log when it goes, behind the lock
}

std::shared_ptr<ILogManager> LogManager::GetLogManager() {
  std::unique_lock lock(Current().mutex);
  if (Current().manager) return Current().manager;
  // The copy is taken under the lock, since another thread may replace the manager as soon as it
  // is released.
  const std::shared_ptr<ILogManager> manager = Current().manager = New<DefaultEngineLogManager>();
  // The warning runs a console handler, which may look up the log manager itself and would then
  // wait for this lock.
  lock.unlock();
  Console::Warning(
      "[LogManager] Wasn't setup own log implementation, use default one. For overwrite call SetImplementation before "
      "first log");
  return manager;
}

std::shared_ptr<ILogger> LogManager::GetLogger(const std::string& categoryName) {
  return GetLogManager()->GetLogger(categoryName);
}

std::string LogManager::GetLogs(std::int64_t sizeOfChunkFromEnd) {
  return GetLogManager()->GetLogs(sizeOfChunkFromEnd);
}

std::string LogManager::GetBackupLogs(std::int64_t sizeOfChunkFromEnd) {
  return GetLogManager()->GetBackupLogs(sizeOfChunkFromEnd);
}

}  // namespace game
