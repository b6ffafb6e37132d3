#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/core/enum_names.h"

namespace game {

// The keys and values of one product event, in the order in which they were added. The kind of a number matters: only
// 64-bit integers and doubles reach the app-analytics service as numbers.
class AnalyticsProperties {
 public:
  using Value = std::variant<std::monostate, std::string, bool, std::int32_t, std::int64_t, float, double>;
  struct Entry {
    std::string key;
    Value value;

    bool IsNull() const { return std::holds_alternative<std::monostate>(value); }
    std::string Text() const;  // culture-invariant, with "True" and "False"
  };

  // An enumeration is stored as its name and an empty optional as null. A key that is there already is an error.
  template <class T>
  AnalyticsProperties& Add(std::string_view key, const T& value) {
    if constexpr (requires { value.has_value(); })
      return value ? Add(key, *value) : AddValue(key, {});
    else if constexpr (std::is_enum_v<T>)
      return AddValue(key, ToString(value));
    else if constexpr (std::is_arithmetic_v<T>)
      return AddValue(key, value);
    else
      return AddValue(key, std::string(std::string_view(value)));
  }

  AnalyticsProperties& Add(const Entry& entry) { return AddValue(entry.key, entry.value); }

  // Leaves the key out for an empty text or an empty optional.
  template <class T>
  AnalyticsProperties& AddIfAny(std::string_view key, const T& value) {
    if constexpr (requires { value.has_value(); })
      return value ? Add(key, *value) : *this;
    else
      return std::string_view(value).empty() ? *this : Add(key, value);
  }

  const Entry* Find(std::string_view key) const;
  std::span<const Entry> All() const { return _entries; }

 private:
  AnalyticsProperties& AddValue(std::string_view key, Value value);

  std::vector<Entry> _entries;
};

}  // namespace game
