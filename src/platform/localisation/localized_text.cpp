#include "platform/localisation/localized_text.h"

#include <unordered_set>
#include <utility>

#include "platform/device/stand_in_phone.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"

namespace game {

std::string TermForDevice(const std::string& term) {
  const auto touched = term + "_TOUCH";
  return StandInPhone::IsInUse() && HasTranslation(touched) ? touched : term;
}

void LocalizedText::SetTerm(std::string term) {
  _term = std::move(term);
  if (_term.empty()) GetComponent<Label>()->SetText("");  // and not the former term's text
  Show();
}

// Lists have thousands of texts. With a subscription each, every new one would cost more than the one before.
void LocalizedText::OnEnable() {
  static auto& s_seen = *new std::unordered_set<const LocalizedText*>();  // never destroyed: it is used until the exit
  const auto showAll = [] {
    for (const auto* const text : s_seen) text->Show();
  };
  static const Subscription s_changes[] = {Localisation::LanguageChanges().Subscribe(showAll),
                                           Localisation::ParameterChanges().Subscribe(showAll)};
  s_seen.insert(this);
  _onLanguageChange = Subscription([this] { s_seen.erase(this); });
  Show();
}

void LocalizedText::Show() const {
  if (_term.empty()) return;
  const auto text = Translate(TermForDevice(_term), true);
  const bool isOfTable = _term.find('/', 1) != _term.npos;
  GetComponent<Label>()->SetText(text.empty() && !isOfTable ? _term : text);
}

void LocalizedText::Register() { ComponentClasses::Register<LocalizedText>(); }

}  // namespace game
