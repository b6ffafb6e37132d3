#include "platform/core/enum_names.h"

#include "platform/core/text.h"

namespace game::detail {

std::optional<std::size_t> FindEnumerator(const std::string_view* names, std::size_t count, std::string_view name,
                                          bool ignoreCase) {
  if (name.empty()) return std::nullopt;
  for (std::size_t i = 0; i < count; ++i)
    if (ignoreCase ? EqualIgnoringCase(names[i], name) : names[i] == name) return i;
  return std::nullopt;
}

std::string EnumeratorText(const std::string_view* names, std::size_t count, long long value) {
  const bool named = value >= 0 && static_cast<std::size_t>(value) < count && !names[value].empty();
  return named ? std::string(names[value]) : std::to_string(value);
}

}  // namespace game::detail
