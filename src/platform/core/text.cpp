/*
 * Changes, compares, trims, splits and joins texts byte by byte, without regard to the locale.
 * Trimmed and TakePart return views into the caller's text, which must outlive them; the others
 * that return text make new strings.
 */
#include "platform/core/text.h"

#include <algorithm>

namespace game {
namespace {

constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";

// Bytes outside A to Z, those of UTF-8 letters among them, stay as they are.
char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
char Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

}  // namespace

std::string ToLower(std::string_view text) {
  std::string lower(text);
  std::ranges::transform(lower, lower.begin(), Lower);
  return lower;
}

std::string ToUpper(std::string_view text) {
  std::string upper(text);
  std::ranges::transform(upper, upper.begin(), Upper);
  return upper;
}

bool EqualIgnoringCase(std::string_view a, std::string_view b) { return std::ranges::equal(a, b, {}, Lower, Lower); }

bool IsBlank(std::string_view text) { return Trimmed(text).empty(); }

std::string_view Trimmed(std::string_view text) {
  // In a blank text nothing is found and npos is cut down to the size, which leaves the text
  // empty.
  text.remove_prefix(std::min(text.find_first_not_of(kWhiteSpace), text.size()));
  // For an empty text npos + 1 wraps around to 0, so the result is empty too.
  return text.substr(0, text.find_last_not_of(kWhiteSpace) + 1);
}

std::string_view TakePart(std::string_view& text, char separator) {
  const auto part = text.substr(0, text.find(separator));
  // Without a separator the part is the whole text, and the minimum keeps the cut within it. "a,b"
  // gives "a" and leaves "b"; "a," gives "a" and leaves nothing, so a loop until empty sees no
  // last empty part.
  text.remove_prefix(std::min(part.size() + 1, text.size()));
  return part;
}

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  // An empty `from` would be found at every position, and the loop would never end.
  if (from.empty()) return text;
  // Goes on behind the inserted text, so that replacing "a" by "aa" ends.
  for (auto at = text.find(from); at != std::string::npos; at = text.find(from, at + to.size()))
    text.replace(at, from.size(), to);
  return text;
}

std::string Join(std::span<const std::string> texts, std::string_view separator) {
  std::string all;
  for (std::size_t i = 0; i < texts.size(); ++i) all.append(i > 0 ? separator : "").append(texts[i]);
  return all;
}

}  // namespace game
