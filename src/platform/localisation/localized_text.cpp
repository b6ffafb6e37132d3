#include "platform/localisation/localized_text.h"

#include <utility>

#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"

namespace game {

void LocalizedText::SetTerm(std::string term) {
  _term = std::move(term);
  Show();
}

void LocalizedText::OnEnable() {
  _onLanguageChange = Localisation::LanguageChanges().Subscribe([this] { Show(); });
  Show();
}

void LocalizedText::Show() const {
  if (_term.empty()) return;
  const auto text = Translate(_term, true);
  GetComponent<Label>()->SetText(text.empty() ? _term : text);
}

void LocalizedText::Register() { ComponentClasses::Register<LocalizedText>(); }

}  // namespace game
