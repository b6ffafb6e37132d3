#include "services/settings/language_extensions.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/config/config.h"
#include "protomodel/settings/localization.proto.h"

namespace game {
namespace {

constexpr auto kLanguageKey = "Language";

bool HasTexts(const std::string& language) { return std::ranges::count(Localisation::Languages(), language) > 0; }

}  // namespace

using protomodel::player::Language;

std::string LanguageExtensions::GetLanguageNameByEnum(Language language) {
  if (language == Language::ChineseTraditional) return "Chinese Traditional";
  if (language == Language::ChineseSimplified) return "Chinese Simplified";
  return ToString(language);
}

Language LanguageExtensions::GetLanguageEnumByName(const std::string& name) {
  for (const auto language : {Language::ChineseTraditional, Language::ChineseSimplified})
    if (name == GetLanguageNameByEnum(language)) return language;
  const auto parsed = ParseEnum<Language>(name, true);
  if (parsed && parsed != Language::Undefined) return *parsed;
  Logger(LogManager::GetLogger("GetLanguageEnumByName")).Error("Unknown language name: {0}. Returns English", name);
  return Language::English;
}

bool LanguageExtensions::IsLanguageAvailable(Language language) {
  return HasTexts(GetLanguageNameByEnum(language)) &&
         std::ranges::count(MetaServer::Config()->availableLocalizationConfig.OrEmpty().languageCode, language) > 0;
}

void LanguageExtensions::ShowAndRemember(Language language) {
  const auto name = GetLanguageNameByEnum(language);
  Localisation::SetLanguage(name);
  PlayerPrefs::SetString(kLanguageKey, name);
  PlayerPrefs::Save();
}

void LanguageExtensions::ShowRemembered() {
  if (const auto name = PlayerPrefs::GetString(kLanguageKey); HasTexts(name)) Localisation::SetLanguage(name);
}

}  // namespace game
