// What the player is shown when he gains something. Parcels bring the goods, since they may hold anything.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/input/mouse.h"
#include "platform/scene/scenes.h"
#include "platform/world/camera.h"
#include "protomodel/player/profile.h"
#include "ui/routes/reward_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsSupersetOf;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kPopup = "RewardReceiveUIWindow";
constexpr auto kLootbox = "LootboxRewardUIWindow";

class RevealsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void StartInMenu(std::string player) {
    Start({.player = std::move(player), .isPhone = GetParam()});
    Expect(kMenu);
  }

  static Items ItemsOf(const std::string& text) { return ItemParser::Parse(text, *MetaServer::Config()); }
  static void Show(const GainedRewards& rewards) { GlobalServices::Get<ILegacyRewardsDisplayer>()->Show(rewards, false); }

  void SendParcel(const std::string& items) {
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      auto& parcel = profile.mailbox.Set().new_[items].Set();
      parcel.id = items;
      parcel.type = protomodel::player::mail::ParcelType::AdminMessage;
      parcel.items = items;
    });
  }

  void TapAnywhere() {
    Mouse::Move({300, 200});
    Mouse::Press();
    Wait(50ms);
    Mouse::Release();
  }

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
  std::erase_if(texts, [](const std::string& text) { return text.find('/') != text.npos; });
  EXPECT_THAT(texts, ElementsAre("15", "Tank", "2", "Rifles", "3"));
  EXPECT_EQ(items[1]->Amount, 10);
  TapAnywhere();
  ExpectGone(kPopup);

  // One that is closed before its cards have come leaves nothing behind for the next.
  Show({.addedItems = items});
  Wait(600ms);
  TapAnywhere();
  ExpectGone(kPopup);
  Expect(kMenu);
  Show({.addedItems = ItemsOf("Coins#1,Tokens#2,Contracts#3,SkillPoints#4,StandardTickets#5,SpecialTickets#6,"
                              "usa_tank#7,usa_infantry#8,germany_tank#9,germany_infantry#10,usa_carrier#11,"
                              "usa_scout_car#12")});
  Wait(4s);
  Picture("ManyCards");
  Expect("CardsManyScroll", "Tank");
  EXPECT_FALSE(Find("SourceOfRewardText"));
  TapAnywhere();
  ExpectGone(kPopup);
}

TEST_P(RevealsJourney, ALootboxGivesItsCardsOneByOneOrAllAtOnce) {
  StartInMenu("veteran");
  const auto camera = Camera::Main();
  GainedRewards box{.reward = "lootbox_large",
                    .addedItems = ItemsOf("usa_infantry#12,usa_tank#4,Coins#250"),
                    .specialRewardIds = {"usa_tank"}};
  const auto leave = [&] {
    Expect("CardsAllContainer", "Rifles");
    Look("AllCards");
    Click("FinalButton");
    ExpectGone(kLootbox);
    Expect(kMenu);
    EXPECT_FALSE(Scenes::Find("Lootbox"));
    EXPECT_EQ(Camera::Main(), camera);
  };

  Show(box);
  Expect("Counter", "3");
  Look("Opening", 1900ms);
  for (const auto* const card : {"250", "Special", "Rifles"}) {
    Expect("CurrentReward", card);
    TapAnywhere();  // A card that is still coming in stays.
    Look(std::string("Card") + card, 1s);
    EXPECT_THAT(Texts("CurrentReward"), IsSupersetOf({card}));
    TapAnywhere();
  }
  leave();

  Show(box);
  Click("SkipButton");
  leave();

  box.animated = false;
  Show(box);
  Expect("FinalButton");
  EXPECT_FALSE(Find("Counter") || Find("SkipButton"));
  leave();
}

INSTANTIATE_TEST_SUITE_P(, RevealsJourney, ::testing::Bool(),
                         [](const auto& info) { return info.param ? "Phone" : "Desktop"; });

}  // namespace
}  // namespace game
