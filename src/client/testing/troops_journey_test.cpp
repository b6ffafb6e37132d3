// The troops: decks, generals and what the backend keeps of them.
#include <gmock/gmock.h>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "meta/server/meta_server.h"
#include "platform/ui/keyboard.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Nation;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;

constexpr auto kMenu = "MetaMainUIWindow";
constexpr auto kTroops = "MetaCardsUIWindow";

std::vector<std::string> DeckOf(Nation nation, int preset) {
  const auto profile = MetaServer::Profile();
  const auto& deck = *profile->inventory->deckSet->byNation.At(nation)->byIndex.At(preset);
  return {deck.cardIds.begin(), deck.cardIds.end()};
}

class TroopsJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  void OpenTroops(const std::string& player) {
    Start({.player = player, .isPhone = GetParam()});
    Click("TroopsButton");
    Expect(kTroops);
  }
  void Leave() {
    Close();
    Until([&] { return TopWindow() == kMenu; }, kMenu);
  }
};

INSTANTIATE_TEST_SUITE_P(, TroopsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(TroopsJourney, EveryEditOfADeckIsKept) {
  OpenTroops("veteran");
  ClickText("Deck 2");
  ClickText("Repair");
  CheckScreen();
  Click("Cards/UseButton");
  ClickText("Tank");
  Picture("SelectedAgain");
  Click("VacantTarget");
  Wait(2s);
  Picture("DeckTwo");

  Click("Nations/NationSwitch2");
  ClickText("Scout");
  CheckScreen();
  Click("Deck/UseButton");
  Click("Nations/NationSwitch1");
  ClickText("Deck 1");
  Leave();
  for (int run = 0; run < 2; ++run) {
    EXPECT_THAT(DeckOf(Nation::USA, 1),
                ElementsAre("usa_infantry", "usa_machine_gun", "usa_scout_car", "usa_repair_truck", "usa_tank"));
    EXPECT_THAT(DeckOf(Nation::Germany, 0), Not(Contains("germany_scout_car")));
    if (run == 0) Restart();
  }
}

}  // namespace
}  // namespace game
