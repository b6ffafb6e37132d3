#include "features/settings/settings.h"

#include "battle/camera/home_camera_controller.h"
#include "battle/input/input_helper.h"
#include "battle/input/standalone_input_controller.h"
#include "features/settings/key_rebinder.h"
#include "features/settings/phone_settings.h"
#include "features/settings/standalone_settings_ui_window.h"
#include "framework/services/platform_utils.h"
#include "platform/lockstep_view/session_runner.h"
#include "services/settings/settings_controller.h"
#include "simulation/flow/globals.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/states/basic_view_state.h"
#include "ui/states/register_screen.h"

namespace game::settings {
namespace {

using lockstep::SessionRunner;

simulation::GameState StateOfBattle() {
  const auto runner = SessionRunner::Default();
  return runner ? runner->Game().VerifiedFrame().Globals<simulation::Globals>().gameState : simulation::GameState::None;
}

class SettingsState final : public BasicViewState<ISettingsWindow, SettingsStatePayload>,
                            public Implements<ISettingsState> {
 public:
  using Interfaces = void(ISettingsState);
  using Payload = SettingsStatePayload;
  using Base = BasicViewState<ISettingsWindow, SettingsStatePayload>;

  SettingsState(std::shared_ptr<ISharedViewLoader<ISettingsWindow>> viewLoader,
                std::shared_ptr<IUIContainer> uiContainer, std::shared_ptr<IUIInputActions> uiInputActions,
                std::shared_ptr<ILegacyStateSwitcherObserver> requests)
      : Base(std::move(viewLoader), std::move(uiContainer)),
        _uiInputActions(std::move(uiInputActions)),
        _requests(std::move(requests)) {}

 protected:
  Task<> SetInitialViewState(SettingsStatePayload payload, Ref<ISettingsWindow> view, CancellationToken) override {
    view->Init(payload.Mode);
    return CompletedTask();
  }

  // Neither the camera nor the troops move behind the settings.
  void SubscribeOnInput(Ref<ISettingsWindow>) override {
    const auto leave = [this](InstructionPtr instruction) { CompletionSource.TrySetResult(std::move(instruction)); };
    // In a battle they lie above its state, which hears the requests itself.
    if (Base::Payload.Mode != SettingsMode::Game)
      _subscriptions.push_back(_requests->OnStateRequested.Subscribe(leave));
    _subscriptions.push_back(SettingsController::LeaveGameRequested().Subscribe(&input::GameplayCommands::Surrender));
    if (const auto camera = camera::HomeCameraController::Instance())
      _subscriptions.push_back(camera->SetActiveInputAdditive([] { return false; }));
    if (const auto input = input::StandaloneInputController::Find()) {
      _uiInputActions->EnableCloseExitAction();
      input->SetMouseInputLocked(true);
      input->SetActiveInput(simulation::GameState::None);
    }
  }

  void UnsubscribeOnInput(Ref<ISettingsWindow>) override {
    _subscriptions.clear();
    if (const auto input = input::StandaloneInputController::Find()) {
      _uiInputActions->DisableCloseExitAction();
      input->SetMouseInputLocked(false);
      input->SetActiveInput(StateOfBattle());
    }
  }

 private:
  const std::shared_ptr<IUIInputActions> _uiInputActions;
  const std::shared_ptr<ILegacyStateSwitcherObserver> _requests;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterSettings(ContainerBuilder& builder) {
  ComponentClasses::Register<StandaloneSettingsUIWindow, SettingsUIWindow, SettingsRow, ButtonsRow, ToggleRow,
                             SliderRow, DropdownRow, KeyBindingRow, UISettingsWidget, UISoundSettingsPanel>();
  if (PlatformUtils().IsMobile())
    RegisterScreen<SettingsState, SettingsUIWindow, ISettingsWindow>(builder);
  else
    RegisterScreen<SettingsState, StandaloneSettingsUIWindow, ISettingsWindow>(builder);
  builder.Register<KeyRebinder>(Lifetime::Singleton);
}

void LoadKeys(Resolver& services) { services.Resolve<KeyRebinder>()->LoadKeys(); }

}  // namespace game::settings
