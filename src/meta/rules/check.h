// Null checks that log an error instead of raising one.
#pragma once

#include <string>
#include <string_view>

#include "framework/logging/log_manager.h"

namespace game {

// The value is a pointer or a part of a message.
class Check {
 public:
  template <class T>
  static bool NotNull(const T& value, std::string_view userMessage = {}) {
    if (!value) LoggerOf<Check>().Error("Value was Null. {0}", LineOf(userMessage) + "Value was null.");
    return static_cast<bool>(value);
  }

  template <class T>
  static bool Null(const T& value, std::string_view userMessage = {}) {
    if (value) LoggerOf<Check>().Error("{0}Value was not null.", LineOf(userMessage));
    return !value;
  }

 private:
  static std::string LineOf(std::string_view message) { return message.empty() ? "" : std::string(message) + "\n"; }
};

}  // namespace game
