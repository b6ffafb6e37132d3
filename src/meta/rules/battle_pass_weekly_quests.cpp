// The weekly quests of BattlePassOps.
#include <algorithm>
#include <map>
#include <ranges>

#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_refresh.h"
#include "meta/rules/item_effects.h"
#include "meta/rules/lists.h"
#include "platform/core/random.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/quest_step_progression.h"

namespace game {
namespace {

using protomodel::SynchronizedNow;
using protomodel::battlepass::BattlePass;
using protomodel::battlepass::Week;
using protomodel::quest::WeeklyQuestConfig;
using protomodel::rpc::TakeWeeklyQuestRewardResponse;
using Candidates = std::vector<const WeeklyQuestConfig*>;
using Season = BattlePassOps::Season;

// A week is a fixed seven days, so week boundaries keep their distance from the season's first
// midnight.
constexpr std::int64_t kWeek = 7 * protomodel::kDay;
// As a passWeekIndex this leaves the week open: GenerateWeeksQuests draws one for the quest.
constexpr int kAnyWeek = -1;

const LoggerOf<BattlePassOps> s_log;

// A season with a family takes its quests by family alone, so seasons of one family share them.
// The season's own id counts only where it has no family.
bool BelongsTo(const Season& season, const WeeklyQuestConfig& quest) {
  return season.family.empty() ? quest.passId == season.id : quest.passFamily == season.family;
}

bool MayBeIn(const Season& season, int week, const WeeklyQuestConfig& quest) {
  return BelongsTo(season, quest) && (quest.passWeekIndex == kAnyWeek || quest.passWeekIndex == week);
}

// The time of day at which the season starts is dropped: week 0 begins at MidnightOf(startTime),
// week 2 exactly 14 days after that.
std::int64_t StartOf(const Season& season, int week) { return MidnightOf(season.startTime) + week * kWeek; }

// Progress is the sum over the steps, so one step with progress is enough. A quest that the week
// doesn't have gives no steps, a sum of 0 and false. A completed quest whose reward is still
// unclaimed counts as begun, which keeps it through a new generation.
bool IsBegunAndNotCashed(std::string_view questId, const Week& week) {
  std::int64_t progress = 0;
  for (const auto& [id, step] : week.quests.Get(questId).OrEmpty().steps) progress += step->param;
  return progress != 0 && !IsListed(questId, week.completedQuests);
}

// Parameters for the generation of one week.
struct GenerateParams {
  const Config& config;
  const Season& passConfig;
  // Holds both tracks; GenerateQuests filters a copy for the one it fills.
  const Candidates& candidates;
  const Week& formerWeek;  // its begun quests stay
  int weekIdx;
};

// Mandatory quests come first, in their order. The others are drawn.
Candidates Choose(const Candidates& candidates, std::ptrdiff_t count) {
  Candidates chosen;
  Candidates pool;
  // Once enough mandatory quests are found, the rest is skipped, later mandatory ones too. With a
  // count of 3, two mandatory and five other quests, both mandatory ones are taken and one of the
  // five is drawn. A count of 0 or less chooses nothing.
  for (const auto* const quest : candidates)
    if (std::ssize(chosen) < count) (quest->isMandatory ? chosen : pool).push_back(quest);
  while (std::ssize(chosen) < count && !pool.empty()) {
    // The index must stay below size(), so this relies on Between leaving out its upper bound.
    const auto drawn = pool.begin() + Random::Between(0, static_cast<int>(pool.size()));
    chosen.push_back(*drawn);
    // Taken out so that it can't be drawn twice. When the pool runs dry, the result is shorter
    // than count.
    pool.erase(drawn);
  }
  return chosen;
}

// Adds the quests of the free or of the premium track to the week.
BattlePassOps::Error GenerateQuests(const GenerateParams& params, int count, bool premium, Week& week) {
  // Begun quests of the former week are carried over with their progress. The search goes through
  // the config, since track and week are known only there; a begun quest that is no longer
  // configured is therefore not kept. At() finds its entry because IsBegunAndNotCashed has already
  // seen progress in it.
  Quests::Progressions kept;
  for (const auto& quest : params.config.weeklyQuests)
    if (quest->premium == premium && MayBeIn(params.passConfig, params.weekIdx, *quest) &&
        IsBegunAndNotCashed(quest->questId, params.formerWeek))
      kept.Set(quest->questId, params.formerWeek.quests.At(quest->questId));
  for (const auto& [id, quest] : kept) week.quests.Set(id, quest);

  auto candidates = params.candidates;
  // A kept quest with a fixed week is still among the candidates. Left there, it could be chosen
  // again and its progress overwritten.
  std::erase_if(candidates, [&](const auto* quest) { return quest->premium != premium || kept.Find(quest->questId); });
  // Kept quests use up places: with a count of 5 and 2 kept, 3 are chosen. If more are kept than
  // count, the difference is negative and none is added.
  for (const auto* const quest : Choose(candidates, count - std::ssize(kept))) {
    const auto& questConfig = params.config.quests.Get(quest->questId);
    // The week may be partly filled by now; GenerateWeeksQuests discards it along with the others.
    if (!questConfig) return Format("quest config not found ({0})", quest->questId);
    week.quests.Set(quest->questId, Quests::CreateProgression(quest->questId, quest->reward, questConfig->steps, true));
  }
  return std::nullopt;
}

// The id alone doesn't settle the track, as seasons share quests; the entry must fit this season
// and week. Without such an entry the quest counts as free.
bool IsPremium(std::string_view questId, const Season& season, int week, const Config& config) {
  const auto quest = std::ranges::find_if(
      config.weeklyQuests, [&](const auto& one) { return one->questId == questId && MayBeIn(season, week, *one); });
  return quest != config.weeklyQuests.end() && (*quest)->premium;
}

}  // namespace

// Counts whole weeks between two midnights: 13 days after the first one gives 13 / 7 = 1, 14 days
// give 2. The index isn't capped at the season's questWeeks. An unknown pass gives -1, which lies
// below each week's index, so callers that compare with it pass over all weeks.
int BattlePassOps::CurrentWeekIndex(std::string_view passId, const Config& config) {
  const auto& season = config.battlePasses.Get(passId);
  return season ? static_cast<int>((MidnightOf(SynchronizedNow()) - StartOf(*season, 0)) / kWeek) : -1;
}

// Looks at the time only. Whether the pass has a week with this index has to be checked apart, as
// GetQuestReward does.
bool BattlePassOps::IsWeekAvailable(const Season& season, int week) {
  return SynchronizedNow() >= StartOf(season, week);
}

// Uses the same StartOf as IsWeekAvailable, so the unlock time and the check can't drift apart.
DateTime BattlePassOps::GetWeekUnlockTime(const Season& season, int week) {
  return FromEpochMilli(protomodel::InCalendar(StartOf(season, week)));
}

// First deals the season's quests out to weeks, then fills each week, the free track before the
// premium one. The given pass isn't changed; storing the result is up to the caller. With hard
// set, former progress is ignored and nothing is kept.
BattlePassOps::GeneratedWeeks BattlePassOps::GenerateWeeksQuests(const Config& config, const Season& season,
                                                                 const BattlePass& pass, bool hard) {
  if (season.questWeeks < 1) return {};
  // A quest for any week that has been begun stays in its own.
  const auto isKept = [&](const WeeklyQuestConfig& quest) {
    // Only quests without a fixed week need this: they could be drawn into another week and then
    // stand in two. GenerateQuests puts them back from their former week.
    return !hard && quest.passWeekIndex == kAnyWeek && std::ranges::any_of(pass.weeks, [&](const auto& former) {
      // Weeks beyond the season's length aren't generated, so a quest begun there would be lost if
      // it were held back from the draw.
      return former.first < season.questWeeks && IsBegunAndNotCashed(quest.questId, *former.second);
    });
  };
  std::map<int, Candidates> byWeek;
  for (const auto& quest : config.weeklyQuests) {
    if (!BelongsTo(season, *quest) || isKept(*quest)) continue;
    // The week is drawn once per quest, so it is a candidate in a single week: with 4 weeks, one
    // of 0 to 3. A fixed index outside the season is collected too, but the loop below doesn't
    // reach it.
    const int week = quest->passWeekIndex == kAnyWeek ? Random::Between(0, season.questWeeks) : quest->passWeekIndex;
    byWeek[week].push_back(&*quest);
  }
  const Week noWeek;
  Weeks weeks;
  for (int index = 0; index < season.questWeeks; ++index) {
    const GenerateParams params{config, season, byWeek[index], hard ? noWeek : pass.weeks.Get(index).OrEmpty(), index};
    auto& week = weeks[index].Set();
    auto error = GenerateQuests(params, season.questsPerWeek, false, week);
    if (!error) error = GenerateQuests(params, season.premiumQuestsPerWeek, true, week);
    // One failed week fails the whole call: the result carries the error and no weeks.
    if (error)
      return {.error = Format("unable to generate week {0} quests for pass ID \"{1}\": {2}", index, season.id, *error)};
  }
  return {.weeks = std::move(weeks)};
}

// Gives the active season's pass the weeks it lacks, for instance when quests were configured
// after the pass was stored. Weeks that already show a configured quest are left alone.
void BattlePassOps::FollowWeeks(Profile& profile, const Config& config) {
  const auto& season = config.battlePasses.Get(profile.battlePass.OrEmpty().id);
  if (!season || !IsActive(*season)) return;
  const auto& present = profile.battlePass->weeks;
  // Those that are configured no longer are paid, and shown nowhere.
  const auto isShown = [&](const auto& quest) {
    return std::ranges::any_of(config.weeklyQuests, [&](const auto& one) { return one->questId == quest.first; });
  };
  const auto hasQuests = [&](int week) { return std::ranges::any_of(present.Get(week).OrEmpty().quests, isShown); };
  // iota must not get an end below its start, hence the max for a negative questWeeks.
  const auto all = std::views::iota(0, std::max(season->questWeeks, 0));
  if (std::ranges::all_of(all, hasQuests)) return;
  // Where quests may be in any week, some have none.
  const auto isForAnyWeek = [&](const auto& quest) {
    return BelongsTo(*season, *quest) && quest->passWeekIndex == kAnyWeek;
  };
  // An empty week can then be the plain outcome of the draw. Drawing again could put a quest into
  // a second week.
  if (std::ranges::any_of(all, hasQuests) && std::ranges::any_of(config.weeklyQuests, isForAnyWeek)) return;
  // Generated from an empty pass, so every week comes out fresh; the loop then picks the ones to
  // store.
  auto [weeks, error] = GenerateWeeksQuests(config, *season, {}, true);
  if (error) return s_log.Error("BattlePassOps.FollowWeeks: {0}", *error);
  for (auto& [index, week] : weeks) {
    // An empty generated week is stored only where the pass has no entry for that index, so it
    // can't wipe out an existing one.
    if (hasQuests(index) || (week->quests.empty() && present.Find(index))) continue;
    // Set below replaces the stored week as a whole, so this list has to be carried over first.
    week->completedQuests = present.Get(index).OrEmpty().completedQuests;  // They may come back, and are paid once.
    profile.battlePass->weeks.Set(index, *week);
  }
}

// The checks run from the season down to the track, and the first that fails decides the result
// before anything is granted. completedQuests is only read here: the entry that makes a second
// call end in AlreadyTaken has to be made by the caller.
BattlePassOps::Reward<TakeWeeklyQuestRewardResponse> BattlePassOps::GetQuestReward(Profile& profile,
                                                                                   const Config& config, int week,
                                                                                   std::string_view questId) {
  using Result = TakeWeeklyQuestRewardResponse::Result;
  const auto refuse = [](Result result, std::string_view reason, const auto& subject) {
    s_log.Error("BattlePassOps.GetQuestReward: {0}", Format(reason, subject));
    return Reward<TakeWeeklyQuestRewardResponse>{{}, result};
  };
  const auto* const season = FindSeason(profile, config, "GetQuestReward");
  if (!season) return {{}, Result::Failed};
  if (!IsWeekAvailable(*season, week)) return refuse(Result::WeekUnavailable, "week {0} is not available", week);
  const auto& quests = profile.battlePass->weeks.Get(week);
  if (!quests) return refuse(Result::WeekUnavailable, "no week with index {0}", week);
  // Comes before the lookup of the quest: FollowWeeks can replace a week's quests but keeps this
  // list, so a paid quest that is gone still answers AlreadyTaken, not NoSuchQuest.
  if (IsListed(questId, quests->completedQuests)) return refuse(Result::AlreadyTaken, "already taken \"{0}\"", questId);
  const auto& quest = quests->quests.Get(questId);
  if (!quest) return refuse(Result::NoSuchQuest, "no such quest \"{0}\"", questId);
  if (!quest->isComplete) return refuse(Result::QuestIncomplete, "not completed \"{0}\"", questId);
  if (!profile.battlePass->purchased && IsPremium(questId, *season, week, config))
    return refuse(Result::PremiumLocked, "premium quest not available \"{0}\"", questId);
  return {GrantItems(quest->reward, profile, config), Result::Success};
}

std::shared_ptr<const WeeklyQuestConfig> BattlePassOps::GetWeeklyQuestConfig(const Profile& profile,
                                                                             const Config& config, int week,
                                                                             std::string_view questId) {
  const auto* const season = FindSeason(profile, config, "GetQuestConfig");
  if (!season) return nullptr;
  const auto& quests = profile.battlePass->weeks.Get(week);
  if (!quests) {
    s_log.Error("BattlePassOps.GetQuestConfig: no week with index {0}", week);
  } else if (!quests->quests.Find(questId)) {
    s_log.Error("BattlePassOps.GetQuestConfig: no such quest \"{0}\"", questId);
  } else {
    // Seasons share quests, each with a reward and a track of its own.
    std::shared_ptr<const WeeklyQuestConfig> other;
    for (const auto& quest : config.weeklyQuests) {
      if (quest->questId != questId) continue;
      // The entry for this season and week wins. Failing that, the first one with the same id is
      // returned, and null if there is none.
      if (MayBeIn(*season, week, *quest)) return quest.Hold();
      if (!other) other = quest.Hold();
    }
    return other;
  }
  return nullptr;
}

void BattlePassOps::MarkWeeklyQuestsAsOld(Profile& profile, const Config& config) {
  if (!profile.battlePass) return s_log.Error("{0}.{1}: BattlePass is nil", "BattlePassOps", "MarkWeeklyQuestsAsOld");
  const auto* const season = FindSeason(profile, config, "MarkWeeklyQuestsAsOld");
  if (!season) return;
  // Weeks that haven't opened are passed over, so their quests are still new when they unlock.
  for (auto& [index, week] : profile.battlePass->weeks)
    if (IsWeekAvailable(*season, index))
      for (auto& [id, quest] : week->quests) quest->isNew = false;
}

// Counts completed, unpaid quests in the weeks up to the current one. Premium quests count only
// with a purchased pass; a quest without a config counts as free.
int BattlePassOps::GetCurrentNotClaimedWeeklyQuests(const Profile& profile, const Config& config) {
  const auto& pass = profile.battlePass.OrEmpty();
  const int currentWeek = CurrentWeekIndex(pass.id, config);
  int count = 0;
  for (const auto& [index, week] : pass.weeks) {
    if (index > currentWeek) continue;
    for (const auto& [id, quest] : week->quests) {
      if (!quest->isComplete || IsListed(id, week->completedQuests)) continue;
      const auto weekly = GetWeeklyQuestConfig(profile, config, index, id);
      if (pass.purchased || !weekly || !weekly->premium) ++count;
    }
  }
  return count;
}

void BattlePassOps::Advance(const NeedReport& report, Profile& profile, const Config& config) {
  if (!profile.battlePass) return;
  const int currentWeek = CurrentWeekIndex(profile.battlePass->id, config);
  // Earlier weeks advance as well, so their quests can still be finished later. Future weeks
  // gather no progress.
  for (auto& [index, week] : profile.battlePass->weeks)
    if (index <= currentWeek) Quests::Advance(week->quests, report, profile, config);
}

}  // namespace game
