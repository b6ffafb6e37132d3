// Hash codes of records, by their list of fields.
#pragma once

#include <cstdint>

#include "platform/core/fields.h"

namespace game::lockstep {

std::int32_t HashFields(std::int32_t seed, const void* record, const FieldType& type);

// Begins with the seed; each field in turn multiplies the hash by 31 and adds its own, in 32 bits that wrap. Numbers of
// 32 bits and less are their own hash.
template <class T>
std::int32_t HashFields(std::int32_t seed, const T& record) {
  return HashFields(seed, &record, FieldTypeOf<T>());
}

}  // namespace game::lockstep
