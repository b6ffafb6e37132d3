#pragma once

#include <string_view>

#include "platform/core/text.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/part.h"

namespace game {

// The shops don't keep the letter case of the configuration's ids. Returns null when there is no such entry.
template <class T>
const T* FindIgnoringCase(const protomodel::Map<std::string, protomodel::Part<T>>& entries, std::string_view id) {
  for (const auto& [key, entry] : entries)
    if (EqualIgnoringCase(key, id)) return &*entry;
  return nullptr;
}

}  // namespace game
