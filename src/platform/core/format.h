// Texts from "{0}" templates: one function for logs, errors and what players read.
#pragma once

#include <concepts>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/core/enum_names.h"
#include "platform/core/errors.h"
#include "platform/core/type.h"

namespace game {

// One argument of a template, seen without its type. It refers to the value: use it within the call only.
class FormatArgument {
 public:
  template <class T>
  FormatArgument(const T& value) {  // NOLINT: arguments are given as they are
    if constexpr (std::same_as<T, bool>) {
      Set(value);
    } else if constexpr (std::same_as<T, char>) {
      _kind = Kind::Text;
      _text = {&value, 1};
    } else if constexpr (std::signed_integral<T>) {
      _kind = Kind::Signed;
      _signed = value;
    } else if constexpr (std::unsigned_integral<T>) {
      _kind = Kind::Unsigned;
      _unsigned = value;
    } else if constexpr (std::floating_point<T>) {
      _kind = std::same_as<T, float> ? Kind::Single : Kind::Double;
      _double = value;
    } else if constexpr (std::convertible_to<const T&, std::string_view>) {
      _kind = Kind::Text;
      if constexpr (std::is_pointer_v<T>) {
        if (value) _text = value;
      } else {
        _text = value;
      }
    } else {
      _kind = Kind::Other;
      _other = &value;
      _write = [](const void* other) { return TextOf(*static_cast<const T*>(other)); };
    }
  }

  std::string ToString(std::string_view format) const;

 private:
  enum class Kind : unsigned char { Bool, Signed, Unsigned, Single, Double, Text, Other };

  template <class T>
  static std::string TextOf(const T& value) {
    if constexpr (std::same_as<T, Type>) {
      return value.FullName();
    } else if constexpr (std::same_as<T, std::exception_ptr>) {
      return Describe(value);
    } else if constexpr (requires {
                           { value.ToString() } -> std::convertible_to<std::string>;
                         }) {
      return value.ToString();
    } else {
      return ToStringOf(value);
    }
  }
  template <class T>
  static std::string ToStringOf(const T& value);

  void Set(bool value) {
    _kind = Kind::Bool;
    _unsigned = value;
  }

  Kind _kind;
  union {
    long long _signed;
    unsigned long long _unsigned;
    double _double;
    const void* _other;
  };
  std::string_view _text;
  std::string (*_write)(const void*) = nullptr;
};

// Replaces {0}, {1,-8}, {2:D2} by the arguments, and "{{" and "}}" by single braces. Formats, all culture-invariant:
// D and X with a number of digits; F and N with a number of decimals; without format a number in its shortest form.
// Raises a FormatException for a broken template or a missing argument.
std::string FormatSpan(std::string_view text, std::span<const FormatArgument> arguments);

template <class... T>
std::string Format(std::string_view text, const T&... arguments) {
  if constexpr (sizeof...(T) == 0) {
    return FormatSpan(text, {});
  } else {
    const FormatArgument all[] = {FormatArgument(arguments)...};
    return FormatSpan(text, all);
  }
}

namespace detail {
template <class T>
std::string CallToString(const T& value) {
  return ToString(value);  // found beside the argument's type
}
}  // namespace detail

template <class T>
std::string FormatArgument::ToStringOf(const T& value) {
  return detail::CallToString(value);
}

}  // namespace game
