// The battle mode window, with a tab for the modes and one for the bootcamp.
#pragma once

#include <memory>

#include "features/team_hub/modes/battles_manager_model.h"
#include "features/team_hub/modes/ui_battles_manager_widget.h"
#include "framework/assets/asset_provider.h"
#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::team_hub {

// Joins the window to the widget on the same object. It knows the widget only by its interface, so
// the window doesn't depend on the class behind it.
class BootcampTab final : public Component {
 public:
  Ref<IBootcampWidget> Widget() const { return GetComponent<IBootcampWidget>(); }  // may be null
  Task<> Initialize(BattlesManagerModel model);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _bootcampTabNotifier;  // may be null
  // Replaced at each Initialize, so the tab keeps a single subscription however often the window
  // is shown.
  Subscription _onNotification;
};

// Expects Init first, then the choice of a tab, then the showing. It doesn't leave the screen by
// itself: it raises OnBackClicked, and the state that listens decides where to go.
class BattlesManagerUIWindow final : public LightUIWindow<BattlesManagerUIWindow>,
                                     public Implements<IUIWindowInputSwitchTab> {
 public:
  Event<> OnBackClicked;  // A close has found no popup or chapter to shut.

  void Init(BattlesManagerModel model, std::shared_ptr<IAssetProvider> assetProvider);
  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;
  bool OpenPreviousWindow() const override { return false; }

  // Null if the tab's object carries no widget. SwitchTab and CloseAsync use it untested once the
  // battles tab isn't selected, which relies on the bootcamp being selectable only when it has a
  // widget; PrepareTabs sees to that.
  Ref<IBootcampWidget> Bootcamp() const { return _bootcampTab->Widget(); }
  void SelectBattlesTab() { SelectTab(false); }
  void SelectBootcampTab() { SelectTab(true); }
  void SetBootcampTabEnabled(bool isEnabled);
  void SwitchTab() override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnBackClick() override { CloseAsync().Forget(); }

 private:
  void SelectTab(bool isBootcamp);
  // Has nothing to wait for and returns a task only to fit the click event.
  Task<> OnHeaderClicked(Ref<UIToggleButton> header);
  Task<> CloseAsync();

  Ref<UIToggleButton> _battleManagerTabHeader;
  Ref<UIToggleButton> _bootcampTabHeader;
  Ref<UIBattlesManagerWidget> _uiBattlesManagerWidget;
  Ref<BootcampTab> _bootcampTab;
  // Kept after Init, because ShowView passes it on each time the window is shown.
  BattlesManagerModel _model;
  std::shared_ptr<IAssetProvider> _assetProvider;
};

}  // namespace game::team_hub
