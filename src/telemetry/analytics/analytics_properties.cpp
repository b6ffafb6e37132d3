/*
 * Stores event properties as a list searched from the front, which keeps the order of adding and
 * refuses a second value for a key.
 */
#include "telemetry/analytics/analytics_properties.h"

#include <algorithm>

#include "platform/core/format.h"

namespace game {

std::string AnalyticsProperties::Entry::Text() const {
  return std::visit(
      []<class T>(const T& held) -> std::string {
        if constexpr (std::is_same_v<T, std::monostate>)
          return "";
        else
          return Format("{0}", held);
      },
      value);
}

// The pointer holds only until the next value is added, as the vector may then move its entries.
const AnalyticsProperties::Entry* AnalyticsProperties::Find(std::string_view key) const {
  const auto found = std::ranges::find(_entries, key, &Entry::key);
  return found == _entries.end() ? nullptr : &*found;
}

AnalyticsProperties& AnalyticsProperties::AddValue(std::string_view key, Value value) {
  if (Find(key)) throw DuplicateKeyException(Format("The event has the key {0} already.", key));
  _entries.push_back({std::string(key), std::move(value)});
  return *this;
}

}  // namespace game
