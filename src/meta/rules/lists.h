// Searches in the lists of messages.
#pragma once

#include <algorithm>
#include <string_view>
#include <type_traits>
#include <vector>

namespace game {

template <class List, class Value>
bool IsListed(const Value& value, const List& list) {
  return std::find(list.begin(), list.end(), value) != list.end();
}

// Returns false, and changes nothing, when the list has the value already.
template <class T>
bool AddOnce(const std::type_identity_t<T>& value, std::vector<T>& list) {
  if (IsListed(value, list)) return false;
  list.push_back(value);
  return true;
}

// Returns the first message with this id, or null.
template <class Parts>
auto* FindById(std::string_view id, Parts& parts) {
  const auto found = std::ranges::find_if(parts, [&](const auto& part) { return part->id == id; });
  return found != parts.end() ? &**found : nullptr;
}

}  // namespace game
