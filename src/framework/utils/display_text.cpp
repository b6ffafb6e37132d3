/*
 * Prepares text for display: shortens numbers and names, searches and measures UTF-8 strings,
 * formats with a log entry in place of an exception, and makes up player names. Work on whole
 * characters goes through ICU or looks at the lead bytes of UTF-8.
 */
#include "framework/utils/display_text.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/core/player_numbers.h"
#include "platform/core/random.h"

namespace game {
namespace {

const LoggerOf<class StringExtensions> s_log;

}  // namespace

// Cuts and never rounds up: 12,345 becomes 1,234 hundredths and shows 12.3 with K, and 999,999
// shows 999K. Anything below 10,000, negative numbers included, is written out in full.
std::string ToShortString(std::int64_t value) {
  if (value < 10'000) return std::to_string(value);
  std::int64_t unit = 1'000;
  const char* letter = "KMBT";
  // Stops at the last letter, so larger values just get more digits before the T.
  for (; value / unit >= 1'000 && letter[1]; ++letter) unit *= 1'000;

  const auto hundredths = value / (unit / 100);
  if (hundredths >= 10'000) return Format("{0}{1}", hundredths / 100, *letter);
  if (hundredths >= 1'000) return FormatForPlayer("{0:F1}{1}", static_cast<double>(hundredths / 10) / 10, *letter);
  return FormatForPlayer("{0:F2}{1}", static_cast<double>(hundredths) / 100, *letter);
}

bool HasValue(std::string_view text) {
  const auto all = icu::UnicodeString::fromUTF8(text);
  return std::any_of(all.getBuffer(), all.getBuffer() + all.length(), [](char16_t c) { return !u_isUWhiteSpace(c); });
}

bool Contains(std::string_view source, std::string_view toCheck, StringComparison comparison) {
  if (comparison == StringComparison::Ordinal || toCheck.empty()) return source.find(toCheck) != std::string_view::npos;
  // Folding can change the length, as "ß" becomes "ss", so both sides are folded before the
  // search.
  const auto folded = [](std::string_view text) { return icu::UnicodeString::fromUTF8(text).foldCase(); };
  return folded(source).indexOf(folded(toCheck)) >= 0;
}

std::optional<std::string> TryFormatSpan(std::string_view format, std::span<const FormatArgument> arguments) {
  std::exception_ptr error;
  // A blank format isn't tried; it is logged like a failed one, but without an exception.
  if (HasValue(format)) {
    try {
      return FormatForPlayerSpan(format, arguments);
    } catch (...) {
      error = std::current_exception();
    }
  }
  std::string list;
  for (const auto& argument : arguments) list += (&argument == arguments.data() ? "" : ", ") + argument.ToString({});
  s_log.Error(error, "Can't format string. Format=\"{0}\" args=\"{1}\"", format, list);
  return std::nullopt;
}

int Utf16Length(std::string_view text) {
  int length = 0;
  // Counts at lead bytes: four-byte characters take two UTF-16 units, other characters one, and
  // continuation bytes add nothing.
  for (const unsigned char byte : text) length += byte >= 0xF0 ? 2 : (byte & 0xC0) != 0x80 ? 1 : 0;
  return length;
}

std::string ToPlainName(std::string_view name) {
  constexpr int kLongest = 24;
  std::string plain;
  int length = 0;
  for (const char c : name) {
    const bool isNextCharacter = (c & 0xC0) != 0x80;
    // Stops in front of the 25th character, never inside one, and the ellipsis comes on top of the
    // 24.
    if (isNextCharacter && ++length > kLongest) return plain + "\u2026";
    // The cast keeps bytes of multibyte characters, negative where char is signed, from passing
    // for control characters.
    plain += static_cast<unsigned char>(c) < ' ' || c == 0x7F ? ' ' : c;
  }
  return plain;
}

std::string GetRandomPlayerName(std::string_view playerName) {
  constexpr int kLimits[] = {1'000, 10'000, 100'000};
  std::string name;
  do {
    // The limit is drawn first, so short numbers come up more often than in a single draw up to
    // the highest.
    name = Format("Player{0}", Random::Between(0, GetRandom(kLimits)));
  } while (name == playerName);
  return name;
}

}  // namespace game
