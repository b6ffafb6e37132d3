/*
 * Checks how matches, events and the profile's state move quests and sprints, and how daily
 * quests, marathon days and the daily shop are drawn or renewed. Configurations and profiles are
 * written as JSON, and most results are read back by path with ValueAt, which gives an empty text
 * where nothing is found. Where time matters, a StoppedClock sets it and must live through the
 * calls that depend on it. Random draws are made predictable by extreme weights or by leaving a
 * single candidate.
 */
#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "meta/rules/daily_offer_ops.h"
#include "meta/rules/daily_quest_ops.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/marathon.h"
#include "meta/rules/server_need_sender.h"
#include "meta/testing/test_messages.h"
#include "platform/core/format.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/quest/need_config.h"
#include "protomodel/requests/requests.proto.h"

namespace game {
namespace {

using protomodel::kDay;
using protomodel::kMinute;
using protomodel::StoppedClock;
using protomodel::quest::NeedConfig;
using protomodel::quest::NeedType;
using protomodel::requests::MatchState;
using protomodel::requests::MatchStatistics;
using ::testing::ElementsAre;

class QuestsTest : public ::testing::Test {
 protected:
  // Installs the test log and empties it, so that messages of one test don't carry over into the
  // next. Some cases do log errors, such as the marathon's unknown quest.
  QuestsTest() { TestLog::Install().Clear(); }
};

TEST_F(QuestsTest, AMatchCountsForTheNeedsThatAskForIt) {
  using enum NeedType;
  // The need "loop" names itself as its sub-need, so checking it has to end without endless
  // recursion.
  const auto config = MessageFrom<Config>(R"({"cards": {"tank": {"id": "tank", "type": "MediumVehicle"}}, "needs": {
    "few": {"needType": 6, "value": 10, "entityTags": 1, "comparison": 3, "battleMode": "PvpMode1X1"},
    "loop": {"needType": 42, "subNeedId": "loop", "comparison": 2}}})");
  // The deck of the selected nation also holds a card that isn't configured, which the check has
  // to bear.
  const auto profile = MessageFrom<Profile>(R"({"info": {"id": "me"}, "inventory": {"deckSet": {"selected": "USA",
    "byNation": {"3": {"byIndex": {"0": {"cardIds": ["tank", "gone"]}}}}}}})");
  const auto state = MessageFrom<MatchState>(R"({"battleMode": "PvpMode1X1", "opponentNation": "Germany"})");
  // The figures differ from each other where they could be confused, so a wrong source shows: 9
  // units created but 4 killed, 70 ammo in total but 30 for one type.
  const auto statistics = MessageFrom<MatchStatistics>(R"({"won": true, "battleResultType": 3,
    "createdUnitsAmount": 9, "createdUnitsByType": {"4": 2}, "createdUnitsByTags": {"8": 1, "22": 5, "6": 3},
    "killedUnitsAmount": 4, "spentAmmoAmount": 70, "spentAmmoOnUnitsByType": {"4": 30},
    "buildingsConstructedByType": {"4": 1, "8": 2}, "opponentVictoryPoints": 11,
    "matchStatistics": {"unitsStatisticsByPlayer": {"me": {"MostValuableCardId": "tank", "MostValuableCardTier": 2}}}})");
  // Each case lays its filters over a need for PvpMode1X1. The nation means the player's own for
  // created squads and the opponent's for destroyed ones, so Germany gives 4 there and USA gives
  // 0. Some filters don't narrow the count: the buildings give 1 + 2 = 3 in spite of the type, and
  // the ammo stays at 70 in spite of the card's hash.
  const struct {
    NeedType type;
    const char* filters;
    int value;
    // False for a count that replaces the step's progress instead of adding to it.
    bool accumulates = true;
  } cases[] = {
      {SquadCreated, R"({"nation": "USA"})", 9},
      {SquadCreated, R"({"battleMode": "PvpMode2X2"})", 0},
      {SquadCreated, R"({"battleMode": null})", 0},
      {SquadCreated, R"({"unitType": "MediumVehicle"})", 2},
      {SquadCreated, R"({"entityTags": 6})", 5},
      {SquadCreated, R"({"cardIdHashCode": 77})", 0},
      {SquadDestroyed, R"({"nation": "USA"})", 0},
      {SquadDestroyed, R"({"nation": "Germany"})", 4},
      {SpendAmmo, R"({"cardIdHashCode": 77, "unitType": "MediumVehicle"})", 30},
      {SpendAmmo, R"({"cardIdHashCode": 77})", 70},
      {BuildingBuilt, R"({"buildingType": 8})", 3},
      {TookVictoryPoints, "{}", 11, false},
      {WonBattle, R"({"defeatReason": 4, "cardX": "tank", "unitType": "MediumVehicle"})", 1},
      {WonBattle, R"({"defeatReason": 1})", 0},
      {WonWithCards, R"({"cardX": "tank"})", 0},
      {UnitBecameMVP, R"({"tier": 2})", 1, false},
      {WonWithCondition, R"({"subNeedId": "few"})", 1},
      {MadeActionInBattle, R"({"subNeedId": "few"})", 0},
      {WonWithCondition, R"({"subNeedId": "loop"})", 0},
  };
  for (const auto& [type, filters, value, accumulates] : cases) {
    // The second text overrides fields of the first, so a null battleMode takes the mode away, and
    // the count is then 0.
    auto need = MessageFrom<NeedConfig>(R"({"entityTags": 1, "battleMode": "PvpMode1X1"})", filters);
    need.needType = static_cast<int>(type);
    const auto count = ServerNeedChecker::CheckNeed(need, MatchContext{statistics, state}, profile, config);
    EXPECT_EQ(std::pair(count.value, count.accumulate), std::pair(value, accumulates)) << ToString(type) << filters;
  }
}

// Five easy quests compete for nine places, yet just one may be drawn. "rival" is tied to "hard",
// which is drawn too, "once" is unique and already taken, "over" has ended, and "later" has a
// blank reward in the player's league.
TEST_F(QuestsTest, DailyQuestsAreDrawnFromThoseThatThePlayerMayHave) {
  // The refresh time of 3600000 equals 60 * kMinute, that is one hour into the day. The weight of
  // 9 would make "rival" a likely pick if it were allowed.
  const auto config = MessageFrom<Config>(R"({"leagues": [{}],
    "dailyQuestSettings": {"refreshTime": 3600000, "easyQuestCount": 9, "hardQuestCount": 1}, "dailyQuests": {
    "hard": {"id": "hard", "complexity": 3, "weight": 1, "leagueRewards": {"0": "Coins"}},
    "easy": {"id": "easy", "complexity": 1, "weight": 1, "startingTime": 7, "leagueRewards": {"0": "Coins"}},
    "rival": {"id": "rival", "complexity": 1, "weight": 9, "dependentDailyQuests": ["hard"], "leagueRewards": {"0": "Coins"}},
    "once": {"id": "once", "complexity": 1, "weight": 1, "isUnique": true, "leagueRewards": {"0": "Coins"}},
    "over": {"id": "over", "complexity": 1, "weight": 1, "startingTime": 1, "endingTime": 2, "leagueRewards": {"0": "Coins"}},
    "later": {"id": "later", "complexity": 1, "weight": 1, "leagueRewards": {"0": " ", "1": "Coins"}}}})");
  // The session began one minute before the refresh time. "easy" was taken as well, but it isn't
  // unique and may come again.
  auto profile = MessageFrom<Profile>(
      R"({"dailyQuestsSession": {"startTime": 3540000, "takenRewardQuests": ["easy", "once"], "takenLootboxes": [0]}})");
  // At the very moment of the refresh nothing is due yet; one unit of time later it is. The first
  // refresh starts a new session, which then holds until the same hour of the next day has passed.
  const std::pair<std::int64_t, bool> moments[] = {
      {60 * kMinute, false}, {60 * kMinute + 1, true}, {kDay + 60 * kMinute, false}, {2 * kDay, true}};
  for (const auto& [time, isDue] : moments) {
    const StoppedClock clock(time);
    ASSERT_EQ(DailyQuestOps::NeedToRefresh(profile, config), isDue) << time;
    if (!isDue) continue;
    DailyQuestOps::RefreshDailyQuests(profile, config);
    const auto& session = *profile.dailyQuestsSession;
    std::vector<std::string> ids;
    for (const auto& [id, quest] : session.quests) ids.push_back(id);
    EXPECT_THAT(ids, ElementsAre("hard", "easy"));
    // Of the taken quests just the unique one is remembered, because it must stay out of later
    // draws.
    EXPECT_THAT(session.takenRewardQuests, ElementsAre("once"));
    EXPECT_TRUE(session.takenLootboxes.empty());
    EXPECT_EQ(DailyQuestOps::GenerateQuestProgression(profile, config, "easy").questId, "easy");
  }
}

TEST_F(QuestsTest, TheMarathonOpensADayAtEachRefresh) {
  // Of the four quests of day 1 just "spend" can be completed: "rise" needs a rating of 1000, the
  // step of "broken" isn't configured, and "gone" isn't a quest at all and is left out with a
  // logged error.
  const auto config = MessageFrom<Config>(R"({"dailyQuestSettings": {},
    "needs": {"n": {"needType": 39, "value": 30, "comparison": 2}, "r": {"needType": 65, "value": 1000, "comparison": 2}},
    "questSteps": {"s": {"needId": "n"}, "r": {"needId": "r"}},
    "quests": {"spend": {"steps": {"s": {}}}, "rise": {"steps": {"r": {}}}, "broken": {"steps": {"gone": {}}}},
    "marathonDays": {"1": {"questIdsRewards": {"spend": "", "rise": "", "broken": "", "gone": ""}},
                     "2": {"questIdsRewards": {"spend": ""}}, "3": {"questIdsRewards": {"spend": ""}}}})");
  auto profile = MessageFrom<Profile>(R"({"rating": {"1": 600}})");
  // With a need of 30 and 20 spent at each moment, a day's "spend" is completed at the second
  // moment that the day is open. Day 1 is ready at kDay, day 2 at 2 * kDay + 1, and day 3, which
  // opened then, at 9 * kDay. The day number stops at 3, as no more days are configured.
  const struct {
    std::int64_t time;
    int day, ready;
  } moments[] = {{600 * kMinute, 1, 0}, {kDay, 1, 1}, {kDay + 1, 2, 1}, {2 * kDay + 1, 3, 2}, {9 * kDay, 3, 3}};
  for (const auto& [time, day, ready] : moments) {
    const StoppedClock clock(time);
    // Fills the marathon on the first pass and leaves it alone afterwards. The first time mustn't
    // be 0, because that would read as not generated, and the next pass would wipe the progress.
    Quests::Marathon::Generate(profile, config);
    ServerNeedSender::SendNeedEvent(NeedType::SoftMoneySpent, 20, profile, config);
    ServerNeedSender::UpdateProfileNeeds(profile, config);
    EXPECT_EQ(Quests::Marathon::CalculateDayNumber(profile, config), day) << time;
    EXPECT_EQ(Quests::Marathon::GetReadyToTakeRewardQuestCount(profile), ready) << time;
  }
}

// The same four quests are put into a daily session, a week of the pass and a marathon day. "q" is
// unfinished, "done" is completed under an easier need, and "taken" and "gone" are configured no
// longer, one completed and the other not.
TEST_F(QuestsTest, QuestsAskForWhatIsConfiguredNow) {
  const std::string configured = R"({"q": {"steps": {"spend": {}, "new": {}}}, "done": {"steps": {"spend": {}}}})";
  const auto config = MessageFrom<Config>(
      R"({"needs": {"n": {"value": 9, "comparison": 2}}, "questSteps": {"spend": {"needId": "n"}},
          "battlePasses": {"s": {}}, "weeklyQuests": [{"questId": "q"}, {"questId": "done"}], "dailyQuests": )" +
      configured + R"(, "quests": )" + configured + "}");
  const std::string quests = R"({"q": {"steps": {"spend": {"stepId": "spend", "param": 7}, "old": {"stepId": "old"}}},
    "done": {"isComplete": true, "steps": {"spend": {"stepId": "spend", "param": 5}, "old": {"stepId": "old"}}},
    "taken": {"isComplete": true, "reward": "Coins#5"}, "gone": {"steps": {"old": {"stepId": "old"}}}})";
  auto profile = MessageFrom<Profile>(
      R"({"dailyQuestsSession": {"quests": )" + quests + R"(}, "battlePass": {"id": "s", "weeks": {"0": {"quests": )" +
      quests + R"(}}}, "marathon": {"days": {"1": {"rewardedQuests": ["done", "taken"], "quests": )" + quests + "}}}}");
  const auto before = protomodel::ToJson(profile);
  Quests::FollowConfig(profile, {});
  EXPECT_EQ(protomodel::ToJson(profile), before) << "The configuration has lost its quests by mistake.";
  // Without its season the weekly quests must be left untouched, so they are paid later, when the
  // season is back.
  auto offSeason = config;
  offSeason.battlePasses.Clear();
  // The first round pays 5 for the daily "taken", the second 5 more for the weekly one, and the
  // third nothing, as both are marked by then. The marathon's "taken" isn't paid in any round.
  for (const auto& [current, coins] : {std::pair(offSeason, "5"), {config, "10"}, {config, "10"}}) {
    Quests::FollowConfig(profile, current);
    EXPECT_EQ(ValueAt("/currencies/0", profile), coins) << "No screen shows the completed daily and weekly quest.";
  }
  for (const std::string holder : {"/dailyQuestsSession", "/battlePass/weeks/0", "/marathon/days/1"}) {
    // "spend" keeps its 7, "new" begins without progress and "old" is dropped.
    EXPECT_EQ(ValueAt(holder + "/quests/q/steps", profile),
              R"({"new":{"stepId":"new"},"spend":{"param":7,"stepId":"spend"}})")
        << holder;
    // The need is 9 now, so the 5 of the completed quest is raised to it.
    EXPECT_EQ(ValueAt(holder + "/quests/done/steps", profile), R"({"spend":{"param":9,"stepId":"spend"}})") << holder;
    EXPECT_NE(ValueAt(holder + "/quests/taken", profile), "") << holder;
    EXPECT_EQ(ValueAt(holder + "/quests/gone", profile), "") << holder;
  }
  // Readiness holds for a completed quest because its step was raised to the new need.
  EXPECT_TRUE(profile.dailyQuestsSession->IsQuestReadyToTakeReward("done", profile, config));
  // With "q" gone, two quests face two taken rewards, and the day's own reward is what remains.
  // Before that the sizes were 3 and 2.
  profile.marathon->days.At(1)->quests.Remove("q");
  EXPECT_EQ(Quests::Marathon::GetReadyToTakeRewardQuestCount(profile), 1) << "The day's own reward is within reach.";
}

TEST_F(QuestsTest, AMarathonThatIsntOverHasTheDaysThatAreConfiguredNow) {
  // Day 1 is configured without quests, so a day that is filled anew can be told from one that is
  // kept.
  const auto config = MessageFrom<Config>(
      R"({"quests": {"q": {}}, "marathonDays": {"1": {}, "2": {"questIdsRewards": {"q": "Coins"}}}})");
  const std::string second = R"("2":{"quests":{"q":{"isNew":true,"questId":"q","reward":"Coins"}}})";
  // The first marathon keeps its quest "x" and gains day 2. The second keeps its completed day,
  // has day 2 filled and loses day 3. The third is over, as its one day is completed, and gets
  // nothing new.
  const std::pair<const char*, std::string> cases[] = {
      {R"({"1": {"quests": {"x": {}}}})", R"({"1":{"quests":{"x":{}}},)" + second + "}"},
      {R"({"1": {"completed": true}, "2": {}, "3": {}})", R"({"1":{"completed":true},)" + second + "}"},
      {R"({"1": {"completed": true}})", R"({"1":{"completed":true}})"},
  };
  for (const auto& [days, expected] : cases) {
    auto profile = MessageFrom<Profile>(Format(R"({{"marathon": {{"days": {0}}}}})", days));
    // The empty configuration comes first and must change nothing. If it removed days, the
    // completed day would be missing from the result.
    for (const auto& current : {Config(), config}) Quests::Marathon::FollowDays(profile, current);
    EXPECT_EQ(ValueAt("/marathon/days", profile), expected);
  }
}

// The event counts the reward, and the profile's report that follows must not set the step back to
// 0.
TEST_F(QuestsTest, AnyLeaguesRewardStaysCounted) {
  // The need "any" names no league, which is the case where the profile can't give an answer. The
  // unfinished "spend" keeps the quest incomplete; a completed one would be skipped by Advance,
  // and the second report would prove nothing.
  const auto config = MessageFrom<Config>(R"({
    "needs": {"any": {"needType": 64, "value": 1, "comparison": 2}, "n": {"needType": 39, "value": 9, "comparison": 2}},
    "questSteps": {"any": {"needId": "any"}, "spend": {"needId": "n"}}})");
  auto profile = MessageFrom<Profile>(
      R"({"dailyQuestsSession": {"quests": {"q": {"steps": {"any": {"stepId": "any"}, "spend": {"stepId": "spend"}}}}}})");
  ServerNeedSender::SendNeedEvent(NeedType::LeagueRewardReceived, std::string("gold"), profile, config);
  ServerNeedSender::UpdateProfileNeeds(profile, config);
  EXPECT_EQ(ValueAt("/dailyQuestsSession/quests/q/steps/any/param", profile), "1");
}

// A sprint with three levels of rewards and one premium reward. Its sums of 1, 20 and 300 show by
// the total which levels were paid. The need "gone" isn't configured and must do no harm.
constexpr std::string_view kEvents = R"({
  "events": {"e": {"id": "e", "type": "Sprint", "triggerParams": {}, "triggerSecondary": "NoneTrigger", "lifeTime": 500}},
  "needs": {"boxes": {"needType": 38, "value": 5}, "spend": {"needType": 39, "value": 5}},
  "sprintEvents": {"e": {"maxProgress": 200, "needs": {"boxes": {"points": 50}, "spend": {"points": 50}, "gone": {}},
    "rewards": {"100": {"reward": "Coins#1"}, "150": {"reward": "Coins#20"}, "200": {"reward": "Coins#300"}},
    "premiumRewards": {"100": {"reward": "Tokens#1"}}}}})";

// Changes one thing per case in an event that would start with a lifetime of 500. It must not
// start if it is active or expired already, if an event that excludes it has expired, if its
// trigger has no parameters or if it isn't a sprint.
TEST_F(QuestsTest, ALoginStartsTheEventsThatAreDue) {
  // Seven days and 30 minutes lie 30 minutes into a period of 7 days. An event that lasts 120
  // minutes in each period therefore has 120 - 30 = 90 minutes left.
  constexpr std::int64_t kNow = 7 * kDay + 30 * kMinute;
  const struct {
    const char *event, *player;
    // Empty where no event is to start.
    std::optional<std::int64_t> lifetime;
  } cases[] = {
      {"{}", "{}", 500},
      {"{}", R"({"activeEvents": [{"id": "e"}]})", {}},
      {"{}", R"({"expiredEvents": ["e"]})", {}},
      {R"({"exceptingEventIds": ["x"]})", R"({"expiredEvents": ["x"]})", {}},
      {R"({"triggerParams": null})", "{}", {}},
      {R"({"trigger": "NoneTrigger", "triggerSecondary": "OnLogin", "triggerSecondaryParams": {}})", "{}", 500},
      {R"({"type": "Quest"})", "{}", {}},
      {R"({"lifeTime": -1, "conditions": {"lifeTime": {"endTime": -1, "periodDays": 7, "durationMin": 120}}})", "{}",
       90 * kMinute},
      {R"({"lifeTime": -1, "conditions": {"lifeTime": {"endTime": -1}}})", "{}",
       protomodel::InCalendar(INT64_MAX) - kNow},
  };
  const StoppedClock clock(kNow);
  for (const auto& [event, player, lifetime] : cases) {
    const auto started = InGameEventsOps::GenerateEvents(
        TriggerType::OnLogin, {}, MessageFrom<Profile>(Format(R"({{"eventsCollection": {0}}})", player)),
        MessageFrom<Config>(kEvents, Format(R"({{"events": {{"e": {0} }} }})", event)));
    EXPECT_EQ(started.empty() ? std::nullopt : std::optional(started[0].lifetime), lifetime) << event << player;
  }
}

// Reward 100 was collected before, 150 is earned but not taken, and 200 isn't reached, so the end
// pays 20 coins. The premium reward at 100 is paid on top to a premium player, though the free one
// of that level was collected.
TEST_F(QuestsTest, AnEndedSprintPaysWhatWasEarnedAndNotTaken) {
  const auto config = MessageFrom<Config>(kEvents);
  for (const bool isPremium : {false, true}) {
    auto profile = MessageFrom<Profile>(Format(
        R"({{"eventsCollection": {{"activeEvents": [{{"id": "e", "lifetime": 500, "collectedRewards": [100],
             "isPremium": {0} }}, {{"id": "gone", "lifetime": 900}}] }} }})",
        isPremium ? "true" : "false"));
    // The sprint still runs at exactly 500 and is over at 501.
    for (const int time : {500, 501}) {
      const StoppedClock clock(time);
      // Reports are sent at 501 too, before the sprint is removed. The expected total leaves out
      // the 300 coins of level 200, so progress must not grow after the end.
      ServerNeedSender::SendNeedEvent(NeedType::LootboxOpened, std::int64_t{12}, profile, config);
      for (const int coins : {4, 70}) ServerNeedSender::SendNeedEvent(NeedType::SoftMoneySpent, coins, profile, config);
      InGameEventsOps::UpdateExpired(profile, config);
      EXPECT_EQ(ValueAt("/eventsCollection/activeEvents/0/progress", profile), time == 500 ? "150" : "");
    }
    EXPECT_EQ(ValueAt("/currencies", profile), isPremium ? R"({"0":"20","1":"1"})" : R"({"0":"20"})");
  }
}

// The three offers with a weight of 1e18 would win any draw, so their absence shows that they are
// ruled out beforehand. "useless" gives shards for a card that has enough of them, "hidden" is for
// a card that isn't available yet, and "off" is for a nation that isn't enabled.
TEST_F(QuestsTest, TheDailyShopChangesAndKeepsWhatATutorialOrAnAdNeeds) {
  const auto config = MessageFrom<Config>(R"({"leagues": [{}], "dailyOffersSettings": {"lootboxesCount": 2},
    "featureFlags": {"feature_videoAds_item_shop": {"isEnabled": true}}, "common": {"nationsEnabled": ["USA"]},
    "cards": {"owned": {"id": "owned", "nation": "USA"}, "missing": {"id": "missing", "nation": "USA"},
              "top": {"id": "top", "nation": "USA", "rarity": "Common"}, "foreign": {"id": "foreign", "nation": "UK"},
              "later": {"id": "later", "nation": "USA",
                        "availabilityParameters": {"startTime": 1000000000, "endTime": 2000000000}}},
    "cardsSettings": {"byRarity": {"1": {"maxLevel": 3, "upCostByLevel": {"1": 90, "2": 4}}}},
    "dailyOffersItems": {
      "useless": {"id": "useless", "weight": 1e18, "type": "Shards", "cardId": "top", "endTime": -1},
      "hidden": {"id": "hidden", "weight": 1e18, "type": "Shards", "cardId": "later", "endTime": -1},
      "off": {"id": "off", "weight": 1e18, "type": "Shards", "cardId": "foreign", "endTime": -1},
      "coins": {"id": "coins", "weight": 1e9, "count": {"min": 5}, "endTime": -1},
      "lesson": {"id": "lesson", "tutorialStep": 7, "type": "Mastery", "unitAvailability": "OnlyUnreceived",
                 "count": {"min": 10}, "pricePerUnit": 3, "endTime": -1}},
    "shopItems": {
      "likely": {"id": "likely", "type": "Lootbox", "weight": 1e9, "endTime": -1},
      "rare": {"id": "rare", "type": "Lootbox", "weight": 1e-9, "endTime": -1},
      "ad": {"id": "ad", "type": "Lootbox", "adsPlacementId": "x", "endTime": -1}}})");
  // "top" is at level 2 of 3 and holds the 4 shards that its last step costs, so more of them have
  // no use. "missing" is the one available card of an enabled nation that the player lacks, which
  // settles the card of "lesson".
  auto profile = MessageFrom<Profile>(R"({"inventory": {"cards": {"owned": {}, "top": {"level": 2, "shards": 4}}}})");
  const StoppedClock clock(kDay);
  // The tutorial's offer comes first despite the weight of "coins", at 10 units for 3 each, which
  // makes 30. A refresh doesn't repeat the present offer, so the two take turns. The coins have no
  // price, hence the blank at the end.
  for (const auto* const offer : {"mp_missing#10 30", "Coins#5 ", "mp_missing#10 30"}) {
    DailyOfferOps::Refresh(profile, config);
    EXPECT_EQ(
        ValueAt("/dailyOffers/items/0/reward", profile) + " " + ValueAt("/dailyOffers/items/0/priceAmount", profile),
        offer);
  }
  // Of the two places the box for an ad takes the first. The weights of 1e9 and 1e-9 make "likely"
  // all but certain for the second.
  DailyLootboxOps::Refresh(profile, config, false);
  EXPECT_EQ(ValueAt("/dailyLootboxes/items/0/id", profile) + " " + ValueAt("/dailyLootboxes/items/1/id", profile),
            "ad likely");
}

}  // namespace
}  // namespace game
