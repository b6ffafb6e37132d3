#include "platform/localisation/reading_time.h"

#include "platform/core/text.h"

namespace game {

float SecondsToRead(std::string_view text) {
  constexpr float kToNotice = 1;
  constexpr float kWordsASecond = 3;
  int words = 0;
  while (!text.empty()) words += TakePart(text, ' ').empty() ? 0 : 1;
  return kToNotice + static_cast<float>(words) / kWordsASecond;
}

}  // namespace game
