// Texts in the player's language. The texts are tables among the assets, one file a table:
//
//   Localisation/English/Shop.json     { "REFRESH_TIME": "{0}h {1}m" }         the term "Shop/REFRESH_TIME"
//   Localisation/English.json          { "TIME_MINUTES_SHORT": "m" }           terms without a table
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/core/event.h"
#include "platform/core/format.h"
#include "platform/core/subscription.h"

namespace game {

// In the current language, or else in English. Parameters are names in braces, "{product_id:gold}": they are replaced
// on demand by what a provider answers. An unknown term gives an empty text, is logged once, and fails the screen
// check.
std::string Translate(std::string_view term, bool applyParameters = false);
// For callers that have another text to fall back on.
bool HasTranslation(std::string_view term);

// With the values in the places of "{0}", "{1}" and so on. A translation whose places are wrong stays as it is.
std::string FormatTranslation(std::string_view text, std::span<const FormatArgument> arguments);
template <class... T>
std::string TranslateWith(std::string_view term, const T&... arguments) {
  const FormatArgument all[] = {FormatArgument(arguments)...};
  return FormatTranslation(Translate(term), all);
}

class Localisation {
 public:
  static const std::string& Language();  // English from the beginning
  static std::vector<std::string> Languages();
  // Reads the language's tables; those that are damaged or missing reach UnobservedErrors.
  static void SetLanguage(const std::string& language);
  static Event<>& LanguageChanges();

  // The terms without a text that were asked for since the last call.
  static std::vector<std::string> TakeUnknownTerms();

  // Answers nullopt for unknown names. The provider that was added last is asked first.
  using ParameterProvider = std::function<std::optional<std::string>(std::string_view name)>;
  static Subscription AddParameters(ParameterProvider provider);
  static Event<>& ParameterChanges();  // raised by whoever has another answer now
};

}  // namespace game
