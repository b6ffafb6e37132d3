#include "platform/core/format.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <iterator>

#include "platform/core/number_signs.h"

namespace game {
namespace {

// "1234567.5" -> "1,234,567.5"
std::string Grouped(std::string number) {
  const auto begin = number.find_first_of("0123456789");
  if (begin == std::string::npos) return number;  // "Infinity"
  auto end = number.find('.');
  if (end == std::string::npos) end = number.size();
  for (auto at = end; at > begin + 3;) number.insert(at -= 3, ",");
  return number;
}

int Digits(std::string_view format, int otherwise) {
  if (format.size() < 2) return otherwise;
  int digits = 0;
  for (const char c : format.substr(1)) {
    if (c < '0' || c > '9' || digits > 99) throw FormatException("Format specifier was invalid.");
    digits = digits * 10 + (c - '0');
  }
  return digits;
}

double Parsed(const std::string& number) { return std::strtod(number.c_str(), nullptr); }

// Rounds half away from zero on the value's first 15 digits, as players expect of 0.125 -> "0.13".
std::string Fixed(double value, int decimals) {
  if (!std::isfinite(value)) return std::isnan(value) ? "NaN" : value > 0 ? "Infinity" : "-Infinity";
  if (decimals <= 15 && std::abs(value) < 1e15) {
    const auto scale = std::pow(10.0, decimals);
    const auto scaled = Parsed(fmt::format("{:.15g}", value * scale));
    const auto rounded = std::round(scaled) / scale;
    if (std::abs(scaled) < 9e15) return fmt::format("{:.{}f}", rounded == 0 ? 0.0 : rounded, decimals);
  }
  return fmt::format("{:.{}f}", value, decimals);
}

// As many digits as the value needs; scientific notation from 1E+15 (1E+07 in single precision) and below 1E-05.
template <class T>
std::string Shortest(T value) {
  if (!std::isfinite(value)) return Fixed(value, 0);
  const auto size = std::abs(value);
  const bool scientific = size != 0 && (size >= (sizeof(T) == 4 ? 1e7 : 1e15) || size < 1e-5);
  char text[64];
  auto* const end = std::to_chars(std::begin(text), std::end(text), value,
                                  scientific ? std::chars_format::scientific : std::chars_format::fixed)
                        .ptr;
  std::replace(text, end, 'e', 'E');
  return {text, end};
}

template <class T>
std::string Whole(T value, std::string_view format) {
  if (format.empty()) return fmt::format("{}", value);
  switch (format.front()) {
    case 'D':
    case 'd': {
      const auto digits = Digits(format, 1);
      return fmt::format("{:0{}}", value, digits + (value < T{} ? 1 : 0));
    }
    case 'X': return fmt::format("{:0{}X}", static_cast<unsigned long long>(value), Digits(format, 1));
    case 'x': return fmt::format("{:0{}x}", static_cast<unsigned long long>(value), Digits(format, 1));
    case 'F':
    case 'f': {
      const auto decimals = Digits(format, 2);
      return fmt::format("{}{}{}", value, decimals > 0 ? "." : "", std::string(decimals, '0'));
    }
    case 'N':
    case 'n': {
      const auto decimals = Digits(format, 2);
      return Grouped(fmt::format("{}{}{}", value, decimals > 0 ? "." : "", std::string(decimals, '0')));
    }
    case 'G':
    case 'g': return fmt::format("{}", value);
    default: throw FormatException("Format specifier was invalid.");
  }
}

template <class T>
std::string Real(T value, std::string_view format) {
  if (format.empty()) return Shortest(value);
  const auto written = Parsed(fmt::format("{}", value));  // 9.45 in single precision is a little less.
  switch (format.front()) {
    case 'F':
    case 'f': return Fixed(written, Digits(format, 2));
    case 'N':
    case 'n': return Grouped(Fixed(written, Digits(format, 2)));
    case 'G':
    case 'g': return Shortest(value);
    default: throw FormatException("Format specifier was invalid.");
  }
}

[[noreturn]] void Broken() { throw FormatException("Input string was not in a correct format."); }

std::size_t IndexFrom(std::string_view digits) {
  std::size_t index = 0;
  if (digits.empty() || digits.size() > 3) Broken();
  for (const char digit : digits) {
    if (digit < '0' || digit > '9') Broken();
    index = index * 10 + static_cast<std::size_t>(digit - '0');
  }
  return index;
}

int WidthFrom(const std::string& number) {
  char* rest = nullptr;
  const auto width = static_cast<int>(std::strtol(number.c_str(), &rest, 10));
  if (*rest || number.empty() || std::abs(width) > 1000) Broken();
  return width;
}

std::string WithSigns(const FormatArgument& argument, std::string_view format, const NumberSigns& signs) {
  auto text = argument.ToString(format);
  if (text.find_first_of(".,") == text.npos) return text;
  if (argument.ToString("F0") == text) return text;  // Only numbers follow a format, and this one has no signs.
  std::string result;
  for (const char c : text) {
    if (c == '.')
      result += signs.decimal;
    else if (c == ',')
      result += signs.thousands;
    else
      result += c;
  }
  return result;
}

// What stands between two braces, such as "0,-8:F2": the argument's index, the width that spaces fill up, and the
// value's format. With a width below 0 the spaces follow the value.
void AppendItem(std::string_view item, std::span<const FormatArgument> arguments, const NumberSigns* signs,
                std::string& result) {
  std::string_view format;
  if (const auto colon = item.find(':'); colon != std::string_view::npos) {
    format = item.substr(colon + 1);
    item = item.substr(0, colon);
  }
  int width = 0;
  if (const auto comma = item.find(','); comma != std::string_view::npos) {
    width = WidthFrom(std::string(item.substr(comma + 1)));
    item = item.substr(0, comma);
  }
  const auto index = IndexFrom(item);
  if (index >= arguments.size())
    throw FormatException(
        "Index (zero based) must be greater than or equal to zero and less than the size of the "
        "argument list.");
  const auto value = signs ? WithSigns(arguments[index], format, *signs) : arguments[index].ToString(format);
  const auto padding = std::abs(width) > static_cast<int>(value.size()) ? std::abs(width) - value.size() : 0;
  if (width > 0) result.append(padding, ' ');
  result += value;
  if (width < 0) result.append(padding, ' ');
}

std::string FormatWith(std::string_view text, std::span<const FormatArgument> arguments, const NumberSigns* signs) {
  std::string result;
  result.reserve(text.size() + 16 * arguments.size());
  for (std::size_t at = 0; at < text.size();) {
    const char c = text[at++];
    if (c != '{' && c != '}') {
      result += c;
      continue;
    }
    if (at < text.size() && text[at] == c) {
      result += c;
      ++at;
      continue;
    }
    const auto end = text.find('}', at);
    if (c == '}' || end == std::string_view::npos) Broken();
    AppendItem(text.substr(at, end - at), arguments, signs, result);
    at = end + 1;
  }
  return result;
}

}  // namespace

std::string FormatArgument::ToString(std::string_view format) const {
  switch (_kind) {
    case Kind::Bool: return _unsigned ? "True" : "False";
    case Kind::Signed: return Whole(_signed, format);
    case Kind::Unsigned: return Whole(_unsigned, format);
    case Kind::Single: return Real(static_cast<float>(_double), format);
    case Kind::Double: return Real(_double, format);
    case Kind::Text: return std::string(_text);
    case Kind::Other: return _write(_other);
  }
  return {};
}

std::string FormatSpan(std::string_view text, std::span<const FormatArgument> arguments) {
  return FormatWith(text, arguments, nullptr);
}

std::string FormatSpan(std::string_view text, std::span<const FormatArgument> arguments, const NumberSigns& signs) {
  return FormatWith(text, arguments, &signs);
}

}  // namespace game
