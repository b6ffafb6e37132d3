// Structured logging: templates and values go in, sinks decide what becomes of them. Usable from any thread.
#pragma once

#include <exception>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/core/format.h"
#include "platform/core/object.h"

namespace game {

enum class LogLevel : std::uint8_t { Trace, Debug, Information, Warning, Error, Critical, None };

// Writes entries of one category.
class ILogger : public virtual Object {
 public:
  virtual bool IsEnabled(LogLevel level) const = 0;
  virtual void Log(LogLevel level, const std::string& message, const std::exception_ptr& exception) = 0;
};

// Loggers, which take "{0}" templates by level, with an error in front where there is one.
class LoggerBase {
 public:
  template <class... T>
  void Trace(std::string_view text, const T&... arguments) const {
    Write(LogLevel::Trace, nullptr, text, arguments...);
  }
  template <class... T>
  void Debug(std::string_view text, const T&... arguments) const {
    Write(LogLevel::Debug, nullptr, text, arguments...);
  }
  template <class... T>
  void Information(std::string_view text, const T&... arguments) const {
    Write(LogLevel::Information, nullptr, text, arguments...);
  }
  template <class... T>
  void Warning(std::string_view text, const T&... arguments) const {
    Write(LogLevel::Warning, nullptr, text, arguments...);
  }
  template <class... T>
  void Error(std::string_view text, const T&... arguments) const {
    Write(LogLevel::Error, nullptr, text, arguments...);
  }
  template <class... T>
  void Error(const std::exception_ptr& exception, std::string_view text, const T&... arguments) const {
    Write(LogLevel::Error, exception, text, arguments...);
  }

  template <class... T>
  void Write(LogLevel level, const std::exception_ptr& exception, std::string_view text, const T&... arguments) const {
    if constexpr (sizeof...(T) == 0) {
      WriteSpan(level, exception, text, {});
    } else {
      const FormatArgument all[] = {FormatArgument(arguments)...};
      WriteSpan(level, exception, text, all);
    }
  }

 protected:
  ~LoggerBase() = default;

 private:
  virtual ILogger& Target() const = 0;
  // A template that doesn't fit its arguments is logged as it stands: a log line never fails its caller.
  void WriteSpan(LogLevel level, const std::exception_ptr& exception, std::string_view text,
                 std::span<const FormatArgument> arguments) const;
};

// A logger that was handed over.
class Logger final : public LoggerBase {
 public:
  explicit Logger(std::shared_ptr<ILogger> target) : _target(std::move(target)) {}

 private:
  ILogger& Target() const override { return *_target; }

  std::shared_ptr<ILogger> _target;
};

}  // namespace game
