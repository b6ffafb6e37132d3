// The log manager, which gives all code its loggers, whatever back-end is installed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/core/type.h"
#include "platform/logging/logger.h"

namespace game {

class ILogManager : public virtual Object {
 public:
  virtual std::shared_ptr<ILogger> GetLogger(const std::string& categoryName) = 0;
  // The last part of this run's and of the previous run's log, at most so many bytes of it.
  virtual std::string GetLogs(std::int64_t sizeOfChunkFromEnd) = 0;
  virtual std::string GetBackupLogs(std::int64_t sizeOfChunkFromEnd) = 0;
};

// Writes to the console only: serves until a back-end is installed.
class DefaultEngineLogManager final : public Implements<ILogManager> {
 public:
  std::shared_ptr<ILogger> GetLogger(const std::string& categoryName) override;
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
};

class LogManager {
 public:
  static void SetImplementation(std::shared_ptr<ILogManager> logManager);
  static std::shared_ptr<ILogManager> GetLogManager();

  static std::shared_ptr<ILogger> GetLogger(const std::string& categoryName);
  template <class T>
  static std::shared_ptr<ILogger> GetLogger() {
    return GetLogger(Type::Of<T>().Name());
  }

  static std::string GetLogs(std::int64_t sizeOfChunkFromEnd);
  static std::string GetBackupLogs(std::int64_t sizeOfChunkFromEnd);
};

// The logger of a class, under the class's name. Asks for its target at the first entry, when the back-end is there.
template <class T>
class LoggerOf final : public LoggerBase {
 private:
  ILogger& Target() const override {
    static const auto& target = *new auto(LogManager::GetLogger<T>());  // other threads log to the program's very end
    return *target;
  }
};

}  // namespace game
