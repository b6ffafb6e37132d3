// A battle's setup as JSON for people who read logs. It can't be read back.
#pragma once

#include <string>
#include <string_view>

#include "platform/core/fields.h"

namespace game::battle {

// Indented. In every record `topFieldName` comes first, and the other members follow by name.
std::string ToLogJson(const void* value, const FieldType& type, std::string_view topFieldName);

template <class T>
std::string ToLogJson(const T& value, std::string_view topFieldName) {
  return ToLogJson(&value, FieldTypeOf<T>(), topFieldName);
}

}  // namespace game::battle
