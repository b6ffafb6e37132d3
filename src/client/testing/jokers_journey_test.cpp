// What becomes of jokers: the lobby asks for them, and the player spends them.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/balance.h"
#include "client/testing/journey.h"
#include "features/jokers/exchange.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/server/meta_server.h"
#include "platform/scene/game_object.h"
#include "platform/ui/selectable.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/jokers.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Rarity;
using Profile = protomodel::player::Profile;

// Jokers for shards and jokers for mastery are both spent in this window, so the tests of both
// kinds wait for the same name.
constexpr auto kExchange = "JokersExchangeUIWindow";

// The parameter chooses the phone layout. Tests begin either with StartWith, where the window
// comes by itself, or with a plain start, after which they open it themselves.
class JokersJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  // With the popup of this feature alone.
  void StartWith(const std::string& feature) {
    // Each listed feature gets an entry, but only the requested one is shown in the menu. The
    // first reads "DailyReward": {"group": 1, "ShowInMainMenu": false}, and later ones begin with
    // a comma. Otherwise another popup could come before the jokers.
    std::string entries;
    for (const std::string name : {"DailyReward", "MailRewards", "Subscription", "MasteryInfo", "RateUs", "NewLeague",
                                   "CustomPopups", "Polls", "SocialNetworks", "BattlePass", "jokers", "mastery_jokers"})
      entries += Format(R"({0}"{1}": {{"group": 1, "ShowInMainMenu": {2}}})", entries.empty() ? "" : ",", name,
                        name == feature ? "true" : "false");
    Start({.player = "veteran",
           .isPhone = GetParam(),
           .config = R"({"features": {)" + entries + "}}",
           .hasPopups = true});
    Expect(kExchange);
  }

  void StartInMenu() {
    Start({.player = "veteran", .isPhone = GetParam()});
    ExpectMenu();
  }
  // Starts the state without waiting for its end, so the test can go on to operate the windows
  // that it opens.
  static void Run(InstructionPtr state) {
    GlobalServices::Get<IStateRunner>()->RunControllerToDispose(std::move(state)).Forget();
  }

  // Refers to the current profile, so it is asked for anew after each change. CardOf copies, and
  // gives an empty card for one that the player doesn't have.
  static const protomodel::player::inventory::Inventory& Inventory() { return *MetaServer::Profile()->inventory; }
  static protomodel::cards::Card CardOf(const std::string& id) { return Inventory().cards.Get(id).OrEmpty(); }
  static int Shards(const std::string& id) { return CardOf(id).shards; }
};

INSTANTIATE_TEST_SUITE_P(, JokersJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

// The player has two piles: 10 rare jokers go to the carrier and 40 common ones to the scout car.
// Expectations are relative to the shards counted before.
TEST_P(JokersJourney, EachPileGoesToTheChosenCardOnce) {
  StartWith("jokers");
  Click("JokerPlace/JokerCard");
  const auto* const tooltips = GetParam() ? "TooltipSystemMobile" : "TooltipSystemStandalone";
  Expect(tooltips);
  Close();  // the tooltip alone, though it is still fading in
  ExpectGone(tooltips);
  Close();  // Jokers are there to be spent at once.
  Wait(1s);
  const auto scoutCars = Shards("usa_scout_car");
  const auto carriers = Shards("usa_carrier");
  ClickText("Carrier");
  Wait(1s);
  CheckScreen();
  // The second click comes right after the first and must not spend the pile again: the carrier
  // gains exactly 10.
  Click("ApplyButton", 2);
  Until([&] { return Shards("usa_carrier") == carriers + 10; }, "the rare jokers");
  // Gives the window time to turn to the next pile, whose cards are other ones.
  Wait(4s);
  ClickText("Scout");
  Wait(1s);
  Click("ApplyButton", 2);
  Until([this] { return TopWindow() == kMenu; }, kMenu);
  // The numbers are read after a restart, so they prove what was kept and not just what the client
  // showed. The window must not return either, as both piles are spent.
  Restart();
  EXPECT_EQ(Shards("usa_carrier"), carriers + 10);
  EXPECT_EQ(Shards("usa_scout_car"), scoutCars + 40);
  EXPECT_EQ(Inventory().jokers->byRarity.Get(Rarity::Common), 0);
  EXPECT_FALSE(Find(kExchange));
}

TEST_P(JokersJourney, JokersWhoseExchangeHasFailedAreOfferedAgainWhenMoreCome) {
  StartWith("jokers");
  // At first there is no way back out of the window. The button appears only after the exchange
  // has failed.
  EXPECT_FALSE(Find("Header/Back"));
  AllowError("conversation result");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("ApplyButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  // The backend works again before the player leaves, so what follows depends on the offer alone
  // and not on the trouble.
  StandIn().SetTrouble(Backend::Trouble::None);
  Click("Header/Back");
  ExpectGone(kExchange);
  // Asks the service again at each call. An empty instruction means that nothing is offered at the
  // moment.
  const auto offer = [] {
    return GlobalServices::Get<IJokersFeaturePrioritization>()->TryGetStateMachineInstruction();
  };
  Until([&] { return !offer(); }, "the end of the offer");
  // Changes the count at the backend, waits until the client's profile has it, and leaves 100 ms
  // for the offer to be decided anew.
  const auto setJokers = [&](int count) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [count](Profile& profile) {
      profile.inventory->jokers.Set().byRarity.Set(Rarity::Rare, count);
    });
    Until([&] { return MetaServer::Profile()->inventory->jokers->byRarity.Get(Rarity::Rare) == count; }, "the change");
    Wait(100ms);
  };
  // The count with which the player left the window is the measure. One joker more is offered, the
  // same count again isn't, and two fewer are, so a plain test for growth wouldn't do.
  const int kept = MetaServer::Profile()->inventory->jokers->byRarity.Get(Rarity::Rare);
  setJokers(kept + 1);
  EXPECT_TRUE(offer());
  setJokers(kept);
  EXPECT_FALSE(offer());
  setJokers(kept - 2);  // Another device has spent them all, and these have come since.
  EXPECT_TRUE(offer());
  setJokers(0);  // Another device has spent them.
  // A single joker is fewer than were turned down, yet it is offered, because the pile was empty
  // in between.
  setJokers(1);
  EXPECT_TRUE(offer());
}

TEST_P(JokersJourney, MasteryJokersBecomePointsAndAFailureLeavesAWayOut) {
  StartWith("mastery_jokers");
  const auto points = Inventory().GetMasteryPoints("usa_scout_car");
  ClickText("Scout");
  Wait(1s);
  AllowError("conversation result");
  StandIn().SetTrouble(Backend::Trouble::Refused);
  Click("ApplyButton");
  Click("UIWidgetPopupSomethingWentWrong/AcceptButton");
  StandIn().SetTrouble(Backend::Trouble::None);
  // A refused exchange must leave the points as they were, without the client adding them in
  // advance.
  EXPECT_EQ(Inventory().GetMasteryPoints("usa_scout_car"), points);
  // The card chosen before is still selected, so the second attempt needs no new choice. Its 20
  // points are counted from the value before the failure.
  Click("ApplyButton");
  Until([&] { return Inventory().GetMasteryPoints("usa_scout_car") == points + 20; }, "the points");
  ExpectGone(kExchange);
}

// One case of the table: prepare changes the profile, gain measures something in it, and amount is
// by how much that must have grown afterwards. The functions are plain pointers, so their lambdas
// can't capture anything.
struct UselessJokers {
  const char* name;
  void (*prepare)(Profile&);
  const char* explanation;  // null: nothing is there to be explained
  std::int64_t (*gain)(const Profile&);
  std::int64_t amount;
  bool isMastery = false;
};

// Leaves no common card that could take a joker of either kind. Cards that the player lacks are
// added as finished too, or else one of them would still be a target.
void FinishCommonCards(Profile& profile) {
  for (const auto& [id, config] : MetaServer::Config()->cards) {
    if (config->rarity != Rarity::Common) continue;
    auto card = profile.inventory->cards.Get(id).OrEmpty();
    // Needed for a card that was missing, since the empty one that takes its place has no id.
    card.id = id;
    card.level = 10;
    card.masteryLevel = 5;
    profile.inventory->cards.Set(id, card);
  }
}

// Ten legendary jokers become one new card, ten common ones 50 coins, which is 5 for each, and ten
// for mastery the same number of ordinary jokers. In the last case there are none, so nothing is
// gained or explained.
const UselessJokers kUselessJokers[] = {
    {"ANewCard", [](Profile& profile) { profile.inventory->jokers.Set().byRarity.Set(Rarity::Legendary, 10); },
     "You have no unit yet that can use these jokers, so they became cards of a new one.",
     [](const Profile& profile) { return static_cast<std::int64_t>(profile.inventory->cards.size()); }, 1},
    {"Coins",
     [](Profile& profile) {
       FinishCommonCards(profile);
       profile.inventory->jokers.Set().byRarity.Set(Rarity::Common, 10);
     },
     "None of your cards needs these jokers any more, so they became coins.",
     [](const Profile& profile) { return profile.GetCurrencyAmount(protomodel::common::CurrencyId::Coins); }, 50},
    {"OrdinaryJokers",
     [](Profile& profile) {
       FinishCommonCards(profile);
       profile.inventory->masteryJokers.Set().byRarity.Set(Rarity::Common, 10);
     },
     "Your units are fully mastered, so these became jokers for cards.",
     [](const Profile& profile) -> std::int64_t {
       // The jokers were cleared before the exchange, so a missing pile has to count as zero here.
       return profile.inventory->jokers.OrEmpty().byRarity.Get(Rarity::Common);
     },
     10, true},
    {"Nothing", [](Profile&) {}, nullptr, [](const Profile&) -> std::int64_t { return 0; }, 0},
};

// Every one of them leads back to the menu.
TEST_P(JokersJourney, JokersThatNoCardNeedsBecomeSomethingElse) {
  for (const auto& [name, prepare, explanation, gain, amount, isMastery] : kUselessJokers) {
    SCOPED_TRACE(name);
    StartInMenu();
    protomodel::player::inventory::Inventory prepared;
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      // The veteran's own jokers are removed first, so that the gain comes from those of the case
      // alone.
      profile.inventory->jokers.Clear();
      profile.inventory->masteryJokers.Clear();
      prepare(profile);
      prepared = *profile.inventory;
    });
    // The edit reaches the client with a delay. Running the state or measuring earlier would still
    // use the old inventory.
    Until([&] { return Inventory() == prepared; }, "the new profile");
    // Measured after the preparation, which itself adds cards in two of the cases, and before the
    // exchange.
    const auto before = gain(*MetaServer::Profile());
    const auto services = GlobalServices::Get<Resolver>();
    Run(isMastery ? GoTo<jokers::IMasteryJokersExchangeState>(services) : GoTo<jokers::IJokersExchangeState>(services));
    if (explanation) {
      Expect("JokersConvertedPopup/Explanation", explanation);
      Wait(1s);
      Picture(std::string("JokersBecome") + name);
      Click("JokersConvertedPopup/CloseButton");
    } else {
      // No popup is awaited here, but one that came by mistake would have time to open and would
      // then keep the menu from being the top window.
      Wait(1s);
    }
    Until([this] { return TopWindow() == kMenu; }, kMenu);
    EXPECT_EQ(gain(*MetaServer::Profile()), before + amount);
  }
}

// Its button explains why, and another card can be chosen.
TEST_P(JokersJourney, AFinishedCardTakesNoJokers) {
  StartInMenu();
  // The target is built by hand and passed straight to the window, so both cards are offered
  // although one of them can't take jokers.
  protomodel::cards::JokersTargets target;
  target.rarity = Rarity::Common;
  target.amount = 40;
  for (const auto* const id : {"usa_infantry", "usa_scout_car"}) target.cardIds.emplace_back(id);
  Run(GoTo<jokers::IJokersExchangeViewController>(GlobalServices::Get<Resolver>(),
                                                  {jokers::JokerType::Shards, {target}}));
  Expect(kExchange);
  EXPECT_FALSE(Expect("Tabs/Germany")->GetComponent<Button>()->IsInteractable());  // it would lead to an empty list
  ClickText("Rifles");
  Wait(1s);
  // A finished card has this button in place of the one that applies the jokers, and a click on it
  // opens the explanation.
  Click("LockedButton");
  Expect("MaxLevelTooltip");
  CheckScreen();
  Picture("FinishedCard");
  ClickText("Scout");
  ExpectGone("MaxLevelTooltip");
  // The scout car can still take jokers, so the usual button is back once it is chosen, and the
  // window closes after it.
  Click("ApplyButton");
  ExpectGone(kExchange);
}

// The offer comes by itself with the card's screen.
TEST_P(JokersJourney, TheLastShardsOfALevelAreBoughtOnce) {
  // Follows one offer through a closed popup, a lack of tokens, a new price and a double click. In
  // the end a single purchase must have been made.
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    auto card = *profile.inventory->cards.At("usa_artillery");
    card.subLevel = 2;
    card.shards = 12;
    profile.inventory->cards.Set("usa_artillery", card);
  });
  // The edited card is in place when the client starts again, so its screen meets the missing
  // shards on its first visit.
  Restart();
  Click("TroopsButton");
  Click("Deck/UnitCardSlot7/AtRest");
  Click("Deck/UpgradeButton");
  // Two rounds show that closing the popup and calling it back doesn't work just once.
  for (int i = 0; i < 2; ++i) {
    Expect("JokersOfferPopup/YesButton");
    Close();
    ExpectGone("JokersOfferPopup");
    Click("Upgrade/JokersButton");  // which brings it back as often as the player likes
  }
  Expect("JokersOfferPopup/YesButton");
  const auto setTokens = [this](int tokens) {
    StandIn().EditProfile(MetaServer::Profile()->Id(),
                          [=](auto& profile) { profile.currencies[protomodel::common::CurrencyId::Tokens] = tokens; });
    Until([=] { return Tokens() == tokens; }, "the tokens");
  };
  // Without tokens the answer "yes" has to lead to the purchase of tokens and not to the exchange.
  setTokens(0);
  const auto formerPrice = Texts("JokersOfferPopup/YesButton").front();
  Click("JokersOfferPopup/YesButton");
  Expect("BuyCurrencyWindow");
  const auto config = MetaServer::Config();
  // The rate is the same for each listed league, so the expectation doesn't depend on the league
  // that the player is in.
  RestartBackend(R"({"jokersSettings": {"byRarity": {
    "3": {"exchangeRateFromHardByLeague": {"0": 9, "1": 9, "2": 9, "3": 9, "4": 9}}}}})");
  // Waits both for a config other than the one held above and for the end of the reconnection.
  // Until then clicks could meet the window that covers the screen.
  Until([&] { return MetaServer::Config() != config && !Find("ReconnectMetaUIWindowCritical"); }, "the next login");
  ExpectGone("BuyCurrencyWindow");  // which was about the former price
  Expect("JokersOfferPopup/YesButton");
  Until([&] { return Texts("JokersOfferPopup/YesButton").front() != formerPrice; }, "the new price");
  setTokens(1000);
  // Read from the button after the price has changed, and compared at the end with the tokens that
  // are really gone.
  const auto price = std::stoi(Texts("JokersOfferPopup/YesButton").front());
  // The tokens would be charged twice if the second click counted. The final balance of 1000 less
  // one price rules that out.
  Click("JokersOfferPopup/YesButton", 2);
  ExpectGone("JokersOfferPopup");
  Expect("Upgrade/Level", "4");  // which is what the player paid for
  Close();
  Until([] { return CardOf("usa_artillery").level == 4; }, "the new level");
  // No shards are left over, so exactly the missing ones were bought and then used up by the
  // level.
  EXPECT_EQ(CardOf("usa_artillery").shards, 0);
  EXPECT_EQ(Tokens(), 1000 - price);
}

// Unlike the card above, the general isn't raised by the purchase itself: the player still has to
// click the button for the level.
TEST_P(JokersJourney, AGeneralsOfferThatWasTurnedDownComesBackOnDemand) {
  Start({.player = "veteran",
         .isPhone = GetParam(),
         .config = R"({"subOffers": {"officer_pack": {"firstCurrencyId": "Tokens", "firstPriceAmountInt": 300,
                                                      "slots": {"1": "Coins#5000"}}}})"});  // not the general's shards
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    auto general = *profile.inventory->generals.At("usa_general_scout");
    // Five shards are missing, and the jokers offered on the general's screen have to fill that
    // gap.
    general.shards = 10;  // of 15
    profile.inventory->generals.Set("usa_general_scout", general);
  });
  Restart();
  Click("TroopsButton");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/InfoButton");
  Click("JokersOfferPopup/NoButton");
  ExpectGone("JokersOfferPopup");
  // Brings back the offer that was turned down. It is clicked only after the popup has gone, so
  // the next "yes" belongs to the new one.
  Click("UseJokers/Use");
  Click("JokersOfferPopup/YesButton");
  ExpectGone("JokersOfferPopup");
  Click("Available/LevelUp");
  Expect("Level/LevelText", "4");
}

}  // namespace
}  // namespace game
