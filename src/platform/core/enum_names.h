// Names of enumerators, taken from the enumeration itself. Reads the values 0 to 127.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace game {

namespace detail {

template <auto Value>
constexpr std::string_view EnumeratorName() {
  std::string_view text = __PRETTY_FUNCTION__;
  text.remove_prefix(text.find("Value = ") + 8);
  text = text.substr(0, text.find_first_of(";]"));
  if (text.front() == '(' || (text.front() >= '0' && text.front() <= '9')) return {};  // a number, not a name
  return text.substr(text.rfind(':') + 1);
}

template <class E, std::size_t... I>
constexpr auto EnumeratorNames(std::index_sequence<I...>) {
  return std::array<std::string_view, sizeof...(I)>{EnumeratorName<static_cast<E>(I)>()...};
}

template <class E>
inline constexpr auto kEnumNames = EnumeratorNames<E>(std::make_index_sequence<128>());

std::optional<std::size_t> FindEnumerator(const std::string_view* names, std::size_t count, std::string_view name,
                                          bool ignoreCase);
std::string EnumeratorText(const std::string_view* names, std::size_t count, long long value);

}  // namespace detail

// The name of the value; its number when it has none.
template <class E>
  requires std::is_enum_v<E>
std::string ToString(E value) {
  const auto& names = detail::kEnumNames<E>;
  return detail::EnumeratorText(names.data(), names.size(), static_cast<long long>(value));
}

template <class E>
  requires std::is_enum_v<E>
std::optional<E> ParseEnum(std::string_view name, bool ignoreCase = false) {
  const auto& names = detail::kEnumNames<E>;
  const auto value = detail::FindEnumerator(names.data(), names.size(), name, ignoreCase);
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

}  // namespace game
