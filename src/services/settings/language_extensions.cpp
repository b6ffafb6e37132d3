#include "services/settings/language_extensions.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/settings/localization.proto.h"

namespace game {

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
  return std::ranges::count(Localisation::Languages(), GetLanguageNameByEnum(language)) > 0 &&
         std::ranges::count(MetaServer::Config()->availableLocalizationConfig.OrEmpty().languageCode, language) > 0;
}

}  // namespace game
