/*
 * Runs the page of daily quests: rows with their buttons, crate slots and the countdown to the
 * next quests. UpdateScreen rebuilds rows and slots from the profile when the page opens, when the
 * profile changes or when the quests are renewed. Collecting and skipping send a request and
 * change no row themselves, as the changed profile brings the next rebuild. Meanwhile OnFrame asks
 * from time to time whether new quests are due. A row's skip button only raises an event;
 * SkipQuestClickAsync does the skipping, after an ad unless told otherwise.
 */
#include <utility>

#include "features/quests/quest_pages.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "services/ads/ads_manager.h"
#include "ui/items/item_facts.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/reward_states.h"

namespace game::quests {
namespace {

using protomodel::quest::QuestState;
using protomodel::quest::RewardState;

constexpr auto kSkipAd = "dailyQuest_refresh";
constexpr auto kCollectSound = "event:/UI/MissionComplete";

const LoggerOf<UIBattlePassDailyQuestsWidget> s_log;

bool IsSubscriptionActive() {
  return MetaServer::Profile()->GetSubscriptionStatus(protomodel::SynchronizedNow(), false);
}

// Doesn't give Locked; ModelOf sets that, as it depends on the player too.
QuestRowState StateOf(QuestState state) {
  switch (state) {
    case QuestState::Completed: return QuestRowState::Ready;
    case QuestState::RewardCollected: return QuestRowState::Collected;
    default: return QuestRowState::InProgress;
  }
}

}  // namespace

void ChestSlot::Visit(Fields& fields) {
  fields("_collectButton", _collectButton);
  fields("_picture", _picture);
  fields("_amount", _amount);
  fields("_readyCollectState", _readyCollectState);
  fields("_collectedState", _collectedState);
  fields("_progressBlocks", _progressBlocks);
  fields("_filled", _filled);
  fields("_latest", _latest);
  fields("_empty", _empty);
}

// Needs an index below the number of crates in the config, which UpdateScreen checks.
void ChestSlot::Init(int rewardIndex) {
  _rewardIndex = rewardIndex;
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& chests = config->dailyQuestSessionReward;
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  const auto& chest = *chests[static_cast<std::size_t>(rewardIndex)];
  const int from = rewardIndex > 0 ? chests[static_cast<std::size_t>(rewardIndex) - 1]->completedQuestsNumber : 0;
  for (int i = 0; const auto& block : _progressBlocks) {
    // Blocks stand for quests counted from 0 over the whole session. With crates at 3 and 5, the
    // second slot begins at 3 and shows up to two blocks; with 4 quests done the latest is 3, so
    // its first block gets _latest and the other _empty. With none done the latest is -1, and the
    // blocks all get _empty.
    const int quest = from + i++;
    block->SetActive(quest < chest.completedQuestsNumber);
    const int latest = session.GetCompletedQuestsCount() - 1;
    block->GetComponent<Image>()->SetColor(quest < latest ? _filled : quest == latest ? _latest : _empty);
  }
  const auto state = session.GetRewardStateByIndex(rewardIndex, *config);
  SetVisible(_readyCollectState, state == RewardState::ReadyToTake);
  SetVisible(_collectedState, state == RewardState::Taken);
  _collectButton->SetInteractable(state == RewardState::ReadyToTake);
  const auto reward = FirstItemOf(chest.rewardItemId);
  if (!reward) return;
  _picture->Init(reward, -1).Forget();
  SetText(_amount, reward->Amount);
}

Task<> ChestSlot::CollectChest() {
  const auto [isTaken, items] =
      co_await AwaitAnswer([this] { return MetaServer::TakeDailyQuestLootboxByIndex(_rewardIndex); });
  if (!isTaken) co_return;
  GlobalServices::Get<IRewardsDisplayer>()->Show({.addedItems = items, .obtainSource = ObtainSource::Donate}, true);
}

void UIBattlePassDailyQuestsWidget::Visit(Fields& fields) {
  fields("_dailyQuestsContent", _dailyQuestsContent);
  fields("_chestBar", _chestBar);
  fields("_emptyNote", _emptyNote);
  fields("_scrollRect", _scrollRect);
  fields("_questItemLocalPool", _questItemLocalPool);
  fields("_chests", _chests);
  fields("_timerText", _timerText);
  fields("_progressText", _progressText);
  fields("_updateTime", _updateTime);
}

void UIBattlePassDailyQuestsWidget::OnWake() {
  _onProfile = FollowProfile(this, [this] {
    // A hidden page skips the work, as OnEnable rebuilds it anyway.
    if (IsActiveAndEnabled()) UpdateScreen();
  });
  MetaServer::Subscribe<DailyQuestRefreshedEvent>(this, [this](const auto&) {
    if (IsActiveAndEnabled()) UpdateScreen();
  });
}

void UIBattlePassDailyQuestsWidget::OnEnable() {
  UpdateScreen();
  _scrollRect->SetVerticalNormalizedPosition(1);
  // Makes the next frame ask for new quests and show the countdown without waiting for
  // _updateTime.
  _timeForUpdate = 0;
}

// Done on leaving and not on opening, so that the marks of new quests stay while the page is open.
void UIBattlePassDailyQuestsWidget::OnDisable() { MetaServer::MarkAllDailyQuestsAsOld().Forget(); }

void UIBattlePassDailyQuestsWidget::OnFrame() {
  _timeForUpdate -= GameTime::Delta();
  if (_timeForUpdate <= 0) CheckRefresh().Forget();
}

Task<> UIBattlePassDailyQuestsWidget::CheckRefresh() {
  // The time stays at or below 0 until the answer is here, so OnFrame calls this in each frame;
  // only the call that holds the turn goes on.
  const auto turn = _refresh.TryEnter();
  if (!turn) co_return;
  const int seconds = co_await DailyQuestController::TryRefreshDailyQuests();
  _timeForUpdate = _updateTime;
  if (!DestroyToken().IsCancelled()) ShowTimer(seconds);
}

void UIBattlePassDailyQuestsWidget::ShowTimer(int seconds) {
  _timerText->SetText(TranslateWith("DailyQuests/NEW_IN", GetCountdown(std::chrono::seconds(seconds))));
}

void UIBattlePassDailyQuestsWidget::UpdateScreen() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  _questItemLocalPool->ReleaseMany(_rows);
  for (const auto& id : DailyQuestSorter::SortQuests(session, *config)) {
    _rows.push_back(_questItemLocalPool->GetOrCreate(_dailyQuestsContent));
    _rows.back()->Show(ModelOf(id));
  }
  // Back to the top only for a new set of quests; a rebuild for mere progress leaves the player's
  // place in the list.
  if (std::exchange(_day, session.startTime) != session.startTime) _scrollRect->SetVerticalNormalizedPosition(1);
  SetVisible(_chestBar, !_rows.empty());
  SetVisible(_emptyNote, _rows.empty());

  const auto chestCount = config->dailyQuestSessionReward.size();
  // With 5 crates and 4 places the last crate is logged and not shown; with fewer crates the spare
  // places are hidden.
  if (chestCount > _chests.size()) s_log.Error("There are only {0} places for daily chests", _chests.size());
  for (std::size_t i = 0; i < _chests.size(); ++i) {
    SetVisible(_chests[i], i < chestCount);
    if (i < chestCount) _chests[i]->Init(static_cast<int>(i));
  }
  _progressText->SetText(Format("{0} / {1}", session.GetCompletedQuestsCount(), session.quests.size()));
}

// The id must be in both the config and the session, as those from SortQuests are.
QuestRowModel UIBattlePassDailyQuestsWidget::ModelOf(const std::string& id) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& quest = *config->dailyQuests.At(id);
  const auto& session = *profile->dailyQuestsSession;
  const auto [progress, need] = session.GetQuestProgress(id, *config);
  const bool isSubscriber = IsSubscriptionActive();
  auto state = StateOf(session.GetQuestState(id, *config));
  // The subscribers' quests are seen by everybody, and paid to subscribers alone.
  if (state == QuestRowState::Ready && !session.IsQuestReadyToTakeReward(id, *profile, *config))
    state = QuestRowState::Locked;
  // A quest without a description borrows that of its first step, if it has one. The handler
  // copies the id, as it is called after the loop's string has gone.
  QuestRowModel model{.questId = id,
                      .title = quest.title,
                      .description = quest.description.empty() && !quest.steps.empty()
                                         ? quest.steps.begin()->second->description
                                         : quest.description,
                      .icon = quest.icon,
                      .progress = progress,
                      .need = need,
                      .reward = ShownReward::Of(session.quests.At(id)->reward),
                      .state = state,
                      .isNew = session.IsQuestNew(id),
                      .isPremium = quest.IsSubscription(),
                      .onCollect = [this, id] { return Collect(id); }};
  // For a subscriber the offer doesn't hang on _adEnabled. Where the test fails, onSkip is left
  // unset.
  if ((isSubscriber || _adEnabled) && session.CanBeSkipped(id, isSubscriber, *config))
    model.onSkip = [this, id] { SkipQuestClicked.Raise(id); };
  return model;
}

// The id is taken by value, as the task may outlive the caller's string while it waits. The sound
// comes only if the request has worked.
Task<> UIBattlePassDailyQuestsWidget::Collect(std::string id) {
  if (!HasWorked(co_await AwaitAnswer([&] { return MetaServer::TakeDailyQuestReward(id); }))) co_return;
  Sound::PlayOneShot(kCollectSound);
}

Task<> UIBattlePassDailyQuestsWidget::SkipQuestClickAsync(std::string dailyQuestId, bool adsFree) {
  // A second press while the ad or the request runs is dropped.
  const auto turn = _skip.TryEnter();
  if (!turn) co_return;
  // The ad isn't shown for a quest that can't be skipped any more.
  const auto profile = MetaServer::Profile();
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  const auto config = MetaServer::Config();
  if (!session.quests.Find(dailyQuestId) || session.GetQuestState(dailyQuestId, *config) != QuestState::InProgress ||
      !session.CanBeSkipped(dailyQuestId, IsSubscriptionActive(), *config))
    co_return;
  // The ad comes before the request: if it gives false, nothing is skipped.
  if (!adsFree && !co_await WatchAdToSkip(dailyQuestId)) co_return;
  co_await AwaitAnswer([&] { return MetaServer::SkipDailyQuest(dailyQuestId); });
}

Task<bool> UIBattlePassDailyQuestsWidget::WatchAdToSkip(std::string dailyQuestId) {
  const auto ad = MetaServer::Config()->ads.Get(kSkipAd).Hold();
  if (!ad) {
    TellOfFailure(SomethingWentWrongSeverity::AdConfigNotExist);
    co_return false;
  }
  // While at least 1 ms is left for this placement, no ad is shown and the quest stays as it is.
  if (MetaServer::Profile()->GetTimeLeftMilli(kSkipAd) >= 1) co_return false;
  const WatchAdParams params{
      .placementId = ad->mediationAdsPlacement, .adType = ad->adsType, .analyticParams = {{"questId", dailyQuestId}}};
  co_return co_await AwaitAnswer([&] { return GlobalServices::Get<IAdsManager>()->Show(params); },
                                 SomethingWentWrongSeverity::FailedResultOfShowingAds);
}

}  // namespace game::quests
