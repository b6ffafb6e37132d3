/*
 * Turns the models of a settings page into rows and carries the player's choices back.
 * RowTemplates::Make copies the template that fits a model and hands the model to
 * SettingsRow::Init, which sets up the control, fills in the texts and then listens for a change
 * of language. The base class keeps that order, and derived rows supply OnInit and ShowTexts.
 * Choices leave through the callbacks in the model, which the row itself doesn't alter.
 */
#include "features/settings/settings_rows.h"

#include <algorithm>
#include <cmath>

#include "features/settings/key_rebinder.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/state_runner.h"
#include "platform/device/clipboard.h"
#include "platform/input/input_action.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "platform/ui/dropdown.h"
#include "platform/ui/graphic.h"
#include "platform/ui/label.h"
#include "platform/ui/slider.h"
#include "ui/input/key_names.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/popup_message.h"
#include "ui/widgets/button.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::settings {

std::string SettingsModel::Title() const {
  if (titleTerm.empty()) return "";
  // Digits alone are appended as they are, other text is a term to translate: "2" stays "2", while
  // "2b" goes through Translate. No space is put between the two parts.
  const bool isNumber =
      !additionalTitle.empty() && additionalTitle.find_first_not_of("0123456789") == std::string::npos;
  return Translate(titleTerm) + (additionalTitle.empty() || isNumber ? additionalTitle : Translate(additionalTitle));
}

void CopyTag(const std::string& tag) {
  Clipboard::SetText(tag);
  Tell({.ContentText = Translate("Settings/ID_COPIED"), .Style = PopupStyle::Panel}).Forget();
}

std::vector<Ref<SettingsRow>> RowTemplates::Make(Ref<Transform> container, const SettingsPageModel& page,
                                                 SettingsMode mode) const {
  // The order has to follow the alternatives of ElementModel, because index() picks the template.
  // The assertion compares only the counts, so an entry must move here whenever its alternative
  // moves there.
  const Ref<SettingsRow> templates[] = {_subtitle, _buttons, _toggle, _slider, _dropdown, _keyBinding};
  static_assert(std::variant_size_v<ElementModel> == std::size(templates));
  std::vector<Ref<SettingsRow>> rows;
  for (const auto& model : page) {
    // Modes are compared as bits, so a model may suit several. Those left out get no row, and the
    // indexes of rows and models may then differ.
    if ((static_cast<int>(model.activenessMode) & static_cast<int>(mode)) == 0) continue;
    rows.push_back(Instantiate(templates[model.element.index()], container));
    SetVisible(rows.back(), true);
    rows.back()->Init(model);
  }
  return rows;
}

void RowTemplates::Visit(Fields& fields) {
  fields("_subtitle", _subtitle);
  fields("_buttons", _buttons);
  fields("_toggle", _toggle);
  fields("_slider", _slider);
  fields("_dropdown", _dropdown);
  fields("_keyBinding", _keyBinding);
}

std::string PercentText(float value, const std::string& offTerm) {
  // Only an exact zero gives the other text: 0.004 is rounded to "0%", and 0.996 to "100%".
  if (value == 0 && !offTerm.empty()) return Translate(offTerm);
  return std::to_string(std::lrint(value * 100)) + "%";
}

void SettingsRow::Init(SettingsModel model) {
  _model = std::move(model);
  // Has to come before the texts, which may read the control: a slider's percentage is made from
  // the value set here.
  OnInit();
  OnLanguageChanged();
  Localisation::LanguageChanges().Subscribe(this, &SettingsRow::OnLanguageChanged);
}

void SettingsRow::OnLanguageChanged() {
  _title->SetText(_model.Title());
  const bool hasTitle = !_title->GetText().empty();
  SetVisible(_title, hasTitle);
  if (const auto ground = GetComponent<Graphic>()) ground->SetEnabled(hasTitle);  // a lone button needs none
  ShowTexts();
}

void SettingsRow::Visit(Fields& fields) { fields("_title", _title); }

void ButtonsRow::OnInit() {
  const auto& models = Element<ButtonsModel>();
  for (std::size_t i = 0; i < _buttons.size(); ++i) {
    // With two models the buttons at 0 and 1 are shown and wired, and the rest are hidden.
    SetVisible(_buttons[i], i < models.size());
    if (i < models.size()) _clicks.push_back(_buttons[i]->Clicked.Subscribe(models[i].onClicked));
  }
}

void ButtonsRow::ShowTexts() {
  const auto& models = Element<ButtonsModel>();
  for (std::size_t i = 0; i < models.size(); ++i) {
    const auto label = _buttons[i]->GetComponentInChildren<Label>(true);
    // Rich text goes off before the text is set, so that markup within it shows as plain
    // characters.
    label->SetRich(false);
    label->SetText(models[i].text());
  }
}

void ButtonsRow::Visit(Fields& fields) {
  SettingsRow::Visit(fields);
  fields("_buttons", _buttons);
}

void ToggleRow::OnInit() {
  // Set before subscribing, so that the starting state isn't reported as a choice of the player's.
  _toggle->SwitchButton(Element<ToggleModel>().isRight ? _right : _left, true);
  _toggle->OnToggleButtonSwitchEvent.Subscribe(this, &ToggleRow::OnSwitched);
}

void ToggleRow::ShowTexts() {
  _left->SetTitle(Element<ToggleModel>().leftTerm);
  _right->SetTitle(Element<ToggleModel>().rightTerm);
}

void ToggleRow::OnSwitched(Ref<UIToggleButton> button) { Element<ToggleModel>().onStateChanged(button == _right); }

void ToggleRow::Visit(Fields& fields) {
  SettingsRow::Visit(fields);
  fields("_toggle", _toggle);
  fields("_left", _left);
  fields("_right", _right);
}

void SliderRow::OnInit() {
  _slider->SetValue(Element<SliderModel>().value);
  _slider->ValueChanged.Subscribe(this, &SliderRow::OnValueChanged);
}

void SliderRow::ResetToDefault() { _slider->SetValue(Element<SliderModel>().defaultValue); }

// Reads the slider and not the model, which keeps its starting value: otherwise a change of
// language would bring back the old percentage.
void SliderRow::ShowTexts() { _valueText->SetText(PercentText(_slider->Value(), Element<SliderModel>().offTerm)); }

void SliderRow::OnValueChanged(float value) {
  Element<SliderModel>().onValueChanged(value);
  ShowTexts();
}

void SliderRow::Visit(Fields& fields) {
  SettingsRow::Visit(fields);
  fields("_slider", _slider);
  fields("_valueText", _valueText);
}

void DropdownRow::OnInit() {
  // The options must be there before one is chosen, so they are filled in now although Init does
  // it again right after.
  ShowTexts();
  _dropdown->SetValueSilently(Element<DropdownModel>().chosen);
  _dropdown->ValueChanged.Subscribe(this, &DropdownRow::OnChosen);
  _dropdown->Toggled.Subscribe(this, &DropdownRow::OnToggled);
}

void DropdownRow::OnToggled(bool isOpen) {
  // Ended on opening and closing alike: a closed list mustn't hold the close key, nor a second
  // opening add another handler.
  _closeKey.End();
  if (isOpen) _closeKey = GlobalServices::Get<IUIInputActions>()->OnCloseWindow([this] { _dropdown->Close(); });
}

void DropdownRow::ShowTexts() { _dropdown->SetOptions(Element<DropdownModel>().options()); }

void DropdownRow::Visit(Fields& fields) {
  SettingsRow::Visit(fields);
  fields("_dropdown", _dropdown);
}

void KeyBindingRow::OnInit() {
  const auto& model = Element<KeyBindingModel>();
  _button->SetInteractable(!model.isBlocked);
  _button->Clicked.Subscribe(this, &KeyBindingRow::OnClicked);
  _rebinding = model.action->Rebound.Subscribe([this] { ShowTexts(); });
  // Whatever begins or ends isn't this row's: it marks itself afterwards.
  _waiting = GlobalServices::Get<KeyRebinder>()->Waiting.Subscribe([this](bool) { SetVisible(_awaitsKey, false); });
}

void KeyBindingRow::OnClicked() {
  // Must precede the mark: a Waiting event raised within this call hides the mark of this row too.
  Element<KeyBindingModel>().onClicked();
  SetVisible(_awaitsKey, true);
}

void KeyBindingRow::ShowTexts() {
  const auto& model = Element<KeyBindingModel>();
  // An index beyond the action's bindings makes at() throw. An empty path counts as no key, and
  // then additionalText is left out.
  const auto& path = model.action->Bindings().at(model.bindingIndex).EffectivePath();
  _buttonText->SetText(path.empty() ? Translate("Settings/KEY_NOT_SET") : NameOfKey(path) + model.additionalText);
  _buttonText->SetColor(path.empty() ? _notSetTextColor : _defaultTextColor);
}

void KeyBindingRow::Visit(Fields& fields) {
  SettingsRow::Visit(fields);
  fields("_button", _button);
  fields("_buttonText", _buttonText);
  fields("_awaitsKey", _awaitsKey);
  fields("_defaultTextColor", _defaultTextColor);
  fields("_notSetTextColor", _notSetTextColor);
}

}  // namespace game::settings
