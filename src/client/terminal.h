// The client's lines on the terminal that it was started from.
#pragma once

#include <string_view>

#include "platform/logging/console.h"

namespace game {

// What the log warns of in an ordinary run: windows are unloaded with each battle, whatever still runs at the end is
// cancelled, a desktop has no ads, and a shared backend's players no push messages.
bool IsUsualWarning(std::string_view line);

// Only warnings and errors that may need the user's help: the log file has everything else. Takes out the tags that
// colour messages in a developer's console.
class Terminal final : public Implements<IConsoleHandler> {
 public:
  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override;
  void LogException(const std::exception_ptr& exception) override;
};

}  // namespace game
