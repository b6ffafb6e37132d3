// The log of programs and tests that fight battles without a screen.
#pragma once

#include <iostream>

#include "framework/logging/log_manager.h"

namespace game::simulation {

// They print results; of what the client's code logs on the way, hundreds of lines a battle, only errors matter.
class ErrorLog final : public Implements<ILogManager, ILogger> {
 public:
  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf<ILogger>(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }

  bool IsEnabled(LogLevel level) const override { return level >= LogLevel::Error; }
  void Log(LogLevel, const std::string& message, const std::exception_ptr&) override { std::cerr << message << '\n'; }
};

}  // namespace game::simulation
