/*
 * Shows how far a battle has brought the daily quests: a counter, bars for the crates and a list
 * of quests. The list first lets the backend renew the quests, then takes rows from a pool in
 * sorted order and gives each its progress from the snapshot before the battle, from which its bar
 * grows to the present one. Later profile changes rebuild the list while it is enabled.
 */
#include "features/quests/battle_quests.h"

#include <algorithm>

#include "battle/session/session_context.h"
#include "features/quests/daily_quests.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/tween.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/visual/visual_config.h"

namespace game::quests {
namespace {

using protomodel::quest::QuestState;

constexpr float kFillSeconds = 0.8f;

// Quests that came after the battle's start had none.
float ProgressBeforeBattle(const std::string& questId) {
  const auto before = GlobalServices::Get<session::IProfileSnapshotCreator>()->GetProfileBeforeBattle();
  if (!before) return 0;
  const auto& session = before->dailyQuestsSession.OrEmpty();
  // Another start time means that the snapshot holds another set of quests, whose progress must
  // not count for the same id now. The present profile must have a session here, which the list
  // ensures by stopping early when it has no quests.
  if (session.startTime != MetaServer::Profile()->dailyQuestsSession->startTime) return 0;
  return session.quests.Find(questId) ? session.GetQuestProgression(questId, *MetaServer::Config()) : 0;
}

}  // namespace

void UIDailyQuestsNotificator::OnWake() {
  _onProfile = FollowProfile(this, [this] { UpdateNotificator(); });
  UpdateNotificator();
}

void UIDailyQuestsNotificator::UpdateNotificator() {
  const auto profile = MetaServer::Profile();
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  const int newQuests = session.GetNewQuestsCount();
  _notificator->SetValue(newQuests > 0 ? newQuests
                                       : session.GetReadyToTakeRewardCount(*profile, *MetaServer::Config()));
}

// The crates' numbers count from the session's start, so a bar covers the span since the crate
// before. With crates at 3 and 5 and 4 quests done, the first gets 4 / 3, clamped to 1, and the
// second (4 - 3) / (5 - 3) = 0.5.
void UIDailyQuestChestProgress::SetValue(int completedQuests) {
  const auto& chests = MetaServer::Config()->dailyQuestSessionReward;
  for (int from = 0; std::size_t i : std::views::iota(std::size_t{0}, _sliders.size())) {
    SetVisible(_sliders[i]->GetTransform()->Parent(), i < chests.size());
    if (i >= chests.size()) continue;
    const int to = chests[i]->completedQuestsNumber;
    // At least 1, or two crates with the same number would divide by zero.
    const auto part = static_cast<float>(completedQuests - from) / static_cast<float>(std::max(to - from, 1));
    _sliders[i]->SetFillAmount(std::clamp(part, 0.f, 1.f));
    from = to;
  }
}

void UIDailyQuestItemSimple::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_nameText", _nameText);
  fields("_completedText", _completedText);
  fields("_progressSlider", _progressSlider);
  fields("_progressBeforeSlider", _progressBeforeSlider);
  fields("_readyToCollectState", _readyToCollectState);
  fields("_collectedState", _collectedState);
}

void UIDailyQuestItemSimple::Init(const std::string& questId, float progressBefore) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& session = *profile->dailyQuestsSession;
  // The id must be known to the config, as those from SortQuests are.
  const auto& quest = *config->dailyQuests.At(questId);
  _icon->SetSprite(VisualConfigProvider::DailyQuestResourcesConfig().GetIconResource(quest.icon).icon);
  _nameText->SetText(Translate(quest.title));
  const auto [progress, need] = session.GetQuestProgress(questId, *config);
  // Progress past the goal is cut: 12 of 10 reads 10 / 10.
  _completedText->SetText(Format("{0} / {1}", ToShortString(std::min(progress, need)), ToShortString(need)));

  // Both bars start at the old progress and only one grows, so the other goes on marking where the
  // battle began.
  _progressBeforeSlider->SetFillAmount(progressBefore);
  _progressSlider->SetFillAmount(progressBefore);
  FillTo(_progressSlider, session.GetQuestProgression(questId, *config), kFillSeconds).BindTo(_progressSlider);
  const auto state = session.GetQuestState(questId, *config);
  SetVisible(_readyToCollectState, session.IsQuestReadyToTakeReward(questId, *profile, *config));
  SetVisible(_collectedState, state == QuestState::RewardCollected);
}

// The row goes back to the pool; a tween still running would go on moving the bar under its next
// quest.
void UIDailyQuestItemSimple::OnRelease() { Tween::KillAll(_progressSlider); }

void UIDailyQuestProgressWidget::Visit(Fields& fields) {
  fields("_content", _content);
  fields("_questItemLocalPool", _questItemLocalPool);
  fields("_chestProgress", _chestProgress);
  fields("_emptyQuestsState", _emptyQuestsState);
}

void UIDailyQuestProgressWidget::OnWake() {
  _onProfile = FollowProfile(this, [this] {
    if (IsActiveAndEnabled()) UpdateQuestProgress().Forget();
  });
}

Task<> UIDailyQuestProgressWidget::UpdateQuestProgress() {
  // Taken before the wait, so that afterwards it can be asked without touching a widget that may
  // be gone.
  const auto token = DestroyToken();
  co_await DailyQuestController::TryRefreshDailyQuests();
  if (token.IsCancelled()) co_return;
  const auto profile = MetaServer::Profile();
  const auto& session = profile->dailyQuestsSession.OrEmpty();
  const bool isEmpty = session.quests.empty() || !TutorialController::IsCompleted(simulation::TutorialId::FTUE2, true);
  SetVisible(_emptyQuestsState, isEmpty);
  SetVisible(_chestProgress, !isEmpty);
  // Comes before the early return, so a list that has become empty drops its old rows.
  _questItemLocalPool->ReleaseMany(_currentQuests);
  if (isEmpty) co_return;
  for (const auto& id : DailyQuestSorter::SortQuests(session, *MetaServer::Config())) {
    _currentQuests.push_back(_questItemLocalPool->GetOrCreate(_content));
    _currentQuests.back()->Init(id, ProgressBeforeBattle(id));
  }
  _chestProgress->SetValue(session.GetCompletedQuestsCount());
}

}  // namespace game::quests
