/*
 * Turns a template and its values into a message for the target logger, after asking whether the
 * level is enabled, which spares needless formatting.
 */
#include "platform/logging/logger.h"

namespace game {

void LoggerBase::WriteSpan(LogLevel level, const std::exception_ptr& exception, std::string_view text,
                           std::span<const FormatArgument> arguments) const {
  auto& target = Target();
  if (!target.IsEnabled(level)) return;
  std::string message;
  try {
    message = FormatSpan(text, arguments);
  } catch (const FormatException&) {
    message = text;
  }
  target.Log(level, message, exception);
}

}  // namespace game
