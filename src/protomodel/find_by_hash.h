// Entries of the configuration that a battle names by the hash of their id.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "platform/core/id_hash.h"
#include "protomodel/runtime/map.h"
#include "protomodel/runtime/part.h"

namespace protomodel {

// The first entry whose id has the hash; null when there is no such entry.
template <class T>
std::shared_ptr<const T> TryGetByHashcode(const Map<std::string, Part<T>>& entries, std::int32_t hashCode) {
  for (const auto& [key, entry] : entries)
    if (game::IdHash(entry->id) == hashCode) return entry.Hold();
  return nullptr;
}

}  // namespace protomodel
