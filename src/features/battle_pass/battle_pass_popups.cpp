/*
 * Runs the popups inside the battle pass's window. The base gives them a common course: Show
 * activates the object, lets OnShow fill in the content and plays the animation, while hiding
 * plays it backwards in effect and deactivates the object at its end. Content is read from
 * MetaServer at each showing, so nothing has to be kept up to date while a popup is hidden. Most
 * decisions leave as events for the owner to act on; the restart popup asks the server itself.
 */
#include "features/battle_pass/battle_pass_popups.h"

#include "features/battle_pass/battle_pass_progress.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "services/ads/ads_manager.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/shop_states.h"

namespace game::battle_pass {

void BattlePassPopupBase::Visit(Fields& fields) {
  fields("_animation", _animation, ".");
  fields("_uiBackButton", _uiBackButton, "Close");
  fields("_uiBackgroundButton", _uiBackgroundButton, "Veil");
}

// Overrides have to call this, or the popup would have no way to close and would stay active after
// its animation. IsShown remains true until onHidden arrives.
void BattlePassPopupBase::OnWake() {
  for (const auto& button : {_uiBackButton, _uiBackgroundButton})
    button->Clicked.Subscribe(this, &BattlePassPopupBase::HideNow);
  _animation->onHidden.Subscribe(this, &BattlePassPopupBase::Deactivate);
}

// The content is filled before the animation starts a frame later. The token ties that wait to the
// life of the popup.
Task<> BattlePassPopupBase::Show() {
  GetGameObject()->SetActive(true);
  OnShow();
  co_await NextFrame(DestroyToken());
  co_await _animation->Show(false);
}

void BattlePassBuyLevelPopup::Visit(Fields& fields) {
  BattlePassPopupBase::Visit(fields);
  fields("_button", _button);
  fields("_text", _text);
  fields("_costText", _costText, "_button/");
}

void BattlePassBuyLevelPopup::OnWake() {
  BattlePassPopupBase::OnWake();
  _button->Clicked.Subscribe(this, &BattlePassBuyLevelPopup::Confirm);
}

// Offers the level after the profile's: at level 7 the text names 8. Without a season the cost
// reads 0.
void BattlePassBuyLevelPopup::OnShow() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const auto season = SeasonOfPlayer();
  const int cost = season ? season->levelUpCost : 0;
  _text->SetText(TranslateWith("Battlepass/BUY_LEVEL_TEXT", pass.level + 1));
  SetText(_costText, cost);
  _button->SetInteractable(true);
}

// The button is locked before the popup begins to hide, because it can still be seen during the
// animation and a second click would confirm another purchase.
void BattlePassBuyLevelPopup::Confirm() {
  _button->SetInteractable(false);  // until the popup is shown again
  HideNow();
  Confirmed.Raise();
}

void BattlePassRestartPopup::Visit(Fields& fields) {
  BattlePassPopupBase::Visit(fields);
  fields("_refreshButton", _refreshButton);
  fields("_nonActiveState", _nonActiveState);
  fields("_resetSoundPath", _resetSoundPath);
}

void BattlePassRestartPopup::OnWake() {
  BattlePassPopupBase::OnWake();
  _refreshButton->ClickedAsync.Subscribe(this, &BattlePassRestartPopup::Restart);
}

// One waiting reward is enough to replace the button with the inactive state.
void BattlePassRestartPopup::OnShow() {
  const bool hasRewards = BattlePassOps::GetAvailableRewardsCount(*MetaServer::Profile(), *MetaServer::Config()) > 0;
  SetVisible(_refreshButton, !hasRewards);
  _nonActiveState->SetActive(hasRewards);
}

// If the request fails, the popup stays open and the player can try again; closing and the sound
// belong to success.
Task<> BattlePassRestartPopup::Restart() {
  if (!co_await AwaitAnswer(&MetaServer::RefreshBattlePass, SomethingWentWrongSeverity::FailToRefreshBattlePass))
    co_return;
  HideNow();
  Sound::PlayOneShot(_resetSoundPath);
}

void BattlePassRulesPopup::Visit(Fields& fields) {
  BattlePassPopupBase::Visit(fields);
  fields("_uiTabController", _uiTabController);
}

// Show isn't awaited, so the page is switched at once and not after the animation.
void BattlePassRulesPopup::ShowPage(const std::string& tab) {
  Show().Forget();
  _uiTabController->SwitchTab(tab);
}

void BattlePassSkipDailyQuestPopup::Visit(Fields& fields) {
  BattlePassPopupBase::Visit(fields);
  fields("_buttonAdAvailable", _buttonAdAvailable);
  fields("_buttonAdUnavailable", _buttonAdUnavailable);
  fields("_buttonFree", _buttonFree);
  fields("_buttonSubscribe", _buttonSubscribe);
}

void BattlePassSkipDailyQuestPopup::OnWake() {
  BattlePassPopupBase::OnWake();
  _buttonAdAvailable->Clicked.Subscribe(this, &BattlePassSkipDailyQuestPopup::SkipWithAd);
  _buttonFree->Clicked.Subscribe(this, &BattlePassSkipDailyQuestPopup::SkipForFree);
  _buttonSubscribe->Clicked.Subscribe(this, &BattlePassSkipDailyQuestPopup::Subscribe);
}

// Ads can come and go while the popup is open, so the buttons follow the availability. OnDisable
// ends the subscription, and a hidden popup isn't redrawn.
void BattlePassSkipDailyQuestPopup::OnEnable() {
  _onAvailability = GlobalServices::Get<IAdsManager>()->AvailabilityUpdated.Subscribe([this](bool) { ShowButtons(); });
}

// The id is stored before Show, and Skip uses it up later.
void BattlePassSkipDailyQuestPopup::ShowFor(std::string dailyQuestId) {
  _dailyQuestId = std::move(dailyQuestId);
  Show().Forget();
}

// Another device may have completed it.
bool BattlePassSkipDailyQuestPopup::IsQuestOpen() const {
  // The quest is looked up first, so its state is asked for only if the session still has it.
  const auto profile = MetaServer::Profile();
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  return session.quests.Find(_dailyQuestId) &&
         session.GetQuestState(_dailyQuestId, *MetaServer::Config()) == protomodel::quest::QuestState::InProgress;
}

// A subscriber sees just the free button. Others see the offer to subscribe, together with either
// the ad button or the sign that no ad is available.
void BattlePassSkipDailyQuestPopup::ShowButtons() {
  const bool isSubscriber = MetaServer::Profile()->GetSubscriptionStatus(protomodel::SynchronizedNow(), false);
  const bool hasAd = GlobalServices::Get<IAdsManager>()->IsAdAvailable(AdsType::RewardedVideo);
  SetVisible(_buttonFree, isSubscriber);
  SetVisible(_buttonAdAvailable, !isSubscriber && hasAd);
  SetVisible(_buttonAdUnavailable, !isSubscriber && !hasAd);
  SetVisible(_buttonSubscribe, !isSubscriber);
}

// Taking the id out leaves an empty one behind, so a second click during the hiding animation
// returns early and SkipClicked is raised once for each ShowFor.
void BattlePassSkipDailyQuestPopup::Skip(bool isFree) {
  const auto quest = std::exchange(_dailyQuestId, {});
  if (quest.empty()) return;
  HideNow();
  SkipClicked.Raise(quest, isFree);
}

void BattlePassSkipDailyQuestPopup::Subscribe() {
  HideNow();
  SubscribeClicked.Raise();
}

}  // namespace game::battle_pass
