// Names of enumerators, taken from the enumeration itself: those of the values -1 to 127 and of the greater powers of
// two, or all that are listed in a function EnumeratorsOf beside the enumeration.
#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <cstdint>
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

// One function for all values of an enumeration, since its name lists theirs: a function for each costs the compiler
// six times as much.
template <class E, E... Values>
constexpr std::string_view NamesOfValues() {
  return __PRETTY_FUNCTION__;
}

template <class E, E... Values>
constexpr auto EnumeratorNames() {
  std::array<std::string_view, sizeof...(Values)> names;
  auto text = NamesOfValues<E, Values...>();
  text.remove_prefix(text.find("Values = ") + 10);  // and the bracket, which differs between the compilers
  for (auto& name : names) {
    const auto one = text.substr(0, text.find_first_of(",>}"));
    if (one.front() != '(' && (one.front() < '0' || one.front() > '9')) name = one.substr(one.rfind(':') + 1);
    text.remove_prefix(std::min(one.size() + 2, text.size()));
  }
  return names;
}

template <class E, std::size_t... I>
constexpr auto NearNames(std::index_sequence<I...>) {
  return EnumeratorNames<E, static_cast<E>(I)...>();
}
template <class E>
inline constexpr auto kEnumNames = NearNames<E>(std::make_index_sequence<128>());

// The values that aren't in the row from 0 to 127: -1, then the powers of two from 128 on.
template <class E, std::size_t... I>
constexpr auto FarEnumeratorNames(std::index_sequence<I...>) {
  return EnumeratorNames<E, static_cast<E>(-1), static_cast<E>(std::uint64_t{1} << (I + 7))...>();
}

template <class E>
inline constexpr std::array<std::string_view, 0> kFarEnumNames{};
template <class E>
  requires requires { E{0}; }  // its numbers have a type, so that each of them is a value
inline constexpr auto kFarEnumNames<E> = FarEnumeratorNames<E>(std::make_index_sequence<sizeof(E) * 8 - 7>());

struct EnumNames {
  std::span<const std::string_view> row, far;
  std::span<const Enumerator> listed;
};

template <class E>
EnumNames NamesOf() {
  if constexpr (ListsEnumerators<E>)
    return {.listed = EnumeratorsOf(E())};
  else
    return {.row = kEnumNames<E>, .far = kFarEnumNames<E>};
}

std::optional<long long> FindEnumerators(const EnumNames& names, std::string_view text, bool ignoreCase);
long long RequireEnumerators(const EnumNames& names, std::string_view text);  // or a FormatException
std::string EnumeratorText(const EnumNames& names, long long value);

}  // namespace detail

// The name of the value; its number when it has none.
template <class E>
  requires std::is_enum_v<E>
std::string ToString(E value) {
  return detail::EnumeratorText(detail::NamesOf<E>(), static_cast<long long>(value));
}

// Flags can be given together: "Infantry, Building".
template <class E>
  requires std::is_enum_v<E>
std::optional<E> ParseEnum(std::string_view text, bool ignoreCase = false) {
  const auto value = detail::FindEnumerators(detail::NamesOf<E>(), text, ignoreCase);
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}

}  // namespace game
