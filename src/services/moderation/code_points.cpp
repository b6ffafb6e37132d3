/*
 * Converts between UTF-8 and whole code points by way of ICU's UTF-16 strings, so that callers can
 * test or replace single characters without cutting one apart.
 */
#include "services/moderation/code_points.h"

#include <unicode/unistr.h>

namespace game {

std::u32string ToCodePoints(std::string_view text) {
  const auto units = icu::UnicodeString::fromUTF8({text.data(), static_cast<std::int32_t>(text.size())});
  std::u32string codePoints;
  // Steps by code point, not by unit: an emoji that takes two UTF-16 units is added once.
  for (std::int32_t i = 0; i < units.length(); i = units.moveIndex32(i, 1))
    codePoints += static_cast<char32_t>(units.char32At(i));
  return codePoints;
}

std::string FromCodePoints(const std::u32string& codePoints) {
  icu::UnicodeString units;
  for (const auto codePoint : codePoints) units.append(static_cast<UChar32>(codePoint));
  std::string text;
  return units.toUTF8String(text);
}

}  // namespace game
