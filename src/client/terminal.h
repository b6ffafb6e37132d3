// The client's lines on the terminal that it was started from.
#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>

#include "platform/logging/console.h"

namespace game {

// What the log warns of in an ordinary run: windows are unloaded with each battle, whatever still runs at the end is
// cancelled, a desktop has no ads, and a shared backend's players no push messages.
bool IsUsualWarning(std::string_view line);

// Only warnings and errors that may need the user's help: the log file has everything else. Each warning comes once:
// while the backend is away, the same ones would soon push out of sight what is wrong with it. Takes out the tags that
// colour messages in a developer's console.
class Terminal final : public Implements<IConsoleHandler> {
 public:
  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override;
  void LogException(const std::exception_ptr& exception) override;

 private:
  std::mutex _mutex;
  std::set<std::string> _warnings;
};

}  // namespace game
