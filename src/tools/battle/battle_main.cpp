#include <iostream>
#include <vector>

#include "framework/logging/log_manager.h"
#include "tools/battle/battle_program.h"

namespace {

// The program prints its results; of what the client's code logs on the way only errors matter.
class ErrorLog final : public game::Implements<game::ILogManager, game::ILogger> {
 public:
  std::shared_ptr<game::ILogger> GetLogger(const std::string&) override { return game::SharedOf(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }

  bool IsEnabled(game::LogLevel level) const override { return level >= game::LogLevel::Error; }
  void Log(game::LogLevel, const std::string& message, const std::exception_ptr&) override {
    std::cerr << message << '\n';
  }
};

}  // namespace

int main(int count, char** arguments) {
  game::LogManager::SetImplementation(game::New<ErrorLog>());
  const std::vector<std::string_view> all(arguments + 1, arguments + count);
  return game::simulation::RunBattleProgram(all, std::cout, std::cerr);
}
