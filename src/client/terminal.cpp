#include "client/terminal.h"

#include <iostream>
#include <regex>

namespace game {

void Terminal::LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) {
  if (type == ConsoleMessageType::Log) return;
  static const std::regex s_tags("</?(color|b|i)(=[^>]*)?>");
  std::cerr << std::regex_replace(FormatSpan(format, arguments), s_tags, "") << std::endl;
}

void Terminal::LogException(const std::exception_ptr& exception) { std::cerr << Describe(exception) << std::endl; }

}  // namespace game
