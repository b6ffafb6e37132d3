// The main menu, and the popups that it offers by itself.
#include <gmock/gmock.h>

#include <chrono>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "client/testing/number_from.h"
#include "client/testing/partner.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/visited.h"
#include "client/testing/way_back.h"
#include "features/hangar/hangar_unit.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/device/application.h"
#include "platform/input/mouse.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/popups/critical_popups.h"
#include "ui/routes/card_states.h"
#include "ui/routes/hub_states.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/routes/settings_state.h"
#include "ui/routes/shop_states.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::SizeIs;

// Yields one member of a JSON object, without braces around it, so that callers can join several
// with a comma. All of them promise the same reward, "poll_thanks".
std::string PollAtLogin(const std::string& name) {
  return "\"" + name + R"(": {
    "trigger": "OnLogin", "lifeTime": 604800000, "reward": "poll_thanks", "title": "Polls/FIRST", "desk": "Polls/FIRST_TEXT",
    "rewardTitle": "Polls/REWARD", "buttonGo": "Polls/GO", "link": "Polls/FIRST_LINK",
    "conditions": {"lifeTime": {"startTime": -1, "endTime": -1}, "leagueRange": {"max": 4}}})";
}

// The parameter is true for a phone and false for the desktop, so each TEST_P of this class runs
// once for either. Tests that differ between the two ask GetParam().
class LobbyJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(Options options) {
    // The list of visits outlives a single test in the same process. Without this, a visit from an
    // earlier test would count in this one.
    s_visits.clear();
    options.isPhone = GetParam();
    // This replaces whatever services the caller has set, and isPhone is overwritten likewise. A
    // test that needs other services has to call Start itself.
    options.services = [](ContainerBuilder& builder) {
      RegisterVisited<IBattleManagerState, IBattlePassWindowState, IBuySubscriptionState, IDailyRewardState,
                      IInGameEventsState, IMetaCardsState, INewbieMarathonState, IRatingRewardState, IRearSupportState,
                      ISettingsState, IShopState>(builder);
      builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
    };
    Start(std::move(options));
  }

  // With the popups of these features alone, each in a group of its own.
  static std::string Popups(const std::vector<std::string>& features, const std::string& polls) {
    std::string entries;
    // A feature that is missing from this list is left out of the config without a word, though it
    // still takes up a group number. A new popup has to be added here before a test can ask for
    // it.
    for (const std::string name :
         {"DailyReward", "MailRewards", "Subscription", "MasteryInfo", "RateUs", "NewLeague", "CustomPopups", "Polls",
          "SocialNetworks", "BattlePass", "feature_Leaderboards_EventEnd", "jokers", "mastery_jokers", "Offers",
          "feature_GrowthFundNations_enabled", "feature_GrowthFundMastery_enabled",
          "feature_GrowthFundSkills_enabled"}) {
      // The place in the caller's list becomes the group. With {"RateUs", "Polls"}, RateUs gets
      // group 1 and Polls group 2, while all other names get end() and so group 3, switched off.
      const auto place = std::ranges::find(features, name);
      entries += Format(R"({0}"{1}": {{"group": {2}, "ShowInMainMenu": {3}}})", entries.empty() ? "" : ",", name,
                        place - features.begin() + 1, place == features.end() ? "false" : "true");
    }
    // This text doesn't pass through Format, so its braces are single, unlike the doubled ones
    // above. The count of 3 is the limit that holds back the fourth popup in the test of the
    // groups.
    return R"({"polls": {)" + polls + R"(}, "features": {)" + entries + R"(}, "featureSettings": {"popUpsCount": 3}})";
  }
  void StartWithPopups(const std::string& player, const std::vector<std::string>& features) {
    StartInMenu({.player = player, .config = Popups(features, PollAtLogin("first_poll")), .hasPopups = true});
  }

  void SendGift(const std::string& id, const std::string& letter = {}) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      // The id is the key in the mailbox, so two gifts to one player need two ids. Each is worth
      // 70 coins, which the tests add up: 70 after the first, 140 after the second.
      auto& parcel = profile.mailbox.Set().new_[id].Set();
      parcel.id = id;
      parcel.type = protomodel::player::mail::ParcelType::AdminMessage;
      parcel.title = parcel.message = letter;
      parcel.items = "Coins#70";
    });
  }

  // Tells that no popup comes by itself. It first waits for the menu to be on top, then looks
  // again after two seconds, so a popup that opens and stays within that time fails the test.
  void ExpectQuietMenu() {
    Until([&] { return TopWindow() == kMenu; }, kMenu);
    Wait(2s);
    EXPECT_EQ(TopWindow(), kMenu);
  }
};

INSTANTIATE_TEST_SUITE_P(, LobbyJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(LobbyJourney, EachButtonLeadsToItsScreenOnceAndLeavesNothingBehind) {
  const std::pair<std::string, std::string> routes[] = {
      {"BattleButton", "IBattleManagerState"},
      {"TroopsButton", "IMetaCardsState"},
      {"ShopButton", "IShopState"},
      {"HeaderTickets", "IShopState"},
      {"HeaderCoins", "IShopState"},
      {"HeaderTokens", "IShopState"},
      {"LeaderboardButton", "IInGameEventsState"},
      {"EventsButton", "IInGameEventsState"},
      {"GachaButton", "IInGameEventsState"},
      {"BattlePassButton", "IBattlePassWindowState"},
      {"RatingRoadButton", "IRatingRewardState"},
      {"NewbieMarathonButton", "INewbieMarathonState"},
      {"DailyRewardsBanner", "IDailyRewardState"},
      {"RearSupportBanner", "IRearSupportState"},
      {"SubscriptionButton", "IBuySubscriptionState"},
      {"SettingsButton", "ISettingsState"},
  };
  StartInMenu({.player = "veteran"});
  Expect("RatingText", "900");
  std::vector<std::size_t> objectCounts;
  for (int round = 0; round < 2; ++round) {
    for (const auto& [button, state] : routes) {
      // A double click, which may open the screen only once. The exact match of the visits below
      // would fail on a second entry.
      Click(button, 2);
      Until([] { return !s_visits.empty(); }, state);
      Hover(button);
      // The exchange empties the list as it reads it, so that the wait for the next button can't
      // be satisfied by this visit.
      EXPECT_THAT(std::exchange(s_visits, {}), ElementsAre(state));
    }
    // The second round visits the same screens as the first, so an object that a visit adds to the
    // menu and leaves there makes the second count larger.
    objectCounts.push_back(Find(kMenu)->GetTransform()->Root()->GetComponentsInChildren<Transform>(true).size());
  }
  EXPECT_EQ(objectCounts.front(), objectCounts.back());
}

TEST_F(Journey, WhatIsNewInTheMenuIsOldAfterAVisit) {
  Start({.player = "veteran", .checksScreens = false});
  for (const std::string tag : {"GachaButton/NewFlag", "CustomPopupBanner/FlagNew", "BattleButton/NewBadge"}) {
    SCOPED_TRACE(tag);
    Expect(tag);
    // The part before the slash is the button that carries the mark: "GachaButton/NewFlag" gives
    // "GachaButton".
    Click(tag.substr(0, tag.find('/')));
    Until([&] { return TopWindow() != kMenu; }, "the screen");
    ReturnToMenu(*this);
    ExpectMenu();
    EXPECT_FALSE(Find(tag));
  }
}

// So is a leaderboard.
TEST_F(Journey, AnEventIsNewUntilItsOwnPageWasSeen) {
  Start({.player = "veteran", .checksScreens = false});
  for (const std::string button : {"DrawButton", "EventsButton"}) {
    // The flag must still be there on the second pass, although the first has clicked away the
    // marks that it found in the side bar. It may go only once the leaderboard has been opened,
    // too.
    Expect("EventsButton/NewFlag");
    Click(button);
    Expect("SideBar/Title");
    // Each click is meant to take one mark away, and the search then finds the next. The limit of
    // 20 ends the test if a mark stays after its page was opened.
    for (int pages = 0; Find("SideBar/NewMarker"); ++pages) {
      ASSERT_LT(pages, 20);
      Click("SideBar/NewMarker");
      Wait(1s);
    }
    // The two passes end on different pages. Only the second goes on from its event to the
    // leaderboard.
    ClickText(button == "DrawButton" ? "Elite" : "Victory sprint");
    if (button == "EventsButton") Click("GoToLeaderboardButton");
    Wait(1s);
    ReturnToMenu(*this);
    ExpectMenu();
  }
  EXPECT_FALSE(Find("EventsButton/NewFlag"));
}

TEST_F(Journey, TheMenuStandsStillWhileItsNextOfferComes) {
  Start({.player = "veteran"});
  ExpectMenu();
  Wait(3s);
  const auto offer = Texts("OffersBanner");
  const auto below = Expect("DailyRewardsBanner")->GetComponent<RectTransform>();
  std::set<float> places;
  // Looks at the last phase of each frame, so that a jump of a single frame is caught as well. The
  // listener refers to the set and to the banner's transform, and is declared after both so that
  // its handle is destroyed first.
  const auto look = FrameLoop::AddListener(FramePhase::Last, [&] { places.insert(below->WorldCorners()[0].y); });
  Until([&] { return Texts("OffersBanner") != offer; }, "the next offer");
  Wait(1s);
  // The heights are compared as exact floats: even a shift by a fraction of a pixel that is undone
  // later leaves a second entry in the set.
  EXPECT_THAT(places, SizeIs(1));
}

// Seasons, modes and funds have pictures that may still have to be downloaded.
TEST_F(Journey, AScreenOpensWithoutAPictureThatCannotBeHad) {
  Start(
      {.player = "veteran", .config = R"({"featureFlags": {"enable_battle_mode_art_loading": {"isEnabled": true}}})"});
  const auto config = MetaServer::Config();
  constexpr auto kNoPicture = "Hud/Aiming";
  // The addresses are changed after the start but before any of these screens is opened, so that
  // their first opening already meets the picture that can't be loaded.
  for (auto& [id, season] : config->battlePasses) season->mainMenuSprite = kNoPicture;
  for (auto& [mode, condition] : config->battleModeUnlockConditions) condition->spriteAddress = kNoPicture;
  for (auto& [id, fund] : config->growthFunds) fund->iconAddress = kNoPicture;
  AllowError(kNoPicture);
  AllowError("The picture of a battle mode can't be loaded");
  AllowError("BattleModeUnlockConditions");  // which leave some modes and their small pictures out
  for (const auto& [button, window] :
       {std::pair("BattlePassButton", "BattlePassUIWindow"), std::pair("BattleButton", "BattlesManagerUIWindow")}) {
    Click(button);
    Expect(window);
    Close();
    ExpectMenu();
  }
  Click("RatingRoadButton");
  Wait(2s);
  if (Find("GrowthFundPopupView")) Close();  // The road offers one fund or another by itself.
  Click("NationsTab");
  const auto icon = Expect("NationsFundPanel/FundIcon")->GetComponent<Image>();
  // It isn't enough that the new picture is missing. The image itself has to be switched off, or
  // the panel could go on showing the picture of another fund.
  Until([&] { return !icon->IsEnabled(); }, "the picture of another fund to go");
}

// A newcomer's menu has no shop yet. Whoever logs in after him has won more battles, and sees it again.
TEST_F(Journey, WhatANewcomerMissesComesBackForTheNextPlayer) {
  Start({.player = "recruit"});
  Expect(kMenu);
  // The test hides the button itself and makes sure that it is gone before the restart. Otherwise
  // its presence afterwards would not prove that the hiding was undone.
  UIService::HideUIElement(UIElementId::MainMenu_ShopBtn);
  ExpectGone("ShopButton");
  Restart();
  Expect("ShopButton");
}

// Two fingers can do it.
TEST_F(Journey, TwoButtonsOfTheMenuInOneFrameLeaveNothingOpen) {
  Start({.player = "veteran"});
  constexpr std::pair<const char*, const char*> kPairs[] = {
      {"TroopsButton", "FriendsButton"}, {"FriendsButton", "TroopsButton"}, {"ShopButton", "TroopsButton"}};
  for (const auto& [first, second] : kPairs) {
    ExpectMenu();
    Hover(first);
    // No wait stands between the two presses, so the second comes before the first has had a frame
    // to open its screen. The pairs include both orders of troops and friends, because the outcome
    // may depend on which comes first.
    PressAnyOf(SeenObjects(first));
    PressAnyOf(SeenObjects(second));
    Until([this] { return TopWindow() != kMenu; }, "a screen to open");
    // The second may take the place of the first once the backend has answered, which takes real time.
    for (const auto end = std::chrono::steady_clock::now() + 2s; std::chrono::steady_clock::now() < end;
         std::this_thread::sleep_for(5ms))
      Wait(16ms);
    ReturnToMenu(*this);
    ExpectMenu();
    constexpr int kOrderOfTheOnlyWindow = 10;
    // The top window alone says nothing of one that lingers beneath it. The sorting order has to
    // be back at its value for a single window as well.
    EXPECT_EQ(UIService::CurrentSortingOrder(), kOrderOfTheOnlyWindow) << first << " and " << second;
  }
}

TEST_F(Journey, ADeckThatCantFightIsExplained) {
  Start({.player = "recruit"});
  // The deck is emptied at the backend, and the restart makes the client log in with the changed
  // profile.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](auto& profile) { profile.inventory->GetCurrentDeckCards().clear(); });
  Restart();
  Click("BattleButton");
  Expect("PopupMessageUIWindow", "Your deck isn't ready. Open your troops and complete it.");
  Press(Key::Escape);
  ExpectGone("PopupMessageUIWindow");
  EXPECT_EQ(TopWindow(), kMenu);

  Click("BattleButton");
  Expect("PopupMessageUIWindow");
  const auto services = GlobalServices::Get<Resolver>();
  // The state is switched by code while the popup is still open. Leaving the menu must take the
  // popup along, so that it doesn't stand there again when the player comes back.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(GoTo<IMetaCardsState>(services));
  ExpectGone(kMenu);
  Close();
  Expect(kMenu);
  EXPECT_FALSE(Find("PopupMessageUIWindow"));
}

TEST_F(Journey, ANoteAboveTheMenuKeepsTheCloseKey) {
  Start();
  UIServiceCritical::Show(Type::Of<PayForPurchaseUIWindow>(), true).Forget();
  Expect("PayForPurchaseUIWindow");
  // This key press must do nothing. The note is still there for the click on its own button, and
  // no question about leaving has opened beneath it. Only the next press, without the note, brings
  // that question.
  Close();
  Click("PayForPurchaseUIWindow/CloseButton");
  ExpectGone("PayForPurchaseUIWindow");
  EXPECT_EQ(TopWindow(), kMenu);
  Close();
  Expect("ConfirmPopupUIWindow", "Leave the game?");
}

// GAME_MENU_ROUNDS makes it longer.
TEST_F(Journey, VisitsToTheScreensLeaveNoObjectsBehind) {
  // At least 2 rounds are needed, because the last check reads the second count. With exactly 2 it
  // compares that count with itself, so only 3 or more can reveal growth.
  const int rounds = NumberFrom("GAME_MENU_ROUNDS", 4);
  Start({.player = "veteran",
         .services =
             [](ContainerBuilder& builder) {
               builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
             },
         .checksScreens = false});
  Click("DailyRewardsBanner");
  Click("DailyRewardsUIWindow/CollectButton");  // Until then it can't be closed.
  Expect("NextIn");
  ReturnToMenu(*this);
  std::vector<std::size_t> objectCounts;
  for (int round = 0; round < rounds; ++round) {
    for (const std::string button :
         {"BattleButton",         "TroopsButton",      "ShopButton",          "DrawButton",
          "EventsButton",         "GachaButton",       "BattlePassButton",    "RatingRoadButton",
          "NewbieMarathonButton", "LeaderboardStatus", "DailyRewardsBanner",  "RearSupportBanner",
          "SubscriptionButton",   "CustomPopupBanner", "OffersBanner/Offer1", "AvatarButton",
          "FriendsButton",        "LeaderboardButton", "HeaderTickets",       "HeaderCoins",
          "HeaderTokens",         "SettingsButton"}) {
      Click(button);
      Until([&] { return TopWindow() != kMenu; }, button + " to open its screen");
      ReturnToMenu(*this);
    }
    // Counts over the loaded scenes and not just under the menu's root, so objects that a screen
    // leaves elsewhere are found, too.
    objectCounts.push_back(Scenes::FindComponents<Transform>(true).size());
  }
  EXPECT_EQ(objectCounts[1], objectCounts.back());  // the first round loads what is kept
}

TEST_P(LobbyJourney, TheChosenNationStays) {
  StartInMenu({.player = "veteran"});
  Click("NationsButton");
  Click("Nations/Germany");
  // The veteran's rating is 900 before the choice, so 300 shows that the header has changed to the
  // chosen nation. The same number after the restart shows that the choice was kept.
  Expect("RatingText", "300");
  ExpectGone("Nations");
  Expect("NationsButton", "Germany");
  const auto isGerman = [](const auto& unit) { return unit->cardId.starts_with("germany_"); };
  Until(
      [&] {
        const auto camp = Scenes::FindComponents<hangar::HangarUnit>();
        // all_of is true for an empty range. Without the first condition, a camp whose old units
        // are gone and whose new ones haven't come yet would pass.
        return !camp.empty() && std::ranges::all_of(camp, isGerman);
      },
      "the camp to follow");
  Picture("GermanCamp");
  Restart();
  Expect("RatingText", "300");
  Click("NationsButton");
  Expect("Germany/Mark");
}

TEST_P(LobbyJourney, AnOpenListClosesWithoutItsScreen) {
  StartInMenu({.player = "veteran"});
  for (const bool hasKey : {true, false}) {
    Click("NationsButton", hasKey ? 1 : 2);  // A double click opens it, too.
    Expect("Nations/Germany");
    if (hasKey) {
      Press(Key::Escape);
    } else {
      // The middle of the screen lies outside the list, so this is a press beside it.
      Mouse::Move(Screen::Size() * 0.5f);
      Mouse::Press();
      Mouse::Release();
    }
    ExpectGone("Nations");
    // Gives a screen that was opened by the second click, or by the press beside the list, time to
    // appear before the check.
    Wait(1s);
    EXPECT_EQ(TopWindow(), kMenu);
  }

  Click("NationsButton");
  Expect("Nations/Germany");
  UIServiceCritical::Get<WidgetPopupInfo>()->InitText("Notice", "It lies above the list.", "Fine");
  UIServiceCritical::Show<WidgetPopupInfo>(false).Forget();
  Expect("WidgetPopupInfo");
  // One press closes one layer. The popup goes first and the list has to stay open until the next
  // press.
  Press(Key::Escape);
  ExpectGone("WidgetPopupInfo");
  EXPECT_TRUE(Find("Nations")) << "the key is for what lies above the list";
  Press(Key::Escape);
  ExpectGone("Nations");
}

TEST_P(LobbyJourney, ADeckThatCannotBePlayedDoesNotGoToBattle) {
  StartInMenu({});
  Expect(kMenu);
  // The change reaches the running client without a restart. The warning tells that it has
  // arrived, so the click on the battle button can't be judged by the old decks.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.inventory->deckSet.Set().byNation = {}; });
  Expect("InvalidDeckWarning");
  Click("BattleButton");
  ClickText("Got it");
  ExpectQuietMenu();
  // An empty matcher: not even a short visit to the battle screen is allowed, which a look at the
  // top window could miss.
  EXPECT_THAT(s_visits, ElementsAre());
}

TEST_P(LobbyJourney, TheCloseKeyAsksBeforeItEndsTheGameOnTheDesktop) {
  StartInMenu({});
  Expect(kMenu);
  Close();
  // On a phone the key must not bring up the question at all. There the quiet menu below checks
  // that no window has opened.
  if (!GetParam()) ClickText("Stay");
  ExpectQuietMenu();
  EXPECT_FALSE(Application::IsQuitRequested());
}

TEST_P(LobbyJourney, PopupsComeByGroupUpToTheLimitAndAgainAfterTheCooldown) {
  StartWithPopups("veteran", {"SocialNetworks", "CustomPopups", "RateUs", "Polls"});
  for (const auto* const window : {"SubscribeForUpdateUIWindow", "CustomPopupWindow", "RateUsWindow"}) {
    Expect(window);
    Click(std::string(window) + "/Back");
    ExpectGone(window);
  }
  // Four popups are configured and three are the limit. The poll, which is in the fourth group,
  // would show itself here if the limit didn't hold.
  ExpectQuietMenu();

  // The first three have had their say, on this device or for some days.
  Restart(1h);
  Expect("PollUIWindow");
}

TEST_P(LobbyJourney, NobodyIsAskedToRateTheGameAfterADefeat) {
  const auto comeBack = [this](bool hasWon) {
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [=](Profile& profile) { profile.gameInfo->wonLastBattle = hasWon; });
    Restart();
  };
  StartWithPopups("climber", {"RateUs"});  // has fought too little
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) { profile.gameInfo->battlesWon = 25; });
  // The number of battles already suffices here, so the defeat alone keeps the question away. The
  // return after it changes nothing but the last result, and the question comes.
  comeBack(false);
  ExpectQuietMenu();
  comeBack(true);
  Expect("RateUsWindow");
  Click("RateUsWindow/Back");
}

// Otherwise it would take the press that was meant for the menu.
TEST_P(LobbyJourney, APopupWaitsForHandsAtRest) {
  StartWithPopups("veteran", {"RateUs"});
  // A hundred steps of one pixel and 30 ms each keep the mouse moving for three seconds. The popup
  // may come only after the last of them.
  for (float x = 0; x < 100; ++x) {
    Mouse::Move({300 + x, 400});
    Wait(30ms);
    ASSERT_FALSE(Find("RateUsWindow"));
  }
  Expect("RateUsWindow");
  Click("RateUsWindow/Back");
}

// The menu can be clicked while the screen above it still fades out.
TEST_P(LobbyJourney, AClickJustAfterAScreenHasClosedCounts) {
  Start({.player = "veteran", .isPhone = GetParam()});
  for (const auto* const screen : {"SettingsButton", "BattleButton"}) {
    for (const auto& [button, window] : {std::pair{"ShopButton", "ShopUIWindow"},
                                         {"AvatarButton", "PlayerProfileUIWindow"},
                                         {"FriendsButton", "FriendsHubUIWindow"}}) {
      SCOPED_TRACE(Format("{0}, {1}", screen, button));
      ExpectMenu();
      Click(screen);
      Wait(300ms);  // The menu's next click would pass for the second one of a double click.
      Close();      // The player's picture stands where "Back" was, and a click on both would be a double click.
      // Tries again until the button can be pressed, and so presses at the first possible moment.
      // A fixed pause would miss the time in which the old screen is still fading.
      Until([&, name = button] { return PressFirst({name}); }, button);
      Expect(window);
      // By then the old screen has had time to finish its closing, which must not take the new
      // window away or bring the menu back over it.
      Wait(1s);
      EXPECT_EQ(TopWindow(), window);
      Close();
    }
  }
}

TEST_P(LobbyJourney, ParcelsArePaidOnce) {
  StartWithPopups("returning", {"MailRewards"});
  const auto waiting = [] {  // The place in the sprint that has ended comes in a popup of its own.
    return std::ranges::count_if(MetaServer::Profile()->mailbox.OrEmpty().new_, [](const auto& parcel) {
      return parcel.second->type != protomodel::player::mail::ParcelType::EventLeaderboard;
    });
  };
  // One parcel left means that the other is already claimed at the backend while its letter is
  // unread. The letter has to come after the restart even so.
  Until([&] { return waiting() == 1; }, "the first parcel");
  Restart();  // before its goods were seen
  Expect("ConfirmPopupUIWindow", "Welcome back");
  ClickText("Close");
  ExpectQuietMenu();
  Restart();
  Expect("ConfirmPopupUIWindow", "Report from the front");
  ClickText("Close");
  ExpectQuietMenu();
  // Taken after both letters are closed, so that whatever those parcels brought is part of the
  // base for the 70 and 140 coins below.
  const auto coins = Coins();

  SendGift("gift");
  Until([&] { return Coins() != coins; }, "the parcel that arrives in the menu");
  ExpectQuietMenu();
  Restart();
  ExpectQuietMenu();
  EXPECT_EQ(Coins(), coins + 70);
  EXPECT_EQ(waiting(), 0);

  // The client ends before it has heard that the next one is read.
  StandIn().SetTrouble(Backend::Trouble::Silent, RpcMethod::MarkMailAsRead);
  SendGift("another");
  Until([&] { return StandIn().HasMetTrouble(); }, "the call");
  Expect("UIWaitingServerWidget");
  // The gift whose claim got no answer has to add one reveal after the first restart and none
  // after the second. Together with the coins this shows that it is neither lost nor paid twice.
  const int shown = CountedReveals::s_count;
  Restart();
  CountedReveals::Expect(*this, shown + 1);
  Restart();
  ExpectQuietMenu();
  EXPECT_EQ(CountedReveals::s_count, shown + 1);
  EXPECT_EQ(Coins(), coins + 140);
}

// A friend may accept an invitation to a team while the gift is on its way.
TEST_P(LobbyJourney, AGiftIsSeenWhateverComesBetween) {
  StartWithPopups("veteran", {"MailRewards"});
  ExpectQuietMenu();
  AllowError("keeps the interface waiting");  // The hub asks for the friend, and a busy machine's answer takes long.
  const int shown = CountedReveals::s_count;
  StandIn().SetTrouble(Backend::Trouble::Late, RpcMethod::MarkMailAsRead);
  SendGift("gift");
  Until([&] { return StandIn().HasMetTrouble(); }, "the call");
  const Partner partner(Settings());
  const std::string self = MetaServer::Profile()->Id();
  StandIn().EditProfile(partner.Id,
                        [](Profile& profile) { profile.info->simVersion = MetaServer::Profile()->SimVersion(); });
  MetaServer::SendTeamInvite(partner.Id, {}).Forget();
  // The invitation was sent without waiting for it, so the partner may ask too early. The call is
  // repeated until its answer holds a lobby.
  Until([&] { return partner.Ask(calls::ApplyTeamInvite, self, self, {})->lobby.Hold() != nullptr; }, "the team");
  Expect("TeamHubUIWindows");
  StandIn().SetTrouble(Backend::Trouble::None);
  Wait(1s);
  // The late answer has arrived while the team's hub covers the menu. The gift has to wait there
  // and is counted only after the return to the menu.
  EXPECT_EQ(CountedReveals::s_count, shown);
  ReturnToMenu(*this);
  CountedReveals::Expect(*this, shown + 1);

  // A refused one brings its letter together with its goods.
  ExpectQuietMenu();
  // A refused claim must leave the menu quiet and the parcel waiting. The next start then shows
  // the letter and reveals the goods, and the one after that shows nothing.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::MarkMailAsRead);
  SendGift("another", "From the staff");
  Until([&] { return StandIn().HasMetTrouble(); }, "the call");
  ExpectQuietMenu();
  Restart();
  Expect("ConfirmPopupUIWindow", "From the staff");
  ClickText("Close");
  CountedReveals::Expect(*this, shown + 2);
  Restart();
  ExpectQuietMenu();
  EXPECT_EQ(CountedReveals::s_count, shown + 2);
}

TEST_P(LobbyJourney, AGiftThatCannotBeRevealedStopsNoOtherStart) {
  StartWithPopups("veteran", {"MailRewards"});
  ExpectQuietMenu();
  const auto coins = Coins();
  AllowError("can't be shown");
  // The switch is static and would spoil the reveals of later tests, so it is set back before the
  // restart. The coins have to arrive although the reveal fails.
  CountedReveals::s_isBroken = true;
  SendGift("gift");
  Until([&] { return Coins() == coins + 70; }, "the gift");
  ExpectQuietMenu();
  CountedReveals::s_isBroken = false;
  // Counted after the failed reveal, with reveals working again. An equal count after the restart
  // means that the gift isn't shown a second time.
  const int shown = CountedReveals::s_count;
  Restart();
  ExpectQuietMenu();
  EXPECT_EQ(CountedReveals::s_count, shown);
}

TEST_P(LobbyJourney, ThePlaceInASprintIsSeenUntilItsRewardIsTaken) {
  StartWithPopups("returning", {"feature_Leaderboards_EventEnd"});
  Expect("LeaderboardFinishedWindow");
  Restart();
  const int shown = CountedReveals::s_count;
  // The button exists only in the window that was left without an answer, so this click also
  // proves that the window has come back after the restart.
  Click("ClaimRewardButton");
  CountedReveals::Expect(*this, shown + 1);
  Restart();
  ExpectQuietMenu();
}

TEST_P(LobbyJourney, AParcelThatCannotBeClaimedDoesNotHoldThePlayer) {
  StartWithPopups("veteran", {"MailRewards"});
  ExpectQuietMenu();
  StandIn().SetTrouble(Backend::Trouble::Refused);
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) {
    auto& parcel = profile.mailbox.Set().new_["note"].Set();
    parcel.id = "note";
    parcel.type = protomodel::player::mail::ParcelType::TextNotification;
    parcel.title = "A note";
    parcel.message = "Nothing new at the front.";
  });
  // Whether the letter or a failure comes up is left open. What counts is that the player can
  // close it and gets back to the menu.
  Until([&] { return TopWindow() != kMenu; }, "an answer to the parcel");
  StandIn().SetTrouble(Backend::Trouble::None);
  ClickText("Close");
  ExpectQuietMenu();
}

TEST_P(LobbyJourney, WhoHasClosedTheGameInARatedBattleReadsOnceOfHisDefeat) {
  StartWithPopups("veteran", {"MailRewards"});
  // The training comes first and must leave no message, which the quiet menu at the start of the
  // next round checks. The two rated battles then show that each lost battle is told of, and not
  // just the first.
  for (const bool isTraining : {true, false, false}) {
    ExpectQuietMenu();
    protomodel::requests::MatchState battle;
    battle.battleMode = protomodel::requests::BattleMode::PvpMode1X1;
    battle.opponentRating = 900;
    battle.isTraining = isTraining;
    const auto begin = MetaServer::BeginMatch(battle, {});
    // The backend has to know of the battle before the client goes away, or there would be nothing
    // to count as a defeat. No result is ever sent for it.
    Until([&] { return begin.IsDone(); }, "the battle's beginning");
    Restart();
    if (isTraining) continue;
    Expect("ConfirmPopupUIWindow", "You left your last battle. It counts as a defeat.");
    Picture("LeftBattle");
    ClickText("Close");
  }
  ExpectQuietMenu();
  Restart();
  ExpectQuietMenu();
}

TEST_P(LobbyJourney, NewsComeOnceAndStayBehindTheirBanner) {
  StartWithPopups("climber", {"CustomPopups"});
  Expect("CustomPopupWindow", "News from the front");
  ClickText("Read on");
  ClickText("Share your tactics");
  Picture("SecondPage");
  EXPECT_THAT(OpenedLinks(), ElementsAre(HasSubstr("community")));
  Close();
  Restart();
  ExpectQuietMenu();
  EXPECT_FALSE(Find("CustomPopupBanner/FlagNew"));
  // The news no longer open by themselves, but the banner has to bring up the same pages at any
  // time.
  Click("CustomPopupBanner");
  Click("NextButton");
  Expect("CustomPopupWindow", "Know your troops");
  Click("NextButton");
  Expect("TimerPlate");
  Wait(1s);
  EXPECT_THAT(Texts("RewardsListView"), Contains("200"));
  CheckScreen();
  Picture("SeasonPage");
}

// A later version may have kinds of pages that this one lacks.
TEST_P(LobbyJourney, NewsThatCannotBeShownHoldUpNoOthers) {
  auto config = Popups({"CustomPopups"}, "");
  // Position 1 is just behind the opening brace of the config. The inserted text ends with a comma
  // because the members that Popups has written follow it.
  config.insert(1, R"("customPopupPages": {"hologram": {"type": 99, "title": "News/TITLE"}}, "customPopupTriggers": {
    "later": {"trigger": "OnLogin", "triggerParams": {}, "priority": 9, "composition": ["hologram"], "isDisposable": true,
              "conditions": {"lifeTime": {"startTime": -1, "endTime": -1}, "leagueRange": {"min": 0, "max": 4}}}},)");
  Start({.player = "climber", .isPhone = GetParam(), .config = config, .hasPopups = true});
  AllowError("Failed to find page by type");
  ExpectQuietMenu();
  // An hour passes in the same session, and the way to the troops and back gives the menu another
  // chance to offer a popup. The page that failed must not have blocked the one after it.
  Pass(1h);
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  Close();
  Expect("CustomPopupWindow", "News from the front");
}

TEST_P(LobbyJourney, NewsFollowTheLanguageOfTheSettingsToWhichTheyLead) {
  Start({.player = "veteran", .isPhone = GetParam(), .config = R"({"customPopupPages": {"news": {
    "type": "Default", "title": "News/TITLE", "description": "News/TEXT",
    "buttons": {"1": {"text": "News/MORE", "type": "GoToWindow", "action": "Settings"}}}}})"});
  Click("CustomPopupBanner");
  ClickText("Read on");
  // A phone has a tab for the languages, whereas the desktop opens its list by a click on the
  // current one.
  if (GetParam()) Click("LanguageTab");
  if (!GetParam()) ClickText("English");
  ClickText("Deutsch");
  Expect("Title", "Einstellungen");
  Close();
  // The window was filled in English before the settings were opened above it. It has to take up
  // the new language without being opened again.
  Expect("CustomPopupWindow", "Neues von der Front");
  Expect("CustomPopupWindow", "Weiterlesen");
}

TEST_P(LobbyJourney, ASurveyAndAPagePayOnce) {
  StartWithPopups("veteran", {"Polls", "SocialNetworks"});
  const auto coins = Coins();
  const auto tokens = Tokens();
  Click("GoButton", 2);
  Click("DiscordButton");
  Expect("DiscordButton/DeselectedState");
  Click("DiscordButton");
  Close();
  Restart();
  ExpectQuietMenu();
  // The double click on the survey pays 100 coins once and opens one link. The two clicks on the
  // page open its link twice but pay the 10 tokens only once.
  EXPECT_EQ(Coins(), coins + 100);
  EXPECT_EQ(Tokens(), tokens + 10);
  EXPECT_THAT(OpenedLinks(), ElementsAre(HasSubstr("survey"), HasSubstr("community"), HasSubstr("community")));
}

TEST_P(LobbyJourney, EachPagePaysAtOneVisit) {
  Start({.player = "veteran", .isPhone = GetParam(), .config = Popups({"SocialNetworks"}, ""), .hasPopups = true});
  const auto tokens = Tokens();
  // The refused attempt must not mark the page as paid. Afterwards both pages still bring 10
  // tokens each, which makes 20.
  StandIn().SetTrouble(Backend::Trouble::Refused, RpcMethod::OneTimeReward);
  Click("DiscordButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  for (const auto* const page : {"DiscordButton", "TiktokButton"}) {
    Click(page);
    TakeRewards(*this, "SubscribeForUpdateUIWindow");
  }
  EXPECT_EQ(Tokens(), tokens + 20);
  Close();
}

TEST_P(LobbyJourney, OneSurveyIsEnoughForAVisit) {
  Start({.player = "veteran",
         .isPhone = GetParam(),
         .config = Popups({"Polls"}, PollAtLogin("first_poll") + "," + PollAtLogin("second_poll")),
         .hasPopups = true});
  // Keeps the answer with the reward back, so that the window is asked to close while the payment
  // is still open.
  StandIn().SetTrouble(Backend::Trouble::Late);
  Click("GoButton");
  Close();  // which waits for the reward
  StandIn().SetTrouble(Backend::Trouble::None);
  ExpectGone("PollUIWindow");
  TakeRewards(*this, kMenu);
  ExpectQuietMenu();

  // Later the other one would promise the same reward again.
  Pass(1h);
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  Close();
  ExpectQuietMenu();
}

TEST_P(LobbyJourney, ASurveyDoesNotShowThePicturesOfTheLastOne) {
  auto first = PollAtLogin("first_poll");
  // Only the first survey names a picture, and its priority puts it before the other.
  first.insert(first.find("\"trigger\""), R"("front": "poll", "priority": 2, )");
  auto second = PollAtLogin("second_poll");
  // Cuts out the 11 letters of the reward's name and leaves the quotes around them, so the JSON
  // stays valid.
  second.replace(second.find("poll_thanks"), 11, "");
  Start({.player = "veteran",
         .isPhone = GetParam(),
         .config = Popups({"Polls"}, first + "," + second),
         .hasPopups = true});
  const auto expectPicture = [&](const char* name) {
    const auto subject = Expect("PollUIWindow/Subject")->GetComponent<Image>();
    // The image may have no sprite while its picture is loading, so that is tested before the name
    // is read.
    Until([&] { return subject->GetSprite() && subject->GetSprite()->Name() == name; }, name);
  };
  expectPicture("icon:poll");
  Close();
  ExpectQuietMenu();
  Pass(1h);
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  Close();
  // The second survey names no picture, so the window has to go back to its usual one and must not
  // keep the icon of the first.
  expectPicture("CoinPile");
  AllowError("Unable to add one-time reward");
  Click("GoButton");  // It has promised nothing, which is no failure.
  ExpectQuietMenu();
}

TEST_P(LobbyJourney, APopupWaitsUntilThePlayerIsBackInTheMenu) {
  StartWithPopups("veteran", {"RateUs", "MailRewards"});
  const auto [button, window] = GetParam() ? std::pair("FriendsButton", "FriendsHubUIWindow")
                                           : std::pair("AvatarButton", "PlayerProfileUIWindow");
  Click(button);
  Expect(window);
  Wait(3s);
  EXPECT_EQ(TopWindow(), window);
  Close();
  const auto place = Mouse::Position();
  // Up to 60 steps of 50 ms, three seconds in all. The mouse swings by at most two pixels around
  // one place, which must count as rest, unlike the steady drift that holds a popup back in the
  // test above.
  for (int i = 0; i < 60 && !Find("RateUsWindow"); ++i) {
    Mouse::Move(place + Vector2{static_cast<float>(i % 3), 0});  // A hand that holds the mouse is never quite still.
    Wait(50ms);
  }
  // The loop also ends when its steps run out, so this tells the two cases apart.
  ASSERT_TRUE(Find("RateUsWindow"));
  Click("RateUsWindow/Back");
  ExpectQuietMenu();

  const int shown = CountedReveals::s_count;
  Click(button);
  Expect(window);
  // The gift arrives while another window is open. It must neither cover that window nor be
  // revealed unseen, and has to come once the menu is back.
  SendGift("gift");
  Wait(3s);
  EXPECT_EQ(TopWindow(), window);
  EXPECT_EQ(CountedReveals::s_count, shown);
  Close();
  CountedReveals::Expect(*this, shown + 1);

  if (GetParam()) return;  // Phones have their own way out of the game.
  Close();
  Expect("ConfirmPopupUIWindow", "Leave the game?");
  // The question about leaving lies above the menu and holds the gift back as well. It must still
  // be there to be answered three seconds later.
  SendGift("another");
  Wait(3s);
  ClickText("Stay");
  CountedReveals::Expect(*this, shown + 2);
}

TEST_P(LobbyJourney, WhoDislikesTheGameIsLedToSupportAndNotAskedAgain) {
  StartWithPopups("veteran", {"RateUs"});
  Click("NoButton");
  Click("BugsButton");
  Close();
  ExpectQuietMenu();
  EXPECT_THAT(OpenedLinks(), ElementsAre(HasSubstr("/create/32")));
  // The answer has to outlast both the end of the client and thirty days, and not just the session
  // in which it was given.
  Restart(std::chrono::days(30));
  ExpectQuietMenu();
}

// A battle that begins just then takes all windows away.
TEST_F(Journey, TheMenuMayLoseItsWindowWhileItOpens) {
  // The windows are unloaded below and the menu isn't opened again, so the test can't end there.
  Start({.player = "returning", .endsInMenu = false});
  Click("TroopsButton");
  Expect("MetaCardsUIWindow");
  Close();
  // Comes right after the close key, without a wait, to meet the menu while it is still opening.
  UIService::UnloadAllWindows().Forget();
  Wait(1s);
  // A change of the profile gives whatever still listens for the lost menu something to react to.
  // No message of a failure may come of it.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](Profile& profile) { ++profile.ratingTotalMax; });
  Wait(1s);
  EXPECT_FALSE(Find("UIWidgetPopupSomethingWentWrong"));
}

}  // namespace
}  // namespace game
