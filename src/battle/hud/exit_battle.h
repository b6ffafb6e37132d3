// The HUD's menu button, and the window that asks whether to surrender.
#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <utility>

#include "platform/core/subscription.h"
#include "ui/windows/ui_window.h"

namespace game {
class UIHotkeyHint;
class UISwitcher;
}  // namespace game

namespace game::hud {

// While anybody holds one, neither the camera nor the troops hear the player. The close key and the menu's own key
// close the uppermost window.
using BattleCover = std::shared_ptr<const void>;
BattleCover CoverBattle();
// The key that closes the window means nothing on the battlefield.
Task<> UncoverAfterKey(BattleCover cover);
// When the battle is decided: its closing scene is shown on the battlefield.
Subscription OnBattleDecided(std::function<void()> handler);

// The base of windows over a battle, which they cover until they begin to close.
template <std::derived_from<UIWindow> Window>
class WindowOverBattle : public Window {
 protected:
  Task<> OnBeforeShow() override {
    _cover = CoverBattle();
    return Window::OnBeforeShow();
  }
  Task<> OnBeforeCloseAsync() override {
    UncoverAfterKey(std::exchange(_cover, nullptr)).Forget();
    return Window::OnBeforeCloseAsync();
  }
  void OnDestroy() override { _cover = nullptr; }

 private:
  BattleCover _cover;
};

// On a phone it also switches moving by a single tap.
class ExitBattleUIWindow final : public WindowOverBattle<UIWindow> {
 public:
  static void Open();

  void Visit(Fields& fields) override;
  bool OutlastsOpener() const override { return true; }  // it takes the place of the battle's menu

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  Task<> OnShow() override;
  void OnClose() override;

 private:
  void SwitchTapMode();
  Task<> Confirm();

  Ref<UIButton> _confirmButton;
  Ref<UIButton> _tapModeButton;
  Ref<UISwitcher> _tapModeSwitcher;
  Subscription _onDecided;
  bool _isOverBusyField = false;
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
