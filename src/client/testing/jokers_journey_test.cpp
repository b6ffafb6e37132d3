// What becomes of jokers: the lobby asks for them, and the player spends them.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "meta/server/meta_server.h"
#include "platform/scene/game_object.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Rarity;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kExchange = "JokersExchangeUIWindow";

class JokersJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  // With the popup of this feature alone.
  void StartWith(const std::string& feature) {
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

  static const protomodel::player::inventory::Inventory& Inventory() { return *MetaServer::Profile()->inventory; }
  static protomodel::cards::Card CardOf(const std::string& id) { return Inventory().cards.Get(id).OrEmpty(); }
  static int Shards(const std::string& id) { return CardOf(id).shards; }
};

INSTANTIATE_TEST_SUITE_P(, JokersJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(JokersJourney, EachPileGoesToTheChosenCardOnce) {
  StartWith("jokers");
  const auto scoutCars = Shards("usa_scout_car");
  const auto carriers = Shards("usa_carrier");
  ClickText("Carrier");
  Wait(1s);
  CheckScreen();
  Click("ApplyButton", 2);
  Until([&] { return Shards("usa_carrier") == carriers + 10; }, "the rare jokers");
  Wait(4s);
  ClickText("Scout");
  Wait(1s);
  Click("ApplyButton", 2);
  Until([this] { return TopWindow() == kMenu; }, kMenu);
  Restart();
  EXPECT_EQ(Shards("usa_carrier"), carriers + 10);
  EXPECT_EQ(Shards("usa_scout_car"), scoutCars + 40);
  EXPECT_EQ(Inventory().jokers->byRarity.Get(Rarity::Common), 0);
  EXPECT_FALSE(Find(kExchange));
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
  EXPECT_EQ(Inventory().GetMasteryPoints("usa_scout_car"), points);
  Click("ApplyButton");
  Until([&] { return Inventory().GetMasteryPoints("usa_scout_car") == points + 20; }, "the points");
  ExpectGone(kExchange);
}

TEST_P(JokersJourney, JokersThatNoCardNeedsBecomeANewOne) {
  StartWith("jokers");
  Close();
  ExpectGone(kExchange);
  const auto cards = Inventory().cards.size();
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    profile.inventory->jokers->byRarity.Clear();
    profile.inventory->jokers->byRarity.Set(Rarity::Legendary, 10);
  });
  Restart();
  Click("JokersConvertedPopup/CloseButton");
  Until([this] { return TopWindow() == kMenu; }, kMenu);
  EXPECT_EQ(Inventory().cards.size(), cards + 1);
}

// The offer comes by itself with the card's screen.
TEST_P(JokersJourney, TheLastShardsOfALevelAreBoughtOnce) {
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    auto card = *profile.inventory->cards.At("usa_artillery");
    card.subLevel = 2;
    card.shards = 12;
    profile.inventory->cards.Set("usa_artillery", card);
  });
  Restart();
  Click("TroopsButton");
  Click("Deck/UnitCardSlot7/AtRest");
  Click("Deck/UpgradeButton");
  Expect("JokersOfferPopup/YesButton");
  const auto tokens = MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens);
  const auto price = std::stoi(Texts("JokersOfferPopup/YesButton").front());
  Click("JokersOfferPopup/YesButton", 2);
  ExpectGone("JokersOfferPopup");
  Expect("Upgrade/Level", "4");  // which is what the player paid for
  Close();
  Until([] { return CardOf("usa_artillery").level == 4; }, "the new level");
  EXPECT_EQ(CardOf("usa_artillery").shards, 0);
  EXPECT_EQ(MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Tokens), tokens - price);
}

}  // namespace
}  // namespace game
