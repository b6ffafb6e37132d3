// The battle pass with its rewards, levels and quests.
#include <gmock/gmock.h>

#include <algorithm>
#include <set>
#include <string>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/battle_journey.h"
#include "client/testing/rewards.h"
#include "features/quests/daily_quests.h"
#include "framework/locators/global_services.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/core/format.h"
#include "platform/input/mouse.h"
#include "platform/ui/image.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "protomodel/runtime/json.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/routes/reward_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;

int PassLevel() { return MetaServer::Profile()->battlePass->level; }
bool IsClaimed(int level, bool isPremium = false) {
  const auto profile = MetaServer::Profile();
  // A level without a block reads as an empty one, and so as not claimed.
  const auto& block = profile->battlePass->blocks.Get(level).OrEmpty();
  return isPremium ? block.rewardPremiumClaimed : block.rewardClaimed;
}

// Shops and reveals have journeys of their own: here every purchase can be paid, and the reveals are counted.
class NoRefill final : public Implements<ICurrencyRefillService> {
 public:
  // The answer is the same for each currency and amount, so no purchase is held up by an offer to
  // buy more.
  Task<CurrencyCheckResult> CheckAndRefill(CurrencyId, int, bool, CancellationToken) override {
    return FromResult(CurrencyCheckResult::Enough);
  }
};

// The parameter says whether the client runs as a phone, so each TEST_P runs twice, on a desktop
// and on a phone.
class BattlePassJourney : public BattleJourney, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(const std::string& player) {
    // The count is static and would carry over from the test before. What ExpectReveals gets is
    // the total since this point: a test with two reveals asks for 1 and then for 2.
    CountedReveals::s_count = 0;
    Start({.player = player, .isPhone = GetParam(), .services = [](ContainerBuilder& builder) {
             builder.Register<NoRefill>(Lifetime::Singleton).AsImplementedInterfaces();
             builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
  }
  void OpenPass(const std::string& player = "veteran") {
    StartInMenu(player);
    Click("BattlePassButton");
    Expect("BattlePassUIWindow");
  }
  // Changes the profile at the backend, not the client's copy. The client sees the edit when the
  // next profile arrives, so a test that depends on it has to wait for a sign of it.
  void EditProfile(const std::function<void(Profile&)>& edit) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), edit);
  }
  void ExpectReveals(int count) { CountedReveals::Expect(*this, count); }
};

INSTANTIATE_TEST_SUITE_P(, BattlePassJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(BattlePassJourney, EachRewardIsTakenOnceAndPremiumOnesStayLocked) {
  OpenPass();
  const int level = PassLevel();
  Click("FreeSlot/Card", 2);
  ExpectReveals(1);
  int claimed = 0;
  // Each claimed level adds 1, so the sum is the number of free rewards taken up to the player's
  // level.
  for (int i = 1; i <= level; ++i) claimed += IsClaimed(i);
  EXPECT_EQ(claimed, 1);
  Click("BattlePassCollectAllButton", 2);
  ExpectReveals(2);
  ExpectGone("BattlePassCollectAllButton");
  ExpectGone("RewardsCount");
  // The client starts over with the profile that the backend kept, so claims that were only noted
  // on the screen would be missing here. Premium rewards must still be unclaimed.
  Restart();
  for (int i = 1; i <= level; ++i) {
    EXPECT_TRUE(IsClaimed(i)) << i;
    EXPECT_FALSE(IsClaimed(i, true)) << i;
  }
}

TEST_P(BattlePassJourney, ALevelIsPaidOnce) {
  OpenPass();
  const int level = PassLevel();
  const auto tokens = Balance(CurrencyId::Tokens);
  // Reads the level from the page, while PassLevel reads it from the profile. The test needs both,
  // as the page may run ahead.
  const auto isShown = [&](int reached) { return std::ranges::count(Texts("Reached"), std::to_string(reached)) > 0; };
  // Delays the answer to this one call, which opens a gap that can be checked: the page already
  // shows level + 1 while the profile still has the old level. With a prompt answer the two could
  // change together.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::BuyBattlePassLevel);
  Click("BuyNextLevelButton", 2);
  Click("BattlePassBuyLevelPopup/Button", 2);
  Until([&] { return isShown(level + 1); }, "the next level, before the answer");
  EXPECT_EQ(PassLevel(), level);
  StandIn().SetTrouble(Backend::Trouble::None);
  Until([&] { return PassLevel() > level; }, "the next level");
  // Leaves time for a second purchase to arrive, which would raise the level by 2.
  Wait(2s);
  EXPECT_EQ(PassLevel(), level + 1);
  const auto price = tokens - Balance(CurrencyId::Tokens);
  // The price is the difference of the two balances, so tokens taken twice would show here as more
  // than 30.
  EXPECT_EQ(price, 30);

  // This time the purchase fails, so the page has to fall back from the level it showed in
  // advance: level + 1 stays and level + 2 must not. After the restart the level and the tokens
  // are those of the single purchase.
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("BuyNextLevelButton");
  Click("BattlePassBuyLevelPopup/Button");
  Expect("UIWidgetPopupSomethingWentWrong");
  StandIn().SetTrouble(Backend::Trouble::None);
  Close();
  EXPECT_TRUE(isShown(level + 1));
  EXPECT_FALSE(isShown(level + 2));
  Restart();
  EXPECT_EQ(PassLevel(), level + 1);
  EXPECT_EQ(Balance(CurrencyId::Tokens), tokens - price);
}

TEST_P(BattlePassJourney, QuestsPayOnce) {
  OpenPass("climber");
  // Completes all quests at the backend; the 1000 puts each step's progress far beyond a small
  // goal.
  EditProfile([](Profile& profile) {
    for (auto& [id, quest] : profile.dailyQuestsSession->quests) {
      quest->isComplete = true;
      for (auto& [stepId, step] : quest->steps) step->param = 1000;
    }
  });
  const int points = MetaServer::Profile()->battlePass->points;
  Click("DailyTab");
  Expect("Chests1/Amount", "1");
  Picture("DailyQuests");
  Click("ScrollRect/CollectButton", 2);
  Until([&] { return MetaServer::Profile()->battlePass->points > points; }, "the quest's points");
  Click("WeeklyTab");
  Click("InfoButton");
  Click("BattlePassRulesPopup/Close");
  Click("RewardsTab");
  const auto profile = MetaServer::Profile();
  const auto& session = *profile->dailyQuestsSession;
  ASSERT_EQ(session.takenRewardQuests.size(), 1U);
  // The points gained must be exactly one reward: if they go from 100 to 140, the quest has to say
  // PassPoints#40. Paid twice, they would reach 180 and the text compared would be PassPoints#80.
  EXPECT_EQ(session.quests.At(session.takenRewardQuests[0])->reward,
            Format("PassPoints#{0}", profile->battlePass->points - points));

  Click("DailyTab");
  // Collects a second quest, since the one taken above isn't enough for the chest.
  Click("ScrollRect/CollectButton");
  Click("Chests1/CollectButton", 2);  // two quests open it
  ExpectReveals(1);
}

TEST_P(BattlePassJourney, APressOnAQuestCountsAlsoWhenAProfileComesMeanwhile) {
  OpenPass("climber");
  Click("DailyTab");
  EditProfile([](Profile& profile) {
    for (auto& [id, quest] : profile.dailyQuestsSession->quests)
      for (auto& [stepId, step] : quest->steps) step->param = 1000;
  });
  // Press and release are sent apart, so that a new profile reaches the page while the button is
  // held. If the update replaced the button under the pointer, the release would no longer
  // complete a click.
  Hover("ScrollRect/CollectButton");
  Mouse::Press();
  // The extra coin is only a marker: once the balance rises, the new profile has arrived.
  const auto coins = Balance(CurrencyId::Coins);
  EditProfile([](Profile& profile) { ++profile.currencies[CurrencyId::Coins]; });
  Until([&] { return Balance(CurrencyId::Coins) > coins; }, "the coin");
  // Gives the page some frames to draw the new profile before the button is let go.
  Wait(100ms);
  Mouse::Release();
  Until([] { return MetaServer::Profile()->dailyQuestsSession->takenRewardQuests.size() == 1; }, "the quest's reward");
}

TEST(DailyQuestSorter, WhatIsNearestToItsRewardComesFirstAndWhatWasCollectedLast) {
  // One need of 4 serves all quests, so they differ only in progress, complexity and whether their
  // reward was taken.
  const auto config = protomodel::FromJson<protomodel::config::Config>(R"({
    "needs": {"four": {"value": 4, "comparison": 2}}, "questSteps": {"four": {"needId": "four"}},
    "dailyQuests": {"easy": {"complexity": 1}, "hard": {"complexity": 3}, "must": {"complexity": 4}, "begun": {"complexity": 3},
                    "done": {"complexity": 1}, "takenFirst": {"complexity": 1}, "takenBeyond": {"complexity": 1}}})");
  // The quests stand here in another order than the expected one, and so do the two taken ones, so
  // a sorter that kept its input's order would fail.
  const auto session = protomodel::FromJson<protomodel::quest::DailyQuestsSession>(R"({
    "quests": {
      "hard": {"steps": {"1": {"stepId": "four"}}}, "takenBeyond": {"steps": {"1": {"stepId": "four", "param": 7}}},
      "easy": {"steps": {"1": {"stepId": "four"}}}, "takenFirst": {"steps": {"1": {"stepId": "four", "param": 4}}},
      "must": {"steps": {"1": {"stepId": "four"}}}, "begun": {"steps": {"1": {"stepId": "four", "param": 1}}},
      "done": {"steps": {"1": {"stepId": "four", "param": 4}}}, "unknown": {}},
    "takenRewardQuests": ["takenBeyond", "takenFirst"]})");
  // The finished quest (4 of 4) leads, then the begun one (1 of 4). Those without progress follow
  // by complexity, but not by plain size: 4 comes before 1, and 1 before 3. Taken quests close the
  // list, 4 of 4 before 7 of 4. The quest that the configuration doesn't have is left out.
  EXPECT_THAT(quests::DailyQuestSorter::SortQuests(session, config),
              ::testing::ElementsAre("done", "begun", "must", "easy", "hard", "takenFirst", "takenBeyond"));
}

TEST_P(BattlePassJourney, AnOpenPopupEndsWithAWindowThatIsLeft) {
  OpenPass();
  Click("InfoButton");
  Expect("BattlePassRulesPopup/Close");
  // Leaves the window by a route while the popup is still open, without closing it first.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(
      GoTo<ITeamHubState>(GlobalServices::Get<Resolver>(), {protomodel::requests::BattleMode::AiMode1X1}));
  Click("TeamHubUIWindows/Back");
  Click("BattlePassButton");
  Expect("BattlePassUIWindow");
  // A popup that came back with its window would have this second to appear.
  Wait(1s);
  EXPECT_FALSE(Find("BattlePassRulesPopup"));
}

TEST_P(BattlePassJourney, ThePageToWhichAPlayerReturnsIsntMarkedAsNew) {
  OpenPass();
  Click("DailyTab");
  Click("Currencies/Coins");
  Expect("ShopUIWindow");
  EditProfile([](Profile& profile) {
    for (auto& [id, quest] : profile.dailyQuestsSession->quests) quest->isNew = true;
  });
  // Without this wait the flag could be missing just because the new quests hadn't arrived yet.
  Until([] { return MetaServer::Profile()->dailyQuestsSession->GetNewQuestsCount() > 0; }, "the new quests");
  Close();
  Expect("BattlePassUIWindow/DailyPage");
  EXPECT_FALSE(Find("DailyTab/FlagNew"));
}

TEST_P(BattlePassJourney, AWeekOpensWhileThePlayerWaitsForIt) {
  OpenPass();
  // A reference into the client's own configuration: moving the season's start here changes which
  // weeks are open, without a call to the backend.
  auto& begin = MetaServer::Config()->battlePasses[MetaServer::Profile()->battlePass->id]->startTime;
  begin = protomodel::DeviceNow();  // In a season's last week none would be closed.
  Click("WeeklyTab");
  Wait(1s);
  const auto closed = Texts("Opens").size();
  ASSERT_GT(closed, 0U);
  constexpr std::chrono::milliseconds kWeek = std::chrono::weeks(1);
  // The start is in milliseconds, so a week is 604,800,000. Moving it back by that much has the
  // effect of a week going by while the page is open, and exactly one more week must open.
  begin -= kWeek.count();
  Until([&] { return Texts("Opens").size() == closed - 1; }, "the next week");
}

TEST_P(BattlePassJourney, AWonBattleMovesQuestsAndPass) {
  StartInMenu("climber");
  EditProfile([](Profile& profile) {
    auto& quests = profile.dailyQuestsSession->quests;
    // Leaves a single quest, already at 1, so that the result screen can show no other and the
    // numbers below are known.
    quests = {};
    auto& quest = quests["daily_first_win"].Set();
    quest.questId = "daily_first_win";
    quest.reward = "PassPoints#40";
    quest.steps["win_1"].Set().stepId = "win_1";
    quest.steps["win_1"]->param = 1;
  });
  const int points = MetaServer::Profile()->battlePass->points;
  StartBattle(battle::BattleMode::PvpMode1X1);
  EditProfile([](Profile& profile) {  // The battle goes on over midnight, and the next day brings the same quest.
    ++profile.dailyQuestsSession->startTime;
    profile.dailyQuestsSession->quests["daily_first_win"]->steps["win_1"]->param = 0;
  });
  Win();
  Expect("BattleQuest/CompletedText", "1 / 1");
  // The bar has to begin at the new day's progress of 0. Progress remembered from the start of the
  // battle, 1 of 1, would have filled it.
  EXPECT_EQ(Expect("BattleQuest/Before")->GetComponent<Image>()->FillAmount(), 0);
  Expect("BattleQuest/ReadyToCollectState");
  CheckScreen();
  // The quest isn't collected yet, so these points come from the battle itself.
  EXPECT_GT(MetaServer::Profile()->battlePass->points, points);
  ExpectLobby();
  // The button counts one more than the pass's own rewards, for the quest that is ready to
  // collect.
  Expect("BattlePassButton/Prizes/Value",
         std::to_string(BattlePassOps::GetAvailableRewardsCount(*MetaServer::Profile(), *MetaServer::Config()) + 1));
}

TEST_P(BattlePassJourney, AnotherQuestComesForAnAdAndNewOnesWithTheNextDay) {
  OpenPass();
  Click("DailyTab");
  // Compares quests by their ids alone, so that mere progress doesn't look like a new quest.
  const auto quests = [] {
    std::set<std::string> ids;
    for (const auto& [id, quest] : MetaServer::Profile()->dailyQuestsSession->quests) ids.insert(std::string(id));
    return ids;
  };
  const auto drawn = quests();
  if (GetParam()) {  // Only phones have ads.
    Click("SkipQuestButton");
    Click("ButtonAdAvailable", 2);
    ClickText("Agree");
    Until([&] { return quests() != drawn; }, "another quest");
    // The skipped quest is replaced: one more or one less would be wrong.
    EXPECT_EQ(quests().size(), drawn.size());
    EXPECT_EQ(MetaServer::Profile()->dailyQuestsSession->skipQuestCount, 1);
  }
  const auto scrollToEnd = [this](const std::string& page) {
    const auto list = Expect(page + "/ScrollRect")->GetComponent<ScrollView>();
    list->SetVerticalNormalizedPosition(0);
    Wait(200ms);
    // Makes sure that the list has really moved. Position 0 is the end and 1 the top, so without
    // this a list too short to scroll would pass the later waits for the top.
    EXPECT_LT(list->VerticalNormalizedPosition(), 0.5F);
    return list;
  };
  const auto begun = MetaServer::Profile()->dailyQuestsSession->startTime;
  const auto ofDay = scrollToEnd("DailyPage");
  Pass(24h);
  Until([&] { return MetaServer::Profile()->dailyQuestsSession->startTime > begun; }, "the new quests");
  EXPECT_EQ(MetaServer::Profile()->dailyQuestsSession->skipQuestCount, 0);
  Expect("DailyPage/Quest");
  // The list was left at its end; new quests must bring it back to the top, or the player would
  // miss the first ones.
  Until([&] { return ofDay->VerticalNormalizedPosition() > 0.99F; }, "the first of them");

  Click("WeeklyTab");
  const std::string season = MetaServer::Profile()->battlePass->id;
  const auto ofSeason = scrollToEnd("WeeklyPage");
  // Four weeks are enough to get past the season's end, which shows in the pass's new id.
  Pass(28 * 24h);
  Until([&] { return MetaServer::Profile()->battlePass->id != season; }, "the next season");
  Until([&] { return ofSeason->VerticalNormalizedPosition() > 0.99F; }, "its first quests");
}

TEST_P(BattlePassJourney, TheSeasonsEndGivesWhatWasReached) {
  StartInMenu("veteran");
  const std::string season = MetaServer::Profile()->battlePass->id;
  const auto coins = Balance(CurrencyId::Coins);
  // The season ends while the client is closed. Nothing was collected by hand, so the additional
  // coins are what the turn of the season paid out, and the new pass has no rewards waiting.
  Restart(24h * 28);
  EXPECT_NE(MetaServer::Profile()->battlePass->id, season);
  EXPECT_GT(Balance(CurrencyId::Coins), coins);
  Click("BattlePassButton");
  ExpectGone("RewardsCount");
}

TEST_P(BattlePassJourney, ASeasonMayEndWhileItsRewardsAreInSight) {
  OpenPass();
  Click("BuyNextLevelButton");
  Expect("BattlePassBuyLevelPopup");
  AllowError("");
  StandIn().SetTrouble(Backend::Trouble::Refused);  // With any call it would begin the next season.
  EditProfile([](Profile& profile) { profile.battlePass->id = ""; });
  Until([] { return MetaServer::Profile()->battlePass->id.empty(); }, "the season's end");
  // The popup and the reward cards belong to the season and go with it, while the window stays
  // open with the daily quests.
  ExpectGone("BattlePassBuyLevelPopup");
  ExpectGone("FreeSlot/Card");
  Expect("DailyPage/Quest");
  StandIn().SetTrouble(Backend::Trouble::None);
  Close();
  ExpectLobby();
}

TEST_P(BattlePassJourney, APassThatIsOverStillPaysAndIsntOffered) {
  OpenPass();
  // Ends the pass one second ago, in the client's configuration only. The profile still holds the
  // pass, so its rewards can be collected, but the offer to buy it has to go.
  MetaServer::Config()->battlePasses[MetaServer::Profile()->battlePass->id]->endTime = protomodel::DeviceNow() - 1000;
  ExpectGone("BuyBattlePassButton");
  Click("BattlePassCollectAllButton");
  ExpectReveals(1);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToBuyBattlePass("battlePassSeasonQuest");  // by a quest in sight
  Wait(1s);
  Expect("BattlePassUIWindow");
  // The log also tells of a window that opened and closed again within the second, which a look at
  // the screen would miss.
  EXPECT_THAT(Log(), ::testing::Not(::testing::HasSubstr("BuyBattlePassUIWindow")));
}

TEST_P(BattlePassJourney, AFinishedPassStartsAgain) {
  StartInMenu("veteran");
  EditProfile([](Profile& profile) {
    profile.battlePass->purchased = true;
    // Puts the player on the last level, with the premium row bought, as the restart is for a
    // finished pass.
    profile.battlePass->level = static_cast<int>(profile.battlePass->blocks.size());
  });
  Click("BattlePassButton");
  Click("BattlePassCollectAllButton");
  ExpectReveals(1);
  Click("RightButton");
  Click("RestartButton");
  Click("RefreshButton", 2);
  Until([] { return PassLevel() == 1; }, "the first level");
  // One restart must be counted, however often the button was clicked.
  EXPECT_EQ(MetaServer::Profile()->battlePass->reloadAmount, 1);
}

TEST_F(BattleJourney, BetweenTwoSeasonsThereAreStillDailyQuests) {
  // Takes all seasons out of the configuration; the error allowed next is the client's remark on
  // that.
  Start({.player = "veteran", .config = R"({"battlePasses": null})"});
  AllowError("BattlePass config is null");
  StartBattle();
  Win();
  Click("QuestsButton");
  Expect("BattlePassUIWindow/DailyPage");
  EXPECT_FALSE(Find("DailyTab/FlagNew"));  // The player is looking at them.
  Close();
  Expect("RewardsPage", "Daily quests");
  // The rewards page leaves out the pass's part and keeps the one of the daily quests.
  EXPECT_THAT(Texts("RewardsPage"), ::testing::Not(::testing::Contains("Battle pass")));
}

}  // namespace
}  // namespace game
