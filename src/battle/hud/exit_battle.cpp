/*
 * Asks the player whether to surrender, and keeps the battlefield deaf while windows lie over it.
 * The widget's button or key leads to the settings when a standalone input is enabled, otherwise
 * to the question, whose confirm button closes the window and then surrenders. One cover is shared
 * by its holders, so the lock passes from the opening task to the window without a gap.
 */
#include "battle/hud/exit_battle.h"

#include <chrono>

#include "battle/camera/home_camera_controller.h"
#include "battle/hud/hud_helpers.h"
#include "battle/input/input_helper.h"
#include "framework/scene/view_extensions.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/tasks/frame_loop.h"
#include "services/settings/settings_controller.h"
#include "simulation/flow/events.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/hotkeys/ui_hotkey_hint.h"
#include "ui/input/ui_input_actions.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/settings_state.h"
#include "ui/screens/screen_events.h"
#include "ui/widgets/switcher.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

// The question may take the place of the battle's menu, which is gone before it has been loaded.
Task<> OpenQuestion() {
  // Held in the coroutine's frame until the opening has finished. The window takes the same cover
  // in OnBeforeShow, so input stays locked in between.
  const auto cover = CoverBattle();
  co_await UIService::OpenWindow<ExitBattleUIWindow>(true);
}

}  // namespace

BattleCover CoverBattle() {
  // The weak pointer lets later callers join a living cover without keeping it alive. When the
  // last holder lets go, the vector dies and its subscriptions undo the locks; the next call
  // builds a new one.
  static std::weak_ptr<const void> s_cover;
  if (auto cover = s_cover.lock()) return cover;
  const auto cover = std::make_shared<std::vector<Subscription>>();
  if (const auto camera = camera::HomeCameraController::Instance())
    cover->push_back(camera->SetActiveInputAdditive([] { return false; }));
  if (const auto desktop = StandaloneInputController::Find()) {
    const auto keys = GlobalServices::Get<IUIInputActions>();
    keys->EnableCloseExitAction();
    // The undo step is stored as a subscription too, with keys captured by value because it runs
    // long after this call.
    cover->emplace_back([keys] { keys->DisableCloseExitAction(); });
    cover->push_back(desktop->Lock());
  }
  s_cover = cover;
  return cover;
}

// The coroutine keeps its own copy of the parameter until the next frame, and gives up its share
// of the lock only then.
Task<> UncoverAfterKey(BattleCover /*cover*/) { co_await NextFrame(); }

Subscription OnBattleDecided(std::function<void()> handler) {
  return lockstep::SessionRunner::Events()->Subscribe<simulation::EventOnGameStateChanged>(
      [handler = std::move(handler)](const auto& event) {
        if (event.gameState == simulation::GameState::Ending) handler();
      });
}

void ExitBattleUIWindow::Open() {
  OpenQuestion().Forget();
  UIService::RaiseNew<MissClicked>();
}

void ExitBattleUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_confirmButton", _confirmButton);
  fields("_tapModeButton", _tapModeButton);
  fields("_tapModeSwitcher", _tapModeSwitcher);
}

void ExitBattleUIWindow::OnAwake() {
  _confirmButton->ClickedAsync.Subscribe(this, &ExitBattleUIWindow::Confirm);
  _tapModeButton->Clicked.Subscribe(this, &ExitBattleUIWindow::SwitchTapMode);
  SetVisible(_tapModeButton, !StandaloneInputController::IsEnabled());
}

Task<> ExitBattleUIWindow::OnBeforeShow() {
  _tapModeSwitcher->SetState(!input::InputHelper::HasTapMode(TapModeType::DoubleTapOnly));
  _onDecided = OnBattleDecided([] { UIService::CloseWindow<ExitBattleUIWindow>(true).Forget(); });
  const auto input = InputController::Find();
  // Read before the window is shown, because OnShow decides by it whether to wait.
  _isOverBusyField = input && input->IsFieldBusy();
  return WindowOverBattle::OnBeforeShow();
}

// The other thumb may be busy on the battlefield, and would press what nobody has seen yet. No window hears it until
// this is over.
Task<> ExitBattleUIWindow::OnShow() {
  constexpr std::chrono::milliseconds kUnseen{300};
  if (_isOverBusyField) co_await Delay(kUnseen);
}

void ExitBattleUIWindow::OnClose() {
  _onDecided.End();
  WindowOverBattle::OnClose();
}

void ExitBattleUIWindow::SwitchTapMode() {
  // Flips what the switcher shows: from off it turns on, stores Inverted and counts
  // singleTapMovementOn.
  const bool isOn = !_tapModeSwitcher->State();
  _tapModeSwitcher->SetState(isOn);
  SettingsController::SetTapModeType(isOn ? TapModeType::Inverted : TapModeType::DoubleTapOnly);
  auto& clicks = BattleAnalytics::BattleStats().buttonClicked;
  ++(isOn ? clicks.singleTapMovementOn : clicks.singleTapMovementOff);
}

Task<> ExitBattleUIWindow::Confirm() {
  // The surrender waits until the window has closed. Nothing after the wait uses a member, so the
  // window may be gone by then.
  co_await UIService::CloseWindow<ExitBattleUIWindow>(true);
  input::GameplayCommands::Surrender();
}

void UIExitBattleWidget::Visit(Fields& fields) {
  fields("_menuButton", _menuButton, ".");
  fields("_hotkeyHint", _hotkeyHint, "");
}

void UIExitBattleWidget::OnWake() {
  _menuButton->Clicked.Subscribe(this, &UIExitBattleWidget::ShowExitMenu);
  const auto desktop = StandaloneInputController::Find();
  // Without a standalone input there is no key to bind, and the button alone opens the question.
  if (!desktop) return;
  // The handler captures this, so OnDestroy has to end the subscription.
  _exitKey = desktop->CallExitMenu().SetOnCancelled([this] { ShowExitMenu(); });
  if (_hotkeyHint)
    _hotkeyHint->SetHint(desktop->IsKeyboardAvailable() ? &desktop->CallExitMenu().GetInputAction() : nullptr);
}

void UIExitBattleWidget::ShowExitMenu() {
  if (!StandaloneInputController::IsEnabled()) return ExitBattleUIWindow::Open();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToSettings(SettingsMode::Game);
  UIService::RaiseNew<MissClicked>();
}

}  // namespace game::hud
