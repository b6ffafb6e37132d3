// Languages as the protocol numbers them and as the localisation names them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace protomodel::player {
enum class Language : std::int32_t;
}

namespace game {

class LanguageExtensions {
 public:
  static std::string GetLanguageNameByEnum(protomodel::player::Language language);
  // An unknown name is logged and gives English.
  static protomodel::player::Language GetLanguageEnumByName(const std::string& name);
  // Whether there are texts in the language and the configuration offers it.
  static bool IsLanguageAvailable(protomodel::player::Language language);

  // The device remembers the language, so that the next start speaks it before the player has logged in. The first
  // start speaks the system's, if the game does.
  static void ShowAndRemember(protomodel::player::Language language);
  static void ShowRememberedOrSystems();
  // By the names of its locales, such as "de_AT.UTF-8". Undefined for a language that the protocol lacks.
  static protomodel::player::Language GetLanguageOfLocale(std::string_view locale);
};

}  // namespace game
