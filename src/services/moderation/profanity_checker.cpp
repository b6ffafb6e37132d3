/*
 * Decides whether a text is a disguised form of a word on the blacklist. The text, not the entry,
 * is turned into a pattern of required and optional letters, which is then sought in each entry
 * between word boundaries. So the entry "bad word" refuses the name "word", but the entry "helo"
 * doesn't refuse "othello". Init sets the rules for the patterns, and UpdateList adds entries and
 * announces new ones.
 */
#include "services/moderation/profanity_checker.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "platform/core/fields.h"
#include "services/moderation/code_points.h"

namespace game {
namespace {

std::u32string LowerCase(std::string_view text) {
  auto letters = ToCodePoints(text);
  for (auto& letter : letters) letter = u_tolower(static_cast<UChar32>(letter));
  return letters;
}

// A boundary lies where exactly one of the two neighbours belongs to a word; the outside of the
// text doesn't. "bad word" has boundaries at 0, 3, 4 and 8.
bool IsWordBoundary(const std::u32string& text, std::size_t at) {
  const auto isInWord = [&](std::size_t index) {
    return index < text.size() &&
           (U_GET_GC_MASK(text[index]) & (U_GC_L_MASK | U_GC_ND_MASK | U_GC_MN_MASK | U_GC_PC_MASK));
  };
  return isInWord(at) != (at > 0 && isInWord(at - 1));
}

// Follows all places at which the pattern may stand in the entry at once.
bool HasWholeWord(const std::u32string& entry, const auto& pattern) {
  std::vector<bool> isReached(entry.size() + 1);
  // A match may begin at any boundary. From here on isReached[at] says that the letters handled so
  // far can end just before that place.
  for (std::size_t at = 0; at <= entry.size(); ++at) isReached[at] = IsWordBoundary(entry, at);
  // The places are visited from the back, so that isReached[at - 1] still has its value from
  // before this letter. For "word" in "bad word" the start at 4 moves on to 5, 6, 7 and 8.
  for (const auto& letter : pattern)
    for (auto at = entry.size() + 1; at-- > 0;)
      isReached[at] =
          (letter.isOptional && isReached[at]) || (at > 0 && isReached[at - 1] && entry[at - 1] == letter.value);
  for (std::size_t at = 0; at <= entry.size(); ++at)
    if (isReached[at] && IsWordBoundary(entry, at)) return true;
  return false;
}

}  // namespace

void ProfanityConfig::Visit(Fields& fields) {
  fields("ReplacementList", ReplacementList);
  fields("SkipChars", SkipChars);
}

void ProfanityChecker::Init(const ProfanityConfig& config, const std::vector<std::string>& builtInWords) {
  UpdateList(builtInWords);
  _replacements.clear();
  // A rule needs exactly one '#', right after its first letter: "$#ss" turns '$' into "ss", while
  // "a#b#c" is ignored.
  for (const auto& line : config.ReplacementList)
    if (const auto letters = LowerCase(line); std::ranges::count(letters, U'#') == 1 && letters.find(U'#') == 1)
      _replacements[letters[0]] = letters.substr(2);
  _skip = ToCodePoints(config.SkipChars);
}

bool ProfanityChecker::UpdateList(const std::vector<std::string>& words) {
  // The set drops duplicates, so its size grows only if a word is new after lowering its case.
  const auto before = _badWords.size();
  for (const auto& word : words) _badWords.insert(LowerCase(word));
  if (_badWords.size() == before) return false;
  // Raised after all the words are in, so that a listener tests against the full list.
  _events->Invoke(_events->Get<ProfanityListUpdatedEvent>()).Forget();
  return true;
}

bool ProfanityChecker::IsGoodWord(std::string_view text) const {
  // A text of nothing but skipped characters gives an empty pattern, which fits at any boundary,
  // so every entry with a word in it refuses it.
  const auto pattern = MakePattern(text);
  return std::ranges::none_of(_badWords, [&](const auto& entry) { return HasWholeWord(entry, pattern); });
}

// A run of equal letters becomes the letter and one optional copy: "hello" gives "hell?o". The text's last letter is
// always required, so "hell" gives "hell?l".
std::vector<ProfanityChecker::Letter> ProfanityChecker::MakePattern(std::string_view text) const {
  const auto letters = LowerCase(text);
  std::vector<Letter> pattern;
  const auto append = [&](const std::u32string& unit, bool isEndOptional) {
    for (const auto letter : unit) pattern.push_back({letter, false});
    if (isEndOptional && !unit.empty()) pattern.back().isOptional = true;
  };
  std::u32string previous;
  bool isRepeated = false;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    // Skipped characters don't end a run: "he.l lo" gives the same pattern as "hello".
    if (_skip.find(letters[i]) != std::u32string::npos) continue;
    const auto replacement = _replacements.find(letters[i]);
    const auto unit = replacement == _replacements.end() ? std::u32string(1, letters[i]) : replacement->second;
    // Compares what the letters stand for, so a look-alike continues the run of its letter: with
    // "1#i", "i1" is a repetition.
    isRepeated = isRepeated || unit == previous;
    if (unit == previous && i + 1 < letters.size()) continue;
    // The optional copy is added once, when the run ends, however long it was: "hellllo" gives
    // "hell?o" too, which fits the entry "helo".
    if (std::exchange(isRepeated, false)) append(previous, true);
    append(unit, false);
    previous = unit;
  }
  return pattern;
}

}  // namespace game
