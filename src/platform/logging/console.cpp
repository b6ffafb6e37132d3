/*
 * Sends what is written to the console to one exchangeable handler, which at first prints to the
 * process's own streams. There, Log lines go to the standard output and the rest to the error
 * stream.
 */
#include "platform/logging/console.h"

#include <cstdio>
#include <mutex>
#include <utility>

namespace game {
namespace {

class StreamHandler final : public IConsoleHandler {
 public:
  void LogFormat(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) override {
    auto* const stream = type == ConsoleMessageType::Log ? stdout : stderr;
    std::fprintf(stream, "%s\n", FormatSpan(format, arguments).c_str());
    std::fflush(stream);
  }
  void LogException(const std::exception_ptr& exception) override {
    std::fprintf(stderr, "%s\n", Describe(exception).c_str());
  }
};

struct State {
  std::mutex mutex;
  std::shared_ptr<IConsoleHandler> handler = New<StreamHandler>();
};

State& Current() {
  static auto& state = *new State;  // never destroyed: other threads write to the program's very end
  return state;
}

std::shared_ptr<IConsoleHandler> Handler() {
  // The copied pointer keeps the handler alive while it is called, even if another thread installs
  // a new one. The lock has ended by then, so a handler may write to the console itself without a
  // deadlock.
  const std::lock_guard lock(Current().mutex);
  return Current().handler;
}

}  // namespace

void Console::Exception(const std::exception_ptr& exception) { Handler()->LogException(exception); }

std::shared_ptr<IConsoleHandler> Console::SetHandler(std::shared_ptr<IConsoleHandler> handler) {
  const std::lock_guard lock(Current().mutex);
  return std::exchange(Current().handler, std::move(handler));
}

void Console::WriteSpan(ConsoleMessageType type, std::string_view format, std::span<const FormatArgument> arguments) {
  Handler()->LogFormat(type, format, arguments);
}

}  // namespace game
