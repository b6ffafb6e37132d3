// What the player is shown when he gains something.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/partner.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/needs/need_checker.h"
#include "meta/rules/item_effects.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/input/mouse.h"
#include "platform/scene/scenes.h"
#include "platform/ui/scroll_view.h"
#include "platform/world/camera.h"
#include "platform/world/model.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "simulation/scenario/need.h"
#include "ui/items/lootbox_item.h"
#include "ui/routes/feature_control.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/reward_states.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::IsSupersetOf;

constexpr auto kPopup = "RewardReceiveUIWindow";
constexpr auto kLootbox = "LootboxRewardUIWindow";

// Each test runs twice, with the parameter as isPhone. Show displays rewards without giving them,
// and Gain changes the profile without showing anything, so a test about something new hands the
// result of Gain to Show.
class RevealsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(std::string player, std::string config = "") {
    Start({.player = std::move(player), .isPhone = GetParam(), .config = std::move(config)});
    Expect(kMenu);
    // Later steps read the scene of the main camera, and compare that camera after a reveal, so
    // the menu's window alone isn't enough to begin.
    Until([] { return static_cast<bool>(Camera::Main()); }, "the camp");
  }

  static Items ItemsOf(const std::string& text) { return ItemParser::Parse(text, *MetaServer::Config()); }
  void Show(const GainedRewards& rewards) {
    // The menu has to be back first, so a second Show also proves that the reveal before it has
    // ended.
    ExpectMenu();
    GlobalServices::Get<IRewardsDisplayer>()->Show(rewards, false);
  }

  // The backend gives the items, so that the client finds out by itself what is new.
  Items Gain(const std::string& text) {
    // Profiles are compared as objects: Gain returns only when another one has taken the place of
    // this one. What it returns is the parsed list with its amounts as written, not what
    // AddToProfile put into added.
    const auto before = MetaServer::Profile();
    const auto config = MetaServer::Config();
    const auto items = ItemsOf(text);
    Items added;
    StandIn().EditProfile(before->Id(), [&](Profile& profile) {
      for (const auto& item : items) AddToProfile(item, profile, *config, added);
    });
    Until([&] { return MetaServer::Profile() != before; }, "the new profile");
    return items;
  }

  void Continue(const std::string& window) {
    Click(window + "/ContinueButton");
    ExpectGone(window);
  }

  // The search starts at the root above the main camera, so only models under that root count.
  // This tells camp, hangar and lootbox apart by whichever camera is the main one.
  static std::vector<std::string> ModelsInSight() {
    std::vector<std::string> names;
    for (const auto& model : Camera::Main()->GetTransform()->Root()->GetComponentsInChildren<Model>())
      names.push_back(model->ModelName());
    return names;
  }

  void TapAnywhere() {
    Mouse::Move({300, 200});
    Mouse::Press();
    Wait(50ms);
    Mouse::Release();
  }

  // The wait comes first, so that the check and the picture find the screen after its entrance.
  // With 0 ms they catch one that is still moving.
  void Look(const std::string& name, std::chrono::milliseconds after = 2s) {
    Wait(after);
    CheckScreen();
    Picture(name);
  }
};

TEST_P(RevealsJourney, APopupMergesAndSortsItsCardsAndNamesTheSender) {
  StartInMenu("veteran");
  const auto items = ItemsOf("usa_infantry#3,Coins#10,usa_tank#2,Coins#5");
  Show({.addedItems = items, .sourceOfReward = SourceOfRewardToShow::AdminCompensation});
  Expect(kPopup, "A gift from headquarters");
  Look("Popup");
  auto texts = Texts("CardsAllContainer");
  // Texts with a slash are dropped, so that only amounts and names are compared.
  std::erase_if(texts, [](const std::string& text) { return text.find('/') != text.npos; });
  // Coins of 10 and 5 have become one card of 15. It stands first and the infantry last, though
  // the list began with the infantry.
  EXPECT_THAT(texts, ElementsAre("15", "Coins", "Tank", "2", "Rifles", "3"));
  // Merging adds up amounts in items of its own: the list that was passed in still holds 10, and
  // is shown again below.
  EXPECT_EQ(items[1]->Amount, 10);
  TapAnywhere();
  ExpectGone(kPopup);

  // Taps that come before there is anything to see aren't meant for it. One that is closed before all of its cards have
  // come leaves nothing behind for the next.
  Show({.addedItems = items});
  Until([&] { return Find(kPopup) != nullptr; }, kPopup);
  // Three taps 120 ms apart fall into the time in which the popup doesn't listen yet. After
  // another 300 ms a single tap closes it.
  for (int taps = 0; taps < 3; ++taps) {
    TapAnywhere();
    Wait(120ms);
  }
  EXPECT_TRUE(Find(kPopup)) << "nobody has seen it";
  Wait(300ms);
  TapAnywhere();
  ExpectGone(kPopup);
  Expect(kMenu);
  // Twelve kinds of items are enough for the scrolling strip. The second round finds out whether
  // the position that the first one left at 1 is back at 0.
  for (int i = 0; i < 2; ++i) {
    Show({.addedItems = ItemsOf("Coins#1,Tokens#2,Contracts#3,SkillPoints#4,StandardTickets#5,SpecialTickets#6,"
                                "usa_tank#7,usa_infantry#8,germany_tank#9,germany_infantry#10,usa_carrier#11,"
                                "usa_scout_car#12")});
    Wait(4s);
    Picture("ManyCards");
    Expect("CardsManyScroll", "Tank");
    EXPECT_FALSE(Find("SourceOfRewardText"));
    const auto strip = Find("CardsManyScroll")->GetComponent<ScrollView>();
    EXPECT_LT(strip->HorizontalNormalizedPosition(), 0.01f);
    strip->SetHorizontalNormalizedPosition(1);  // The next strip begins at its beginning all the same.
    Close();
    ExpectGone(kPopup);
  }
}

// The invitation is heard, and ends before many have looked at all their cards.
TEST_P(RevealsJourney, AnInvitationIsAnsweredAboveAGift) {
  StartInMenu("veteran");
  Show({.addedItems = ItemsOf("usa_infantry#3")});
  Expect(kPopup, "Rifles");
  Partner(Settings()).Ask(calls::SendTeamInvite, MetaServer::Profile()->Id(), {});
  // The answer is given while the gift is still open, so the invitation has to lie above it and
  // take the click. The gift must neither close by that click nor lose its card.
  Click("SocialWidgetsUIWindow/DenyButton");
  Expect(kPopup, "Rifles");
  TapAnywhere();
  ExpectGone(kPopup);
}

TEST_P(RevealsJourney, ALootboxGivesItsCardsOneByOneOrAllAtOnce) {
  StartInMenu("veteran");
  const auto camera = Camera::Main();
  GainedRewards box{.reward = "lootbox_large",
                    .addedItems = ItemsOf("usa_infantry#12,usa_tank#4,Coins#250"),
                    .specialRewardIds = {"usa_tank"}};
  // The ending that all three ways through the box share. It holds the box by reference, so
  // box.animated is read when leave is called, also after it has been changed below.
  const auto leave = [&] {
    Expect("CardsAllContainer", "Rifles");
    simulation::Need areAllShown;
    areAllShown.needType = simulation::NeedType::LootboxRewardWidgetStateChanged;
    areAllShown.showingState = static_cast<int>(ShowingState::AllRewards);
    EXPECT_EQ(EngineNeedChecker::CheckNeed(areAllShown, nullptr), box.animated);  // the others have no states
    Look("AllCards");
    Click("FinalButton");
    ExpectGone(kLootbox);
    Expect(kMenu);
    // The lootbox has a scene of its own. It must be unloaded, and the camera from before the
    // reveal must be the main one again, or the menu would be left without its camp.
    EXPECT_FALSE(Scenes::Find("Lootbox"));
    EXPECT_EQ(Camera::Main(), camera);
  };

  // An empty box must not stay open: the next Show waits for the menu before it displays anything.
  Show({.reward = "lootbox_large"});  // with nothing that this version knows
  Show(box);
  // The counter starts at one for each of the three items.
  Expect("Counter", "3");
  Look("Opening", 0ms);
  // The order on screen is coins, the special tank, infantry, while the list has infantry, tank,
  // coins. Each card is looked at again after a second and must still be there, since only a tap
  // leads to the next.
  for (const auto* const card : {"250", "Special", "Rifles"}) {
    Expect("CurrentReward", card);
    Look(std::string("Card") + card, 1s);
    EXPECT_THAT(Texts("CurrentReward"), IsSupersetOf({card}));
    TapAnywhere();
  }
  leave();

  Show(box);
  Click("SkipButton");
  leave();

  // Without the animation the box opens on its last page, so there is nothing to count or to skip.
  box.animated = false;
  Show(box);
  Expect("FinalButton");
  EXPECT_FALSE(Find("Counter") || Find("SkipButton"));
  leave();
}

TEST_P(RevealsJourney, ANewUnitLeavesTheCampForTheHangarAndComesBack) {
  StartInMenu("recruit");
  const auto camp = Camera::Main();
  EXPECT_THAT(ModelsInSight(), IsSupersetOf({"camp", "usa_infantry"}));
  Look("Camp", 500ms);

  Show({.addedItems = Gain("usa_heavy_tank#1")});
  Expect("NewUnitUIView");
  // A new unit that comes alone has its own screen in place of the popup with cards.
  EXPECT_FALSE(Find(kPopup));
  Look("NewUnit", 5s);
  EXPECT_THAT(ModelsInSight(), IsSupersetOf({"hangar_floor", "hangar_props", "flag", "usa_heavy_tank"}));
  const auto turntable = Camera::Main()->GetTransform()->Root()->Find("Spin/Turntable");
  Mouse::Move({600, 400});
  Wait(100ms);
  Mouse::Press();
  // Drags from 600 to 780 in nine steps of 20, with a pause before each, so that the turntable
  // sees a movement and not one leap.
  for (float x = 620; x < 800; x += 20) {
    Wait(20ms);
    Mouse::Move({x, 400});
  }
  Mouse::Release();
  Wait(100ms);
  // The signed difference is needed because an angle may be given as 350 instead of -10. A drag to
  // the right turns the unit to the negative side.
  EXPECT_LT(DeltaAngle(0, turntable->LocalAngles().y), -5);
  Continue("NewUnitUIView");
  Expect(kMenu);
  EXPECT_EQ(Camera::Main(), camp);

  // Out of a lootbox the unit has its screen in between, and no card after it is passed over.
  Show({.reward = "lootbox_small", .addedItems = Gain("usa_super_heavy_tank#1,usa_infantry#2")});
  Expect("NewUnitUIView", "Land Fortress");
  Continue("NewUnitUIView");
  // The box is in sight again once the unit's screen is closed, and waits for a tap before it
  // gives the infantry.
  Wait(1s);
  EXPECT_THAT(ModelsInSight(), Contains("lootbox_small"));
  TapAnywhere();
  Expect("CurrentReward", "Rifles");
  Click("SkipButton");
  Click("FinalButton");
  ExpectGone(kLootbox);
  EXPECT_EQ(Camera::Main(), camp);

  // A tap before that screen has come doesn't begin the page with all cards behind it.
  Show({.reward = "lootbox_small", .addedItems = Gain("usa_tank#3")});
  // The comma taps first and looks afterwards, so there is a tap at every check until the screen
  // has come.
  Until([this] { return TapAnywhere(), Find("NewUnitUIView") != nullptr; }, "the new unit");
  Continue("NewUnitUIView");
  Wait(1s);
  CheckScreen();
  EXPECT_FALSE(Find("FinalButton"));
  TapAnywhere();
  Expect("CardsAllContainer", "Tank");
  Click("FinalButton");

  // Nor does one in the last frame in which the card comes out.
  Show({.reward = "lootbox_small", .addedItems = Gain("usa_artillery#3")});
  // The card is fetched while it is on show, because after the press on SkipButton it might no
  // longer be found.
  const auto card = Expect("CurrentReward")->GetComponent<UIRewardCardSlot>();
  Click("SkipButton");
  // Raising the event by hand puts the end of the entrance right after the press, without
  // depending on the length of a frame. The unit's screen must not open any more, as the page with
  // all cards is already due.
  card->AnimationController()->OnInFinishEvent.Raise();
  Wait(1s);
  EXPECT_FALSE(Find("NewUnitUIView"));
  Click("FinalButton");

  // Quick taps lead on, too.
  Show({.reward = "lootbox_small", .addedItems = Gain("usa_tank#3,Coins#5")});
  Until([this] { return TapAnywhere(), Find("FinalButton") != nullptr; }, "the page with all cards");
  Click("FinalButton");
}

TEST_P(RevealsJourney, AFundThatIsPaidMeanwhileIsSeenAfterwards) {
  StartInMenu("veteran");
  const auto services = GlobalServices::Get<Resolver>();
  const auto to = GlobalServices::Get<ILegacyStateSwitcher>();
  to->GoToState(GoTo<IRatingRewardState>(services, {.growthFundId = "USA"}));
  Expect("NationsFundPanel/Title", "USA fund");
  Wait(1s);
  // As a child the reveal lies upon the rating state, which stays below it and whose window is
  // hidden meanwhile. Closing the reveal therefore leads back to the fund and not to the menu.
  to->GoToRevealRunAsChild(services->Resolve<IRewardStateResolver>()->Show({.addedItems = Gain("usa_heavy_tank#1")}));
  Expect("NewUnitUIView");
  ExpectGone("RatingRewardUIWindow");
  const auto isPaid = [] { return MetaServer::Profile()->growthFunds.At("USA")->isPremium; };
  // The payment arrives while the fund can't be seen. On its return the panel must show the
  // present profile, not the one with which it was opened.
  StandIn().EditProfile(MetaServer::Profile()->Id(),
                        [](Profile& profile) { profile.growthFunds.At("USA")->isPremium = true; });
  Until(isPaid, "the payment");
  Continue("NewUnitUIView");
  Expect("NationsFundPanel/GrowthFundBought");
}

TEST_P(RevealsJourney, SkinsGeneralsAndMapsHaveScreensOfTheirOwn) {
  StartInMenu("recruit");
  Show({.addedItems = Gain("usa_tank_winter")});
  Expect("NewUnitSkinView");
  Look("NewSkin", 3s);
  // From the skin the details lead to the screen of its unit. Back from there ends in the menu and
  // doesn't show the skin a second time.
  Click("DetailsButton");
  Expect("NewUnitUIView", "Medium Tank");
  Look("Details");
  Click("NewUnitUIView/Back");
  Expect(kMenu);

  // Coins have no screen of their own and come in the popup. The general follows once that is
  // closed.
  Show({.addedItems = Gain("Coins#5,usa_general_air#1")});
  Expect(kPopup);
  Wait(1s);
  TapAnywhere();
  Expect("NewGeneralView");
  Look("NewGeneral");
  Continue("NewGeneralView");
  Expect(kMenu);

  // One map brings two screens, first that of its mode and then its own.
  Show({.addedItems = Gain("ThreeBridges")});
  Expect("NewGameModeView");
  Look("NewMode");
  Continue("NewGameModeView");
  Expect("NewMapView", "Three Bridges");
  Look("NewMap");
  Continue("NewMapView");
  Expect(kMenu);
}

TEST_P(RevealsJourney, MasteryIsIntroducedOnce) {
  StartInMenu("veteran");
  for (const bool isFirst : {true, false}) {
    Show({.addedItems = ItemsOf("mp_usa_infantry#15")});
    Expect(kPopup);
    Wait(1s);
    // The entry is taken out in both rounds, after the popup has come and before it is closed. So
    // in the second round its absence from the list must not be enough to bring the introduction
    // back.
    std::erase(MetaServer::Profile()->clientInfo.Set().completedTutorials,
               static_cast<int>(simulation::TutorialId::MasteryUpgrade));
    TapAnywhere();
    if (isFirst) Click("UIMasteryOnboardingPopup/CloseButton");
    ExpectGone("UIMasteryOnboardingPopup");
    Expect(kMenu);
  }
}

// Other journeys leave the jokers out, which follow every reveal.
TEST_P(RevealsJourney, WhatFollowsADrawComesOnceAndInItsOrder) {
  Start({.isPhone = GetParam(),
         .config = R"({"features": {"jokers": {"ShowInOtherMenu": true}, "MasteryInfo": {"ShowInOtherMenu": true}}})",
         .hasPopups = true});
  // With ShowMode::Scene even rewards without a box come in the manner of a lootbox, with buttons
  // to skip and to finish. The windows after it are expected as jokers, mastery, general, though
  // the general was named first.
  Show({.addedItems = Gain("usa_general_air#1,joker_common#1,mp_usa_infantry#15"), .showMode = ShowMode::Scene});
  std::erase(MetaServer::Profile()->clientInfo.Set().completedTutorials,
             static_cast<int>(simulation::TutorialId::MasteryUpgrade));
  Click("SkipButton");
  Click("FinalButton");
  Click("JokersExchangeUIWindow/ApplyButton");
  Click("UIMasteryOnboardingPopup/CloseButton");
  Continue("NewGeneralView");
  Expect(kMenu);
}

TEST_P(RevealsJourney, ANewLeagueShowsWhatItBrings) {
  using enum protomodel::cards::Rarity;
  using Shards = std::vector<LeagueResource::LootboxShardsEntry>;
  struct Case {
    const char* name;
    Shards before, now;
    std::vector<std::string> rows;
  };
  // Rows appear only for what has improved. In the last case Common goes from 6-18 to 8-24 and
  // Uncommon from 3 to 3-5, where equal bounds are written as one number. Rare stays as it was and
  // has no row, and Epic, which the former league lacked, begins with a dash. Where bounds fall or
  // a rarity is lost, the table stays empty.
  const Case cases[] = {{"Same", {{Common, 6, 18}}, {{Common, 6, 18}}, {}},
                        {"Less", {{Common, 6, 18}, {Rare, 2, 4}}, {{Common, 6, 12}}, {}},
                        {"More",
                         {{Common, 6, 18}, {Uncommon, 3, 3}, {Rare, 2, 4}},
                         {{Common, 8, 24}, {Uncommon, 3, 5}, {Rare, 2, 4}, {Epic, 1, 1}},
                         {"Cards in crates", "Common", "6-18", "8-24", "Uncommon", "3", "3-5", "Epic", "--", "1"}}};
  StartInMenu("climber", R"({"cards": {"usa_repair_truck": {"type": 99}}})");  // of a kind that comes later
  // Changes the rating at the backend and waits until the client has it. The highest total grows
  // only on the way up, so the -30 at the end of a case takes back the league but not that total.
  const auto rate = [this](int points) {
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), [=](Profile& profile) {
      profile.SetCurrentRating(profile.CurrentRating() + points);
      if (points > 0) ++profile.ratingTotalMax;
    });
    Until([&] { return MetaServer::Profile() != before; }, "the new rating");
  };
  // A reference, because the shards written here must reach the configuration that the screen
  // reads.
  auto& looks = VisualConfigProvider::LeagueResourcesConfig();
  for (const auto& [name, before, now, rows] : cases) {
    SCOPED_TRACE(name);
    looks.TryGet("recruit")->LootboxShards = before;
    looks.TryGet("corporal")->LootboxShards = now;
    rate(30);
    // The feature is asked for its instruction directly, so the test doesn't depend on when the
    // lobby would offer the new league.
    for (const auto& feature : GlobalServices::Get<Resolver>()->ResolveAll<IPrioritizingFeature>())
      if (feature->FeatureName() == FeatureNames::newLeague)
        GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(feature->TryGetStateMachineInstruction());
    Expect("NewLeagueUIWindow", "Corporal");
    Look(std::string("NewLeague") + name, 5s);
    EXPECT_EQ(Texts("ShardsRewardsTable"), rows);
    EXPECT_THAT(Texts("SomeUnitsContainer"), Contains("Germany"));
    Continue("NewLeagueUIWindow");
    // Closing the screen leaves no former league behind, so the next case has a rise of its own to
    // show.
    EXPECT_EQ(ProfileObserver::PreviousLeagueIdx(), -1);
    Expect("RatingRewardUIWindow");
    Close();
    ExpectMenu();
    rate(-30);
  }
}

INSTANTIATE_TEST_SUITE_P(, RevealsJourney, ::testing::Bool(),
                         [](const auto& info) { return info.param ? "Phone" : "Desktop"; });

}  // namespace
}  // namespace game
