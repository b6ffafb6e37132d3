// Events: draws, supply drops, sprints and their leaderboards.
#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <thread>

#include "backend/backend.h"
#include "backend/draws.h"
#include "backend/game_content.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/own_work.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "features/events/draw/rules_window.h"
#include "features/events/leaderboards/leaderboard_view.h"
#include "framework/locators/global_services.h"
#include "framework/time/time_service.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/lists.h"
#include "meta/rules/server_need_sender.h"
#include "meta/server/meta_server.h"
#include "meta/testing/test_messages.h"
#include "platform/input/mouse.h"
#include "platform/storage/player_keys.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"
#include "protomodel/runtime/json.h"
#include "ui/routes/card_sources.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using ::testing::Contains;
using ::testing::HasSubstr;
using ::testing::Not;

constexpr auto kEventsWindow = "InGameEventsUIWindow";

// Runs its tests twice, as on a phone and as on a desktop, and GetParam tells which. Tests for
// which the form makes no difference use Journey itself and run once. The helpers change the
// player on the backend's side, and the client learns of it with a later profile, which is why
// most edits are followed by a wait.
class EventsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(std::string player, std::string config = "") {
    Start({.player = std::move(player), .isPhone = GetParam(), .config = std::move(config)});
    Expect(kMenu);
  }

  // Searches the client's current profile anew on each call, so a condition that is asked
  // repeatedly sees each update. An event that has gone isn't found, and callers use the result
  // without asking.
  static auto Event(std::string_view id) {
    return FindById(id, MetaServer::Profile()->eventsCollection.OrEmpty().activeEvents);
  }

  // Through the reveal of what has been gained, back to the events.
  void TakeAll() { TakeRewards(*this, kEventsWindow); }

  // The pause gives whatever is still moving time to come to rest before the screen is checked and
  // its picture taken.
  void Look(const std::string& name) {
    Wait(1500ms);
    CheckScreen();
    Picture(name);
  }

  // Applies the rules for the end of a battle to the backend's profile without playing one. Each
  // round is a won one-on-one battle with 15 units killed, so events move on just as their own
  // rules say, rather than by points written into them.
  void WinBattles(int count) {
    const auto config = MetaServer::Config();
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      const auto victory = MessageFrom<protomodel::requests::MatchStatistics>(
          R"({"won": true, "createdUnitsAmount": 100, "killedUnitsAmount": 15})");
      const auto state = MessageFrom<protomodel::requests::MatchState>(R"({"battleMode": "PvpMode1X1"})");
      while (count-- > 0) ServerNeedSender::ProcessEndMatchEvents(victory, state, profile, *config);
    });
  }

  // A player who has reached a premium reward without the pass is offered it once, above the sprint's page.
  void OpenSprintAfterVictories() {
    StartInMenu("veteran");
    WinBattles(5);
    // The client starts again with the victories already in its profile.
    Restart();
    Click("EventsButton");
    // Either page may open first. From the leaderboard the info button leads to the sprint, where
    // the offer of the pass appears.
    Until([&] { return Find("LeaderboardPage") || Find("SprintPage"); }, "a page");
    if (Find("LeaderboardPage")) Click("EventInfoButton");
    Expect("BuyButton");
  }
};

// With an empty prefix the names end in /Phone or /Desktop, without anything before the suite's
// name.
INSTANTIATE_TEST_SUITE_P(, EventsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

// Follows a draw from the choice of its unit to the payment. It compares balances after a free
// draw, after draws that succeed, and after two kinds of failed calls, each from the balance just
// before.
TEST_P(EventsJourney, ADrawFeaturesTheChosenUnitAndIsPaidOnce) {
  StartInMenu("veteran");
  Click("DrawButton");
  Expect("DrawPage", "Heavy metal");
  Look("Draw");
  // Whoever chooses none has a longer way behind him than the one to it.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // More than the way to the chosen unit needs: of these 30 the page shows 10/10 once a unit is
    // chosen by default, so the count stops at the end of the way.
    FindById("draw_units", profile.eventsCollection->activeEvents)->progress = 30;
  });
  Until([&] { return std::ranges::any_of(Texts("FeaturedDescription"), ::testing::Matches(HasSubstr("10/10"))); },
        "the whole way");
  Click("SelectButton");
  Click("Content/AtRest");
  Look("FeaturedUnit");
  Click("ButtonSelect", 2);
  Click("ReplaceButton");
  Expect("SelectedCardView");
  Look("FeaturedUnitChosen");
  Click("SelectedCardView/AtRest");
  Expect("CardTooltip");
  Look("FeaturedUnitExplained");
  // A press in the corner, away from the explanation, closes it.
  PressAt({1, 1});
  ExpectGone("CardTooltip");
  Close();
  Click("DrawPage/InfoButton");
  Look("DrawRules");
  Close();

  Click("SkipAnimationCheckBox");
  // Taken before the advertisement, whose draw is free, so both the free draw and the paid ones
  // are measured from here.
  const auto contracts = Balance(CurrencyId::Contracts);
  if (GetParam()) {  // Only phones have ads.
    Click("AdButton", 2);
    ClickText("Agree");
    TakeAll();
    EXPECT_EQ(Balance(CurrencyId::Contracts), contracts);
    ExpectGone("AdButton");
  }
  ClickText("Draw 10");
  TakeAll();
  EXPECT_EQ(Balance(CurrencyId::Contracts), contracts - 10);
  Click("ButtonsContainer/PayButton", 2);
  TakeAll();
  // The button found may be that of one draw or that of ten. Ten contracts are gone already, so 11
  // or 20 in all are right, while 12 or 30 would mean that it was paid twice.
  EXPECT_THAT((std::vector{contracts - 11, contracts - 20}), Contains(Balance(CurrencyId::Contracts)));
  Look("DrawAfter");

  // What the backend refuses costs nothing, and an answer that is lost costs the price once.
  AllowError("Unable to buy draw");
  // Each trouble with what it may cost. A refused call changes nothing, while one whose answer is
  // cut off has been carried out, and its ten contracts are due.
  const std::pair<Backend::Trouble, int> troubles[] = {{Backend::Trouble::Refused, 0}, {Backend::Trouble::Cut, 10}};
  for (const auto& [trouble, cost] : troubles) {
    const auto left = Balance(CurrencyId::Contracts);
    StandIn().SetTrouble(trouble, RpcMethod::BuyDraw);
    ClickText("Draw 10");
    // The trouble has to last until the call has met it; lifted earlier, the draw would simply
    // succeed.
    Until([&] { return StandIn().HasMetTrouble(); }, "the call");
    StandIn().SetTrouble(Backend::Trouble::None);
    // A new start drops what the client believed, so that the balance compared is the one the
    // backend has kept.
    Restart();
    Expect(kMenu);
    EXPECT_EQ(Balance(CurrencyId::Contracts), left - cost);
    Click("DrawButton");
    Expect("DrawPage", "Heavy metal");
  }
}

// Opens each draw 20,000 times with the backend's own function and compares how often each item
// comes with the chance that the rules window names. No button is pressed: both sides are called
// directly.
TEST_F(Journey, TheRulesOfADrawNameItsChances) {
  Start({.player = "veteran"});
  const auto config = MetaServer::Config();
  // A copy, so that the openings leave the client's own profile alone.
  auto profile = *MetaServer::Profile();
  profile.inventory->unitSkins.Clear();
  const auto skins = profile.inventory->unitSkins;
  constexpr int kOpenings = 20'000;
  for (const std::string id : {"draw_units", "draw_skins"}) {
    std::map<std::string, int> drawn;
    for (int i = 0; i < kOpenings; ++i) {
      auto event = *events::InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), id);
      event.drawCount = 0;
      // Skins and the draw count go back before each opening. Otherwise skins gained earlier, or a
      // reward due after some number of draws, would shift the chances, and the openings wouldn't
      // be alike.
      profile.inventory->unitSkins = skins;
      // What follows the number sign is cut off, so that an item counts under its bare id. Without
      // such a sign, find returns npos and the whole text is taken.
      for (const std::string gained : OpenDraw(*config->eventsCollection->draws.At(id), event, *config, profile))
        ++drawn[gained.substr(0, gained.find('#'))];
    }
    const auto rules = events::RulesOf(id);
    ASSERT_TRUE(rules) << id;
    for (const auto& items : {rules->GuaranteedItems, rules->StandardItems}) {
      EXPECT_FALSE(items.empty()) << id;
      for (const auto& card : items) {
        const auto& [chance, amount, item] = dynamic_cast<const ChanceItem&>(*card);
        // Five standard deviations of the share are allowed. For a chance of 0.1 that is 5 *
        // sqrt(0.09 / 20000), about 0.011, so shares from 0.089 to 0.111 pass. An item that was
        // not drawn counts as zero.
        EXPECT_NEAR(static_cast<double>(drawn[item->Id]) / kOpenings, chance,
                    5 * std::sqrt(chance * (1 - chance) / kOpenings))
            << id << " " << item->Id;
      }
    }
  }
}

// A unit in the list that belongs to another event offers a button to that event's page, in this
// case to the sprint.
TEST_F(Journey, AUnitToFeatureLeadsToTheEventThatGivesIt) {
  Start({.player = "veteran"});
  Click("DrawButton");
  Click("SelectButton");
  Click("usa_heavy_tank/AtRest");
  Wait(500ms);
  CheckScreen();
  Picture("FeaturedUnitOfAnEvent");
  Click("EventButton");
  Expect("SprintPage", "Victory sprint");
  Close();
}

// While the list of units appears, what lies below still reacts.
TEST_F(Journey, TheEventsAreLeftWhileTheUnitsToFeatureAppear) {
  Start({.player = "veteran"});
  Click("DrawButton");
  Click("SelectButton");
  // Waits only until the list is the top window and not until it has fully appeared, so that the
  // press falls in between.
  Until([this] { return TopWindow() == "SelectFeaturedUnitView"; }, "the units");
  EXPECT_TRUE(PressFirst({"Currencies/Coins"}));
  Expect("ShopUIWindow");
}

// Pays for one supply drop, then jumps to the last step before the guaranteed prize, and finally
// tries with too few coins.
TEST_P(EventsJourney, ASupplyDropHasAWayToItsPrize) {
  StartInMenu("veteran");
  Click("GachaButton");
  Expect("GachaPage", "Supply drop");
  Look("Gacha");
  Click("GachaPage/InGameRulesButton");
  Look("GachaRules");
  Close();
  const auto coins = Balance(CurrencyId::Coins);
  Click("OpenLootbox", 2);
  TakeAll();
  // One drop costs 400 coins; a second payment would leave 800 less.
  EXPECT_EQ(Balance(CurrencyId::Coins), coins - 400);
  EXPECT_EQ(Event("gacha_supplies")->progress, 1);
  Expect("GuaranteedRewardCounter", "1/20");

  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // One short of the 20 that the counter asks for, so the next opening has to give the
    // guaranteed prize.
    FindById("gacha_supplies", profile.eventsCollection->activeEvents)->progress = 19;
  });
  Expect("GuaranteedRewardCounter", "19/20");
  Click("OpenLootbox");
  Click("NewUnitUIView/ContinueButton");
  Expect("CurrentReward", "Special");
  TakeAll();

  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.currencies[CurrencyId::Coins] = 399; });
  Until([] { return Balance(CurrencyId::Coins) == 399; }, "the new balance");
  Click("OpenLootbox", 2);
  Expect("ConfirmPurchaseUIWindow");
  Look("GachaWithoutMoney");
  Click("YesButton");
  Expect("ShopUIWindow");
  // Agreeing leads to the shop and takes nothing from the balance.
  EXPECT_EQ(Balance(CurrencyId::Coins), 399);
}

// Collects the free rewards first and the premium ones after buying the pass, so that each step
// can be checked by itself. Then it goes through the leaderboard, a rival's profile and the
// tournament's rules.
TEST_P(EventsJourney, VictoriesLeadAlongTheSprintAndUpTheLeaderboard) {
  OpenSprintAfterVictories();
  Look("EventPass");
  Close();
  Expect("SprintPage", "Victory sprint");
  Look("Sprint");
  const auto coins = Balance(CurrencyId::Coins);
  Click("SprintPage/CollectReadyRewards", 2);
  TakeAll();
  EXPECT_GT(Balance(CurrencyId::Coins), coins);
  // Without the pass, collecting everything that is ready has to leave the premium rewards where
  // they are.
  EXPECT_TRUE(Event("sprint_victory")->collectedPremiumRewards.empty());

  // Read before the pass is bought, so the 40 tokens more that are expected below are the net of
  // the purchase and the rewards it opens.
  const auto tokens = Balance(CurrencyId::Tokens);
  Click("SprintPage/BuyButton", 2);
  Click("BuyEventPassPopupView/BuyButton", 2);
  ClickText("Pay");
  Expect("SprintPage/Purchased");
  Click("SprintPage/CollectReadyRewards", 2);
  TakeAll();
  EXPECT_EQ(Balance(CurrencyId::Tokens), tokens + 40);
  EXPECT_EQ(Event("sprint_victory")->collectedPremiumRewards.size(), 2u);
  Look("SprintTaken");

  Click("GoToLeaderboardButton");
  Expect("LeaderboardPage");
  Look("Leaderboard");
  Click("PlayerPlace/PortraitView");
  Click("AddToFriendsButton");
  Expect("WarningPopup", "Your invitation is on its way.");
  Close();
  Expect("AlreadyInvited");
  Look("Rival");
  Close();
  EXPECT_THAT(Log(), Not(HasSubstr("Failed to update player status")));
  Click("ShowRewardsButton");
  Look("TournamentRewards");
  Click("RulesTab");
  Look("TournamentRules");
  Close();
  // After a new start the profile comes from the backend again, which shows that the rewards were
  // kept there and not just in the client.
  Restart();
  EXPECT_FALSE(Event("sprint_victory")->collectedRewards.empty());
}

// The list has had one more entry, which its pool keeps.
TEST_F(Journey, AnEventIsChosenThoughTheListIsFilledAnewUnderThePointer) {
  Start({.player = "returning"});
  Click("EventsButton");
  Expect("SprintPage", "Winter sprint");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase_if(profile.eventsCollection->activeEvents,
                  [](const auto& event) { return event->id == "gacha_supplies"; });
  });
  Until([] { return SeenObjectsWithText("Supply drop").empty(); }, "the end of an event");
  // The button goes down on an entry, the list is filled again, and only then does the button come
  // up. The choice has to survive although the entry may be shown by another object by then.
  HoverText("Victory sprint");
  Mouse::Press();
  // Takes any kind of profile, so that the same search serves the backend's editable one and the
  // client's.
  const auto sprint = [](auto& profile) { return FindById("sprint_victory", profile.eventsCollection->activeEvents); };
  StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) { sprint(profile)->progress = 40; });
  // The release has to wait for the update, or the list would be filled only after the click.
  Until([=] { return sprint(*MetaServer::Profile())->progress == 40; }, "the points");
  Mouse::Release();
  Expect("SprintPage", "Victory sprint");
}

// Its page has the same buttons as that of the one which ends.
TEST_F(Journey, NobodyDrawsFromTheEventThatComesUnderThePointer) {
  Start({.player = "veteran"});
  Click("DrawButton");
  Expect("DrawPage", "Heavy metal");
  Hover("ButtonsContainer/PayButton");
  // The press begins on one draw's button, and that draw is taken away before the release. The
  // button that then lies under the pointer must not take the two for a click of its own.
  Mouse::Press();
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase_if(profile.eventsCollection->activeEvents, [](const auto& event) { return event->id == "draw_units"; });
  });
  Until([this] { return std::ranges::count(Texts("DrawPage"), "Heavy metal") == 0; }, "the next one");
  Mouse::Release();
  // Time for a draw or a question to open, if the release had set one off.
  Wait(1s);
  EXPECT_EQ(TopWindow(), kEventsWindow);
}

// The row of the one has been scrolled, and that of the other is too short for it.
TEST_F(Journey, EachSprintShowsItsFirstReward) {
  Start({.player = "returning"});
  Click("EventsButton");
  Expect("SprintPage");  // The menu, too, shows the one's name.
  for (const std::string sprint : {"Victory sprint", "Winter sprint"}) {
    ClickText(sprint);
    Expect("SprintPage", sprint);
    Wait(500ms);
    // Fetched again for each sprint, after its page has had time to settle.
    const auto row = Find("SprintPage/Steps")->GetComponent<ScrollView>();
    EXPECT_NEAR(row->Content()->AnchoredPosition().x, 0, 1) << sprint;
    // Leaves the row at its end, which is the state in which the next sprint must not be shown.
    row->SetHorizontalNormalizedPosition(1);
  }

  // The next week may begin while the row is seen.
  ClickText("Victory sprint");
  Wait(500ms);
  const auto row = Find("SprintPage/Steps")->GetComponent<ScrollView>();
  row->SetHorizontalNormalizedPosition(1);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    // One millisecond is enough: a different start makes it another week of the same event.
    ++FindById("sprint_victory", profile.eventsCollection->activeEvents)->startTime;
  });
  // The same row is watched from the end, where it was put above, until it is back near its start.
  Until([&] { return row->HorizontalNormalizedPosition() < 0.1f; }, "the first reward");
}

// The free rewards are collected as far as the points reach, so what remains is further on and the
// row has to open near its end. The second case goes past 400 and has that reward collected too.
TEST_F(Journey, ASprintGoesOnWhereThePlayerStandsWithoutItsPass) {
  for (const int points : {200, 450}) {
    SCOPED_TRACE(points);
    Start({.player = "returning"});
    StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) {
      auto& sprint = *FindById("sprint_victory", profile.eventsCollection->activeEvents);
      sprint.progress = points;
      sprint.collectedRewards = {10, 25, 50, 100, 200};
      if (points > 400) sprint.collectedRewards.push_back(400);
    });
    Until([=] {
      return FindById("sprint_victory", MetaServer::Profile()->eventsCollection->activeEvents)->progress == points;
    });
    Click("EventsButton");
    Expect("SprintPage");
    ClickText("Victory sprint");
    Click("EventInfoButton");
    Expect("BuyEventPassPopupView");
    Close();
    Expect("SprintPage", "Victory sprint");
    // Zero is the start of the row and one its end.
    EXPECT_GT(Find("SprintPage/Steps")->GetComponent<ScrollView>()->HorizontalNormalizedPosition(), 0.9f);
  }
}

// The player comes by a way to the last one, and then that is over.
TEST_F(Journey, AmongManyEventsTheListShowsTheOneWhosePageIsOpen) {
  // Twelve copies of the supply drop, each under an id of its own in both tables, make the list
  // long enough to scroll.
  const auto known = LoadGameContent();
  protomodel::config::Config config;
  for (int i = 0; i < 12; ++i) {
    const auto id = Format("gacha_{0}", i);
    auto& event = config.events[id].Set() = *known.events.At("gacha_supplies");
    // The copy still carries the id it came with, and it has to match its key.
    event.id = id;
    event.priority = 10;
    config.gachaEvents[id].Set() = *known.gachaEvents.At("gacha_supplies");
    config.gachaEvents[id]->id = id;
  }
  Start({.player = "veteran", .config = protomodel::ToJson(config)});
  Click("LeaderboardStatus");
  Expect("SprintPage");
  const auto list = Expect("SideBar/List")->GetComponent<ScrollView>();
  // One is the top of the list and zero its bottom, so the sprint at the end has been scrolled
  // into view.
  EXPECT_LT(list->VerticalNormalizedPosition(), 0.2f);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    std::erase_if(profile.eventsCollection->activeEvents,
                  [](const auto& event) { return event->id == "sprint_victory"; });
  });
  Expect("GachaPage");
  // With the sprint gone another event's page opens, and the list has to follow it back to the
  // top.
  EXPECT_GT(list->VerticalNormalizedPosition(), 0.9f);
}

// Starts with popups allowed and without going on to the menu, since the reward of the ended
// sprint is offered before that.
TEST_P(EventsJourney, ASprintThatHasEndedPaysItsPlaceOnce) {
  Start({.player = "returning", .isPhone = GetParam(), .hasPopups = true, .endsInMenu = false});
  const auto tokens = Balance(CurrencyId::Tokens);
  Click("ClaimRewardButton", 2);
  Until([&] { return !Find("ClaimRewardButton"); }, "the end of the sprint to be settled");
  ReturnToMenu(*this);  // through the letters that have come meanwhile
  // Not an exact sum, as the letters on the way back may bring something too.
  EXPECT_GE(Balance(CurrencyId::Tokens), tokens);
  EXPECT_THAT(Log(), Not(HasSubstr("Failed to process leaderboard mail")));
  Restart();
  // The offer would come up soon after the start, so its absence counts only after a while.
  Wait(3s);
  EXPECT_FALSE(Find("ClaimRewardButton"));
}

TEST_P(EventsJourney, AnEventThatEndsWhileItIsSeenLeavesAWayBack) {
  StartInMenu("veteran");
  constexpr auto kRest = 1h;
  // Sets the end of one event, or of all for an empty id, an hour from now, and then puts the
  // client's clock an hour ahead. For the client the event is over, while for the backend it still
  // runs. With a start s and the present n, the lifetime n + 1h - s makes the end fall at n + 1h.
  const auto endForTheClient = [&](std::string_view id) {  // whose clock is ahead
    StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) {
      for (auto& event : profile.eventsCollection->activeEvents)
        if (id.empty() || event->id == id)
          event->lifetime = protomodel::SynchronizedNow() + std::chrono::milliseconds(kRest).count() - event->startTime;
    });
    // The new end has to be known before the clock is moved, or the client would see the event go
    // on.
    Until([=] { return Event("sprint_victory")->TimeRemaining() <= kRest; }, "the last hour");
    GlobalServices::Get<ITimeService>()->SynchronizeWithServerResponseTime(ToEpochMilli(DeviceClock::UtcNow() + kRest));
  };
  Click("EventsButton");
  Expect("SprintPage");
  endForTheClient("sprint_victory");
  // Remembers the profile of this moment and waits for another one, which still holds the old week
  // because the backend's hour isn't over.
  Until([last = MetaServer::Profile()] { return MetaServer::Profile() != last; }, "an answer that holds the old week");
  Wait(40ms);
  EXPECT_TRUE(Find("SprintPage"));  // and not another event's
  Pass(kRest);
  // The hour has passed, so the sprint runs again with its next week, and its page has to be the
  // one that stays open.
  Until([] { return Event("sprint_victory")->IsActive(); }, "the next week");
  Expect("SprintPage", "Victory sprint");

  // With all events over and the question for new ones refused, no page is left to show. The
  // window says so, and the way back to the menu still has to work.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::GetProfile);
  endForTheClient("");
  Expect("NotAvailableBlock");
  Look("NotAvailable");
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("Back");
  Expect(kMenu);
}

// While the client waits for the answer about one event that ends, the page of another has to go
// on working, here by paying out its rewards.
TEST_P(EventsJourney, APageGoesOnWhileItIsAskedWhatFollowsAnotherEvent) {
  OpenSprintAfterVictories();
  Close();
  Expect("SprintPage/CollectReadyRewards");
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& other = *FindById("gacha_supplies", profile.eventsCollection->activeEvents);
    // Ends the supply drop three seconds from now, by the same sum as for any event: start plus
    // lifetime is the end.
    other.lifetime = protomodel::SynchronizedNow() + 3000 - other.startTime;
  });
  Until([] { return Event("gacha_supplies")->TimeRemaining() < 4s; }, "its last seconds");
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetProfile);
  // The client has asked for the profile, and the answer is held back until the trouble is lifted
  // at the end of the test.
  Until([this] { return StandIn().HasMetTrouble(); }, "the question");
  Click("SprintPage/CollectReadyRewards", 2);
  TakeAll();
  // The rewards are collected although the answer is still due, and the button knows that nothing
  // is left.
  EXPECT_FALSE(Expect("SprintPage/CollectReadyRewards")->GetComponent<Button>()->IsInteractable());
  StandIn().SetTrouble(Backend::Trouble::None);
}

// Gives one event a type, and a draw a currency, that stand for values the client doesn't know.
// The other events have to stay open to the player.
TEST_F(Journey, EventsOfALaterVersionKeepNobodyFromTheOthers) {
  Start({.player = "veteran"});
  const auto known = MetaServer::Config();
  // Only the changed tables are filled in; they start from copies of the known ones, so that all
  // else in them stays as it was.
  protomodel::config::Config later;
  later.events = known->events;
  later.events.At("sprint_victory")->type = static_cast<protomodel::events::InGameEventType>(99);
  later.eventsCollection = known->eventsCollection;
  later.eventsCollection->draws.At("draw_units")->currencyId = static_cast<CurrencyId>(99);
  RestartBackend(protomodel::ToJson(later));
  // Compares pointers: the configuration has arrived once the client holds another object.
  Until([&] { return MetaServer::Config() != known; }, "the new configuration");
  ExpectMenu();
  Click("EventsButton");
  Expect("GachaPage", "Supply drop");
  Close();
  Expect("EventsButton/NewFlag");
  // Everything but the sprint is marked as seen. The flag in the menu has to go although the
  // sprint is still new, because the player can't open it.
  for (const auto& event : MetaServer::Profile()->eventsCollection->activeEvents)
    if (event->id != "sprint_victory") InGameEventsOps::MarkAsOld(*event);
  Click("DrawButton");
  Expect("DrawPage");
  Close();
  ExpectMenu();
  ExpectGone("EventsButton/NewFlag");  // What has no page can't be looked at.
}

TEST_F(Journey, WithoutLeaderboardsTheMenuNamesNoPlace) {
  Start({.player = "veteran"});
  Expect("LeaderboardStatus");
  // Stored as if a reward line had been crossed, so that there is something the flag on the events
  // button could tell of.
  PlayerPrefs::SetInt(KeyOfPlayer("IsPlayerCrossedRewardLine:sprint_victory|sprint_victory"), 10);
  // Turns the leaderboards off while the client runs, and it has to drop what it already shows in
  // the menu.
  RestartBackend(R"({"featureFlags": {"feature_leaderboards": {"isEnabled": false}}})");
  ExpectGone("LeaderboardStatus");
  EXPECT_FALSE(Find("Header/LeaderboardButton"));
  EXPECT_FALSE(Find("EventsButton/OrangeFlag"));
}

TEST_F(Journey, ALeaderboardThatIsTakenAwayLeavesItsSprint) {
  Start({.player = "veteran"});
  Click("EventsButton");
  Click("GoToLeaderboardButton");
  Expect("LeaderboardPage");
  // The leaderboards are gone while one of them is open, and the page falls back to the sprint it
  // belongs to.
  RestartBackend(R"({"leaderboards": null})");
  Expect("SprintPage", "Victory sprint");
}

// Opens the views that name the player's place, begins a new week while the last question about
// the old one is still unanswered, and checks that neither the views nor the late answer bring the
// old place back.
TEST_P(EventsJourney, ANewWeekNamesNoPlaceOfTheLastOne) {
  StartInMenu("veteran", R"({"leaderboardSettings": {"refreshRateSec": 10}})");
  // Moves the start of the sprint by some milliseconds and sets its points. With 0 the week stays
  // the same, and with 1 it is a new one.
  const auto edit = [&](std::int64_t later, int points) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [=](Profile& profile) {
      auto& sprint = *FindById("sprint_victory", profile.eventsCollection->activeEvents);
      sprint.startTime += later;
      sprint.progress = points;
    });
    Until([=] { return Event("sprint_victory")->progress == points; }, "the new points");
  };
  edit(0, 12);
  Restart();
  const auto namesPlace = [&](const std::string& object) {
    // Translated with an empty place, the phrase is only its beginning, so a text with any place
    // at all matches.
    return ::testing::Value(Texts(object), Contains(::testing::StartsWith(TranslateWith("Events/YOUR_PLACE", ""))));
  };
  Until([&] { return namesPlace("LeaderboardStatus"); }, "the place");
  Click("EventsButton");
  Click("GoToLeaderboardButton");
  Expect("LeaderboardPage/PlayerPlace");
  Click("ShowRewardsButton");
  Until([&] { return namesPlace("TournamentInfoView"); }, "the place");
  const auto before = Texts("TournamentInfoView");
  // More points in the same week have to change the place that is shown, which proves that the
  // view is kept up to date before the week changes.
  edit(0, 40);
  Until([&] { return Texts("TournamentInfoView") != before; }, "the next place");

  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLeaderboardsStatuses);
  // The question was asked in the old week, and its answer comes only after the new one has begun.
  Until([this] { return StandIn().HasMetTrouble(); }, "the last question of the old week");
  edit(1, 0);
  // A moment for the open view to take in the new week.
  Wait(300ms);
  EXPECT_FALSE(namesPlace("TournamentInfoView"));
  Close();
  Expect("SprintPage");
  EXPECT_FALSE(namesPlace("SprintPage"));
  Close();
  Expect("LeaderboardStatus");
  EXPECT_FALSE(namesPlace("LeaderboardStatus"));
  StandIn().SetTrouble(Backend::Trouble::None);
  // The late answer arrives in this time and must not put its place into the menu.
  Wait(1s);
  EXPECT_FALSE(namesPlace("LeaderboardStatus"));
}

// The leaderboard of a new week has to be asked for.
TEST_P(EventsJourney, AnEventIsChosenAgainThoughItsFirstChoiceStillWaits) {
  StartInMenu("veteran");
  Click("EventsButton");
  Expect("SprintPage");
  ClickText("Supply drop");
  Expect("GachaPage");
  // Held back from here on, so that the first choice of the sprint has to wait for its
  // leaderboard.
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::GetLeaderboardsStatuses);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& sprint = *FindById("sprint_victory", profile.eventsCollection->activeEvents);
    // A new week, whose leaderboard isn't known yet; the points and the collected reward are those
    // the player has in it.
    ++sprint.startTime;
    sprint.progress = 12;
    sprint.collectedRewards = {10};
  });
  Until([] { return Event("sprint_victory")->progress == 12; }, "the new points");
  // Away and back again while the first answer is due. The last choice counts, and must not be
  // taken for one that is already being dealt with.
  for (const auto* const event : {"Victory sprint", "Supply drop", "Victory sprint"}) {
    ClickText(event);
    Wait(200ms);
  }
  StandIn().SetTrouble(Backend::Trouble::None);
  Expect("LeaderboardPage");
}

// Measures the client's own work when it fills and scrolls a list of a thousand players. The model
// is built here and handed straight to the view, so no backend takes part in what is measured.
TEST_P(EventsJourney, AThousandPlacesOpenAndScrollAtOnce) {
  StartInMenu("veteran");
  WinBattles(1);
  Click("EventsButton");
  Until([&] { return Find("LeaderboardPage") || Find("SprintPage"); }, "a page");
  if (!Find("LeaderboardPage")) Click("GoToLeaderboardButton");
  const auto list = Expect("LeaderboardView")->GetComponent<events::LeaderboardView>();
  // Counted from zero: place 501 is at index 500. The delimiter goes in after it, before place
  // 502, and so doesn't shift it.
  events::LeaderboardModel model{.MyPlayerIndex = 500};
  for (int place = 1; place <= 1000; ++place) {
    const auto profile = std::make_shared<protomodel::player::ProfilePreview>();
    profile->id = std::to_string(place);
    // The names contain markup, which has to appear as plain text and not change the size or color
    // of an entry.
    profile->name = "<size=200><color=red>" + std::to_string(place);
    if (place == 502) model.Places.emplace_back(events::PlacesDelimiterModel{place});
    model.Places.emplace_back(events::PlayerPlaceModel{place, 100'000 - place, profile, place == 501});
  }
  // The model is moved into the view below, so the later update needs a copy of its own.
  const auto updated = model;
  const auto opening = OwnWork([&] {
    list->Init(std::move(model), {}, false);
    Wait(120ms);
  });
  ExpectQuick("Opening a thousand places", opening, 20ms);
  Expect("LeaderboardView", "<size=200><color=red>501");
  Expect("LeaderboardView", "From place 502");
  Picture("ThousandPlaces");
  Click("GoToTopButton");
  // 960 ms are 24 frames of 40 ms, so the quotient is the work of one frame on average.
  ExpectQuick("A frame of the way to their top", OwnWork([&] { Wait(960ms); }) / 24, 1ms);
  Expect("LeaderboardView", "<size=200><color=red>1");
  // An update has to leave the list at the top, where the player has gone, and not take him back
  // to his own place.
  list->Init(updated, {}, true);  // as each minute
  Expect("LeaderboardView", "<size=200><color=red>1");
}

// Asks the service directly which event gives a card: one card comes from a draw, one from a
// sprint, and for a third there is no proposal at all.
TEST_F(Journey, ACardIsFoundWhereItCanBeHad) {
  Start({.player = "veteran"});
  Expect(kMenu);
  const auto finder = GlobalServices::Get<Resolver>()->Resolve<ICardProposalFinderService>();
  const struct {
    std::string card;
    ProposalType type;
    std::string source;
  } cases[] = {
      {"usa_super_heavy_tank", ProposalType::Draw, "draw_units"},
      {"usa_general_supply", ProposalType::Sprint, "sprint_victory"},
  };
  for (const auto& [card, type, source] : cases) {
    const auto proposal = finder->TryFindCardProposal(card);
    // Leaves the test if there is none, as the lines after it use the proposal.
    ASSERT_TRUE(proposal) << card;
    EXPECT_EQ(proposal->Type, type) << card;
    EXPECT_EQ(proposal->Source, source) << card;
  }
  EXPECT_FALSE(finder->TryFindCardProposal("usa_infantry"));
}

}  // namespace
}  // namespace game
