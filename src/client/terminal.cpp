/*
 * Writes warnings, errors and exceptions to standard error, and drops plain log lines. A warning
 * first passes the list of ordinary phrases and the set of those already shown, under the lock.
 */
#include "client/terminal.h"

#include <iostream>
#include <regex>

namespace game {

bool IsUsualWarning(std::string_view line) {
  return line.find("UnloadAllWindows was invoked") != std::string_view::npos ||
         line.find("Failed to create model for growth fund") != std::string_view::npos ||
         line.find("OperationCanceledException in controller") != std::string_view::npos ||
         line.find("Push messaging is disabled") != std::string_view::npos ||
         line.find("ads after_battle is not available") != std::string_view::npos;
}

void Terminal::LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) {
  if (type == ConsoleMessageType::Log) return;
  const auto text = FormatSpan(format, arguments);
  if (type == ConsoleMessageType::Warning) {
    const std::lock_guard lock(_mutex);
    // The key leaves out what differs each time: "[12:01] Lost" and "[12:02] Lost" both become "
    // Lost". Without a bracket npos + 1 wraps to 0, so the whole text is the key.
    const auto endOfTime = text.find(']') + 1;
    if (IsUsualWarning(text) || !_warnings.insert(text.substr(endOfTime)).second) return;
  }
  static const std::regex s_tags("</?(color|b|i)(=[^>]*)?>");
  std::cerr << std::regex_replace(text, s_tags, "") << '\n';
}

void Terminal::LogException(const std::exception_ptr& exception) { std::cerr << Describe(exception) << '\n'; }

}  // namespace game
