// Buttons of which one is selected, alone or with the page that it stands for.
#pragma once

#include <functional>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/scene/game_object.h"
#include "platform/tasks/async_event.h"
#include "platform/ui/label.h"
#include "platform/ui/selectable.h"

namespace game {

// How many things wait behind a button.
class UINotificationCounter final : public Component {
 public:
  void SetValue(int amount);  // below 1 it is hidden
  void Visit(Fields& fields) override { fields("_counterText", _counterText); }

 private:
  Ref<Label> _counterText;
};

class UIToggleButton final : public Component {
 public:
  AsyncEvent<Ref<UIToggleButton>> OnToggleButtonClickEvent;

  const std::string& Param() const { return _param; }  // tells it from the others
  void SetParam(std::string param) { _param = std::move(param); }
  bool IsSelected() const;
  bool IsLocked() const;
  Ref<UINotificationCounter> Notificator() const { return _notificator; }

  void Toggle(bool value);
  void Click();
  void SetInteractable(bool value) { _buttons->SetInteractable(value); }
  void SetUnavailable();  // until it is toggled

  // The "new" marker: shown while the function says so, when it is asked.
  void Init(std::function<bool()> getNewStatus);
  void UpdateNewStatus();
  void SetFlagNewState(bool isNew);

  void SetTitle(std::string titleLocale);  // a term
  // The button itself, what is seen while it is selected, and what shows the title.
  void SetParts(Ref<Button> button, Ref<GameObject> selected, Ref<Label> title);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnLanguageChanged();
  void ShowTitle();

  Ref<Button> _buttons;
  std::string _param;
  Ref<GameObject> _selectedState;
  Ref<GameObject> _deselectedState;
  Ref<GameObject> _unavailable;
  bool _ignoreDisablingFlagNewOnClick = false;
  std::vector<Ref<Label>> _titleTexts;
  Ref<GameObject> _flagNew;
  Ref<UINotificationCounter> _notificator;
  std::function<bool()> _getNewStatus;
  std::string _titleLocale;
};

// Keeps one of its buttons selected. A locked one keeps its look, but is reported all the same.
class ToggleController final : public Component {
 public:
  Event<Ref<UIToggleButton>> OnToggleButtonSwitchEvent;

  const std::vector<Ref<UIToggleButton>>& Buttons() const { return _buttons; }
  void SwitchButton(Ref<UIToggleButton> target, bool silent);
  void SwitchButton(const std::string& param, bool silent);  // of several the last
  void SwitchToDefault();
  bool TryGetButton(const std::string& param, Ref<UIToggleButton>& button) const;  // of several the first

  void AddButton(Ref<UIToggleButton> button);
  void RemoveButton(Ref<UIToggleButton> button);
  void ClearButtons();  // destroys them

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ListenTo(UIToggleButton& button);
  Task<> ToggleButtonClick(Ref<UIToggleButton> sender);

  Ref<UIToggleButton> _defaultToggle;
  std::vector<Ref<UIToggleButton>> _buttons;
};

struct TabElement {
  Ref<UIToggleButton> uiToggleButton;
  Ref<GameObject> tab;
  std::string name;
  void Visit(Fields& fields);
};

// Shows the page of the selected button.
class UITabController final : public Component {
 public:
  Event<const std::string&, bool> onTabSwitched;  // for every tab at every switch: its name, and whether it is selected

  const std::string& CurrentTabName() const { return _currentTabName; }

  void Init();  // selects the first tab that is shown, or that which the template names
  void Init(const std::unordered_map<std::string, std::function<bool()>>& newStatuses);  // by the tabs' names
  void CreateTabs(const std::vector<TabElement>& elements);
  void DeInit();

  void SwitchTab(const std::string& tabName);
  void SwitchTab(Ref<UIToggleButton> target);
  void SwitchNextTab();  // among those that are shown; as the key for it does
  void SetEnableSwitchTabByInput(bool isEnabled) { _isSwitchTabByInputEnabled = isEnabled; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> UIToggleButtonClick(Ref<UIToggleButton> sender);

  std::vector<TabElement> _tabElements;
  Ref<UIToggleButton> _defaultTab;
  std::string _currentTabName;
  bool _isSwitchTabByInputEnabled = true;
};

}  // namespace game
