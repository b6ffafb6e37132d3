/*
 * Folds a record into 32 bits, field by field in order: HashFields starts from the seed, and
 * HashOf chooses by kind how a value counts, calling itself for nested records.
 */
#include "platform/lockstep/hash.h"

#include <cstring>

#include "platform/lockstep/fields.h"

namespace game::lockstep {
namespace {

constexpr std::uint32_t kFactor = 31;

// A short tail is filled with zero bytes: 6 bytes make parts of 4 and 2, hashed as first * 31 +
// second. No bytes give 0.
std::uint32_t HashBytes(const void* bytes, std::size_t size) {
  std::uint32_t hash = 0;
  for (std::size_t at = 0; at < size; at += 4) {
    std::uint32_t part = 0;
    std::memcpy(&part, static_cast<const std::byte*>(bytes) + at, std::min<std::size_t>(4, size - at));
    hash = hash * kFactor + part;
  }
  return hash;
}

std::uint32_t HashOf(const FieldType& type, void* value) {
  if (type.kind == FieldKind::Text) {
    const auto& text = *static_cast<const std::string*>(value);
    return HashBytes(text.data(), text.size());
  }
  // Extends the sign: an 8-bit -1 counts as 0xFFFFFFFF, where HashBytes would give 255.
  if (type.kind == FieldKind::Signed && type.size < 4)
    return static_cast<std::uint32_t>(type.size == 1 ? *static_cast<std::int8_t*>(value)
                                                     : *static_cast<std::int16_t*>(value));
  if (type.size > 0) return HashBytes(value, type.size);
  // The handle counts, not the elements.
  if (detail::IsCollection(type)) return HashBytes(value, sizeof(detail::CollectionHandle));
  std::uint32_t hash = 0;
  detail::ForEachPart(type, value,
                      [&](const FieldType& part, void* field) { hash = hash * kFactor + HashOf(part, field); });
  return hash;
}

}  // namespace

// Seed 17 with the fields 2 and 3 gives (17 * 31 + 2) * 31 + 3 = 16402.
std::int32_t HashFields(std::int32_t seed, const void* record, const FieldType& type) {
  auto hash = static_cast<std::uint32_t>(seed);
  detail::ForEachPart(type, const_cast<void*>(record),
                      [&](const FieldType& part, void* field) { hash = hash * kFactor + HashOf(part, field); });
  return static_cast<std::int32_t>(hash);
}

}  // namespace game::lockstep
