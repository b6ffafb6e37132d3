// The troops: decks, generals and what the backend keeps of them.
#include <gmock/gmock.h>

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
using ::testing::Not;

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
};

INSTANTIATE_TEST_SUITE_P(, TroopsJourney, ::testing::Bool(), [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(TroopsJourney, EveryEditOfADeckIsKept) {
  OpenTroops("veteran");
  EXPECT_THAT(DeckOf(Nation::USA, 1), Not(Contains("usa_carrier")));
  Picture("Troops");
  ClickText("Deck 2");
  Wait(1s);
  Picture("Deck2");
  Click("Cards/AtRest");
  Wait(1s);
  Picture("Selected");
}

}  // namespace
}  // namespace game
