/*
 * Registers what the settings need: the component classes, the window that suits the device, the
 * battle menu and the key rebinder. Both windows stand behind ISettingsWindow, so SettingsState
 * hands over the mode without knowing which one it has.
 */
#include "features/settings/settings.h"

#include "features/settings/battle_menu.h"
#include "features/settings/key_rebinder.h"
#include "features/settings/language_settings.h"
#include "features/settings/phone_settings.h"
#include "features/settings/standalone_settings_ui_window.h"
#include "framework/services/platform_utils.h"
#include "ui/states/overlay_state.h"
#include "ui/windows/register_screen.h"

namespace game::settings {
namespace {

class SettingsState final : public OverlayState<ISettingsWindow, ISettingsState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(SettingsStatePayload payload) override {
    Window->Init(payload.Mode);
    return CompletedTask();
  }
  // During a battle, the battle's state handles the requests.
  bool HearsRequests(const SettingsStatePayload& payload) override { return payload.Mode != SettingsMode::Game; }
};

}  // namespace

void RegisterSettings(ContainerBuilder& builder) {
  ComponentClasses::Register<StandaloneSettingsUIWindow, SettingsUIWindow, SettingsRow, ButtonsRow, ToggleRow,
                             SliderRow, DropdownRow, KeyBindingRow, UISettingsWidget, UISoundSettingsPanel,
                             UILanguageButton, UILanguageSettings>();
  // One window is registered per run; SettingsState is the same for both.
  if (PlatformUtils().IsMobile())
    RegisterScreen<SettingsState, SettingsUIWindow, ISettingsWindow>(builder);
  else
    RegisterScreen<SettingsState, StandaloneSettingsUIWindow, ISettingsWindow>(builder);
  RegisterBattleMenu(builder);
  // A single instance, so that LoadKeys at start-up and whoever changes keys later work through
  // the same rebinder.
  builder.Register<KeyRebinder>(Lifetime::Singleton);
}

void LoadKeys(Resolver& services) { services.Resolve<KeyRebinder>()->LoadKeys(); }

}  // namespace game::settings
