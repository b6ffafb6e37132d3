/*
 * Swaps the fallback fonts when the language changes. Initialize starts a change to the language
 * that is set; OnLanguageChanged loads the config once, drops the old fonts and adds those listed
 * for the new language. A lock lets overlapping changes run one after another.
 */
#include "ui/windows/language_fonts.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/localisation/localisation.h"
#include "platform/text/font.h"

namespace game {

using protomodel::player::Language;

void UpdateFontsOnLanguageChangeConfig::MapLanguageToFallBackFont::Visit(Fields& fields) {
  fields("Language", Language);
  fields("FontsAddToFallBack", FontsAddToFallBack);
}

void UpdateFontsOnLanguageChangeConfig::Visit(Fields& fields) {
  fields("MapLanguageToFallBack", MapLanguageToFallBack);
}

void UpdateFontsOnLanguageChangeFacade::Initialize() {
  auto name = Localisation::Language();
  std::erase(name, ' ');  // "Chinese Simplified"
  OnLanguageChanged(ParseEnum<Language>(name, true).value_or(Language::English)).Forget();
}

Task<> UpdateFontsOnLanguageChangeFacade::OnLanguageChanged(Language newLanguage) {
  const auto lock = co_await _lock.Acquire();
  // Compared only under the lock, when earlier changes have ended and _currentLanguage is settled.
  if (newLanguage == _currentLanguage) co_return;
  if (!_config) {
    _configProvider = _assetProviderFactory();
    _config =
        co_await _configProvider->LoadAsync<UpdateFontsOnLanguageChangeConfig>("UpdateFontsOnLanguageChangeConfig");
  }
  // If the load below throws, a second call for the same language tries again instead of returning
  // above.
  _currentLanguage = Language::Undefined;  // a failure leaves it open
  // Cleared before the provider is disposed, so that no font is still listed when its provider
  // goes.
  Fonts::ClearFallbacks();
  if (_assetProviderForCurrentLanguageFont) _assetProviderForCurrentLanguageFont->Dispose();
  _assetProviderForCurrentLanguageFont = nullptr;
  using Entry = UpdateFontsOnLanguageChangeConfig::MapLanguageToFallBackFont;
  const auto entry = std::ranges::find(_config->MapLanguageToFallBack, newLanguage, &Entry::Language);
  if (entry != _config->MapLanguageToFallBack.end()) {
    _assetProviderForCurrentLanguageFont = _assetProviderFactory();
    for (const auto& font : co_await _assetProviderForCurrentLanguageFont->LoadAsync<Font>(entry->FontsAddToFallBack))
      Fonts::AddFallback(font);
  }
  _currentLanguage = newLanguage;
}

}  // namespace game
