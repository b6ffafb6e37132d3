#include "ui/input/key_names.h"

#include "platform/input/input_control.h"
#include "platform/input/key_letters.h"
#include "platform/localisation/localisation.h"

namespace game {

// English names are the input's own. Other languages name those that are words.
std::string NameOfKey(const std::string& path) {
  if (auto letter = LetterOn(path); !letter.empty()) return letter;
  const auto term = "Keys/" + path.substr(path.rfind('/') + 1);
  return HasTranslation(term) ? Translate(term) : ToHumanReadableString(path);
}

}  // namespace game
