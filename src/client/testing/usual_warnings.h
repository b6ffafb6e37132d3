#pragma once

#include <string>
#include <string_view>

namespace game {

// What the log warns of in an ordinary run: windows are unloaded with each battle, and whatever still runs at the end
// is cancelled.
inline bool IsUsualWarning(std::string_view line) {
  return line.find("UnloadAllWindows was invoked") != std::string_view::npos ||
         line.find("Failed to create model for growth fund") != std::string_view::npos ||
         line.find("OperationCanceledException in controller") != std::string_view::npos;
}

inline std::string WithoutUsualWarnings(std::string_view text) {
  std::string rest;
  while (!text.empty()) {
    const auto line = text.substr(0, text.find('\n') + 1);
    if (!IsUsualWarning(line)) rest += line;
    text.remove_prefix(line.empty() ? text.size() : line.size());
  }
  return rest;
}

}  // namespace game
