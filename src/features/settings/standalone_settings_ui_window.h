#pragma once

#include <vector>

#include "features/settings/settings_model.h"
#include "features/settings/settings_rows.h"
#include "features/settings/settings_ui_window_base.h"

namespace game {
class UITabController;
}

namespace game::settings {

class KeyRebinder;

// The desktop's settings. Its rows are made anew for each opening.
class StandaloneSettingsUIWindow final : public RawLightUIWindow<StandaloneSettingsUIWindow, SettingsUIWindowBase> {
 public:
  void Init(SettingsMode mode) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnClose() override;
  bool RunOutOfUiServiceHistory() const override { return _isInBattle; }  // the HUD stays as it is

 private:
  Ref<SettingsRow> PrefabFor(const SettingsModel& model) const;
  void CreatePage(Ref<Transform> container, const SettingsPageModel& page, SettingsMode mode);
  void Rebind(InputAction& action, std::size_t bindingIndex);
  void AskToReset();
  void ResetToDefault();
  void ShowNotice(bool isWaiting);
  void Clear();

  bool _isInBattle = false;
  Ref<UITabController> _tabController;
  Ref<GameObject> _accountTab;
  Ref<Transform> _mainRows;
  Ref<Transform> _controlsRows;
  Ref<Transform> _accountRows;
  Ref<GameObject> _keyBindingNotification;
  Ref<SettingsRow> _subtitle;
  Ref<SettingsRow> _buttons;
  Ref<SettingsRow> _toggle;
  Ref<SettingsRow> _slider;
  Ref<SettingsRow> _dropdown;
  Ref<SettingsRow> _keyBinding;

  std::shared_ptr<KeyRebinder> _rebinder;
  std::shared_ptr<const SettingsPageModel> _controlsPage;
  std::vector<Ref<SettingsRow>> _rows;
  std::vector<Ref<SettingsRow>> _controls;
};

}  // namespace game::settings
