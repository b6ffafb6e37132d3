#pragma once

#include <string>
#include <vector>

#include "features/settings/settings_model.h"
#include "platform/core/subscription.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

namespace game {
class Dropdown;
class Label;
class Slider;
class ToggleController;
class UIButton;
class UIToggleButton;
}  // namespace game

namespace game::settings {

// A row without a control, and the base of all others. Its texts follow the language.
class SettingsRow : public Component {
 public:
  void Init(SettingsModel model);
  virtual void ResetToDefault() {}
  void Visit(Fields& fields) override;

 protected:
  const SettingsModel& Model() const { return _model; }
  template <class T>
  const T& Element() const {
    return std::get<T>(_model.element);
  }

 private:
  virtual void OnInit() {}
  virtual void ShowTexts() {}
  void OnLanguageChanged();

  Ref<Label> _title;
  SettingsModel _model;
};

// Up to five buttons in a line.
class ButtonsRow final : public SettingsRow {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnInit() override;
  void ShowTexts() override;

  std::vector<Ref<UIButton>> _buttons;
  std::vector<Subscription> _clicks;
};

class ToggleRow final : public SettingsRow {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnInit() override;
  void ShowTexts() override;
  void OnSwitched(Ref<UIToggleButton> button);

  Ref<ToggleController> _toggle;
  Ref<UIToggleButton> _left;
  Ref<UIToggleButton> _right;
};

class SliderRow final : public SettingsRow {
 public:
  void ResetToDefault() override;
  void Visit(Fields& fields) override;

 private:
  void OnInit() override;
  void ShowTexts() override;
  void OnValueChanged(float value);

  Ref<Slider> _slider;
  Ref<Label> _valueText;
};

class DropdownRow final : public SettingsRow {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnInit() override;
  void ShowTexts() override;
  void OnChosen(int option) { Element<DropdownModel>().onChosen(option); }
  void OnToggled(bool isOpen);

  Ref<Dropdown> _dropdown;
  Subscription _closeKey;  // closes the open list, not the screen
};

class KeyBindingRow final : public SettingsRow {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnInit() override;
  void ShowTexts() override;
  void OnClicked();

  Ref<UIButton> _button;
  Ref<Label> _buttonText;
  Ref<GameObject> _awaitsKey;
  Color _defaultTextColor;
  Color _notSetTextColor;
  Subscription _rebinding;
  Subscription _waiting;
};

// Templates of a window's rows: one for each kind of control that its pages have.
class RowTemplates {
 public:
  // A row for each model that suits the mode.
  std::vector<Ref<SettingsRow>> Make(Ref<Transform> container, const SettingsPageModel& page, SettingsMode mode) const;
  void Visit(Fields& fields);

 private:
  Ref<SettingsRow> _subtitle;
  Ref<SettingsRow> _buttons;
  Ref<SettingsRow> _toggle;
  Ref<SettingsRow> _slider;
  Ref<SettingsRow> _dropdown;
  Ref<SettingsRow> _keyBinding;
};

// "80%", or the other text for nothing at all.
std::string PercentText(float value, const std::string& offTerm = {});

// Puts the player's tag into the clipboard, and says so.
void CopyTag(const std::string& tag);

}  // namespace game::settings
