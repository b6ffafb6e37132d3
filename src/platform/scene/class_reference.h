#pragma once

#include <string>
#include <string_view>

#include "platform/scene/component_classes.h"

namespace game {

// A component's class, named in data.
class ClassReference {
 public:
  ClassReference() = default;
  explicit ClassReference(std::string_view name) : _name(name) {}

  const std::string& Name() const { return _name; }
  Type Get() const;  // null when there is no such class, which is logged: it has got another name, or is missing

  bool operator==(const ClassReference&) const = default;
  static ClassReference Parse(std::string_view name) { return ClassReference(name); }

 private:
  std::string _name;
};

inline std::string ToString(const ClassReference& reference) { return reference.Name(); }

}  // namespace game
