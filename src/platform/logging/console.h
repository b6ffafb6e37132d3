// The plain console below all logging. One handler receives what any code writes to it.
#pragma once

#include <exception>
#include <span>
#include <string_view>

#include "platform/core/format.h"
#include "platform/core/object.h"

namespace game {

enum class ConsoleMessageType : std::uint8_t { Error, Assert, Warning, Log, Exception };

class IConsoleHandler : public virtual Object {
 public:
  virtual void LogFormat(ConsoleMessageType type, std::string_view format,
                         std::span<const FormatArgument> arguments) = 0;
  virtual void LogException(const std::exception_ptr& exception) = 0;
};

class Console {
 public:
  template <class... T>
  static void Log(std::string_view format, const T&... arguments) {
    Write(ConsoleMessageType::Log, format, arguments...);
  }
  template <class... T>
  static void Warning(std::string_view format, const T&... arguments) {
    Write(ConsoleMessageType::Warning, format, arguments...);
  }
  template <class... T>
  static void Error(std::string_view format, const T&... arguments) {
    Write(ConsoleMessageType::Error, format, arguments...);
  }
  static void Exception(const std::exception_ptr& exception);

  // Installs a handler and returns the one before it, which can still be called. The first one writes to the
  // process's output streams.
  static std::shared_ptr<IConsoleHandler> SetHandler(std::shared_ptr<IConsoleHandler> handler);

 private:
  template <class... T>
  static void Write(ConsoleMessageType type, std::string_view format, const T&... arguments) {
    if constexpr (sizeof...(T) == 0) {
      const FormatArgument message(format);  // a plain message isn't a template
      WriteSpan(type, "{0}", {&message, 1});
    } else {
      const FormatArgument all[] = {FormatArgument(arguments)...};
      WriteSpan(type, format, all);
    }
  }
  static void WriteSpan(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments);
};

}  // namespace game
