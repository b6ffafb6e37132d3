/*
 * Fills the page of weekly quests: first the quests of all open weeks in one sorted list, then
 * each closed week under a heading with a countdown. UpdateScreen releases the rows and headings
 * and builds them anew from the current profile and config. It runs when the page is enabled, when
 * the profile changes while the page is active, and when OnFrame finds another number of open
 * weeks. Collecting a reward doesn't touch the rows itself; they change with the next rebuild.
 */
#include <algorithm>
#include <tuple>
#include <utility>

#include "features/quests/quest_pages.h"
#include "framework/localisation/localized_time.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/lists.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/popups/await_answer.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game::quests {
namespace {

using protomodel::battlepass::Week;
using protomodel::quest::QuestProgression;

const LoggerOf<UIBattlePassWeeklyQuestWidget> s_log;

struct StepProgress {
  int value = 0;
  int need = 0;
  // Isn't capped, so 5 of 4 gives 1.25. A need of zero counts as no progress, which sorts such a
  // quest among the unfinished ones, although QuestRow draws its bar full.
  float Part() const { return need > 0 ? static_cast<float>(value) / static_cast<float>(need) : 0; }
};

// Weekly quests have one step.
StepProgress ProgressOf(const QuestProgression& quest) {
  if (quest.steps.empty()) return {};
  const auto config = MetaServer::Config();
  const auto& [stepId, step] = *quest.steps.begin();
  // Both lookups fall back to an empty record, so a step or need that the config lacks doesn't
  // stop the page from being built.
  const auto& need = config->needs.Get(config->questSteps.Get(stepId).OrEmpty().needId);
  return {step->param, need.OrEmpty().value};
}

struct WeeklyQuest {
  int week;
  std::string id;
};

// Quests with a waiting reward come first, then the others by how far they are, and last those that are done with.
std::vector<WeeklyQuest> SortQuests(const std::vector<std::pair<int, const Week*>>& weeks) {
  // The tuple's order is the sorting order: group, negated progress, id, week. Ties end at the id
  // and the week, so the order stays the same from one rebuild to the next.
  std::vector<std::tuple<int, float, std::string, int>> all;
  for (const auto& [index, week] : weeks) {
    for (const auto& [id, quest] : week->quests) {
      const float part = ProgressOf(*quest).Part();
      // Completed quests are tested first, since they have usually reached their need too and
      // would otherwise land in group 0. Within group 1 the negated part puts the furthest first:
      // 3 of 4 becomes -0.75 and sorts before 1 of 4 with -0.25. The other groups get 0 and are
      // ordered by id.
      const int group = IsListed(id, week->completedQuests) ? 2 : part >= 1 ? 0 : 1;
      all.emplace_back(group, group == 1 ? -part : 0, id, index);
    }
  }
  std::ranges::sort(all);
  std::vector<WeeklyQuest> sorted;
  for (const auto& [group, part, id, week] : all) sorted.push_back({week, id});
  return sorted;
}

// Counts only weeks that the profile holds, and gives 0 when the pass has no config.
std::ptrdiff_t CountOpenWeeks() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const auto season = BattlePassOps::GetConfig(*MetaServer::Config(), pass.id);
  return season ? std::ranges::count_if(
                      pass.weeks, [&](const auto& week) { return BattlePassOps::IsWeekAvailable(*season, week.first); })
                : 0;
}

}  // namespace

void WeekHeading::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_timer", _timer);
}

void WeekHeading::Show(int week, DateTime unlocksAt) {
  _unlocksAt = unlocksAt;
  // Weeks are counted from 0 in the data and from 1 on the screen, so index 2 is shown as 3.
  _text->SetText(TranslateWith("Battlepass/WEEK", week + 1));
  ShowTimer();
}

void WeekHeading::OnFrame() {
  // Every 30th frame is about twice a second at 60 frames per second, enough for a countdown.
  if (GameTime::FrameCount() % 30 == 0) ShowTimer();
}

void WeekHeading::ShowTimer() {
  const auto left = _unlocksAt - GlobalServices::Get<ITimeService>()->GetCurrentUtcTime();
  // Clamped at zero, because the heading can outlive the moment of unlocking until the page is
  // rebuilt.
  _timer->SetText(TranslateWith("Battlepass/OPENS_IN", GetCountdown(std::max(left, TimeSpan()))));
}

void UIBattlePassWeeklyQuestWidget::Visit(Fields& fields) {
  fields("_weeklyQuestsContent", _weeklyQuestsContent);
  fields("_emptyNote", _emptyNote);
  fields("_scrollRect", _scrollRect);
  fields("_questItemLocalPool", _questItemLocalPool);
  fields("_questSeparatorLocalPool", _questSeparatorLocalPool);
}

void UIBattlePassWeeklyQuestWidget::OnWake() {
  _onProfile = FollowProfile(this, [this] {
    // A hidden page can skip the change, as OnEnable rebuilds it anyway.
    if (IsActiveAndEnabled()) UpdateScreen();
  });
}

void UIBattlePassWeeklyQuestWidget::OnEnable() {
  UpdateScreen();
  _scrollRect->SetVerticalNormalizedPosition(1);
}

// Done on leaving rather than on opening, so the marks of new quests stay visible during the
// visit.
void UIBattlePassWeeklyQuestWidget::OnDisable() { MetaServer::MarkWeeklyQuestsAsOld().Forget(); }

// A week may open while the player looks at it.
void UIBattlePassWeeklyQuestWidget::OnFrame() {
  // The frame test comes first to keep the count off most frames. UpdateScreen stores the new
  // count, so one change causes one rebuild.
  if (GameTime::FrameCount() % 30 == 0 && CountOpenWeeks() != _openWeeks) UpdateScreen();
}

void UIBattlePassWeeklyQuestWidget::UpdateScreen() {
  _openWeeks = CountOpenWeeks();
  _questItemLocalPool->ReleaseMany(_rows);
  _questSeparatorLocalPool->ReleaseMany(_headings);
  AddWeeks();
  const std::string season(MetaServer::Profile()->battlePass.OrEmpty().id);
  // The exchange stores the new season and yields the old one. Only a change of season scrolls to
  // the top; an ordinary profile update leaves the player's position alone.
  if (std::exchange(_season, season) != season) _scrollRect->SetVerticalNormalizedPosition(1);
  SetVisible(_emptyNote, _rows.empty());
}

void UIBattlePassWeeklyQuestWidget::AddWeeks() {
  const auto profile = MetaServer::Profile();
  const auto& pass = profile->battlePass.OrEmpty();
  const auto season = BattlePassOps::GetConfig(*MetaServer::Config(), pass.id);
  if (!season) return;

  // Holds bare pointers into the profile, which the local variable above keeps alive until the
  // rows are built.
  std::vector<std::pair<int, const Week*>> open;
  for (const auto& [index, week] : pass.weeks)
    if (BattlePassOps::IsWeekAvailable(*season, index)) open.emplace_back(index, &*week);
  // Open weeks are mixed without headings, so each quest carries its week's index, which is needed
  // to find its progress and to claim its reward.
  for (const auto& [week, id] : SortQuests(open)) AddQuest(week, id, true);
  for (const auto& [index, week] : pass.weeks) {
    // A closed week without quests gets no heading either.
    if (BattlePassOps::IsWeekAvailable(*season, index) || week->quests.empty()) continue;
    _headings.push_back(_questSeparatorLocalPool->GetOrCreate(_weeklyQuestsContent));
    _headings.back()->Show(index, BattlePassOps::GetWeekUnlockTime(*season, index));
    for (const auto& quest : SortQuests({{index, &*week}})) AddQuest(index, quest.id, false);
  }
}

void UIBattlePassWeeklyQuestWidget::AddQuest(int week, const std::string& questId, bool isOpen) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  // Can be dereferenced without a fallback, because AddWeeks only gets here for a week found in
  // this pass.
  const auto& pass = *profile->battlePass;
  const auto& quest = config->quests.Get(questId);
  const auto weekly = BattlePassOps::GetWeeklyQuestConfig(*profile, *config, week, questId);
  // A quest missing from the config costs only its own row; the others are still added.
  if (!quest || !weekly) return s_log.Error("Quest {0} not found in config", questId);

  const auto& progression = *pass.weeks.At(week)->quests.At(questId);
  const auto progress = ProgressOf(progression);
  // The first match wins, so the order matters. A completed premium quest without the pass is
  // NeedsPass, but if its reward was already taken it stays Collected, and in a closed week it is
  // Locked whatever its progress.
  const auto state = !isOpen                                                   ? QuestRowState::Locked
                     : IsListed(questId, pass.weeks.At(week)->completedQuests) ? QuestRowState::Collected
                     : !progression.isComplete                                 ? QuestRowState::InProgress
                     : weekly->premium && !pass.purchased                      ? QuestRowState::NeedsPass
                                                                               : QuestRowState::Ready;
  // A closed week's quest keeps its texts, but its empty icon makes QuestRow draw the locked
  // picture. Leaving onSkip unset keeps the skip button hidden on this page.
  QuestRowModel model{
      .questId = questId,
      .title = quest->title,
      .description = quest->steps.empty() ? "" : std::string(quest->steps.begin()->second->description),
      .icon = isOpen ? std::string(quest->icon) : "",
      .progress = progress.value,
      .need = progress.need,
      .reward = ShownReward::Of(weekly->reward),
      .state = state,
      .isNew = isOpen && progression.isNew,
      .isPremium = weekly->premium,
      .onCollect = [this, week, questId] { return Collect(week, questId); },
  };
  if (BattlePassOps::IsActive(*config, pass.id))
    model.onBuyPass = [] { GlobalServices::Get<ILegacyStateSwitcher>()->GoToBuyBattlePass("battlePassSeasonQuest"); };
  _rows.push_back(_questItemLocalPool->GetOrCreate(_weeklyQuestsContent));
  _rows.back()->Show(std::move(model));
}

// The id is taken by value, because the coroutine outlives the call that started it. The sound
// waits for an answer with a result, so a failed request stays silent.
Task<> UIBattlePassWeeklyQuestWidget::Collect(int week, std::string questId) {
  const auto taken = co_await AwaitAnswer([=] { return MetaServer::TakeWeeklyQuestReward(week, questId); },
                                          SomethingWentWrongSeverity::TakeWeeklyQuestRewardFail);
  if (taken.result) Sound::PlayOneShot("event:/UI/MissionComplete");
}

}  // namespace game::quests
