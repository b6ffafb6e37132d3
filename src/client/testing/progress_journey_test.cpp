// The rating road with its funds, and what players come back for every day.
#include <gmock/gmock.h>

#include <algorithm>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/open_features.h"
#include "client/testing/rewards.h"
#include "framework/locators/global_services.h"
#include "meta/rules/lists.h"
#include "meta/rules/subscription_ops.h"
#include "meta/server/meta_server.h"
#include "platform/core/container.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "telemetry/attribution/attribution_sdk.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/reward_states.h"
#include "ui/widgets/infinite_scroll.h"
#include "ui/widgets/pointer_events.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Each TEST_P of this fixture runs twice, with the parameter true for a phone and false for a
// desktop.
class ProgressJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  // Starts the client as the given player and goes from the lobby to one window. The count of
  // reveals is static and would carry over from the test before, so it starts from zero here.
  void Open(const std::string& player, const std::string& button, const std::string& window, std::string config = "") {
    CountedReveals::s_count = 0;
    Start({.player = player,
           .isPhone = GetParam(),
           .config = std::move(config),
           .services = [](ContainerBuilder& builder) {
             builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
             builder.Register<OpenFeatures>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
    Click(button);
    Expect(window);
  }
  void EditProfile(const std::function<void(Profile&)>& edit) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), edit);
  }
  // The road offers a fund now and then.
  void CloseOffer() {
    // The offer may come late or not at all, so it can't be expected. Looking at once could miss
    // it, and it would then cover the road in the middle of a test.
    Wait(2s);
    if (Find("GrowthFundPopupView")) Close();
    ExpectGone("GrowthFundPopupView");
  }
  // The count is the total since Open, also across a restart, and not the number since the last
  // check.
  void ExpectReveals(int count) { CountedReveals::Expect(*this, count); }
};

INSTANTIATE_TEST_SUITE_P(, ProgressJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(ProgressJourney, TheRoadAndItsFundPayEachRewardOnce) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  // Rewards above 50 points are marked as collected, which leaves the first ones waiting. The
  // first reward is a map, and it is taken out of the inventory so that the road has something to
  // give.
  EditProfile([](Profile& profile) {
    profile.leagues.Set().collectedRatingRewards.clear();
    for (const auto& reward : MetaServer::Config()->ratingRewards)
      if (reward->points > 50) profile.leagues->collectedRatingRewards.push_back(reward->id);
    std::erase(profile.inventory.Set().maps, MetaServer::Config()->ratingRewards.front()->reward);
  });
  CloseOffer();
  // Kept so that the same player can be a newcomer for a moment and then get his rating back.
  const int rating = MetaServer::Profile()->ratingTotalMax;
  EditProfile([](Profile& profile) { profile.ratingTotalMax = 0; });
  Until([] { return MetaServer::Profile()->ratingTotalMax == 0; }, "a newcomer's rating");
  Click("GloryRoadPanel/BuyGrowthFund");
  Expect("GrowthFundPopupView/NoRewards");  // at once
  Picture("FundWithoutRewards");
  EditProfile([=](Profile& profile) { profile.ratingTotalMax = rating; });
  Expect("GrowthFundPopupView/Rewards1");
  Picture("FundWithRewards");
  // What the offer promises is read before the purchase, because the window is gone afterwards.
  // The tokens that are really paid are compared with it below.
  const auto promised = Texts("GrowthFundPopupView/Rewards1");
  const auto tokens = Tokens();
  Click("PurchaseButton", 2);
  ClickText("Cancel");  // which leaves the offer open
  Click("PurchaseButton", 2);
  ClickText("Pay");
  Expect("GloryRoadPanel/GrowthFundBought");
  // The mark stays as long as something waits on the road. It goes once both the fund's rewards
  // and the map have been collected.
  Expect("GlobalTab/Notificator");
  Click("GloryRoadPanel/BtnCollectAllGrowthFundRewards", 2);
  // All rewards of the fund come in a single reveal, and the map below brings the second.
  ExpectReveals(1);
  EXPECT_THAT(promised, ::testing::Contains(std::to_string(Tokens() - tokens)));
  Click("GloryRoadPanel/ToLeft");  // to the map that still waits
  ExpectGone("GloryRoadPanel/ToLeft");
  Click("GloryRoadPanel/BigBasicSlot/Card", 2);
  ExpectReveals(2);
  ExpectGone("GlobalTab/Notificator");
  Picture("RoadWithFund");
  Click("ToRight");  // to the next reward
  ExpectGone("ToRight");

  Click("LeaguesTab");
  CheckScreen();
  Picture("Leagues");
  Close();  // to the road again
  Expect("GloryRoadPanel");
  // After a restart the profile comes from the backend, so the checks below show what was really
  // saved there and not just what the client had assumed.
  Restart();
  const auto profile = MetaServer::Profile();
  const auto first = MetaServer::Config()->ratingRewards.front()->id;
  EXPECT_TRUE(profile->leagues->growthFund->activated);
  EXPECT_TRUE(IsListed(first, profile->leagues->collectedRatingRewards));
  // The same reward is listed twice, once for the road and once for its fund, as each of them pays
  // for it separately.
  EXPECT_TRUE(IsListed(first, profile->leagues->growthFund->collectedRewards));
  Click("RatingRoadButton");
  Expect("NationsFundPanel/Title");  // Only there something is left to collect.
}

// They outlive a visit, and may have been scrolled.
TEST_P(ProgressJourney, RewardsAreSeenFromTheFirstThatWaits) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  CloseOffer();
  Close();
  const struct {
    std::string button, tab, row;
  } pages[] = {{"RatingRoadButton", "NationsTab", "NationsFundPanel/Track"},
               {"BattlePassButton", "RewardsTab", "RewardsWidget/Track"}};
  for (const auto& [button, tab, row] : pages) {
    SCOPED_TRACE(row);
    // Both visits go the same way, so a difference between them can only come from the scrolling.
    const auto open = [&] {
      Click(button);
      Click(tab);
      Wait(1s);
      return Expect(row)->GetComponent<InfiniteScrollRect>();
    };
    const auto list = open();
    const int first = list->ItemsFirstVisibleIndex();
    // Position 1 is the far end of the list. The check after it makes sure that the list has
    // really moved, without which the comparison below would prove nothing.
    list->ScrollRect()->SetHorizontalNormalizedPosition(1);
    EXPECT_GT(list->ItemsFirstVisibleIndex(), first);
    Close();
    EXPECT_EQ(open()->ItemsFirstVisibleIndex(), first);
    Close();
  }
}

TEST_P(ProgressJourney, ALeagueSaysWhichUnitsAreStillToBeFound) {
  Open("climber", "RatingRoadButton", "RatingRewardUIWindow");
  CloseOffer();
  // Without any cards every unit of the league is still to be found.
  EditProfile([](Profile& profile) { profile.inventory->cards = {}; });
  Click("LeaguesTab");
  // This is a copy, so it still has all nations after the config has been cut down to one.
  const auto nations = MetaServer::Config()->common->nationsEnabled;
  // The list is written straight into the config. The edit passed to ModifyClientInfo is empty, so
  // that call is made for its effect on the open screen alone.
  const auto enable = [](const auto& some) {
    MetaServer::Config()->common->nationsEnabled = some;
    MetaServer::ModifyClientInfo([](auto&) {});
  };
  // With one nation there is a single group of units, and the second returns with the other
  // nations.
  enable(std::vector{nations.front()});
  ExpectGone("UnitsGroups2");
  enable(nations);
  Expect("UnitsGroups2");
  Click("Units1");
  Until([&] { return !!Find("CardTooltip/NotFound"); }, "the unit's tooltip");
  Picture("MissingUnit");
}

TEST_P(ProgressJourney, ALeaguesSignOnTheRoadLeadsToIt) {
  Open("climber", "RatingRoadButton", "RatingRewardUIWindow");
  CloseOffer();
  // The sign's text is read while the road is still open, to be compared with the panel that it
  // leads to.
  const auto sign = Texts("LeagueSign").front();
  Click("LeagueSign");
  EXPECT_THAT(Texts("LeaguesPanel"), ::testing::Contains(sign));
  const auto glow = Expect("LeaguesPanel/FrameGlow");
  // The parent of the glow is the entry of a league. Its first text has to be that of the sign, so
  // the glow marks the right league and not just any.
  EXPECT_EQ(Texts(glow->GetTransform()->Parent()->Name()).front(), sign);
  Picture("LeagueOfSign");
  PointerEvent drag;
  // The handler is called directly, as if a finger had begun to drag. The glow goes as soon as the
  // player moves the track himself.
  Expect("LeaguesPanel/Track")->GetComponent<PointerEvents>()->OnBeginDrag(drag);
  ExpectGone("LeaguesPanel/FrameGlow");
}

TEST_P(ProgressJourney, ANationsFundIsBoughtOnItsPage) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  CloseOffer();
  Click("NationsTab");
  Click("NationsFundPanel/Japan");  // of which the player has no unit
  Wait(1s);
  // The click on Japan changes nothing, so the page still shows the nation selected before.
  Expect("NationsFundPanel/Title", "USA fund");
  Expect("NationsFundPanel/Usa/SelectedState");
  Expect("NationsFundPanel/ThumbText", "414");  // the nation's experience, on the way to its next level
  Click("NationsFundPanel/BuyGrowthFund", 2);
  ClickText("Pay");
  Expect("NationsFundPanel/GrowthFundBought");
  Click("NationsFundPanel/BtnCollectAllGrowthFundRewards", 2);
  ExpectReveals(1);
  // Nothing is left to collect for this nation, so its badge goes too.
  ExpectGone("NationsFundPanel/Usa/Badge");
  Picture("NationFund");
  Restart();
  const auto fund = MetaServer::Profile()->growthFunds.At("USA").Hold();
  EXPECT_TRUE(fund->isPremium);
  // Collecting everything takes the free and the paid reward of each step that has been reached,
  // so both lists are equally long.
  EXPECT_EQ(fund->collectedBasicRewards.size(), fund->collectedPremiumRewards.size());
  // The page had opened on this nation. With it switched off, the page has to open on another one.
  std::erase(MetaServer::Config()->common->nationsEnabled, protomodel::cards::Nation::USA);
  Click("RatingRoadButton");
  Expect("UnlockedUnitsWidget");
  EXPECT_FALSE(Find("UnlockedUnitsWidget/MoreLabel"));  // The other nation's units have room there.
  Click("NationsTab");
  Expect("NationsFundPanel/Title", "Germany fund");
}

TEST_P(ProgressJourney, AStepOfAFundMayHaveSeveralRewards) {
  // The first step has three basic rewards and two premium ones. Slots are numbered from 1 in the
  // order of the text, so the second basic slot shows 15 tokens and the second premium slot 70
  // coins.
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow",
       R"({"growthFunds": {"USA": {"type": "Nation", "nationLevelCondition": {"nation": "USA"}, "productId": "fund_usa",
           "titleLoc": "Rewards/FUND_USA", "popupDescriptionLoc": "NewGrowthFund/NATION_FUND_DESC",
           "shopBannerTitle": "Rewards/FUND_USA", "iconAddress": "Icons/NationUsa.svg",
           "viewBannerAddress": "model:usa_tank", "popupBannerAddress": "model:usa_tank",
           "shopBannerImage": "model:usa_tank", "rewards": {
             "10": {"points": 1, "basicReward": "Coins#300,Tokens#15,Contracts#2", "premiumReward": "Tokens#10,Coins#70"},
             "20": {"points": 90, "basicReward": "Coins#500", "premiumReward": "Tokens#20"}}}}})");
  CloseOffer();
  Click("NationsTab");
  Expect("NationsFundPanel/SmallBasicSlots2", "15");
  Expect("NationsFundPanel/SmallPremiumSlots2", "70");
  CheckScreen();
  Picture("StepWithRewards");
  const auto coins = Coins();
  Click("NationsFundPanel/SmallBasicSlots2/Card", 2);  // takes them all
  ExpectReveals(1);
  // The click was on the slot with the tokens, yet the 300 coins of the first slot arrive too. The
  // 70 coins of the premium row don't, as the fund hasn't been bought.
  EXPECT_EQ(Coins() - coins, 300);
}

// Each leads to the other, and the road is open only once.
TEST_P(ProgressJourney, TheNationsScreenLeadsBackToTheRoad) {
  Open("veteran", "RatingRoadButton", "RatingRewardUIWindow");
  CloseOffer();
  Click("NationsTab");
  Click("NationsFundPanel/NationInfo");
  Click("NationInfoView/NationInfoButton");
  ExpectGone("NationInfoView");
  // One step back has to reach the menu. If the road had been opened a second time on the way,
  // another window would still be there.
  Close();
  ExpectMenu();
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
}

// Also when the mastery was raised on another device.
TEST_P(ProgressJourney, TheFundOfMasteriesOpensWithTheFirstMastery) {
  Open("veteran", "ShopButton", "ShopUIWindow");
  Click("GrowthFundsTab");
  Expect("GrowthFunds", "Road to glory");
  // This looks just once and doesn't wait. It counts because the other fund has already appeared;
  // on a page that is still empty it would pass for nothing.
  EXPECT_FALSE(std::ranges::count(Texts("GrowthFunds"), "Mastery fund"));
  EditProfile([](Profile& profile) { profile.inventory->cards["usa_infantry"].Set().masteryLevel = 1; });
  Expect("GrowthFunds", "Mastery fund");
}

TEST_P(ProgressJourney, ANationsNextLevelLeadsToItsRewards) {
  Start({.player = "veteran", .isPhone = GetParam()});
  Expect("MetaMainUIWindow");
  // The veteran's level goes from 5 to 6. The two raises further down make it 7 and then 8.
  EditProfile([](Profile& profile) { ++profile.inventory->progress->levelByNation[protomodel::cards::Nation::USA]; });
  Expect("NationLevelUpUIWindow/CurrentLevelText", "6");
  Click("GoToRewardsButton");
  Expect("NationsFundPanel/Title", "USA fund");
  Close();
  ExpectMenu();

  // A release may have switched their funds off.
  MetaServer::Config()->featureFlags["feature_GrowthFundNations_enabled"]->isEnabled = false;
  // The level-up still appears for level 7, but its button now leads to the road itself instead of
  // the nation's page.
  EditProfile([](Profile& profile) { ++profile.inventory->progress->levelByNation[protomodel::cards::Nation::USA]; });
  Click("GoToRewardsButton");
  Expect("GloryRoadPanel/Title");
  Close();
  ExpectMenu();

  // Who is training a unit goes on with it.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, "usa_infantry", false, "");
  Expect("UnitInfoUIWindow");
  EditProfile([](Profile& profile) { ++profile.inventory->progress->levelByNation[protomodel::cards::Nation::USA]; });
  Expect("NationLevelUpUIWindow/CurrentLevelText", "8");
  // Going back instead of on to the rewards has to leave the unit's window open beneath.
  Click("NationLevelUpUIWindow/Back");
  ExpectGone("NationLevelUpUIWindow");
  Expect("UnitInfoUIWindow");
}

// The lobby shows this reward and nothing else.
class OnlyLinkReward final : public OpenFeatures {
 public:
  explicit OnlyLinkReward(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}
  // Passes over the features with other names, so no other window can come before the reward. With
  // nullptr there is nothing to show.
  InstructionPtr TryGetStateToRun() override {
    for (const auto& feature : _resolver->ResolveAll<IPrioritizingFeature>())
      if (feature->FeatureName() == "DeepLink") return feature->TryGetStateMachineInstruction();
    return nullptr;
  }

 private:
  const std::shared_ptr<Resolver> _resolver;
};

TEST_P(ProgressJourney, WhoCameByALinkGetsItsRewardOnce) {
  Start({.isPhone = GetParam(), .services = [](ContainerBuilder& builder) {
           builder.Register<OnlyLinkReward>(Lifetime::Singleton).AsImplementedInterfaces();
         }});
  Expect("MetaMainUIWindow");
  Click("ShopButton");  // There nothing can be told yet.
  Expect("ShopUIWindow");
  const auto coins = Coins();
  const auto sdk = GlobalServices::Get<Resolver>()->Resolve<IAttributionSdk>();
  // The link is reported twice, as if it had arrived again. The coins noted after the first
  // payment have to be the same at the end.
  for (int i = 0; i < 2; ++i)
    sdk->DeepLinkReceived.Raise(R"({"status": "FOUND", "deep_link_value": "install_reward", "is_deferred": true})");
  // The coins are paid while the shop is still open. Just the window that tells of them waits for
  // the lobby.
  Until([&] { return Coins() > coins; }, "the reward");
  const auto paid = Coins();
  Close();  // to the lobby, which tells of it
  Expect("DeepLinkRewardWindow");
  Picture("Link");
  Click("Continue");
  ExpectGone("DeepLinkRewardWindow");
  EXPECT_EQ(Coins(), paid);
}

TEST_P(ProgressJourney, TheDailyRewardWaitsForTheNextDay) {
  Open("returning", "DailyRewardsBanner", "DailyRewardsUIWindow");
  const int day = MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay;
  // The next day's reward gets an amount that can be recognised. The doubled braces stand for
  // single ones: after day 3 the text is {"dailyRewardByDays": {"4": "Coins#770"}}.
  RestartBackend(Format(R"({{"dailyRewardByDays": {{"{0}": "Coins#770"}}}})", day + 1));
  Expect("DailyRewardsUIWindow", "770");  // the one that he gets
  Click("DailyRewardsUIWindow/CollectButton", 2);
  ExpectReveals(1);
  Expect("NextIn");
  EXPECT_EQ(MetaServer::Profile()->dailyRewardsKeeper->lastCollectedDay, day + 1);
  Click("DailyRewardsUIWindow/Veil");
  ExpectGone("DailyRewardsUIWindow");
  Restart(24h);
  EditProfile([](Profile& profile) {
    // Days count from 1, so this leaves exactly the last one to collect. With 28 days in the
    // config it sets 27, and the click below takes day 28.
    profile.dailyRewardsKeeper->lastCollectedDay = static_cast<int>(MetaServer::Config()->dailyRewardByDays.size()) - 1;
  });
  Click("DailyRewardsBanner");
  Click("DailyRewardsUIWindow/CollectButton");  // without which the window can't be closed
  ExpectReveals(2);
  Expect("AllRewardsAvailable");  // and no next day
  CheckScreen();
  Picture("DailyRewardsOver");
}

TEST_P(ProgressJourney, AnAdDoublesTheRearSupport) {
  Open("returning", "RearSupportBanner", "RearSupportUIWindow");
  const auto before = Coins();
  Click(GetParam() ? "CollectMultiple" : "Buttons/Collect", 2);  // only phones have ads
  if (GetParam()) ClickText("Agree");
  ExpectReveals(1);
  // The plain support is 200 coins. On a phone the ad makes it 400.
  EXPECT_EQ(Coins() - before, GetParam() ? 400 : 200);
}

// Players who close the store are asked for notifications, but not over the screen that they have gone to.
TEST_P(ProgressJourney, TheRearSupportsRevealMayLeadElsewhere) {
  // Open isn't used here, because its CountedReveals isn't wanted: this test needs the reveal as a
  // window that it can leave.
  Start({.player = "returning", .isPhone = GetParam()});
  Click("RearSupportBanner");
  Click("Buttons/Collect");
  Until([&] { return TopWindow() != "RearSupportUIWindow"; }, "the reveal");
  Wait(1s);
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToMetaCards();
  Expect("MetaCardsUIWindow");
  // Time for the request to appear, without which its absence would say nothing.
  Wait(2s);
  EXPECT_FALSE(Find("LocalNotificationEnableRequestView"));
}

// The lobby opens one window at a time, and the next one only later. A league would be forgotten until then.
TEST_F(Journey, ANewLeagueIsCelebratedAlsoBehindTheDailyReward) {
  // The daily reward opens before the menu is reached, so the start mustn't wait for the menu.
  Start({.player = "climber",
         .services =
             [](ContainerBuilder& builder) {
               builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
             },
         .hasPopups = true,
         .endsInMenu = false});
  Click("DailyRewardsUIWindow/CollectButton");
  Click("DailyRewardsUIWindow/Veil");
  ExpectMenu();
  // No battle is fought. The rating changes while another window covers the lobby, and the pause
  // after each change lets the client see them one by one and not just their sum.
  const auto fight = [this](std::initializer_list<int> changesOfRating) {
    Click("TroopsButton");
    Expect("MetaCardsUIWindow");
    for (const int change : changesOfRating) {
      StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) {
        profile.SetCurrentRating(profile.CurrentRating() + change);
        // The highest rating only rises. After 30 up and 30 down it keeps the peak, although the
        // current rating is back where it was.
        profile.ratingTotalMax = std::max(profile.ratingTotalMax, profile.RatingTotalCurrent());
      });
      Wait(2s);
    }
    Close();
  };
  fight({30, -30});
  ExpectMenu();
  Wait(3s);
  EXPECT_FALSE(Find("NewLeagueUIWindow")) << "he has lost it again";
  // This reaches the same peak as before and no higher, so the celebration can't depend on a new
  // highest rating.
  fight({30});
  Expect("NewLeagueUIWindow", "Corporal");
}

TEST_P(ProgressJourney, TheMarathonGoesOnAtMidnight) {
  Open("recruit", "NewbieMarathonButton", "NewbieMarathonUIWindow");
  Expect("DaySelectors2/LockedState");
  // The start of the marathon is moved back by a day, or 86,400,000 milliseconds, in the client's
  // own copy. The window stays open and has to unlock the second day by itself.
  MetaServer::Profile()->marathon->generated -= std::chrono::milliseconds(std::chrono::days(1)).count();
  ExpectGone("DaySelectors2/LockedState");

  // A release may take the day away that he looks at.
  Click("DaySelectors3");
  Expect("DayTitle", TranslateWith("DailyLoginReward/DAY_NUMBER", 3));
  // The day shown has gone, so the window has to fall back to the first.
  EditProfile([](Profile& profile) { profile.marathon->days.Remove(3); });
  Expect("DayTitle", TranslateWith("DailyLoginReward/DAY_NUMBER", 1));
}

TEST_P(ProgressJourney, TheMarathonPaysQuestsAndDays) {
  Open("recruit", "NewbieMarathonButton", "NewbieMarathonUIWindow");
  EditProfile([](Profile& profile) {
    // All quests of the first day are finished at once, so that each can be collected in turn.
    for (auto& [id, quest] : profile.marathon->days.At(1)->quests) quest->isComplete = true;
    SubscriptionOps::AddDays(profile, 7);  // whose bonus is on pass points alone
  });
  const auto questCount = MetaServer::Profile()->marathon->days.At(1)->quests.size();
  const auto coins = Coins();
  // The views are numbered from 1, and so is the count of reveals, since each quest brings one of
  // its own.
  for (std::size_t i = 0; i < questCount; ++i) {
    Expect("QuestViews" + std::to_string(i + 1) + "/Amount", "100");
    Click("QuestViews" + std::to_string(i + 1) + "/CollectButton", 2);
    ExpectReveals(static_cast<int>(i) + 1);
  }
  // With four quests this is 400. A bonus on coins from the subscription would make it more.
  EXPECT_EQ(Coins() - coins, 100 * static_cast<int>(questCount));
  Click("Prize/CollectButton", 2);
  // The prize of the day comes on top of the quests, with a reveal of its own.
  ExpectReveals(static_cast<int>(questCount) + 1);
  EXPECT_TRUE(MetaServer::Profile()->marathon->days.At(1)->completed);
}

}  // namespace
}  // namespace game
