// A list of languages that opens from the chosen one. Whoever shows it listens to its choice.
#pragma once

#include <vector>

#include "platform/localisation/localized_text.h"
#include "protomodel/player/profile.h"
#include "ui/widgets/button.h"

namespace game::settings {

class UILanguageButton final : public Component {
 public:
  using Language = protomodel::player::Language;
  Event<Language> OnSelectLanguageEvent;

  std::string Set(Language language);  // the term of its name if this is the one, else empty
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &UILanguageButton::Select); }

 private:
  void Select() { OnSelectLanguageEvent.Raise(_language); }

  Language _language{};
  Ref<GameObject> _selected;
  Ref<UIButton> _button;
  Ref<LocalizedText> _localize;
};

class UILanguageSettings final : public Component {
 public:
  using Language = protomodel::player::Language;
  Event<Language> OnSetLanguageEvent;

  Language GetLanguage() const { return _gameLanguage; }
  void SetLanguage(Language language);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void Open() { _languageDropDown->SetActive(true); }
  void Close() { _languageDropDown->SetActive(false); }
  void OnSelect(Language language);

  Ref<UIButton> _chooseLanguageButton;
  Ref<UIButton> _arrowButton;
  std::vector<Ref<UILanguageButton>> _languageButtons;
  std::vector<Ref<LocalizedText>> _currentLanguage;
  Ref<GameObject> _languageDropDown;
  Language _gameLanguage{};
};

}  // namespace game::settings
