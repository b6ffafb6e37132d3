// JSON text from and to any value that has a field type; see fields.h.
#pragma once

#include <string>
#include <string_view>

#include "platform/core/fields.h"

namespace game {

std::string ToJson(const void* value, const FieldType& type);

// Sets the value from the text. Fields that the text doesn't name keep their value; names that the value doesn't have
// are passed over. Raises a FormatException, and may have set some fields, when the text isn't JSON or doesn't fit.
void FromJson(std::string_view text, void* value, const FieldType& type);

template <class T>
std::string ToJson(const T& value) {
  return ToJson(&value, FieldTypeOf<T>());
}

template <class T>
T FromJson(std::string_view text) {
  T value{};
  FromJson(text, &value, FieldTypeOf<T>());
  return value;
}

}  // namespace game
