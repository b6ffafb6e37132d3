#pragma once

#include <exception>

#include "platform/core/unobserved_errors.h"

namespace game {

// For calls whose failure must not stop the caller: it reaches UnobservedErrors.
template <class Function>
void CallSafely(Function&& function) {
  try {
    function();
  } catch (...) {
    UnobservedErrors::Report(std::current_exception());
  }
}

}  // namespace game
