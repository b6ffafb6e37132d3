/*
 * Looks a stored name up among the classes that can be made; an unknown one is reported, an empty
 * one gives null without a report.
 */
#include "platform/scene/class_reference.h"

#include <exception>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/unobserved_errors.h"

namespace game {

Type ClassReference::Get() const {
  if (const auto* const found = ComponentClasses::Find(_name)) return found->type;
  if (!_name.empty())
    UnobservedErrors::Report(std::make_exception_ptr(KeyNotFoundException(Format("No class is called {0}.", _name))));
  return {};
}

}  // namespace game
