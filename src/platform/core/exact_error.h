#pragma once

#include <exception>
#include <typeinfo>

#include "platform/core/errors.h"

namespace game {

// Whether the error is a T and no class derived from it.
template <class T>
bool IsExactly(const std::exception_ptr& error) {
  bool isExact = false;
  VisitError<T>(error, [&](const T& known) { isExact = typeid(known) == typeid(T); });
  return isExact;
}

}  // namespace game
