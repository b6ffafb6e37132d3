/*
 * Runs the battle pass window: it picks the page to open on, shows the season's header and the
 * counts of what waits on each page, and leads questions to the player through popups. A profile
 * change while the window is in use, or a change in whether the season is running, ends in
 * Refresh, which redraws everything from the profile and closes popups whose subject has changed.
 * Clicks in the reward track or the daily quests open a popup, and its confirmation goes back to
 * the same widget to be carried out. The chosen page is remembered across openings until the
 * player goes back or the model asks for a certain page.
 */
#include "features/battle_pass/battle_pass_ui_window.h"

#include <algorithm>
#include <set>

#include "features/battle_pass/battle_pass_popups.h"
#include "features/battle_pass/battle_pass_progress.h"
#include "features/battle_pass/battle_pass_track.h"
#include "features/quests/quest_pages.h"
#include "framework/assets/asset_provider.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "meta/server/of_player.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/item_looks.h"

namespace game::battle_pass {
namespace {

// These are the tab controller's names for the pages, and ReportPage compares against them too, so
// they have to agree with the tabs.
constexpr auto kRewards = "Rewards";
constexpr auto kDaily = "Daily";
constexpr auto kWeekly = "Weekly";

// Each page is reported once in a run of the program, the quests' once for each way to them.
void ReportPage(const std::string& page, const BattlePassWindowModel& model) {
  static const OfPlayer<std::set<std::string>> s_shownKeys;
  const bool isRewards = page == kRewards;
  // Rewards has the key "Rewards" alone, while the quests add the source: "Daily battlePass" and
  // "Daily battleFinish" are reported separately. An insert that finds its key already there ends
  // the report.
  if (!s_shownKeys->insert(isRewards ? page : page + " " + model.source).second) return;
  std::optional<std::string> navigation;
  if (!isRewards)
    navigation = model.source;
  else if (model.navigationType)
    navigation = ToString(*model.navigationType);
  ZellAnalytics::ShowWindow(isRewards        ? "battlePass"
                            : page == kDaily ? "dailyQuest"
                                             : "seasonQuest",
                            "", "uiWindow", navigation);
}

// A new quest counts only if its week is available, so quests of later weeks don't mark the tab
// early.
bool HasNewWeeklyQuests() {
  const auto season = SeasonOfPlayer();
  const auto profile = MetaServer::Profile();
  return season && std::ranges::any_of(profile->battlePass.OrEmpty().weeks, [&](const auto& week) {
           return BattlePassOps::IsWeekAvailable(*season, week.first) &&
                  std::ranges::any_of(week.second->quests, [](const auto& quest) { return quest.second->isNew; });
         });
}

}  // namespace

BattlePassUIWindow::Waiting BattlePassUIWindow::Waiting::OfPlayer() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  return {BattlePassOps::GetAvailableRewardsCount(*profile, *config),
          profile->dailyQuestsSession.OrEmpty().GetReadyToTakeRewardCount(*profile, *config),
          BattlePassOps::GetCurrentNotClaimedWeeklyQuests(*profile, *config)};
}

void BattlePassUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_tabController", _tabController);
  fields("_rewardsToggle", _rewardsToggle);
  fields("_rewardsCount", _rewardsCount);
  fields("_dailyQuestsCount", _dailyQuestsCount);
  fields("_weeklyQuestsCount", _weeklyQuestsCount);
  fields("_rewardsWidget", _rewardsWidget);
  fields("_dailyQuestsWidget", _dailyQuestsWidget);
  fields("_seasonState", _seasonState);
  fields("_levelElement", _levelElement);
  fields("_experienceSlider", _experienceSlider);
  fields("_battlePassName", _battlePassName);
  fields("_timer", _timer);
  fields("_timerText", _timerText, "_timer/");
  fields("_backBattlePassImage", _backBattlePassImage);
  fields("_buyBattlePassButton", _buyBattlePassButton);
  fields("_purchasedState", _purchasedState);
  fields("_infoButton", _infoButton);
  fields("_battlePassRestartPopup", _battlePassRestartPopup);
  fields("_battlePassRulesPopup", _battlePassRulesPopup);
  fields("_battlePassSkipDailyQuestPopup", _battlePassSkipDailyQuestPopup);
  fields("_battlePassBuyLevelPopup", _battlePassBuyLevelPopup);
}

void BattlePassUIWindow::OnAwake() {
  // HidePopup closes the first shown popup in this order, and SwitchTab looks here to see whether
  // one covers the tabs. A new popup has to be added to take part in both.
  _popups = {_battlePassRestartPopup, _battlePassRulesPopup, _battlePassSkipDailyQuestPopup, _battlePassBuyLevelPopup};
  _onProfile = FollowProfile(this, [this] {
    // A window out of use can skip the change, since OnBeforeShow refreshes it at the next
    // opening.
    if (!IsUsedInState()) return;
    Refresh(false);
    LoadArt().Forget();  // The next season may have begun in sight.
  });
  _tabController->onTabSwitched.Subscribe(this, &BattlePassUIWindow::OnTabSwitched);
  _buyBattlePassButton->Clicked.PassTo(this, OnBuyWindowClick);
  _infoButton->Clicked.Subscribe(this, &BattlePassUIWindow::ShowRules);
  _rewardsWidget->RestartClicked.Subscribe(this, &BattlePassUIWindow::AskToRestart);
  _rewardsWidget->LevelPurchaseAsked.Subscribe(this, &BattlePassUIWindow::AskToBuyLevel);
  _dailyQuestsWidget->SkipQuestClicked.Subscribe(this, &BattlePassUIWindow::AskToSkip);
  _battlePassBuyLevelPopup->Confirmed.Subscribe(this, &BattlePassUIWindow::BuyLevel);
  _battlePassSkipDailyQuestPopup->SkipClicked.Subscribe(this, &BattlePassUIWindow::SkipQuest);
  _battlePassSkipDailyQuestPopup->SubscribeClicked.PassTo(this, OnBuySubscriptionClicked);
}

void BattlePassUIWindow::SetModel(BattlePassWindowModel model) {
  _model = std::move(model);
  // A request for a certain page overrides the remembered one. Without one, ChoosePage may return
  // to the page the player left.
  if (_model.opensOnRewards || _model.opensOnQuests) _hasChosenPage = false;
  _dailyQuestsWidget->SetAdEnabled(_model.hasAds);
}

Task<> BattlePassUIWindow::OnBeforeShow() {
  // The functions are called again at every opening. The chosen page's tab then loses its mark.
  _tabController->Init(
      {{kDaily, [] { return MetaServer::Profile()->dailyQuestsSession.OrEmpty().GetNewQuestsCount() > 0; }},
       {kWeekly, &HasNewWeeklyQuests}});
  // Comes before Refresh because it may call BeginAnew, which lets the track be rebuilt at the
  // first waiting reward when Refresh reaches UpdateView.
  ChoosePage();
  Refresh(true);
  return LoadArt();
}

void BattlePassUIWindow::ChoosePage() {
  // Cleared before the early return below, so that the flag can't influence a later opening.
  const bool comesFromReveal = std::exchange(WasClosedForTakeReward, false);
  // The flag turns true before any tab is switched here, because OnTabSwitched reports nothing
  // while it is false. If it was true already, the current tab is selected again and the choice
  // below is skipped.
  if (std::exchange(_hasChosenPage, true)) return _tabController->SwitchTab(_tabController->CurrentTabName());
  _rewardsWidget->BeginAnew();
  const auto [rewards, dailyQuests, weeklyQuests] = Waiting::OfPlayer();
  // Coming back from a reveal counts like waiting rewards, so the player returns to the track even
  // after taking the last one.
  const bool isBusy = rewards != 0 || comesFromReveal;
  // Opening on quests never leads to the rewards: without a season it is the daily page, even with
  // nothing waiting there. Otherwise waiting rewards win over daily quests, and those over weekly
  // ones. With 0 rewards, 0 daily and 2 weekly quests the weekly page opens; with nothing waiting
  // at all, the rewards do.
  if (_model.opensOnQuests)
    _tabController->SwitchTab(dailyQuests > 0 || !SeasonOfPlayer() ? kDaily : kWeekly);
  else if (_model.opensOnRewards || isBusy)
    _tabController->SwitchTab(kRewards);
  else
    _tabController->SwitchTab(dailyQuests > 0 ? kDaily : weeklyQuests > 0 ? kWeekly : kRewards);
}

void BattlePassUIWindow::Refresh(bool immediately) {
  const auto season = SeasonOfPlayer();
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  // Set before CloseOldQuestions, which reads it, and kept so that OnUpdate can notice when the
  // season starts or stops running.
  _isSeasonRunning = season && BattlePassOps::IsActive(*season);
  SetVisible(_buyBattlePassButton, !pass.purchased && _isSeasonRunning);
  // Stands before the return for a missing season, so that popups about a vanished season are
  // closed as well.
  CloseOldQuestions();
  const auto waiting = Waiting::OfPlayer();
  _rewardsCount->SetValue(waiting.rewards);
  _dailyQuestsCount->SetValue(waiting.dailyQuests);
  _weeklyQuestsCount->SetValue(waiting.weeklyQuests);

  SetVisible(_seasonState, season != nullptr);
  SetVisible(_rewardsToggle, season && !_model.opensOnQuests);
  if (!season) {  // There are still daily quests.
    // The rewards' toggle has just been hidden, so the player must not be left on that page.
    if (_tabController->CurrentTabName() == kRewards) _tabController->SwitchTab(kDaily);
    return;
  }
  _levelElement->Show(pass.level, pass.purchased);
  _experienceSlider->UpdateExperience(immediately);
  _battlePassName->SetText(Translate(NameTermOf(*season)));
  SetVisible(_purchasedState, pass.purchased);
  _rewardsWidget->UpdateView();
  ShowTimer();
}

// They were about the season in which they were opened, and the price of its next level, or about a quest of that day.
void BattlePassUIWindow::CloseOldQuestions() {
  const auto profile = MetaServer::Profile();
  const auto day = profile->dailyQuestsSession.OrEmpty().startTime;
  // The exchange stores the new day in any case, so each change of day is noticed once. The skip
  // popup also closes when its quest is no longer open on the same day.
  const bool isNewDay = std::exchange(_day, day) != day;
  if (_battlePassSkipDailyQuestPopup->IsShown() && (isNewDay || !_battlePassSkipDailyQuestPopup->IsQuestOpen()))
    _battlePassSkipDailyQuestPopup->Hide().Forget();
  const auto config = SeasonOfPlayer();
  const auto& pass = profile->battlePass.OrEmpty();
  // The id is copied into a string because the tuple is kept in _season beyond this profile.
  const std::tuple season(std::string(pass.id), pass.level, config ? config->levelUpCost : 0);
  // The popups stay only if pass, level and price are unchanged and the season is running.
  // Reaching level 5 from 4 closes both, since the price and the level they spoke of belong to the
  // step before.
  if (std::exchange(_season, season) == season && _isSeasonRunning) return;
  // The two popups have different types, so they are converted to the base for a common list.
  for (const Ref<BattlePassPopupBase> popup :
       {Ref<BattlePassPopupBase>(_battlePassBuyLevelPopup), Ref<BattlePassPopupBase>(_battlePassRestartPopup)})
    if (popup->IsShown()) popup->Hide().Forget();
}

// The season may end while the player looks at it, and then nothing is sold any more.
void BattlePassUIWindow::OnUpdate() {
  const auto season = SeasonOfPlayer();
  // Compares with the state stored by Refresh, which then updates it, so a change causes one
  // refresh and not one on each frame.
  if (season && BattlePassOps::IsActive(*season) != _isSeasonRunning) Refresh(false);
  ShowTimer();
}

// The popups lie above the window's own tabs, and the rules have some of theirs.
void BattlePassUIWindow::SwitchTab() {
  if (_battlePassRulesPopup->IsShown())
    _battlePassRulesPopup->SwitchTab();
  else if (std::ranges::none_of(_popups, &BattlePassPopupBase::IsShown))
    _tabController->SwitchNextTab();
}

void BattlePassUIWindow::ShowTimer() {
  const auto season = SeasonOfPlayer();
  if (!season) return;
  // At zero or below the timer is hidden and its text left as it was.
  const auto left = GetRemainTime(*GlobalServices::Get<ITimeService>(), season->endTime);
  SetVisible(_timer, left > TimeSpan());
  if (left > TimeSpan()) _timerText->SetText(TranslateWith("Battlepass/TIME_LEFT", GetCountdown(left)));
}

// A picture that can't be loaded doesn't keep the window closed, and is asked for again the next time.
Task<> BattlePassUIWindow::LoadArt() {
  const auto season = SeasonOfPlayer();
  // _art holds the address last asked for, so a repeated call for the same picture does nothing,
  // even while it is still loading.
  if (!season || season->mainMenuSprite.empty() || season->mainMenuSprite == _art) co_return;
  // _art is set before the wait to hold off such repeated calls; the local copy tells afterwards
  // whether this request is still the latest.
  const std::string address = _art = season->mainMenuSprite;
  const auto art = co_await VisualConfigUtils::LoadAddressedSprite(_assets.Get(), address, DestroyToken());
  // During the wait the window may have been destroyed, or another season's picture requested. The
  // later request then sets the image, and this result is dropped.
  if (!_backBattlePassImage || _art != address) co_return;
  if (art)
    _backBattlePassImage->SetSprite(art);
  else
    _art.clear();
}

void BattlePassUIWindow::OnTabSwitched(const std::string& name, bool isSelected) {
  // Switches made before ChoosePage has begun its choice, such as during the controller's setup,
  // are not reported as pages the player saw.
  if (isSelected && _hasChosenPage) ReportPage(name, _model);
}

void BattlePassUIWindow::OnBackClick() {
  // With a popup open, going back closes just that popup. The next time it closes the window and
  // forgets the page, so the following opening chooses afresh. Closing by another way keeps the
  // page.
  if (HidePopup()) return;
  _hasChosenPage = false;
  LightWindow::OnBackClick();
}

bool BattlePassUIWindow::HidePopup() {
  const auto shown = std::ranges::find_if(_popups, [](const auto& popup) { return popup->IsShown(); });
  // OnBackClick relies on this result to decide whether the window itself should close. The
  // popup's hiding isn't waited for.
  if (shown == _popups.end()) return false;
  (*shown)->Hide().Forget();
  return true;
}

void BattlePassUIWindow::ShowRules() { _battlePassRulesPopup->ShowPage(_tabController->CurrentTabName()); }
void BattlePassUIWindow::AskToRestart() { _battlePassRestartPopup->Show().Forget(); }
void BattlePassUIWindow::AskToBuyLevel() { _battlePassBuyLevelPopup->Show().Forget(); }
void BattlePassUIWindow::AskToSkip(const std::string& questId) { _battlePassSkipDailyQuestPopup->ShowFor(questId); }
void BattlePassUIWindow::BuyLevel() { _rewardsWidget->BuyLevelAsync().Forget(); }
void BattlePassUIWindow::SkipQuest(const std::string& questId, bool isFree) {
  _dailyQuestsWidget->SkipQuestClickAsync(questId, isFree).Forget();
}

}  // namespace game::battle_pass
