// Numbers that a developer sets to have a test run longer, or otherwise.
#pragma once

#include <cstdlib>

namespace game {

// What the environment variable says; `usual` when it isn't set.
inline int NumberFrom(const char* variable, int usual) {
  const char* const value = std::getenv(variable);
  return value ? std::atoi(value) : usual;
}

}  // namespace game
