/*
 * Tests the battle pass rules against a small configuration with a stopped clock: points, levels,
 * rewards, season changes and weekly quests. The fixture puts the player into the season "first"
 * through Update, and each test goes on from there, mostly by reading values back from the profile
 * by path. Where a test needs another configuration, it lays changes over the common one. Several
 * tests repeat a call to show that the repetition changes nothing.
 */
#include "meta/rules/battle_pass_ops.h"

#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "meta/testing/test_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/quest.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::kDay;
using protomodel::StoppedClock;
using protomodel::quest::NeedType;

// The season runs from noon of day 0 to day 30. Each week has one free and one premium quest.
constexpr std::string_view kConfig = R"({
  "subscriptionSettings": {"passPointsMultiplier": 1.5},
  "battlePasses": {
    "first": {"id": "first", "family": "f", "startTime": 43200000, "endTime": 2592000000, "levelUpCost": 10,
      "pointsPerWin": 25, "pointsPerLose": 10, "battlesPerDay": 2, "battlesResetPeriod": 86400000,
      "questWeeks": 2, "questsPerWeek": 1, "premiumQuestsPerWeek": 1,
      "blocks": {"1": {"reward": "Coins#1", "rewardPremium": "Tokens#1"}, "2": {"points": 100, "reward": "Coins#20"},
                 "3": {"points": 250, "reward": "Coins#300"}}},
    "again": {"id": "again", "family": "f", "typeForReset": "Base", "endTime": 2592000000,
              "questWeeks": 2, "questsPerWeek": 1, "blocks": {"1": {}}}},
  "needs": {"spend": {"needType": 39, "value": 100, "comparison": 2}, "rating": {"needType": 65, "value": 1000, "comparison": 2}},
  "questSteps": {"spend": {"needId": "spend"}, "rating": {"needId": "rating"}},
  "quests": {"spend": {"steps": {"spend": {}}}, "dear": {"steps": {"spend": {}}}, "rating": {"steps": {"rating": {}}}},
  "weeklyQuests": [
    {"passFamily": "other", "questId": "dear", "reward": "Coins#1"},
    {"passFamily": "other", "questId": "spend", "premium": true},
    {"passFamily": "f", "questId": "spend"}, {"passFamily": "f", "questId": "rating", "isMandatory": true},
    {"passFamily": "f", "questId": "dear", "premium": true, "reward": "Tokens#7"},
    {"passFamily": "f", "questId": "spend", "passWeekIndex": 1}, {"passFamily": "lost", "questId": "gone"}]
})";

// The clock stands at day 1, when both seasons run. "first" has no `typeForReset` and is taken as
// the initial season; "again" is of type Base and is reached by a restart.
class BattlePassOpsTest : public ::testing::Test {
 protected:
  BattlePassOpsTest() {
    // The members are initialized before this body runs, so Update already sees the stopped clock,
    // the configuration and the profile.
    TestLog::Install().Clear();
    BattlePassOps::Update(profile, config);
  }

  std::string At(const std::string& path) const { return ValueAt(path, profile); }

  const StoppedClock clock{kDay};
  const Config config = MessageFrom<Config>(kConfig);
  // The 15 tokens pay for one level at 10 but not for two at 20. The rating of 600 is short of the
  // 1000 that the "rating" quest needs.
  Profile profile = MessageFrom<Profile>(R"({"rating": {"1": 600}, "currencies": {"1": 15}})");
};

TEST_F(BattlePassOpsTest, MatchesEarnPointsUpToTheDailyLimit) {
  // The window opens at day 1 and lasts a day, its last millisecond included. The match at day 2
  // is therefore the third, over the limit of 2, and earns nothing as `pointsMin` isn't set. One
  // millisecond later a new window begins. By day 31 the season is over, so the sum is 25 + 10 +
  // 25 = 60.
  const struct {
    std::int64_t time;
    bool isWin;
    std::string token;
  } matches[] = {{kDay, true, "PassPoints#25"},
                 {kDay, false, "PassPoints#10"},
                 {2 * kDay, true, "none"},
                 {2 * kDay + 1, true, "PassPoints#25"},
                 {31 * kDay, true, "none"}};
  for (const auto& [time, isWin, token] : matches) {
    const StoppedClock then(time);
    EXPECT_EQ(BattlePassOps::ProcessMatchEnd(profile, config, isWin).value_or("none"), token) << time;
  }
  EXPECT_EQ(At("/battlePass/points"), "60");
}

TEST_F(BattlePassOpsTest, ABoughtLevelKeepsTheDistanceToItsThreshold) {
  using Result = BuyBattlePassLevelResponse::Result;
  BattlePassOps::AddPassPoints(profile, config, 30);
  // The refused purchases come first and must leave no trace: 3 levels would lead to level 4 of 3,
  // and 2 cost 20 of the 15 tokens. The last one moves 30 points to 130 and leaves 5 tokens.
  const std::pair<int, Result> purchases[] = {
      {3, Result::MaxLevelReached}, {2, Result::NotEnoughResources}, {0, Result::Failed}, {1, Result::Success}};
  for (const auto& [levels, result] : purchases)
    EXPECT_EQ(BattlePassOps::AddPassLevels(profile, config, levels, false), result) << levels;
  EXPECT_EQ(At("/battlePass/points") + " " + At("/battlePass/level") + " " + At("/currencies/1"), "130 2 5");
}

TEST_F(BattlePassOpsTest, ARewardIsGivenOnce) {
  using Result = TakeBattlePassRewardResponse::Result;
  // 120 points lie between the thresholds of 100 and 250, so level 2 is reached.
  BattlePassOps::AddPassPoints(profile, config, 120);
  const std::tuple<int, bool, Result> takings[] = {{3, false, Result::LevelUnavailable},
                                                   {1, true, Result::PremiumLocked},
                                                   {0, false, Result::NoSuchLevel},
                                                   {2, false, Result::Success},
                                                   {2, false, Result::AlreadyTaken}};
  for (const auto& [level, isPremium, result] : takings)
    EXPECT_EQ(BattlePassOps::GetBlockReward(profile, config, level, isPremium).result, result) << level;
  // Left is the free reward of level 1. Its premium reward doesn't count in a free pass, and level
  // 2 has been taken.
  EXPECT_EQ(BattlePassOps::GetAvailableRewardsCount(profile, config), 1);
  EXPECT_EQ(
      TokensOf(BattlePassOps::TakeAllAvailableBattlePassRewards(profile, *config.battlePasses.At("first"), config)),
      "Coins#1");
}

TEST_F(BattlePassOpsTest, TheSeasonChanges) {
  const struct {
    const char* name;
    const char* changes;  // of the configuration
    std::string id, coins;
  } cases[] = {
      {"not while it runs", "{}", "first", ""},
      {"not before the next one begins", R"({"first": {"endTime": 5}, "again": {"startTime": 172800000}})", "first",
       ""},
      {"with the rewards that were reached", R"({"first": {"endTime": 5}, "again": {"typeForReset": "Initial"}})",
       "again", "21"},
      {"when the old one is unknown", R"({"first": null, "again": {"typeForReset": "Initial"}})", "again", ""},
      {"not to one whose quests are unknown",
       R"({"first": null, "again": {"typeForReset": "Initial", "family": "lost"}})", "", ""},
  };
  // Reaches level 2, so completing the old season pays 1 + 20 = 21 coins.
  BattlePassOps::AddPassPoints(profile, config, 120);
  for (const auto& [name, changes, id, coins] : cases) {
    auto player = profile;
    const auto later = MessageFrom<Config>(kConfig, Format(R"({{"battlePasses": {0}}})", changes));
    // The second call must change nothing: rewards aren't granted again, and a player whose new
    // season could not be set up still has an empty ID.
    for (int i = 0; i < 2; ++i) BattlePassOps::Update(player, later);
    EXPECT_EQ(player.battlePass->id, id) << name;
    EXPECT_EQ(ValueAt("/currencies/0", player), coins) << name;
  }
}

TEST_F(BattlePassOpsTest, WeeklyQuestsOpenByDateAndSurviveARestart) {
  using Result = TakeWeeklyQuestRewardResponse::Result;
  const auto progress = [&](int week, const std::string& quest, const std::string& step) {
    return At(Format("/battlePass/weeks/{0}/quests/{1}/steps/{2}/param", week, quest, step));
  };
  // Brings the quests up to the rating that the profile already has.
  BattlePassOps::CheckProfileStateNeedEvent(profile, config);
  EXPECT_EQ(progress(0, "rating", "rating"), "600");
  // Weeks begin at midnight although the season starts at noon, so week 1 opens at exactly 7 days.
  // Week 0 gets both events, 120 in all, and stops at the needed 100; week 1 gets only the second,
  // 60.
  for (const auto time : {7 * kDay - 1, 7 * kDay}) {
    const StoppedClock then(time);
    BattlePassOps::CheckNeedEvent(NeedType::SoftMoneySpent, 60, profile, config);
  }
  EXPECT_EQ(progress(0, "dear", "spend") + " " + progress(1, "spend", "spend"), "100 60");
  EXPECT_EQ(BattlePassOps::GetQuestReward(profile, config, 0, "dear").result, Result::PremiumLocked);
  // "dear" is complete, but it is a premium quest and the pass is still free.
  EXPECT_EQ(BattlePassOps::GetCurrentNotClaimedWeeklyQuests(profile, config), 0);
  // The family "other" lists the same quest with Coins#1, so this shows that the family of the
  // season decides.
  EXPECT_EQ(BattlePassOps::GetWeeklyQuestConfig(profile, config, 0, "dear")->reward, "Tokens#7");
  EXPECT_TRUE(BattlePassOps::ApplyPremiumItem(profile, config));
  EXPECT_EQ(TokensOf(BattlePassOps::GetQuestReward(profile, config, 0, "dear").items), "Tokens#7");

  BattlePassOps::AddPassPoints(profile, config, 100);  // for the last level but one
  EXPECT_EQ(BattlePassOps::Refresh(profile, config), RefreshBattlePassResponse::Result::LevelUnavailable);
  // Goes far past the last threshold of 250, to level 3. The restart then pays 1 + 20 + 300 = 321
  // coins, and the begun quest of week 1 keeps its 60.
  BattlePassOps::AddPassPoints(profile, config, 999);
  EXPECT_EQ(BattlePassOps::Refresh(profile, config), RefreshBattlePassResponse::Result::Success);
  EXPECT_EQ(At("/battlePass/id") + " " + At("/currencies/0") + " " + progress(1, "spend", "spend"), "again 321 60");
}

TEST_F(BattlePassOpsTest, AWeekWhoseQuestsWereExchangedGetsTheNewOnes) {
  using Result = TakeWeeklyQuestRewardResponse::Result;
  // The new list of weekly quests takes the place of the old one, so "new" is all that week 0 can
  // have.
  const auto later = MessageFrom<Config>(
      kConfig,
      R"({"quests": {"new": {"steps": {"spend": {}}}}, "weeklyQuests": [{"passFamily": "f", "questId": "new"}]})");
  for (const bool isComplete : {false, true}) {
    auto player = profile;
    for (auto& [id, quest] : player.battlePass->weeks.At(0)->quests) quest->isComplete = isComplete;
    // The quests follow the configuration first, then the weeks are filled. FollowWeeks acts on
    // weeks that have no configured quest left.
    Quests::FollowConfig(player, later);
    BattlePassOps::FollowWeeks(player, later);
    const auto& quests = player.battlePass->weeks.At(0)->quests;
    EXPECT_TRUE(quests.size() == 1 && quests.Find("new")) << isComplete;

    // The former ones may come back. What was paid isn't paid again.
    Quests::FollowConfig(player, config);
    BattlePassOps::FollowWeeks(player, config);
    EXPECT_TRUE(player.battlePass->weeks.At(0)->quests.Find("rating"));
    EXPECT_EQ(BattlePassOps::GetQuestReward(player, config, 0, "rating").result,
              isComplete ? Result::AlreadyTaken : Result::QuestIncomplete);
  }
}

TEST_F(BattlePassOpsTest, AQuestForAnyWeekIsInOneOfThem) {
  // An index of -1 lets the quest be in any week.
  const auto other = MessageFrom<Config>(
      kConfig, R"({"weeklyQuests": [{"passFamily": "f", "questId": "spend", "passWeekIndex": -1}]})");
  Profile player;
  BattlePassOps::Update(player, other);
  const auto countQuests = [&] {
    const auto& weeks = player.battlePass->weeks;
    return weeks.At(0)->quests.size() + weeks.At(1)->quests.size();
  };
  // Many calls, so that a second copy in the other week would show up even if it appeared only now
  // and then.
  for (int call = 0; call < 20; ++call) BattlePassOps::FollowWeeks(player, other);
  EXPECT_EQ(countQuests(), 1);

  // By day 8 both weeks are open, so the event reaches the quest in whichever week it was put.
  // With 60 of 100 it has begun, and a restart that isn't fresh has to keep it without adding
  // another.
  const StoppedClock later(8 * kDay);
  BattlePassOps::CheckNeedEvent(NeedType::SoftMoneySpent, 60, player, other);
  for (int restart = 0; restart < 20; ++restart) {
    BattlePassOps::InitializeNew(player, other, nullptr, "f", false);
    EXPECT_EQ(countQuests(), 1);
  }
}

}  // namespace
}  // namespace game
