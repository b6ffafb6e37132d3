// Compact JSON as metrics and analytics write it: enumerations by their names, and fractions in the shortest form
// that reads back, whole ones with ".0".
#pragma once

#include <string>
#include <string_view>

#include "platform/core/fields.h"

namespace game {

std::string ToMetricJson(const void* value, const FieldType& type);

template <class T>
std::string ToMetricJson(const T& value) {
  return ToMetricJson(&value, FieldTypeOf<T>());
}

// Writes an object member by member, in the order of the calls.
class JsonObjectText {
 public:
  template <class T>
  JsonObjectText& Add(std::string_view key, const T& value) {
    return AddJson(key, ToMetricJson(value));
  }
  JsonObjectText& Add(std::string_view key, const char* text) { return Add(key, std::string(text)); }
  JsonObjectText& AddJson(std::string_view key, std::string_view json);
  JsonObjectText& AddFieldsOf(const void* record, const FieldType& type);

  std::string Text() const { return '{' + _members + '}'; }

 private:
  std::string _members;
};

}  // namespace game
