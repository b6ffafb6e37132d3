// The way out of a battle: the HUD's menu button, and the window that it opens on a phone.
#pragma once

#include "ui/windows/ui_window.h"

namespace game {
class UIHotkeyHint;
class UISwitcher;
}  // namespace game

namespace game::hud {

// Asks whether to surrender, and switches moving by a single tap. The camera rests while it is open.
class ExitBattleUIWindow final : public UIWindow {
 public:
  static void Open();

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnBeforeHide() override;

 private:
  void SwitchTapMode();
  Task<> Confirm();

  Ref<UIButton> _confirmButton;
  Ref<UIButton> _tapModeButton;
  Ref<UISwitcher> _tapModeSwitcher;

  Subscription _cameraBlock;
  Subscription _exitKey;
};

// On the desktop the button and its key lead to the settings, which hold the exit there. Without settings they
// open the exit window too.
class UIExitBattleWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

  void TakeExitKey();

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
