// The screen from a battle's launch to its beginning: search, found, versus, and in tutorials the map's explanation.
// The launch drives it through IBattleLoadingScreen.
#pragma once

#include <functional>
#include <string>

#include "battle/content/battle_mode.h"
#include "battle/contracts/battle_profile_holder.h"
#include "features/team_hub/loading/hints_controller.h"
#include "features/team_hub/loading/opponents_view.h"
#include "features/team_hub/loading/stage_views.h"
#include "features/team_hub/maps/cake_map_kit.h"
#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/object.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/item_picture.h"
#include "ui/visual/map_looks.h"
#include "ui/widgets/button.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/ui_input_controller.h"

namespace game::team_hub {

// Is active for one launch at a time, and begins each without a stage.
class BattleLoadingScreenWidget final : public Component {
 public:
  // Has to be set again for each launch, since OnDisable clears it. While it is empty, cancelling
  // does nothing.
  std::function<Task<>()> onClickCancel;

  void Setup(bool isTutorial, battle::BattleMode battleMode, bool matchmakingPoolWasSplit, int searchSeconds);
  // Passes the time to the search view alone; the stage, the flags and the hints stay as they are.
  // A 0 here therefore does not skip the search, unlike in the other overload.
  void Setup(int searchSeconds) { _stageView_Search->SetupSearchView(searchSeconds); }
  void EnableCancelButton(bool isEnabled);
  void TryCancel();  // Does nothing while the button is hidden.

  // localPlayerIndex has to be a valid index into players. If no resource is found for the map's
  // name, the opponents are shown without a map.
  Task<> ShowOpponents(std::string mapName, battle::BattleProfiles players, int localPlayerIndex,
                       battle::BattleMode battleMode);
  // The time is a point on the clock of GameTime, not a length. The task ends after the player has
  // pressed the finish button.
  Task<> ShowMapTutorial(double timeBeforeVersusScreen, CancellationToken token);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  void ClearStage();
  void SwitchStage(Ref<ScreenStageView> nextStage, float duration);
  Task<> FadeOut(Ref<ScreenStageView> stage, float duration);
  Task<> ShowMap(const MapResource* look, bool is2X2, bool flipSides);
  void ShowMapName(const MapResource* look, bool is2X2);
  void OnClickFinishTutorial();
  // The next change of stage hides the hints again.
  void ShowMapHints() { _mapHints->Show(nullptr); }

  Ref<UIButton> _btnCancel;
  Ref<MapView> _mapView;
  Ref<CakeMapKit> _mapKitTemplate;
  Ref<RawImage> _mapRenderImage;
  Ref<Image> _mapStaticImage;
  Ref<GameObject> _mapWidget;
  Ref<Label> _mapText;
  float _switchDuration = 1;  // seconds
  Ref<SearchView> _stageView_Search;
  Ref<HintsController> _hintsController;
  Ref<FoundView> _stageView_Found;
  Ref<OpponentsView> _stageView_Opponents;
  Ref<ScreenStageView> _stageView_MapTutorial;
  Ref<UIButton> _btnFinishMapTutorial;
  Ref<UIButton> _btnMapHints;
  Ref<MapHintsView> _mapHints;
  int _mapTutorialDelay = 3000;  // milliseconds

  // Set by the finish button and polled by ShowMapTutorial.
  bool _hasFinishedTutorial = false;
  // Survives disabling, as does _isTutorial, so each launch needs its own call of the long Setup.
  bool _skipSearch = false;
  bool _isTutorial = false;
  // The current stage, even while it is still fading in; null before the first one of a launch.
  Ref<ScreenStageView> _lastStage;
  // Created in OnWake and owned by this widget, which destroys it in OnDestroy.
  Ref<CakeMapKit> _mapKit;
  OwnAssets _assetProvider;
};

class LoadingScreenUIWindow final : public UIWindowCritical, public Implements<IUIWindowInputCancel> {
 public:
  Ref<BattleLoadingScreenWidget> Logic() const { return _logic; }
  // Escape is let through at all times; whether it has an effect is decided in the widget's
  // TryCancel.
  bool CanCloseByEsc() const override { return true; }
  void TryCancel() override { _logic->TryCancel(); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnShow() override;

 private:
  void OnHidden();

  Ref<BattleLoadingScreenWidget> _logic;
};

void RegisterBattleLoadingScreen(ContainerBuilder& builder);

}  // namespace game::team_hub
