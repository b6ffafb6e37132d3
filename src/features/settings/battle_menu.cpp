/*
 * Puts a small menu over the running battle and ties its buttons to what follows. The state has
 * the window make its rows, then listens for as long as the menu is up. The controls button opens
 * the settings as a child of the menu. The surrender button goes to the settings controller
 * instead, and the state waits for that controller's request to leave.
 */
#include "features/settings/battle_menu.h"

#include "battle/hud/exit_battle.h"
#include "features/settings/settings_pages.h"
#include "features/settings/settings_rows.h"
#include "services/settings/settings_controller.h"
#include "ui/routes/battle_menu_state.h"
#include "ui/routes/settings_state.h"
#include "ui/states/overlay_state.h"
#include "ui/windows/register_screen.h"

namespace game::settings {
namespace {

class IBattleMenuView : public Implements<IUISystem> {
 public:
  Event<> ControlsClicked;

  virtual void MakeRows() = 0;
};

class BattleMenuUIWindow final : public RawLightUIWindow<BattleMenuUIWindow, hud::WindowOverBattle<RawLightWindow>>,
                                 public Implements<IBattleMenuView> {
 public:
  // The old rows are destroyed first, so that preparing the window again doesn't leave two sets in
  // the container.
  void MakeRows() override {
    for (const auto& row : _rows) Destroy(row->GetGameObject());
    _rows = _templates.Make(_container, BuildMainPage(), SettingsMode::Game);
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    _templates.Visit(fields);
    fields("_container", _container);
    fields("_backgroundButton", _backgroundButton);
    fields("_controlsButton", _controlsButton);
    fields("_surrenderButton", _surrenderButton);
  }

 private:
  void OnAwake() override {
    _backgroundButton->Clicked.Subscribe(this, &BattleMenuUIWindow::OnBackClick);
    _controlsButton->Clicked.PassTo(this, ControlsClicked);
    _surrenderButton->Clicked.Subscribe(this, &BattleMenuUIWindow::Surrender);
  }
  bool RunOutOfUiServiceHistory() const override { return true; }  // the battle goes on below, and is seen
  void Surrender() { SettingsController::LeaveGame(); }

  RowTemplates _templates;
  Ref<Transform> _container;
  Ref<UIButton> _backgroundButton;
  Ref<UIButton> _controlsButton;
  Ref<UIButton> _surrenderButton;
  std::vector<Ref<SettingsRow>> _rows;
};

class BattleMenuState final : public OverlayState<IBattleMenuView, IBattleMenuState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(EmptyPayloadType) override {
    Window->MakeRows();
    Listen(Window->ControlsClicked,
           [this] { RunChild(GoTo<ISettingsState>(Services, {SettingsMode::Game})).Forget(); });
    Listen(SettingsController::LeaveGameRequested(), [this] {
      // The menu is ended before the exit window opens, so that window isn't opened from within a
      // menu that stays.
      End(StateMachineInstruction::GoBack);
      hud::ExitBattleUIWindow::Open();
    });
    // A battle that is decided meanwhile closes the menu as well, without the exit window.
    Hold(hud::OnBattleDecided([this] { End(StateMachineInstruction::GoBack); }));
    return CompletedTask();
  }
};

}  // namespace

void RegisterBattleMenu(ContainerBuilder& builder) {
  RegisterScreen<BattleMenuState, BattleMenuUIWindow, IBattleMenuView>(builder);
}

}  // namespace game::settings
