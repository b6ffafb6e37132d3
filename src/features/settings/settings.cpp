#include "features/settings/settings.h"

#include "features/settings/battle_menu.h"
#include "features/settings/key_rebinder.h"
#include "features/settings/language_settings.h"
#include "features/settings/phone_settings.h"
#include "features/settings/standalone_settings_ui_window.h"
#include "framework/services/platform_utils.h"
#include "ui/routes/state_switcher.h"
#include "ui/states/basic_view_state.h"
#include "ui/states/register_screen.h"

namespace game::settings {
namespace {

class SettingsState final : public BasicViewState<ISettingsWindow, SettingsStatePayload>,
                            public Implements<ISettingsState> {
 public:
  using Interfaces = void(ISettingsState);
  using Payload = SettingsStatePayload;
  using Base = BasicViewState<ISettingsWindow, SettingsStatePayload>;

  SettingsState(std::shared_ptr<ISharedViewLoader<ISettingsWindow>> viewLoader,
                std::shared_ptr<IUIContainer> uiContainer, std::shared_ptr<IStateSwitcherObserver> requests)
      : Base(std::move(viewLoader), std::move(uiContainer)), _requests(std::move(requests)) {}

 protected:
  Task<> SetInitialViewState(SettingsStatePayload payload, Ref<ISettingsWindow> view, CancellationToken) override {
    view->Init(payload.Mode);
    return CompletedTask();
  }

  // During a battle, the battle's state handles the requests.
  void SubscribeOnInput(Ref<ISettingsWindow>) override {
    if (Base::Payload.Mode == SettingsMode::Game) return;
    _onRequest = _requests->OnStateRequested.Subscribe(
        [this](InstructionPtr instruction) { return CompletionSource.TrySetResult(std::move(instruction)); });
  }
  void UnsubscribeOnInput(Ref<ISettingsWindow>) override { _onRequest.End(); }

 private:
  const std::shared_ptr<IStateSwitcherObserver> _requests;
  Subscription _onRequest;
};

}  // namespace

void RegisterSettings(ContainerBuilder& builder) {
  ComponentClasses::Register<StandaloneSettingsUIWindow, SettingsUIWindow, SettingsRow, ButtonsRow, ToggleRow,
                             SliderRow, DropdownRow, KeyBindingRow, UISettingsWidget, UISoundSettingsPanel,
                             UILanguageButton, UILanguageSettings>();
  if (PlatformUtils().IsMobile())
    RegisterScreen<SettingsState, SettingsUIWindow, ISettingsWindow>(builder);
  else
    RegisterScreen<SettingsState, StandaloneSettingsUIWindow, ISettingsWindow>(builder);
  RegisterBattleMenu(builder);
  builder.Register<KeyRebinder>(Lifetime::Singleton);
}

void LoadKeys(Resolver& services) { services.Resolve<KeyRebinder>()->LoadKeys(); }

}  // namespace game::settings
