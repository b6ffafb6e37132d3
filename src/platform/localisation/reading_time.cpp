#include "platform/localisation/reading_time.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "platform/core/text.h"

namespace game {
namespace {

// How much of a word a letter is where no blanks part the words, by how fast people read these scripts; 0 elsewhere.
float ShareOfWord(UChar32 letter) {
  UErrorCode error = U_ZERO_ERROR;
  const auto script = uscript_getScript(letter, &error);
  if (!uscript_breaksBetweenLetters(script)) return 0;
  switch (script) {
    case USCRIPT_HAN: return 1;
    case USCRIPT_HIRAGANA:
    case USCRIPT_KATAKANA: return 1 / 2.0F;
    default: return 1 / 4.0F;  // Thai and its neighbours
  }
}

// Between two blanks. A name or a number in the middle of a Chinese sentence is one more.
float WordsIn(std::string_view part) {
  float words = 0;
  bool isInName = false;
  for (std::size_t at = 0; at < part.size();) {
    UChar32 letter = 0;
    U8_NEXT(part.data(), at, part.size(), letter);
    const float share = ShareOfWord(letter);
    const bool isOfName = share == 0 && (isInName || u_isalnum(letter));
    words += isOfName && !isInName ? 1 : share;
    isInName = isOfName;
  }
  return std::max(words, 1.0F);
}

}  // namespace

float SecondsToRead(std::string_view text) {
  constexpr float kToNotice = 1;
  constexpr float kWordsASecond = 3;
  float words = 0;
  while (!text.empty())
    if (const auto part = TakePart(text, ' '); !part.empty()) words += WordsIn(part);
  return kToNotice + words / kWordsASecond;
}

}  // namespace game
