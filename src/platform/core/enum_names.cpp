#include "platform/core/enum_names.h"

#include <algorithm>

#include "platform/core/text.h"

namespace game::detail {
namespace {

bool IsName(std::string_view name, std::string_view text, bool ignoreCase) {
  return ignoreCase ? EqualIgnoringCase(name, text) : name == text;
}

}  // namespace

std::optional<std::size_t> FindEnumerator(const std::string_view* names, std::size_t count, std::string_view name,
                                          bool ignoreCase) {
  if (name.empty()) return std::nullopt;
  for (std::size_t i = 0; i < count; ++i)
    if (IsName(names[i], name, ignoreCase)) return i;
  return std::nullopt;
}

std::string EnumeratorText(const std::string_view* names, std::size_t count, long long value) {
  const bool named = value >= 0 && static_cast<std::size_t>(value) < count && !names[value].empty();
  return named ? std::string(names[value]) : std::to_string(value);
}

std::optional<long long> FindEnumerator(std::span<const Enumerator> all, std::string_view name, bool ignoreCase) {
  for (const auto& one : all)
    if (IsName(one.name, name, ignoreCase)) return one.value;
  return std::nullopt;
}

std::string EnumeratorText(std::span<const Enumerator> all, long long value) {
  const auto found = std::ranges::find(all, value, &Enumerator::value);
  return found == all.end() ? std::to_string(value) : std::string(found->name);
}

}  // namespace game::detail
