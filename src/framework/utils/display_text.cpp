#include "framework/utils/display_text.h"

#include <unicode/dcfmtsym.h>
#include <unicode/locid.h>

#include "framework/logging/log_manager.h"
#include "platform/core/random.h"
#include "platform/core/text.h"

namespace game {
namespace {

const LoggerOf<class StringExtensions> s_log;

// That of the device's region. Kept, because the look-up takes a hundred times longer than the rest of a text.
const std::string& DecimalSeparator() {
  static icu::Locale s_region;
  static std::string s_separator;
  if (const auto& region = icu::Locale::getDefault(); s_separator.empty() || region != s_region) {
    s_region = region;
    s_separator.clear();
    UErrorCode status = U_ZERO_ERROR;
    icu::DecimalFormatSymbols(region, status)
        .getConstSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol)
        .toUTF8String(s_separator);
  }
  return s_separator;
}

}  // namespace

std::string ToShortString(std::int64_t value) {
  if (value < 10'000) return std::to_string(value);
  std::int64_t unit = 1'000;
  const char* letter = "KMBT";
  for (; value / unit >= 1'000 && letter[1]; ++letter) unit *= 1'000;

  const auto whole = value / unit;
  if (whole >= 100) return Format("{0}{1}", whole, *letter);
  const auto hundredths = value % unit / (unit / 100);
  if (whole >= 10) return Format("{0}{1}{2}{3}", whole, DecimalSeparator(), hundredths / 10, *letter);
  return Format("{0}{1}{2:D2}{3}", whole, DecimalSeparator(), hundredths, *letter);
}

std::optional<std::string> TryFormat(std::string_view format, std::span<const FormatArgument> arguments) {
  std::exception_ptr error;
  if (!IsBlank(format)) {
    try {
      return FormatSpan(format, arguments);
    } catch (...) {
      error = std::current_exception();
    }
  }
  std::string list;
  for (const auto& argument : arguments) list += (list.empty() ? "" : ", ") + argument.ToString({});
  s_log.Error(error, "Can't format string. Format=\"{0}\" args=\"{1}\"", format, list);
  return std::nullopt;
}

std::string GetRandomPlayerName(std::string_view playerName) {
  constexpr int kLimits[] = {1'000, 10'000, 100'000};
  std::string name;
  do {
    name = Format("Player{0}", Random::Between(0, GetRandom(kLimits)));
  } while (name == playerName);
  return name;
}

}  // namespace game
