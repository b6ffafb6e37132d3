// Needs that read the profile and the configuration, and those that only mark an event.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/needs/checkable_needs.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/marathon.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "simulation/scenario/need_checker.h"

namespace game {
namespace {

using simulation::Need;
using simulation::NeedType;

const LoggerOf<EngineNeedChecker> s_log;

// For needs that are tested only when their event comes: the event alone fulfils them.
bool Always(const Need&, const NeedParam*) { return true; }

// Compares an amount that the profile has now, whatever the event says.
template <int (*Measure)(protomodel::player::Profile&, const protomodel::config::Config&)>
bool HasInProfile(const Need& need, const NeedParam*) {
  // Comparing two truth values with != inverts the result when isNot is set. The profile and the
  // configuration are dereferenced directly, so both have to be loaded by the time such a need is
  // tested.
  return CompareValue(need, Measure(*MetaServer::Profile(), *MetaServer::Config())) != need.isNot;
}

int QuestRewards(protomodel::player::Profile& profile, const protomodel::config::Config& config) {
  return profile.dailyQuestsSession.OrEmpty().GetReadyToTakeRewardCount(profile, config);
}

int LeagueRewards(protomodel::player::Profile& profile, const protomodel::config::Config& config) {
  return LeagueOps::GetRewardsAmount(profile, config);
}

// The configuration is not needed here, but the parameter stays so that the function fits the
// Measure argument of HasInProfile.
int MarathonRewards(protomodel::player::Profile& profile, const protomodel::config::Config&) {
  return Quests::Marathon::GetReadyToTakeRewardQuestCount(profile);
}

// Rounds down, so that a partial filling does not count: a progress of 2.9 is compared as 2.
int HornOfPlentyFilling(protomodel::player::Profile& profile, const protomodel::config::Config& config) {
  return static_cast<int>(std::floor(profile.inventory.OrEmpty().GetHornOfPlentyProgress(config)));
}

// A parameter takes precedence, even if its value is 0; otherwise the profile's counter is used,
// and 0 while there is no profile yet. With a collected event of value 7, a need for a count of 7
// is judged by that 7 and not by the profile.
bool CheckBattleCount(const Need& need, const NeedParam* param) {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return CompareCount(need, param ? param->value : profile ? profile->gameInfo.OrEmpty().battlesStarted : 0);
}

// Chooses its number in the same order as CheckBattleCount, but falls back to the battles won.
bool CheckWonBattle(const Need& need, const NeedParam* param) {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return CompareCount(need, param ? param->value : profile ? profile->gameInfo.OrEmpty().battlesWon : 0);
}

// Both parts have to hold. The flag is compared for equality, so a need with the flag unset asks
// for a player whose last battle is not recorded as won, rather than ignoring the result.
bool CheckPvpBattleStreak(const Need& need, const NeedParam*) {
  const auto profile = MetaServer::Profile();
  const auto& games = profile->gameInfo.OrEmpty();
  return need.flag == games.wonLastBattle && CompareValue(need, games.pvpStreak);
}

// The relayed rating event carries a rating too, but the number compared is the profile's current
// total, so the need gives the same answer with or without an event.
bool CheckPlayerRating(const Need& need, const NeedParam*) {
  return CompareValue(need, MetaServer::Profile()->RatingTotalCurrent());
}

// The need's string has to equal an entry of the current deck exactly. The need's isNot is not
// consulted here.
bool CheckHasCardInCurrentDeck(const Need& need, const NeedParam*) {
  return std::ranges::count(MetaServer::Profile()->GetCurrentDeckCards(), need.stringValue) > 0;
}

// While there is no profile, the reward counts as not collected: a plain need fails then, and one
// with isNot holds.
bool CheckOneTimeReward(const Need& need, const NeedParam*) {
  const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
  return (profile && std::ranges::count(profile->collectedOneTimeRewards, need.stringValue) > 0) != need.isNot;
}

// Compares the number of the chapter that comes next, as the profile's client information stores
// it.
bool CheckNewTutorialChapterNumber(const Need& need, const NeedParam*) {
  return CompareValue(need, MetaServer::Profile()->clientInfo.OrEmpty().nextTutorialChapter);
}

bool CheckNewSoftTutorialNumber(const Need& need, const NeedParam*) {
  return CompareValue(need, MetaServer::Profile()->clientInfo.OrEmpty().nextSoftTutorialGame);
}

// Reads "2024-02-29", "2024-02-29T17:05" and "2024-02-29 17:05:30".
std::optional<DateTime> ParseDate(const std::string& text) {
  using namespace std::chrono;
  // The parts start at zero because sscanf leaves those that it does not reach untouched. A date
  // without a time therefore means midnight.
  int years = 0;
  unsigned month = 0, day = 0, hour = 0, minute = 0, second = 0;
  // The separator, one T or one space, is read but not counted. So the count is 3 for a date
  // alone, 5 with hours and minutes, and 6 with seconds as well.
  const int count =
      std::sscanf(text.c_str(), "%4d-%2u-%2u%*1[T ]%2u:%2u:%2u", &years, &month, &day, &hour, &minute, &second);
  // Building the date does not validate it; ok() below does, and turns down a day such as
  // 2023-02-29.
  const auto date = year(years) / std::chrono::month(month) / std::chrono::day(day);
  // A count of 4 means an hour without minutes, as in "2024-02-29 17", which is not accepted. The
  // limits are checked by hand because adding 25 hours would silently move on to the next day.
  if (count < 3 || count == 4 || !date.ok() || hour > 23 || minute > 59 || second > 59) return std::nullopt;
  // sys_days counts in Unix time, so the text is read as UTC and not as the player's local time.
  return sys_days(date) + hours(hour) + minutes(minute) + seconds(second);
}

// Text that can't be parsed is logged on each check and makes the need fail, without reading the
// profile. The creation time is the left side of the comparison and the need's date the right one.
bool CheckProfileDateCreated(const Need& need, const NeedParam*) {
  const auto date = ParseDate(need.stringValue);
  if (!date) s_log.Error("Can't parse date: {0}", need.stringValue);
  return date &&
         simulation::Compare(FromEpochMilli(MetaServer::Profile()->info.OrEmpty().created), need.comparison, *date);
}

// The whole tag has to match, including upper and lower case; isNot asks for a configuration with
// any other tag.
bool CheckConfigTag(const Need& need, const NeedParam*) {
  return (MetaServer::Config()->tag == need.stringValue) != need.isNot;
}

bool CheckFeatureFlagEnabled(const Need& need, const NeedParam*) {
  std::shared_ptr<IFeatureFlags> flags;
  // The flags are asked only if the service was found. Without the service a flag counts as
  // inactive, so a need with isNot holds.
  return (GlobalServices::TryGet(flags) && flags->IsActive(need.stringValue)) != need.isNot;
}

// The rows leave the last two fields at their defaults: progress checks use the same test, and the
// test also runs without a parameter. A new need of the profile has to get a row here to be found
// by the checker.
constexpr CheckableNeed kProfileNeeds[] = {
    {NeedType::BattleCount, &CheckBattleCount},
    {NeedType::WonBattle, &CheckWonBattle},
    {NeedType::CheckPVPBattleStreak, &CheckPvpBattleStreak},
    {NeedType::CheckPlayerRating, &CheckPlayerRating},
    {NeedType::HasCardInCurrentDeck, &CheckHasCardInCurrentDeck},
    {NeedType::CheckOneTimeReward, &CheckOneTimeReward},
    {NeedType::NewTutorialChapterNumber, &CheckNewTutorialChapterNumber},
    {NeedType::NewSoftTutorialNumber, &CheckNewSoftTutorialNumber},
    {NeedType::ProfileDateCreated, &CheckProfileDateCreated},
    {NeedType::DailyQuestRewardsCountChanged, &HasInProfile<QuestRewards>},
    {NeedType::LeagueRewardsCountChanged, &HasInProfile<LeagueRewards>},
    {NeedType::MarathonRewardsCountChanged, &HasInProfile<MarathonRewards>},
    {NeedType::HornOfPlentyFillmentChanged, &HasInProfile<HornOfPlentyFilling>},
    {NeedType::CheckConfigTag, &CheckConfigTag},
    {NeedType::FeatureFlagEnabled, &CheckFeatureFlagEnabled},
    {NeedType::DailyQuestRewardTaken, &Always},
    {NeedType::LeagueRewardTaken, &Always},
    {NeedType::MarathonRewardTaken, &Always},
    {NeedType::ClientBattleLoaded, &Always},
    {NeedType::NewUIActive, &Always},
    {NeedType::BattleFinished, &Always},
    {NeedType::DrawRewardCollected, &Always},
};

}  // namespace

// The span refers to the constant table, which lasts as long as the program, so callers may keep
// it.
std::span<const CheckableNeed> ProfileNeeds() { return kProfileNeeds; }

}  // namespace game
