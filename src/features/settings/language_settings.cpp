/*
 * Keeps a list of language buttons in step with one chosen language. A click travels through the
 * button's own event to OnSelect, which marks the choice, hands the term of its name to the
 * labels, raises the list's event and closes the list. Nothing here switches the language of the
 * game; that falls to the subscribers of OnSetLanguageEvent.
 */
#include "features/settings/language_settings.h"

namespace game::settings {

std::string UILanguageButton::Set(Language language) {
  _selected->SetActive(language == _language);
  return language == _language ? _localize->Term() : "";
}

void UILanguageButton::Visit(Fields& fields) {
  fields("_language", _language);
  fields("_selected", _selected);
  fields("_button", _button, ".");
  fields("_localize", _localize);
}

void UILanguageSettings::OnWake() {
  for (const auto& button : _languageButtons)
    button->OnSelectLanguageEvent.Subscribe(this, &UILanguageSettings::OnSelect);
  _chooseLanguageButton->Clicked.Subscribe(this, &UILanguageSettings::Open);
  _arrowButton->Clicked.Subscribe(this, &UILanguageSettings::Close);
  Close();
}

void UILanguageSettings::SetLanguage(Language language) {
  _gameLanguage = language;
  // No early exit once the chosen button is found, because Set also takes the mark off the others.
  for (const auto& button : _languageButtons)
    if (const auto term = button->Set(language); !term.empty())
      for (const auto& text : _currentLanguage) text->SetTerm(term);
  OnSetLanguageEvent.Raise(language);
}

void UILanguageSettings::OnSelect(Language language) {
  SetLanguage(language);
  Close();
}

void UILanguageSettings::Visit(Fields& fields) {
  fields("_chooseLanguageButton", _chooseLanguageButton);
  fields("_arrowButton", _arrowButton);
  fields("_languageButtons", _languageButtons);
  fields("_currentLanguage", _currentLanguage);
  fields("_languageDropDown", _languageDropDown);
}

}  // namespace game::settings
