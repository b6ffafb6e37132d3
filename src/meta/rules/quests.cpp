/*
 * Moves the steps of quests by reports and fits stored quests to a changed configuration. A
 * NeedReport stands for a single event, a finished match or the profile's state, and decides per
 * need whether it has a count for it. Quests::Advance asks it for each step of the incomplete
 * quests, stores the result in the step's param and then works out isComplete. FollowConfig
 * rebuilds the steps separately and leaves isComplete as it was.
 */
#include "meta/rules/quests.h"

#include <algorithm>
#include <array>

#include "meta/rules/item_effects.h"
#include "meta/rules/lists.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/marathon.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quest_config.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/quest/quest_step_progression.h"

namespace game {
namespace {

using protomodel::quest::NeedConfig;
using protomodel::quest::NeedType;
using protomodel::quest::QuestStepProgression;

// A match's report is counted just for these types. A need of another type ignores it, even if
// ServerNeedChecker could count it.
constexpr std::array kEndMatchEvents = {
    NeedType::SquadCreated,
    NeedType::SquadDestroyed,
    NeedType::BuildingBuilt,
    NeedType::BuildingDestroyed,
    NeedType::SpendAmmo,
    NeedType::SpendSupply,
    NeedType::ChangeSpecialization,
    NeedType::CaptureResourcePack,
    NeedType::CoverDestroyed,
    NeedType::TookVictoryPoints,
    NeedType::MakeDamage,
    NeedType::ResourcePointCaptured,
    NeedType::StrategicPointCaptured,
    NeedType::RestoredHealth,
    NeedType::WonWithCards,
    NeedType::WonBattle,
    NeedType::RankUpMax,
    NeedType::MadeActionInBattle,
    NeedType::WonWithCondition,
    NeedType::SkillActivated,
    NeedType::FirstBloodAchieved,
    NeedType::UnitBecameMVP,
};

void AdvanceStep(QuestStepProgression& step, const NeedReport& report, const Profile& profile, const Config& config) {
  const auto& need = config.needs.Get(config.questSteps.Get(step.stepId).OrEmpty().needId);
  // A step whose need isn't configured, or that the report doesn't concern, keeps its param.
  const auto count = need ? report.Count(*need, profile, config) : std::nullopt;
  if (!count) return;
  // Adding in 64 bits keeps the sum from overflowing before it is capped. With a need of 30, two
  // reports of 20 give 20 and then 30, not 40. A count that doesn't accumulate replaces the param,
  // so progress can also fall, as with a rating.
  const auto progress = std::int64_t{count->value} + (count->accumulate ? step.param : 0);
  step.param = static_cast<int>(std::min<std::int64_t>(progress, need->value));
}

// The need may have grown since.
void Finish(QuestStepProgression& step, const Config& config) {
  const auto& need = config.needs.Get(config.questSteps.Get(step.stepId).OrEmpty().needId);
  if (need && !need->CompareValue(step.param)) step.param = need->value;
}

// The quests that the pass's screen shows: those for some week.
struct WeeklyQuests {
  const Config& config;

  // Either list being empty counts as a mistake in the configuration, and Follow then leaves the
  // weeks alone.
  bool empty() const { return config.quests.empty() || config.weeklyQuests.empty(); }
  const protomodel::Part<protomodel::quest::QuestConfig>& Get(std::string_view id) const {
    // The weekly list has to be searched, because config.quests also holds the marathon's quests.
    const bool isListed =
        std::ranges::any_of(config.weeklyQuests, [&](const auto& weekly) { return weekly->questId == id; });
    return config.quests.Get(isListed ? id : "");
  }
};

// A configuration that has lost all its quests is a mistake, which must cost nobody his progress. Where no screen shows
// a quest that is gone, `taken` gets the completed ones, and what they have earned is paid.
template <class Section>
void Follow(const Section& section, Quests::Progressions& quests, std::vector<protomodel::String>* taken,
            Profile& profile, const Config& config) {
  if (section.empty()) return;
  // Quests are removed after the loop, since removing them within it would disturb the iteration.
  std::vector<std::string> gone;
  for (auto& [id, quest] : quests) {
    const auto& current = section.Get(id);
    if (!current) {
      gone.emplace_back(id);
      continue;
    }
    // Just the steps of this temporary quest are used. Starting from fresh ones drops those no
    // longer configured and adds new ones at 0.
    auto steps = Quests::CreateProgression(id, "", current->steps, false).steps;
    for (auto& [stepId, step] : steps) {
      if (const auto* const former = quest->steps.Find(stepId)) step = *former;
      // A completed quest whose need grew from 5 to 9 gets a param of 9, so that its steps agree
      // with isComplete again.
      if (quest->isComplete) Finish(*step, config);
    }
    quest->steps = std::move(steps);
  }
  for (const auto& id : gone) {
    // A completed quest stays in the map even when it is gone from the configuration. AddOnce
    // records its id before the payment, so following the same configuration again doesn't pay
    // twice.
    if (const auto& quest = *quests.At(id); !quest.isComplete)
      quests.Remove(id);
    else if (taken && AddOnce(id, *taken))
      GrantItems(quest.reward, profile, config);
  }
}

}  // namespace

NeedReport NeedReport::OfEvent(NeedType type, NeedParameter parameter) { return {type, std::move(parameter)}; }

NeedReport NeedReport::OfMatch(const protomodel::requests::MatchStatistics& statistics,
                               const protomodel::requests::MatchState& state) {
  return {std::nullopt, MatchContext{statistics, state}};
}

// Without a type and without a MatchContext, Count takes the report for the profile's.
NeedReport NeedReport::OfProfile() { return {std::nullopt, {}}; }

// Tells the three kinds of report apart by _type and _parameter. An event needs the very type of
// the need, a match needs a type from kEndMatchEvents, and the profile answers for its own two
// types.
std::optional<NeedCount> NeedReport::Count(const NeedConfig& need, const Profile& profile, const Config& config) const {
  const auto type = static_cast<NeedType>(need.needType);
  if (!_type && !std::holds_alternative<MatchContext>(_parameter)) {
    // The profile doesn't tell of a league's reward unless the need names it: such a step keeps what it has.
    const bool asksForAnyReward = type == NeedType::LeagueRewardReceived && need.valueString.empty();
    if (!Quests::IsProfileStateNeed(type) || asksForAnyReward) return std::nullopt;
    // The profile tells the whole state and not a change, so the value replaces the step's
    // progress.
    return NeedCount{.value = ServerNeedChecker::CheckProfileNeed(need, profile), .accumulate = false};
  }
  if (_type ? type != *_type : !Quests::IsEndMatchEvent(type)) return std::nullopt;
  return ServerNeedChecker::CheckNeed(need, _parameter, profile, config);
}

bool Quests::IsEndMatchEvent(NeedType type) { return IsListed(type, kEndMatchEvents); }

bool Quests::IsProfileStateNeed(NeedType type) {
  return type == NeedType::LeagueRewardReceived || type == NeedType::RatingGreaterOrEquals;
}

QuestStepProgression Quests::CreateStepProgression(std::string_view stepId) {
  QuestStepProgression step;
  step.stepId = stepId;
  return step;
}

Quests::Progression Quests::CreateProgression(std::string_view questId, std::string_view reward, const Steps& steps,
                                              bool isNew) {
  Progression quest;
  quest.questId = questId;
  quest.reward = reward;
  quest.isNew = isNew;
  for (const auto& [stepId, step] : steps) quest.steps.Set(stepId, CreateStepProgression(stepId));
  return quest;
}

bool Quests::IsCompleted(const Progression& quest, const Config& config) {
  // A quest without steps counts as completed, so the first report that reaches it completes it.
  return std::ranges::all_of(quest.steps, [&](const auto& step) { return step.second->IsStepCompleted(config); });
}

void Quests::FollowConfig(Profile& profile, const Config& config) {
  if (profile.dailyQuestsSession) {
    auto& session = *profile.dailyQuestsSession;
    // Passing takenRewardQuests lets a completed quest that is gone be paid and marked as taken in
    // one go. Weeks do the same with completedQuests.
    Follow(config.dailyQuests, session.quests, &session.takenRewardQuests, profile, config);
  }
  // A season that is configured no longer may come back, and its quests with it.
  if (profile.battlePass && config.battlePasses.Find(profile.battlePass->id))
    for (auto& [index, week] : profile.battlePass->weeks)
      Follow(WeeklyQuests{config}, week->quests, &week->completedQuests, profile, config);
  // Without a list of taken quests, Follow keeps the completed ones unpaid, and their rewards stay
  // in the day to be taken.
  if (profile.marathon)
    for (auto& [index, day] : profile.marathon->days) Follow(config.quests, day->quests, nullptr, profile, config);
}

void Quests::Advance(Progressions& quests, const NeedReport& report, const Profile& profile, const Config& config) {
  for (auto& [id, quest] : quests) {
    // A completed quest is frozen: a rating that falls later can't undo it.
    if (quest->isComplete) continue;
    for (auto& [stepId, step] : quest->steps) AdvanceStep(*step, report, profile, config);
    quest->isComplete = IsCompleted(*quest, config);
  }
}

}  // namespace game
