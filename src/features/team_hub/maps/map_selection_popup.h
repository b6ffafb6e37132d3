// Lets the player choose the map of each battle mode, inside another window or as a window of its own.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "features/team_hub/maps/map_element.h"
#include "platform/animation/curve.h"
#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/scroll_view.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/states/basic_view_state.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_window.h"

namespace game::team_hub {

// Which tabs may be used.
struct MapSelectionPopupModel {
  // With all three off, Refresh finds no other tab and stays with the current mode.
  bool IsSoloToggleAvailable = false;
  bool IsTeamToggleAvailable = false;
  bool IsTrainingToggleAvailable = false;

  static MapSelectionPopupModel For(BattleMode mode);  // Refuses a mode whose map can't be chosen.
  bool IsAvailable(BattleMode mode) const;
};

// Lets the controller hand over the model without knowing the popup's class.
class IMapSelectionView : public Implements<IUISystem> {
 public:
  virtual void SetModel(const MapSelectionPopupModel& model) = 0;
};

// As a window it is opened and closed through ShowView and HideView. Inside another window the
// owner calls SetModel, then Show and Hide. Both ways meet in the same Show and Hide.
class MapSelectionPopup final : public RawLightUIWindow<MapSelectionPopup>, public Implements<IMapSelectionView> {
 public:
  Event<const std::string&> MapSelectionChanged;  // The empty id stands for a random map.

  // Stores the model and redraws nothing. Tabs and entries follow at the next Refresh, which Show
  // starts.
  void SetModel(const MapSelectionPopupModel& model) override { _model = model; }
  Task<> Show();
  Task<> Hide();
  // Stays true while the hiding animation runs, because Deactivate comes at its end.
  bool IsActive() const { return GetGameObject()->IsActive(); }
  void SwitchNextTab();
  // Gives the map entries back to the pool. The random entry isn't pooled and stays in place.
  void UnInitialize() { _elementPool->ReleaseMany(_elements); }

  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;
  bool RunOutOfUiServiceHistory() const override { return true; }
  bool OpenPreviousWindow() const override { return false; }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  std::array<std::pair<BattleMode, Ref<UIToggleButton>>, 3> Tabs() const;
  Task<> Refresh();
  Task<> ShowMode(BattleMode mode);
  Task<> OnTabClicked(Ref<UIToggleButton> clicked);
  void OnPicked(const std::string& mapId);
  void OnBack();
  void Deactivate() { GetGameObject()->SetActive(false); }
  void ScrollToSelectedMap();

  Ref<MapElementLocalPool> _elementPool;
  Ref<RandomMapElement> _randomMapElement;
  Ref<PopupTweenAnimation> _animationEvents;
  std::vector<Ref<UIBackButton>> _backButtons;
  Ref<ScrollView> _scrollRect;
  Ref<UIToggleButton> _toggleSoloMode;
  Ref<UIToggleButton> _toggleTeamMode;
  Ref<UIToggleButton> _toggleTrainingMode;
  float _scrollToMapDuration = 0.1f;
  Ease _scrollToMapEaseType = Ease::InOutQuad;

  // Empty until SetModel. Refresh and SwitchNextTab then leave the tabs as they are.
  std::optional<MapSelectionPopupModel> _model;
  // The entries of the current mode, borrowed from _elementPool. The random entry isn't among
  // them, so OnPicked treats it separately.
  std::vector<Ref<MapElement>> _elements;
  // Holds the mode of a tab, never a custom one, since SwitchNextTab searches the tabs for it. It
  // outlasts hiding, so the popup can reopen on the same tab.
  BattleMode _currentBattleMode = BattleMode::PvpMode1X1;
  Subscription _onProfile;
};

// Shows the popup as a window of its own.
class MapSelectionController final : public BasicViewState<IMapSelectionView, MapSelectionPopupModel> {
 public:
  using Payload = MapSelectionPopupModel;
  using BasicViewState::BasicViewState;

 protected:
  Task<> SetInitialViewState(MapSelectionPopupModel model, Ref<IMapSelectionView> view, CancellationToken) override;
};

void RegisterMapSelection(ContainerBuilder& builder);

}  // namespace game::team_hub
