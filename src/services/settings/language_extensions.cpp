/*
 * Translates between the protocol's languages, the names used by the localisation and the system's
 * locales, and shows a language. ShowAndRemember stores the name on the device, and
 * ShowRememberedOrSystems reads it back at a start, trying the system's locale next. Names must be
 * spelled as the localisation lists them, since HasTexts compares them exactly.
 */
#include "services/settings/language_extensions.h"

#include <algorithm>
#include <cstdlib>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/settings/localization.proto.h"

namespace game {
namespace {

constexpr auto kLanguageKey = "Language";

bool HasTexts(const std::string& language) { return std::ranges::count(Localisation::Languages(), language) > 0; }

// From the variable that decides about messages.
std::string_view SystemLocale() {
  // The order is that of POSIX, where LC_ALL overrides the others. A variable that is set but
  // empty counts as unset.
  for (const auto* const name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (const auto* const value = std::getenv(name); value && *value) return value;
  return {};
}

}  // namespace

using protomodel::player::Language;

std::string LanguageExtensions::GetLanguageNameByEnum(Language language) {
  if (language == Language::ChineseTraditional) return "Chinese Traditional";
  if (language == Language::ChineseSimplified) return "Chinese Simplified";
  return ToString(language);
}

Language LanguageExtensions::GetLanguageEnumByName(const std::string& name) {
  // These two names contain a space, which an enumerator can't, so they are compared before the
  // parsing.
  for (const auto language : {Language::ChineseTraditional, Language::ChineseSimplified})
    if (name == GetLanguageNameByEnum(language)) return language;
  const auto parsed = ParseEnum<Language>(name, true);
  // "Undefined" is an enumerator too, but as a name it counts as unknown.
  if (parsed && parsed != Language::Undefined) return *parsed;
  Logger(LogManager::GetLogger("GetLanguageEnumByName")).Error("Unknown language name: {0}. Returns English", name);
  return Language::English;
}

// A backend that names none leaves the choice to the client.
bool LanguageExtensions::IsLanguageAvailable(Language language) {
  const auto config = MetaServer::Config();
  const auto& offered = config->availableLocalizationConfig.OrEmpty().languageCode;
  return HasTexts(GetLanguageNameByEnum(language)) && (offered.empty() || std::ranges::count(offered, language) > 0);
}

void LanguageExtensions::ShowAndRemember(Language language) {
  const auto name = GetLanguageNameByEnum(language);
  Localisation::SetLanguage(name);
  PlayerPrefs::SetString(kLanguageKey, name);
  PlayerPrefs::Save();
}

void LanguageExtensions::ShowRememberedOrSystems() {
  // The remembered name goes first. If neither has texts, the current language stays.
  for (const auto& name :
       {PlayerPrefs::GetString(kLanguageKey), GetLanguageNameByEnum(GetLanguageOfLocale(SystemLocale()))})
    if (HasTexts(name)) return Localisation::SetLanguage(name);
}

Language LanguageExtensions::GetLanguageOfLocale(std::string_view locale) {
  using enum Language;
  // The first match wins, so zh_TW and zh_HK must stand before zh, which would match them too.
  static constexpr std::pair<std::string_view, Language> kCodes[] = {
      {"en", English},
      {"ru", Russian},
      {"tr", Turkish},
      {"pt", Brazil},
      {"fr", French},
      {"it", Italian},
      {"de", German},
      {"pl", Polish},
      {"es", Spanish},
      {"ko", Korean},
      {"ja", Japanese},
      {"id", Indonesian},
      {"ar", Arabic},
      {"fil", Tagalog},
      {"tl", Tagalog},
      {"zh_TW", ChineseTraditional},
      {"zh_HK", ChineseTraditional},
      {"zh", ChineseSimplified},
  };
  // The code must be followed by nothing or by a separator: "de" and "de_AT.UTF-8" give German,
  // while "ita" isn't taken for "it".
  for (const auto& [code, language] : kCodes)
    if (locale.starts_with(code) && locale.substr(code.size()).find_first_not_of("_.@") != 0) return language;
  return Undefined;
}

}  // namespace game
