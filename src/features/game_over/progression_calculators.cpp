/*
 * Measures the same things twice, on the profile from before the battle and on the current one,
 * and pairs the results into one Progression for each bar. Both sides use the current config, so
 * they share one scale of goals. CalculateProgressions gathers the bars: the rating is there
 * without conditions, while the others depend on an open feature, on a running season or quests,
 * and on active events. Where a season, a day or an event has changed since the earlier profile,
 * the old side starts at zero instead of carrying over numbers that can't be compared.
 */
#include "features/game_over/progression_calculators.h"

#include <algorithm>

#include "framework/feature_flags/feature_names.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/league_ops.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/events/sprint.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "ui/routes/feature_control.h"
#include "ui/visual/visual_config.h"

namespace game::game_over {
namespace {

using protomodel::config::Config;
using protomodel::events::InGameEvent;
using protomodel::player::Profile;

// Holds references only, so it must not outlive the profiles and the config it was built from.
struct Profiles {
  const Profile& before;
  const Profile& now;
  const Config& config;
};

Progression RatingProgression(const Profiles& profiles) {
  const auto progress = [&](const Profile& profile) -> Progress {
    const int rating = profile.RatingTotalCurrent();
    const int next = profiles.config.GetNextRatingRewardIndex(rating);
    // A negative index means that no reward lies ahead, and the maximum becomes 0, which the bar
    // shows as full.
    return {rating, next < 0 ? 0 : profiles.config.ratingRewards[next]->points};
  };
  const auto& look = VisualConfigProvider::ProgressionViewVisualConfig();
  return {"rating",
          Translate(look.RatingProgressionTitle),
          look.RatingProgressionIcon,
          progress(profiles.before),
          progress(profiles.now),
          LeagueOps::GetAllRatingRewardsAmount(profiles.now, profiles.config)};
}

// For a season or a day that has begun during the battle.
Progress Beginning(const Progress& now) { return {0, now.maximum, now.level}; }

Progression BattlePassProgression(const Profiles& profiles) {
  const auto progress = [&](const Profile& profile) {
    const auto& pass = profile.battlePass.OrEmpty();
    const auto season = BattlePassOps::GetConfig(profiles.config, pass.id);
    // A season that the config doesn't know gives an empty Progress instead of an error.
    return season ? BattlePassProgress(pass, *season) : Progress();
  };
  const auto now = progress(profiles.now);
  // Points of different seasons have nothing in common. In a new season the bar starts at 0 on the
  // current scale and keeps the current level, so the view doesn't take the change of season for a
  // gained level.
  const bool isSameSeason = profiles.before.battlePass.OrEmpty().id == profiles.now.battlePass.OrEmpty().id;
  const auto& look = VisualConfigProvider::ProgressionViewVisualConfig();
  return {"pass",
          Translate(look.BattlePassProgressionTitle),
          look.BattlePassProgressionIcon,
          isSameSeason ? progress(profiles.before) : Beginning(now),
          now,
          BattlePassOps::GetAvailableRewardsCount(profiles.now, profiles.config) +
              BattlePassOps::GetCurrentNotClaimedWeeklyQuests(profiles.now, profiles.config)};
}

// The value is the number of completed quests and the maximum is the number of quests in the
// session, so the bar is full when all are done.
Progression DailyQuestProgression(const Profiles& profiles) {
  const auto progress = [&](const Profile& profile) -> Progress {
    return {DailyQuestOps::GetQuestRewardCount(profile, profiles.config).completed,
            static_cast<int>(profile.dailyQuestsSession.OrEmpty().quests.size())};
  };
  // Everybody can complete the subscribers' quests, but only subscribers can collect their rewards.
  const auto& session = profiles.now.dailyQuestsSession.OrEmpty();
  const auto ready = std::ranges::count_if(session.quests, [&](const auto& quest) {
    return session.IsQuestReadyToTakeReward(quest.first, profiles.now, profiles.config);
  });
  const auto now = progress(profiles.now);
  // The start time tells one day's session from another. If 3 of 4 quests were done yesterday and
  // 1 of 4 today, the bar runs from 0 to 1, not from 3 down to 1.
  const bool isSameDay = profiles.before.dailyQuestsSession.OrEmpty().startTime == session.startTime;
  const auto before = isSameDay ? progress(profiles.before) : Beginning(now);
  const auto title = Translate(VisualConfigProvider::ProgressionViewVisualConfig().DailyQuestProgressionTitle);
  return {"quests", title, nullptr, before, now, static_cast<int>(ready)};
}

Progression SprintProgression(const Profiles& profiles, const InGameEvent& event,
                              const protomodel::events::SprintConfig& sprint) {
  const auto& eventConfig = profiles.config.events.Get(event.id);
  Progression progression{.id = event.id,
                          .title = eventConfig ? Translate(eventConfig->bannerTitle) : "UNKNOWN EVENT",
                          .before = SprintProgress(0, sprint),  // unless it had begun before the battle
                          .now = SprintProgress(event.progress, sprint),
                          .rewardsAmount = event.CalculateAttentionPointsCount(profiles.config, profiles.now)};
  // Both the id and the start time must match, because an event that runs again under the same id
  // starts with new points.
  for (const auto& earlier : profiles.before.eventsCollection.OrEmpty().activeEvents)
    if (earlier->id == event.id && earlier->startTime == event.startTime)
      progression.before = SprintProgress(earlier->progress, sprint);
  return progression;
}

}  // namespace

// Turns the pass's running total into progress within the current level. If block 3 begins at 200
// points and block 4 at 300, then 250 points at level 3 give a floor of 200 and the result {50,
// 100, 3}. Up to level 1 the floor is 0, whatever the config says. After the last block there is
// no next one, and the maximum becomes 0.
Progress BattlePassProgress(const protomodel::battlepass::BattlePass& pass,
                            const protomodel::battlepass::BattlePassConfig& season) {
  const auto& next = season.blocks.Get(pass.level + 1);
  const int floor = pass.level > 1 ? season.blocks.Get(pass.level).OrEmpty().points : 0;
  return {pass.points - floor, next ? next->points - floor : 0, pass.level};
}

Progress SprintProgress(int points, const protomodel::events::SprintConfig& sprint) {
  std::vector<int> thresholds;
  for (const auto& [threshold, reward] : sprint.rewards) thresholds.push_back(threshold);
  // With fewer than two thresholds nothing is left once the first is set aside, so there is no
  // maximum.
  if (thresholds.size() < 2) return {points, 0};
  // lower_bound needs ascending thresholds.
  std::ranges::sort(thresholds);
  // The search leaves out the first threshold and stops before the last, so the result can be
  // dereferenced even when nothing is found. With thresholds 0, 10 and 30, 10 points still aim at
  // 10, 11 points aim at 30, and so do 50.
  const auto target = std::lower_bound(thresholds.begin() + 1, thresholds.end() - 1, points);
  return {points, *target};
}

std::vector<Progression> CalculateProgressions(const Profile& before, IFeatureControlSystem& features) {
  // The current profile and config must be loaded by now, as both pointers are dereferenced
  // unchecked.
  const Profiles profiles{before, *MetaServer::Profile(), *MetaServer::Config()};
  std::vector progressions{RatingProgression(profiles)};
  // This one feature opens both the battle pass and the daily quests.
  if (features.IsFeatureOpen(FeatureNames::battlePass)) {
    if (BattlePassOps::GetConfig(profiles.config, profiles.now.battlePass.OrEmpty().id))
      progressions.push_back(BattlePassProgression(profiles));
    if (!profiles.now.dailyQuestsSession.OrEmpty().quests.empty())
      progressions.push_back(DailyQuestProgression(profiles));
  }
  for (const auto& event : profiles.now.eventsCollection.OrEmpty().activeEvents)
    if (const auto& sprint = profiles.config.sprintEvents.Get(event->id).OrEmpty(); sprint.isBattleSprint)
      progressions.push_back(SprintProgression(profiles, *event, sprint));
  // The sort isn't stable, so bars with equal amounts have no guaranteed order among themselves.
  std::ranges::sort(progressions, std::greater(), &Progression::rewardsAmount);
  return progressions;
}

}  // namespace game::game_over
