#pragma once

#include <vector>

#include "features/settings/settings_model.h"
#include "features/settings/settings_rows.h"
#include "features/settings/settings_ui_window_base.h"
#include "platform/tasks/latest_load.h"

namespace game {
class UITabController;
}

namespace game::settings {

class KeyRebinder;

// The desktop's settings, of which a battle shows the controls alone: the others that matter there stand in its menu.
// The rows are made anew for each opening, and those of the first page whenever the display changes: one choice there
// may change what other rows show.
class StandaloneSettingsUIWindow final : public RawLightUIWindow<StandaloneSettingsUIWindow, SettingsUIWindowBase> {
 public:
  void Init(SettingsMode mode) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnClose() override;
  bool RunOutOfUiServiceHistory() const override { return _isInBattle; }  // the HUD stays as it is

 private:
  void Rebind(InputAction& action, std::size_t bindingIndex);
  Task<> AskToReset();
  void ResetToDefault();
  void ShowNotice(bool isWaiting);
  void MakeMainPage();
  void OnDisplayChanged() {
    if (Shown() && !_isInBattle) MakeMainPage();
  }

  bool _isInBattle = false;
  Ref<UITabController> _tabController;
  Ref<GameObject> _mainTab;
  Ref<GameObject> _accountTab;
  Ref<Transform> _mainRows;
  Ref<Transform> _controlsRows;
  Ref<Transform> _accountRows;
  Ref<GameObject> _keyBindingNotification;
  RowTemplates _templates;

  std::shared_ptr<KeyRebinder> _rebinder;
  Subscription _onTabSwitched;
  std::shared_ptr<const SettingsPageModel> _controlsPage;
  std::vector<Ref<SettingsRow>> _controls;
  std::vector<Ref<SettingsRow>> _main;
  std::vector<Ref<SettingsRow>> _account;
  LatestLoad _question;  // ends with the window
};

}  // namespace game::settings
