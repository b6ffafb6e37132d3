#include "features/settings/battle_menu.h"

#include "battle/hud/exit_battle.h"
#include "features/settings/settings_pages.h"
#include "features/settings/settings_rows.h"
#include "services/settings/settings_controller.h"
#include "ui/routes/battle_menu_state.h"
#include "ui/routes/settings_state.h"
#include "ui/states/basic_view_state.h"
#include "ui/states/child_states.h"
#include "ui/states/register_screen.h"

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
    _controlsButton->Clicked.Subscribe(this, &BattleMenuUIWindow::OpenControls);
    _surrenderButton->Clicked.Subscribe(this, &BattleMenuUIWindow::Surrender);
  }
  bool RunOutOfUiServiceHistory() const override { return true; }  // the battle goes on below, and is seen
  void OpenControls() { ControlsClicked.Raise(); }
  void Surrender() { SettingsController::LeaveGame(); }

  RowTemplates _templates;
  Ref<Transform> _container;
  Ref<UIButton> _backgroundButton;
  Ref<UIButton> _controlsButton;
  Ref<UIButton> _surrenderButton;
  std::vector<Ref<SettingsRow>> _rows;
};

class BattleMenuState final : public BasicViewState<IBattleMenuView>, public Implements<IBattleMenuState> {
 public:
  using Interfaces = void(IBattleMenuState);

  BattleMenuState(std::shared_ptr<ISharedViewLoader<IBattleMenuView>> viewLoader,
                  std::shared_ptr<IUIContainer> uiContainer, std::shared_ptr<Resolver> resolver,
                  std::shared_ptr<ChildStates> childStates)
      : BasicViewState(std::move(viewLoader), std::move(uiContainer)),
        _resolver(std::move(resolver)),
        _childStates(std::move(childStates)) {}

 private:
  Task<> SetInitialViewState(Ref<IBattleMenuView> view, CancellationToken) override {
    view->MakeRows();
    return CompletedTask();
  }

  void SubscribeOnInput(Ref<IBattleMenuView> view) override {
    _subscriptions.push_back(view->ControlsClicked.Subscribe([this] {
      const auto controls = GoTo<ISettingsState>(_resolver, {SettingsMode::Game});
      _childStates->Run(controls, ControllerChildren, LifecycleCancellationToken()).Forget();
    }));
    _subscriptions.push_back(SettingsController::LeaveGameRequested().Subscribe([this] {
      GoBack();
      hud::ExitBattleUIWindow::Open();
    }));
  }

  void UnsubscribeOnInput(Ref<IBattleMenuView>) override { _subscriptions.clear(); }

  const std::shared_ptr<Resolver> _resolver;
  const std::shared_ptr<ChildStates> _childStates;
  std::vector<Subscription> _subscriptions;
};

}  // namespace

void RegisterBattleMenu(ContainerBuilder& builder) {
  RegisterScreen<BattleMenuState, BattleMenuUIWindow, IBattleMenuView>(builder);
}

}  // namespace game::settings
