// The way out of a battle: the HUD's menu button, and the window that asks whether to surrender.
#pragma once

#include <vector>

#include "ui/windows/ui_window.h"

namespace game {
class UIHotkeyHint;
class UISwitcher;
}  // namespace game

namespace game::hud {

// For a window over the battle: while the subscriptions last, neither the camera nor the troops hear the player. The
// close key and the menu's own key close the window.
std::vector<Subscription> CoverBattle();

// On a phone it also switches moving by a single tap.
class ExitBattleUIWindow final : public UIWindow {
 public:
  static void Open();

  void Visit(Fields& fields) override;
  bool OutlastsOpener() const override { return true; }  // it takes the place of the battle's menu

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnBeforeHide() override { _cover.clear(); }
  void OnUnload() override { _cover.clear(); }

 private:
  void SwitchTapMode();
  Task<> Confirm();

  Ref<UIButton> _confirmButton;
  Ref<UIButton> _tapModeButton;
  Ref<UISwitcher> _tapModeSwitcher;

  std::vector<Subscription> _cover;
};

// A phone's button asks at once. On the desktop the button and its key lead to the battle's menu.
class UIExitBattleWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override { _exitKey.End(); }

 private:
  void ShowExitMenu();

  Ref<UIButton> _menuButton;
  Ref<UIHotkeyHint> _hotkeyHint;
  Subscription _exitKey;
};

}  // namespace game::hud
