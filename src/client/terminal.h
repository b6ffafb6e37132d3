// The client's lines on the terminal that it was started from.
#pragma once

#include "platform/logging/console.h"

namespace game {

// Only warnings and errors, which may need the user's help: the log file has everything else. Takes out the tags that
// colour messages in a developer's console.
class Terminal final : public Implements<IConsoleHandler> {
 public:
  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override;
  void LogException(const std::exception_ptr& exception) override;
};

}  // namespace game
