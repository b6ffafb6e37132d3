// Pages that are found by the class of their content.
//
//   class LeaguePanel final : public TabContent { void Show(const TabParameters& parameters) override; };
//   _tabs->SwitchTab<LeaguePanel>({leagueIndex});
#pragma once

#include <any>
#include <functional>
#include <vector>

#include "platform/core/event.h"
#include "platform/scene/game_object.h"
#include "platform/ui/toggle.h"
#include "ui/widgets/toggle_buttons.h"

namespace game {

using TabParameters = std::vector<std::any>;

// Base of all panels that are shown so.
class TabContent : public Component {
 public:
  virtual void Initialize() {}  // once, with its group
  virtual void Show() {}
  virtual void Show(const TabParameters& /*parameters*/) {}
};

// Gives a toggle its own looks for on, off and, where the template has one, locked: without it, it can't be locked.
class TabToggle final : public Component {
 public:
  Event<Ref<TabToggle>, bool> onValueChanged;

  bool IsOn() const { return _toggle->IsOn(); }
  bool IsLocked() const { return _isLocked && _groupLocked; }
  Ref<UINotificationCounter> Notificator() const { return _notificator; }

  void SetValue(bool value) { _toggle->SetOn(value && !IsLocked()); }
  void SetValueNoCallback(bool value);
  void SetLocked(bool isLocked);
  void SetGroupVisual(bool isOn);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnToggleValueChanged(bool value);
  void ShowLook(bool isOn);

  Ref<Toggle> _toggle;
  Ref<GameObject> _groupOn;
  Ref<GameObject> _groupOff;
  Ref<GameObject> _groupLocked;
  Ref<UINotificationCounter> _notificator;
  bool _isLocked = false;
};

class Tab {
 public:
  Ref<TabToggle> Toggle() const { return _toggle; }
  Ref<TabContent> Content() const { return _content; }
  bool IsDefault() const { return _isDefault; }
  void SetActive(bool value) const;
  void Visit(Fields& fields);

 private:
  Ref<TabToggle> _toggle;
  Ref<TabContent> _content;
  bool _isDefault = false;
};

class TabGroup final : public Component {
 public:
  Event<const Tab&> TabActivated;

  template <class T>
  void SwitchTab() {
    Switch(FindTab<T>(), Type::Of<T>());
  }
  template <class T>
  void SwitchTab(TabParameters parameters) {
    SwitchWith(FindTab<T>(), Type::Of<T>(), std::move(parameters));
  }
  void SwitchNextTab();

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFirstFrame() override;
  void OnEnable() override;

 private:
  template <class T>
  const Tab* FindTab() const {
    for (const auto& tab : _tabs)
      if (tab.Content()->template As<T>()) return &tab;
    return nullptr;
  }
  void Switch(const Tab* tab, Type content);
  void SwitchWith(const Tab* tab, Type content, TabParameters parameters);
  void Open(const Tab& tab, TabParameters parameters);
  void ShowContent(const Tab& tab);
  void OnToggleValueChanged(Ref<TabToggle> toggle, bool isOn);
  void TrySetDefaultState();

  std::vector<Tab> _tabs;
  bool _switchDefaultOnEnable = false;
  bool _isOpened = false;           // at a tab that code has chosen
  TabParameters _showParamsBuffer;  // for the content that is shown next
};

}  // namespace game
