/*
 * Runs the screen that covers the time between the launch of a battle and its beginning. An
 * adapter passes each call on to the one widget inside the loading window, and the widget moves
 * between its stages through SwitchStage. The long Setup has to come first in a launch, because it
 * stores the flags for tutorials and for a skipped search that ShowOpponents reads later.
 * ShowOpponents also prepares the map kit, whose camera and pins ShowMapTutorial then moves.
 * Hiding the window disables the widget, which drops the assets, the cancel handler and the
 * current stage, so that the next launch starts empty.
 */
#include "features/team_hub/loading/battle_loading_screen_widget.h"

#include <cmath>
#include <memory>
#include <utility>

#include "battle/contracts/battle_loading_screen.h"
#include "features/team_hub/loading/deck_views.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/core/fields.h"
#include "platform/graphics/sprite.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scene_object.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/popups/loading_screen.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/window_animation.h"

namespace game::team_hub {
namespace {

// In seconds, and for the search stage alone: the other stages switch in _switchDuration.
constexpr float kSearchFadeIn = 0.3f;
// For the opponents' pictures. Where drawing them takes longer, the rest comes later: the others wait for the battle.
constexpr std::chrono::seconds kLongestWait{2};
constexpr auto kStaticArtFeatureFlag = "feature_performance_mapCakeStaticArtInsteadOfRenderTexture_enabled";

// The battle stands still until the subscription ends.
Subscription HoldBattle() {
  const auto runner = lockstep::SessionRunner::Default();
  // With no running session there is nothing to hold, and the caller gets an empty subscription
  // that it can keep in the same way.
  if (!runner || !runner->IsRunning()) return {};
  // Read before the change to Manual, so that the end of the subscription brings back the type
  // that was in force and not a fixed one.
  const auto time = runner->GetDeltaTimeType();
  runner->SetDeltaTimeType(lockstep::DeltaTimeType::Manual);
  return Subscription([runner, time] {
    if (runner) runner->SetDeltaTimeType(time);
  });
}

class BattleLoadingScreen final : public Implements<battle::IBattleLoadingScreen> {
 public:
  Task<> Show(bool isAnimated) override {
    return UIServiceCritical::Show(Type::Of<LoadingScreenUIWindow>(), isAnimated);
  }
  Task<> Hide(bool isAnimated) override { return UIServiceCritical::Hide<LoadingScreenUIWindow>(isAnimated); }

  void Setup(bool isTutorial, battle::BattleMode battleMode, bool matchmakingPoolWasSplit, int searchSeconds) override {
    Logic()->Setup(isTutorial, battleMode, matchmakingPoolWasSplit, searchSeconds);
  }
  void Setup(int searchSeconds) override { Logic()->Setup(searchSeconds); }
  void EnableCancelButton(bool isEnabled) override { Logic()->EnableCancelButton(isEnabled); }
  void SetOnClickCancel(std::function<Task<>()> onClickCancel) override {
    Logic()->onClickCancel = std::move(onClickCancel);
  }

  Task<> ShowOpponents(std::string mapName, battle::BattleProfiles players, int localPlayerIndex,
                       battle::BattleMode battleMode) override {
    return Logic()->ShowOpponents(std::move(mapName), std::move(players), localPlayerIndex, battleMode);
  }
  Task<> ShowMapTutorial(double timeBeforeVersusScreen, CancellationToken token) override {
    return Logic()->ShowMapTutorial(timeBeforeVersusScreen, std::move(token));
  }

 private:
  // Fetches the window anew on each call instead of keeping a reference. The result is used at
  // once, so the window has to be obtainable whenever one of the forwarding methods is called.
  static Ref<BattleLoadingScreenWidget> Logic() { return UIServiceCritical::Get<LoadingScreenUIWindow>()->Logic(); }
};

class SplitMatchmakingPoolNotification final : public Implements<ISplitMatchmakingPoolNotification> {
 public:
  explicit SplitMatchmakingPoolNotification(std::shared_ptr<IFeatureFlags> featureFlags)
      : _featureFlags(std::move(featureFlags)) {}

  bool PoolWasSplit() const override {  // Unknown before the login.
    // The order matters: without a config the answer is false and the flag is not asked.
    return MetaServer::ConfigThatAvailableAfterInitialize() &&
           _featureFlags->IsActive("feature_splitMatchmakingPoolNotification_enabled");
  }

 private:
  const std::shared_ptr<IFeatureFlags> _featureFlags;
};

}  // namespace

void BattleLoadingScreenWidget::Visit(Fields& fields) {
  fields("_btnCancel", _btnCancel);
  fields("_mapView", _mapView);
  fields("_mapKitTemplate", _mapKitTemplate);
  fields("_mapRenderImage", _mapRenderImage);
  fields("_mapStaticImage", _mapStaticImage);
  fields("_mapWidget", _mapWidget);
  fields("_mapText", _mapText);
  fields("_switchDuration", _switchDuration);
  fields("_stageView_Search", _stageView_Search);
  fields("_hintsController", _hintsController);
  fields("_stageView_Found", _stageView_Found);
  fields("_stageView_Opponents", _stageView_Opponents);
  fields("_stageView_MapTutorial", _stageView_MapTutorial);
  fields("_btnFinishMapTutorial", _btnFinishMapTutorial);
  fields("_btnMapHints", _btnMapHints);
  fields("_mapHints", _mapHints);
  fields("_mapTutorialDelay", _mapTutorialDelay);
}

void BattleLoadingScreenWidget::OnWake() {
  _btnCancel->Clicked.Subscribe(this, &BattleLoadingScreenWidget::TryCancel);
  _btnFinishMapTutorial->Clicked.Subscribe(this, &BattleLoadingScreenWidget::OnClickFinishTutorial);
  _btnMapHints->Clicked.Subscribe(this, &BattleLoadingScreenWidget::ShowMapHints);
  // The kit is an object of its own, not a part of this widget, so OnEnable, OnDisable and
  // OnDestroy have to pass the widget's state on to it.
  _mapKit = Instantiate(_mapKitTemplate);
  Scenes::Keep(_mapKit);
  _mapKit->Clear();
}

void BattleLoadingScreenWidget::OnEnable() {
  ClearStage();
  SetVisible(_mapKit, true);
}

void BattleLoadingScreenWidget::OnDisable() {
  // The static map picture is loaded through this provider, so it is held for one launch only.
  // ClearStage below hides the image that showed it.
  _assetProvider.Release();
  onClickCancel = nullptr;
  SetVisible(_btnCancel, false);
  ClearStage();
  // The kit may be gone before this widget is disabled, hence the test.
  if (!_mapKit) return;
  _mapKit->Clear();
  SetVisible(_mapKit, false);
}

void BattleLoadingScreenWidget::OnDestroy() {
  if (_mapKit) Destroy(_mapKit->GetGameObject());
}

void BattleLoadingScreenWidget::Setup(bool isTutorial, battle::BattleMode battleMode, bool matchmakingPoolWasSplit,
                                      int searchSeconds) {
  SetVisible(this, true);
  // Without a search ShowOpponents leaves out the found stage too. For example, 0 seconds skips
  // both, while 15 seconds outside a tutorial shows both.
  _skipSearch = searchSeconds == 0 || isTutorial;
  _isTutorial = isTutorial;
  _hintsController->Setup(matchmakingPoolWasSplit);
  // The flags and the hints above are already updated at this point, so a repeated call during the
  // search changes them and leaves only the search view alone.
  if (_skipSearch || _lastStage == _stageView_Search) return;  // A search that ends with bots goes on counting.
  _stageView_Search->SetupSearchView(battleMode, searchSeconds);
  SwitchStage(_stageView_Search, kSearchFadeIn);
}

void BattleLoadingScreenWidget::EnableCancelButton(bool isEnabled) { SetVisible(_btnCancel, isEnabled); }

void BattleLoadingScreenWidget::TryCancel() {
  // The window's cancel input arrives here as well as the button's click, so this test is what
  // keeps it without effect while cancelling is disabled.
  if (_btnCancel->GetGameObject()->IsActive() && onClickCancel) Start(this, onClickCancel).Forget();
}

void BattleLoadingScreenWidget::ClearStage() {
  // Without this, SwitchStage would take the same stage in the next launch for one already shown
  // and return early.
  _lastStage = nullptr;
  for (const auto& part : std::initializer_list<Ref<SceneObject>>{
           _mapHints, _stageView_Search, _stageView_Found, _stageView_Opponents, _stageView_MapTutorial, _mapView,
           _mapWidget, _mapRenderImage, _mapStaticImage})
    SetVisible(part, false);
}

void BattleLoadingScreenWidget::SwitchStage(Ref<ScreenStageView> nextStage, float duration) {
  // Recorded before the fade starts, because FadeOut compares its stage with _lastStage once its
  // delay is over.
  const auto previous = std::exchange(_lastStage, nextStage);
  if (previous == nextStage) return;
  SetVisible(_mapHints, false);
  // Not awaited: the old stage fades out while the new one fades in.
  if (previous) FadeOut(previous, duration).Forget();
  SetVisible(nextStage, true);
  // Puts the stage into its hidden state first, so that the animation has a defined start even if
  // the stage was shown before.
  nextStage->SetupHidden();
  nextStage->AnimateShow(duration);
}

Task<> BattleLoadingScreenWidget::FadeOut(Ref<ScreenStageView> stage, float duration) {
  stage->SetupShown();
  stage->AnimateHide(duration);
  co_await DelaySeconds(duration, DisableToken());
  // The stage may have become current again during the delay. If the search gives way to another
  // stage and returns before the fade ends, a plain hide here would remove the stage that is now
  // on show.
  SetVisible(stage, stage == _lastStage);
}

Task<> BattleLoadingScreenWidget::ShowOpponents(std::string mapName, battle::BattleProfiles players,
                                                int localPlayerIndex, battle::BattleMode battleMode) {
  // Taken before the first wait, while the widget surely exists. The last delay is thus bound to
  // the widget's destruction, not to its disabling as in FadeOut.
  const auto destroyed = DestroyToken();
  if (!_skipSearch) {
    SwitchStage(_stageView_Found, _switchDuration);
    co_await _stageView_Found->Display();
  }
  const auto* const look = VisualConfigProvider::MapResourcesConfig().GetResource(mapName);
  const bool is2X2 = battle::BattleModeExtension::Is2X2(battleMode);
  // A team index above 1 flips the sides of the map: 1 leaves them as they are, 2 flips them.
  co_await ShowMap(look, is2X2, players.at(static_cast<std::size_t>(localPlayerIndex))->teamIdx > 1);
  const auto setup = _stageView_Opponents->Setup(battleMode, players, localPlayerIndex);
  // A setup that takes half a second is waited for and its outcome collected. One that takes five
  // seconds is left to run on after two, and the stage appears with what it has by then.
  if (co_await WaitUntil([&] { return setup.IsDone(); }, kLongestWait)) co_await setup;
  ShowMapName(look, is2X2);
  SwitchStage(_stageView_Opponents, _switchDuration);
  // Only whole seconds count: a switch of 1.5 seconds waits 1, and one of 0.5 asks for a delay of
  // 0.
  co_await DelaySeconds(std::trunc(_switchDuration), destroyed);
  // In tutorials the pins wait for ShowMapTutorial, which has its own animation for them.
  if (!_isTutorial) _mapKit->AnimatePinsGeneric();
}

Task<> BattleLoadingScreenWidget::ShowMap(const MapResource* look, bool is2X2, bool flipSides) {
  if (!look) co_return;
  const bool usesStaticArt = GlobalServices::Get<IFeatureFlags>()->IsActive(kStaticArtFeatureFlag);
  co_await _mapKit->Setup(*look, !usesStaticArt && !is2X2, flipSides);
  if (usesStaticArt) {
    const auto art =
        co_await _assetProvider.Get()->LoadAsync<Sprite>(look->MapLoaderFullScreenStaticArtForOptimization.Reference());
    _mapStaticImage->SetSprite(art);
  }
  // Both images are changed only after the loads above have ended, so neither shows up before its
  // content is there.
  _mapRenderImage->SetTexture(_mapKit->RenderTexture());
  SetVisible(_mapRenderImage, _mapKit->IsSetup());
  SetVisible(_mapStaticImage, usesStaticArt);
}

void BattleLoadingScreenWidget::ShowMapName(const MapResource* look, bool is2X2) {
  if (!look) return;
  SetVisible(_mapWidget, is2X2);
  SetVisible(_mapView, !is2X2);
  SetVisible(_btnMapHints, !_isTutorial);
  if (is2X2) return _mapText->SetText(Translate(look->nameLocKey));
  _mapView->Setup(look->nameLocKey);
  // ShowMapTutorial fades the name out on this same view, so a later launch has to make it opaque
  // again.
  _mapView->SetNameAlpha(1);
  _mapView->SetupHidden();
  _mapView->AnimateShow(_switchDuration);
}

Task<> BattleLoadingScreenWidget::ShowMapTutorial(double timeBeforeVersusScreen, CancellationToken token) {
  // The hold lives as long as this coroutine, so the battle goes on once the coroutine ends,
  // whether by the button or by a cancelled wait.
  const auto hold = HoldBattle();
  const auto disabled = DisableToken();
  // Clears the click of an earlier tutorial, which would otherwise end this one at once.
  _hasFinishedTutorial = false;
  // The cast keeps fractions of a second: with a start time of 10 and a delay of 2500, begin is
  // 12.5.
  const auto begin = timeBeforeVersusScreen + static_cast<float>(_mapTutorialDelay) / 1000;
  // The caller's token covers this wait only. The later ones end with the disabling of the widget.
  co_await WaitUntil([begin] { return GameTime::Now() >= begin; }, token);

  TooltipExtensions::HideTooltips();
  _mapView->AnimateHideName(_switchDuration);
  SwitchStage(_stageView_MapTutorial, _switchDuration);
  // The camera and the pins start only when the stage has fully faded in.
  co_await DelaySeconds(_switchDuration, disabled);
  _mapKit->AnimateCameraClose();
  _mapKit->AnimatePinsTutorial();
  co_await WaitUntil([this] { return _hasFinishedTutorial; }, disabled);
}

void BattleLoadingScreenWidget::OnClickFinishTutorial() {
  TooltipExtensions::HideTooltips();
  _hasFinishedTutorial = true;
}

void LoadingScreenUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_logic", _logic);
}

// A hidden window's objects stay active, so the widget is switched with it.
void LoadingScreenUIWindow::OnAwake() {
  // The result is used unchecked, so the window's object needs a UIWindowAnimationBase component.
  GetComponent<UIWindowAnimationBase>()->OnHide.Subscribe(this, &LoadingScreenUIWindow::OnHidden);
}

void LoadingScreenUIWindow::OnShow() { SetVisible(_logic, true); }

// This is what triggers the widget's OnDisable, and with it the cleanup after a launch.
void LoadingScreenUIWindow::OnHidden() { SetVisible(_logic, false); }

void RegisterBattleLoadingScreen(ContainerBuilder& builder) {
  ComponentClasses::Register<
      LoadingScreenUIWindow, BattleLoadingScreenWidget, ScreenStageView, MapView, MapTutorialView, SearchView,
      SearchModeElement, SearchTimerController, SearchRadarController, FoundView, NationRatingElement, OpponentsView,
      VersusScreenPlayerInfoView, VersusScreenUnitContainer, UIBattleLoadingUnitCardSlot, UIBattleLoadingUnitCard,
      UIBattleLoadingGeneralCard, HintsController, NewHintsRandomizer, LoadingHint, MapHintsView>();
  // One instance can serve all launches, because neither class stores anything about a launch.
  builder.Register<BattleLoadingScreen>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<SplitMatchmakingPoolNotification>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game::team_hub
