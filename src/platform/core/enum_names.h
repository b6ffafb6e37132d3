// Names of enumerators, taken from the enumeration itself: those of the values 0 to 127, or all that are listed in a
// function EnumeratorsOf beside the enumeration.
#pragma once

#include <array>
#include <concepts>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace game {

struct Enumerator {
  long long value;
  std::string_view name;
};

namespace detail {

template <class E>
concept ListsEnumerators = requires(E value) {
  { EnumeratorsOf(value) } -> std::same_as<std::span<const Enumerator>>;
};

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
std::optional<long long> FindEnumerator(std::span<const Enumerator> all, std::string_view name, bool ignoreCase);
std::string EnumeratorText(std::span<const Enumerator> all, long long value);

}  // namespace detail

// The name of the value; its number when it has none.
template <class E>
  requires std::is_enum_v<E>
std::string ToString(E value) {
  if constexpr (detail::ListsEnumerators<E>) {
    return detail::EnumeratorText(EnumeratorsOf(value), static_cast<long long>(value));
  } else {
    const auto& names = detail::kEnumNames<E>;
    return detail::EnumeratorText(names.data(), names.size(), static_cast<long long>(value));
  }
}

template <class E>
  requires std::is_enum_v<E>
std::optional<E> ParseEnum(std::string_view name, bool ignoreCase = false) {
  const auto value = [&]() -> std::optional<long long> {
    if constexpr (detail::ListsEnumerators<E>) {
      return detail::FindEnumerator(EnumeratorsOf(E()), name, ignoreCase);
    } else {
      const auto& names = detail::kEnumNames<E>;
      return detail::FindEnumerator(names.data(), names.size(), name, ignoreCase);
    }
  }();
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

}  // namespace game
