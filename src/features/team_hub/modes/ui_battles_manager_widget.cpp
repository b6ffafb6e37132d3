/*
 * Fills the battles tab with the buttons of the modes, their pictures and map names, and opens the
 * popups for maps and rules. For each mode, StandingIn gathers the facts from profile and
 * configuration, LookOf turns them into a look, and the buttons show it; a profile change repeats
 * this path. Pictures take a separate path, so a missing one is logged and the button still works.
 * Initialize sets up the subscriptions, and Deinitialize has to follow when the window hides.
 */
#include "features/team_hub/modes/ui_battles_manager_widget.h"

#include <algorithm>

#include "battle/launch/runtime_config_map_utils.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/scene_extensions.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/core/format.h"
#include "platform/tasks/combine.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"

namespace game::team_hub {
namespace {

const LoggerOf<UIBattlesManagerWidget> s_log;

// A copy of the moment that doesn't follow later changes, so ShowModes and ShowMapSelection ask
// for it anew each time. The player's side of the rating comes from RatingTotalMax, the target
// from the availability.
ModeStanding StandingIn(BattleMode mode) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const auto availability = profile->IsBattleModeAvailable(mode, *config);
  return {profile->IsBattleModeVisible(mode, *config), availability.isAvailable, profile->RatingTotalMax(),
          availability.battleModeRating, availability.rewardId};
}

// Tests an address before it is loaded, so that the log names the mode and the field at fault.
// Each call goes through all the provider's keys.
bool CanLoadArt(BattleMode mode, std::string_view field, const std::string& address, IAssetProvider& assets) {
  if (address.empty())
    s_log.Error("{1} is empty for battle mode [{0}] at BattleModeUnlockConditions", mode, field);
  else if (std::ranges::count(assets.GetAllKeys(), address) == 0)
    s_log.Error("{2} [{1}] not found in bundles for battle mode [{0}] at BattleModeUnlockConditions", mode, address,
                field);
  else
    return true;
  return false;
}

// A mode can be played without its picture, too.
Task<> ShowArt(std::vector<Ref<BattleModeButton>> buttons, bool isSmall, Task<Ref<Sprite>> load) {
  // Waits for the end without taking the result. A failed load thus becomes a log entry and
  // doesn't fail the WhenAll that the window waits for.
  co_await load.Ended();
  if (const auto error = load.Error()) co_return s_log.Error(error, "The picture of a battle mode can't be loaded");
  // A button may have gone during the load. The others take the picture only if its size is the
  // one they use.
  for (const auto& button : buttons)
    if (button && button->UseSmallSprite() == isSmall) button->SetArt(load.Result());
}

}  // namespace

// A rating equal to the target is enough. A visible mode at 300 of 500 that isn't available is
// Unavailable; at 500 of 500 it is ReadyToUnlock if there is a reward to collect, otherwise
// Closed. With hidesCompletely only two results remain: Available, which then needs the rating as
// well, and Hidden.
ModeButtonLook LookOf(const ModeStanding& standing, bool hidesCompletely) {
  const bool hasRating = standing.currentRating >= standing.targetRating;
  if (!standing.isVisible || (hidesCompletely && !(hasRating && standing.isAvailable))) return ModeButtonLook::Hidden;
  if (standing.isAvailable) return ModeButtonLook::Available;
  if (!hasRating) return ModeButtonLook::Unavailable;
  return standing.rewardId.empty() ? ModeButtonLook::Closed : ModeButtonLook::ReadyToUnlock;
}

void BattleModeButton::Visit(Fields& fields) {
  // The strings are the keys and need not match the members: "toHide" fills _toHide. A renamed
  // member keeps its key.
  fields("_hideCompletly", _hideCompletly);
  fields("_useSmallSprite", _useSmallSprite);
  fields("_available", _available);
  fields("_startButton", _startButton);
  fields("_ratingTexts", _ratingTexts);
  fields("_arts", _arts);
  fields("toHide", _toHide);
  fields("toShow", _toShow);
  fields("_unavailable", _unavailable, "");
  fields("_readyToUnlock", _readyToUnlock, "");
  fields("_closed", _closed, "");
  fields("_unlockButton", _unlockButton, "");
  fields("_mapNameText", _mapNameText, "");
}

void BattleModeButton::OnWake() {
  _startButton->ClickedAsync.Subscribe(this, &BattleModeButton::OnStartClicked);
  // A button without an unlock part is allowed, as is one without a map name, which is tested in
  // the same way.
  if (_unlockButton) _unlockButton->Clicked.Subscribe(this, &BattleModeButton::OnUnlockClicked);
}

// Runs again at each profile change, so it sets every part anew and leaves nothing over from the
// previous look.
void BattleModeButton::Initialize(const ModeStanding& standing, std::function<Task<>()> onStartButtonClick) {
  _onStartButtonClick = std::move(onStartButtonClick);
  _rewardId = standing.rewardId;
  const auto look = LookOf(standing, _hideCompletly);
  // The two lists are opposites: the objects in _toHide are active while the mode is hidden, those
  // in _toShow while it isn't.
  SetActiveFast(_toHide, look == ModeButtonLook::Hidden);
  SetActiveFast(_toShow, look != ModeButtonLook::Hidden);
  for (const auto& text : _ratingTexts) text->SetText(Format("{0}/{1}", standing.currentRating, standing.targetRating));
  ShowOnly({_available, _unavailable, _readyToUnlock, _closed}, look);
  // Shown for Unavailable as well as for ReadyToUnlock, so the player can look at the reward
  // before reaching the rating. For Hidden it makes no difference, as the next line hides the
  // whole button.
  SetVisible(_unlockButton, !standing.isAvailable && look != ModeButtonLook::Closed);
  SetVisible(this, look != ModeButtonLook::Hidden);
}

void BattleModeButton::SetArt(Ref<Sprite> sprite) {
  for (const auto& art : _arts) art->SetSprite(sprite);
}

void BattleModeButton::UpdateSelectedMapName(const std::string& mapName) {
  if (_mapNameText) _mapNameText->SetText(mapName);
}

void BattleModeButton::OnUnlockClicked() {
  // The id dates from the latest Initialize, so the click leads to the reward of the standing now
  // on display.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToLeagueRewardsState(false, _rewardId, "");
}

void UIBattlesManagerWidget::ModeButton::Visit(Fields& fields) {
  fields("_battleMode", battleMode);
  fields("_buttons", buttons);
}

void UIBattlesManagerWidget::Visit(Fields& fields) {
  fields("_startBattleButtons", _startBattleButtons);
  fields("_mapSelectionPopup", _mapSelectionPopup);
  fields("_mapSelectionButtons", _mapSelectionButtons);
  fields("_battleModeRulesPopup", _battleModeRulesPopup);
  fields("_battleModeRulesButton", _battleModeRulesButton);
}

Task<> UIBattlesManagerWidget::Initialize(const BattlesManagerModel& model,
                                          const std::shared_ptr<IAssetProvider>& assetProvider) {
  // The loads start first and run while the rest is set up. The returned task ends when all of
  // them have ended, or at once if art loading is off.
  std::vector<Task<>> arts;
  if (model.IsLoadingArtFeatureActive)
    for (const auto& mode : _startBattleButtons) arts.push_back(LoadArt(mode, assetProvider));
  ShowModes(model);

  // Without this, a second Initialize would leave the old subscriptions in place, and a click
  // would be handled twice.
  _subscriptions.clear();
  // The model is captured by copy, because the reference is valid only during this call while the
  // subscription lives on.
  _subscriptions.push_back(FollowProfile(this, [this, model] { ShowModes(model); }));
  for (const auto& button : _mapSelectionButtons)
    _subscriptions.push_back(button->ClickedAsync.Subscribe([this] { return ShowMapSelection(); }));
  _subscriptions.push_back(
      _mapSelectionPopup->MapSelectionChanged.Subscribe([this](const std::string&) { UpdateMapNames(); }));
  _subscriptions.push_back(
      _battleModeRulesButton->ClickedAsync.Subscribe([this] { return _battleModeRulesPopup->Show(); }));
  return WhenAll(std::move(arts));
}

// Battles on another device, or a new configuration, open and close modes.
void UIBattlesManagerWidget::ShowModes(const BattlesManagerModel& model) {
  for (const auto& mode : _startBattleButtons) {
    // One standing serves all buttons of the mode. They can still look different, since each has
    // its own setting for hiding completely.
    const auto standing = StandingIn(mode.battleMode);
    // Binding the mode turns the callback that expects one into the callback without arguments
    // that a button calls.
    for (const auto& button : mode.buttons)
      button->Initialize(standing, std::bind_front(model.OnBattleModeChosen, mode.battleMode));
  }
  UpdateMapNames();
}

void UIBattlesManagerWidget::Deinitialize() {
  // Goes first, so that neither a profile change nor the popups reach this widget while it is
  // being taken down.
  _subscriptions.clear();
  _mapSelectionPopup->UnInitialize();
  TryHidePopup().Forget();  // A locked map leads away while its popup is open.
}

// A missing condition or an unusable large picture ends the work for this mode, its small picture
// included. An unusable small one costs only the small one. Either way the task completes
// normally, and the other modes go on.
Task<> UIBattlesManagerWidget::LoadArt(ModeButton mode, std::shared_ptr<IAssetProvider> assetProvider) {
  const auto condition =
      MetaServer::Config()->battleModeUnlockConditions.Get(static_cast<std::int32_t>(mode.battleMode)).Hold();
  if (!condition) {
    s_log.Error("Unable to find battle mode [{0}] at BattleModeUnlockConditions", mode.battleMode);
    return CompletedTask();
  }
  if (!CanLoadArt(mode.battleMode, "SpriteAddress", condition->spriteAddress, *assetProvider)) return CompletedTask();
  std::vector loads{
      ShowArt(mode.buttons, false, assetProvider->LoadAsync<Sprite>(std::string(condition->spriteAddress)))};
  if (CanLoadArt(mode.battleMode, "SmallSpriteAddress", condition->smallSpriteAddress, *assetProvider))
    loads.push_back(
        ShowArt(mode.buttons, true, assetProvider->LoadAsync<Sprite>(std::string(condition->smallSpriteAddress))));
  return WhenAll(std::move(loads));
}

// Also runs by itself when the selection in the map popup changes, so the names follow without the
// buttons being set up again.
void UIBattlesManagerWidget::UpdateMapNames() {
  for (const auto& [mode, buttons] : _startBattleButtons) {
    const auto name =
        launch::RuntimeConfigMapUtils::GetMapNameTranslation(launch::RuntimeConfigMapUtils::GetSelectedMapId(mode));
    for (const auto& button : buttons) button->UpdateSelectedMapName(name);
  }
}

Task<> UIBattlesManagerWidget::ShowMapSelection() {
  // Asked at each opening, since modes may have opened or closed since the last one. The model is
  // filled by position: PvpMode1X1, PvpMode2X2, AiMode1X1.
  _mapSelectionPopup->SetModel({StandingIn(BattleMode::PvpMode1X1).isAvailable,
                                StandingIn(BattleMode::PvpMode2X2).isAvailable,
                                StandingIn(BattleMode::AiMode1X1).isAvailable});
  return _mapSelectionPopup->Show();
}

// Hides one popup at most, the rules before the maps, and says whether one was open. The answer
// true comes only after the hiding has ended; false tells CloseAsync that the window itself may be
// left.
Task<bool> UIBattlesManagerWidget::TryHidePopup() {
  if (_battleModeRulesPopup->IsActive())
    co_await _battleModeRulesPopup->Hide();
  else if (_mapSelectionPopup->IsActive())
    co_await _mapSelectionPopup->Hide();
  else
    co_return false;
  co_return true;
}

// Says whether a popup has taken the input. The map selection moves to its next tab; the rules
// have none to move to but still answer true, so the window doesn't switch its tabs behind them.
bool UIBattlesManagerWidget::TrySwitchPopupTab() {
  if (!_mapSelectionPopup->IsActive()) return _battleModeRulesPopup->IsActive();
  _mapSelectionPopup->SwitchNextTab();
  return true;
}

}  // namespace game::team_hub
