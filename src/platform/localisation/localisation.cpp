/*
 * Finds the text for a term, first in the tables of the current language and then in the English
 * ones, all held in one state that the whole program shares. The first call to All() makes that
 * state and loads English, so nothing has to be set up beforehand except the assets. A change of
 * language reads the tables, then sets the player's number signs and only then raises the event,
 * so that listeners already get the new texts. Braces in a text are filled by the providers only
 * when the caller of Translate() asks for it.
 */
#include "platform/localisation/localisation.h"

#include <algorithm>
#include <cctype>
#include <list>
#include <memory>
#include <set>
#include <span>
#include <unordered_map>
#include <utility>

#include "platform/assets/assets.h"
#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/player_numbers.h"
#include "platform/core/unobserved_errors.h"
#include "platform/logging/console.h"

namespace game {
namespace {

const std::string kFolder = "Localisation/";
const std::string kFallback = "English";

using Texts = std::unordered_map<std::string, std::string>;

Texts ReadTable(const std::string& address) {
  const auto file = Assets::Load<TextAsset>(address);
  file.Wait();
  const auto& content = file.Result()->Content();
  try {
    return FromJson<Texts>(content);
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", address, error.Message()));
  }
}

Texts ReadTexts(const std::string& language) {
  Texts all;
  const auto folder = kFolder + language;
  for (const auto& address : Assets::Find(folder)) {
    // Guarded one by one, so that a damaged table loses only its own terms.
    CallSafely([&] {
      // "Localisation/English/Shop" puts "Shop/" before its terms, "Localisation/English" nothing.
      // If two tables give the same full term, the first one found keeps it, since emplace doesn't
      // overwrite.
      const auto table = address == folder ? "" : address.substr(folder.size() + 1) + "/";
      for (auto& [term, text] : ReadTable(address)) all.emplace(table + term, std::move(text));
    });
  }
  return all;
}

struct State {
  std::string language;
  Texts texts;
  Texts fallback;
  std::list<std::shared_ptr<Localisation::ParameterProvider>> providers;
  Event<> changes;
  Event<> parameterChanges;
  std::set<std::string> unknownTerms;
  std::set<std::string> loggedTerms;

  void SetLanguage(const std::string& name) {
    language = name;
    texts = ReadTexts(name);
    // English is read again only when it is chosen itself or when nothing has been found for it so
    // far.
    if (fallback.empty() || name == kFallback) fallback = name == kFallback ? texts : ReadTexts(kFallback);
    // Reset first, or a language without separators of its own would keep those of the former one.
    // The fallback isn't asked for them.
    auto& signs = SignsForPlayer() = {};
    if (const auto sign = texts.find("DECIMAL_SEPARATOR"); sign != texts.end()) signs.decimal = sign->second;
    if (const auto sign = texts.find("THOUSANDS_SEPARATOR"); sign != texts.end()) signs.thousands = sign->second;
  }
};

State& All() {
  // Never destroyed: a provider's subscription may end as late as the program's exit, and its end
  // calls All().
  static auto& state = *new State;
  if (state.language.empty()) state.SetLanguage(kFallback);
  return state;
}

std::optional<std::string> ValueOf(std::string_view parameter) {
  for (const auto& provider : All().providers)
    if (auto value = (*provider)(parameter)) return value;
  return std::nullopt;
}

std::string ApplyParameters(const std::string& text) {
  std::string result;
  std::size_t done = 0;
  // Up to "done" the text has been dealt with. An unknown name leaves "done" where it is, so its
  // braces are copied later with the text around them. Values go straight to the result and aren't
  // searched for braces themselves.
  for (auto begin = text.find('{'); begin != std::string::npos; begin = text.find('{', begin + 1)) {
    const auto end = text.find('}', begin);
    if (end == std::string::npos) break;
    const auto value = ValueOf(std::string_view(text).substr(begin + 1, end - begin - 1));
    if (!value) continue;
    result.append(text, done, begin - done).append(*value);
    done = end + 1;
  }
  return result.append(text, done);
}

// The pointer leads into the tables and holds only until the next change of language.
const std::string* FindText(const std::string& term) {
  for (const auto* const texts : {&All().texts, &All().fallback})
    if (const auto found = texts->find(term); found != texts->end()) return &found->second;
  return nullptr;
}

}  // namespace

std::string Translate(std::string_view term, bool applyParameters) {
  if (term.empty()) return {};
  const std::string key(term);
  if (const auto* const text = FindText(key)) return applyParameters ? ApplyParameters(*text) : *text;
  All().unknownTerms.insert(key);
  // TakeUnknownTerms() empties the other set but not this one, so a term can be handed out again
  // while the log names it once.
  if (All().loggedTerms.insert(key).second) Console::Warning("The term {0} has no text.", key);
  return {};
}

// Unlike Translate(), this leaves no trace of a term that is missing.
bool HasTranslation(std::string_view term) { return FindText(std::string(term)) != nullptr; }

std::string FormatTranslation(std::string_view text, std::span<const FormatArgument> arguments) {
  try {
    return FormatForPlayerSpan(text, arguments);
  } catch (const FormatException&) {
    UnobservedErrors::Report(std::current_exception());
    return std::string(text);
  }
}

std::vector<std::string> Localisation::TakeUnknownTerms() {
  const auto terms = std::exchange(All().unknownTerms, {});
  return {terms.begin(), terms.end()};
}

const std::string& Localisation::Language() { return All().language; }

std::vector<std::string> Localisation::Languages() {
  std::vector<std::string> all;
  for (const auto& address : Assets::Find(kFolder.substr(0, kFolder.size() - 1))) {
    // From "Localisation/English/Shop" this cuts the 7 letters between places 13 and 20.
    // "Localisation/English" has no further slash: the count is then huge, and substr stops at the
    // end.
    auto language = address.substr(kFolder.size(), address.find('/', kFolder.size()) - kFolder.size());
    if (std::ranges::find(all, language) == all.end()) all.push_back(std::move(language));
  }
  return all;
}

void Localisation::SetLanguage(const std::string& language) {
  // Language() has loaded English by now if nothing else was chosen, so choosing it first neither
  // reads twice nor raises the event.
  if (language == Language()) return;
  All().SetLanguage(language);
  All().changes.Raise();
}

Event<>& Localisation::LanguageChanges() { return All().changes; }

Event<>& Localisation::ParameterChanges() { return All().parameterChanges; }

Subscription Localisation::AddParameters(ParameterProvider provider) {
  // Functions can't be compared, so the shared pointer serves as the identity by which the right
  // provider is removed. Neither adding nor removing raises parameterChanges.
  const auto added = std::make_shared<ParameterProvider>(std::move(provider));
  All().providers.push_front(added);
  return Subscription([added] { All().providers.remove(added); });
}

}  // namespace game
