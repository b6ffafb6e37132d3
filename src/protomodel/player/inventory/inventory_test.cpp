/*
 * Checks the inventory by loading small JSON records and comparing what its methods return for
 * decks, nations, the horn of plenty and mastery points. Tables pair the inputs with the expected
 * results, and their loops build a fresh inventory per case so that no edit leaks into the next.
 * Where a result depends on the time, a fake clock is created before the calls and lives to the
 * end of the test.
 */
#include "protomodel/player/inventory/inventory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/horn_of_plenty.proto.h"
#include "protomodel/runtime/json.h"

namespace protomodel::player::inventory {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

constexpr const char* kTwoDecks =
    R"({"deckSet": {"selected": "UK", "byNation": {"4": {"byIndex": {"0": {}, "1": {}}}}}})";

// Placing a card inserts it and moves the later ones on, even when the slot is empty: x at 1 in a,
// empty, c gives a, x, empty, c. An index past the end is reached by padding, so x at 5 after two
// cards leaves slots 2 to 4 empty.
TEST(InventoryTest, CardsMoveOnInTheDeck) {
  using Ids = std::vector<String>;
  const auto config = FromJson<config::Config>(R"({"deckSettings": {"maxCards": 4}})");
  const struct {
    Ids before;
    int at;
    Ids after;
    int firstEmpty;
    Ids saved;
  } cases[] = {
      {{"a", "b"}, 5, {"a", "b", "", "", "", "x"}, 2, {"a", "b", "x"}},
      {{"a", "", "c"}, 1, {"a", "x", "", "c"}, 2, {"a", "x", "c"}},
      {{}, 0, {"x"}, 1, {"x"}},
      {{"a", "b", "c"}, 3, {"a", "b", "c", "x"}, -1, {"a", "b", "c", "x"}},
  };
  for (const auto& [before, at, after, firstEmpty, saved] : cases) {
    auto inventory = FromJson<Inventory>(kTwoDecks);
    inventory.GetCurrentDeckCards() = before;
    inventory.PlaceCardInDeckAtIndex("x", at);
    EXPECT_THAT(inventory.GetCurrentDeck().second->cardIds, ElementsAreArray(after));
    // With four slots allowed, a deck of just x has its first empty slot at 1, one past the end of
    // the list, while four cards give -1.
    EXPECT_EQ(inventory.GetFirstEmptySlotInDeck(config), firstEmpty);
    inventory.RemoveEmptyFromDeckCards();
    EXPECT_THAT(inventory.GetCurrentDeckCards(), ElementsAreArray(saved));
  }
}

TEST(InventoryTest, DecksAreSwitchedAndEditedInACopy) {
  auto inventory = FromJson<Inventory>(kTwoDecks);
  auto copy = inventory;
  EXPECT_FALSE(copy.TrySwitchDeck(-1));
  EXPECT_FALSE(copy.TrySwitchDeck(2));
  EXPECT_TRUE(copy.TrySwitchDeck(1));
  copy.GetCurrentDeckCards() = {"a"};
  EXPECT_EQ(copy.GetCurrentDeck().first, 1);
  EXPECT_TRUE(inventory.TrySwitchDeck(1));
  EXPECT_THAT(inventory.GetCurrentDeckCards(), ElementsAre());

  copy.SetSelectedNation(cards::Nation::USA);
  // The decks are stored under UK alone, so the change of nation succeeds and the deck lookup
  // throws.
  EXPECT_THROW(copy.GetCurrentDeck(), game::KeyNotFoundException);
}

// Only a and b count: c is a fortification, d ends at the very moment of the clock, and the config
// has no card named unknown. Japan is put in beforehand to show that the list is cleared.
TEST(InventoryTest, NationsComeInTheOrderOfTheirCards) {
  const game::FakeClock clock(100'000);
  auto config = FromJson<config::Config>(R"({"cards": {
    "a": {"nation": "USSR"}, "b": {"nation": "Germany"}, "c": {"nation": "USA", "type": "Fortification"},
    "d": {"nation": "UK", "availabilityParameters": {"endTime": 100000}}}})");
  config.RefreshItemsAvailabilityCache();
  const auto inventory = FromJson<Inventory>(R"({"cards": {"a": {}, "b": {}, "c": {}, "d": {}, "unknown": {}}})");
  std::vector<cards::Nation> nations{cards::Nation::Japan};
  inventory.FillAvailableNationsNonAlloc(config, nations);
  EXPECT_THAT(nations, ElementsAre(cards::Nation::USSR, cards::Nation::Germany));
}

TEST(InventoryTest, HornOfPlentyFills) {
  constexpr std::int64_t kMinute = 60'000;
  constexpr std::int64_t kNow = 1'000 * kMinute;
  const game::FakeClock clock(kNow);
  // Progress is held between 0 and 1, but the minutes are not: 120 of 60 minutes gives 1 and -60.
  // Half a minute left is cut to 0, and a filling time of 0 counts as full.
  const struct {
    int fillingMinutes;
    std::int64_t elapsed;
    float progress;
    std::int64_t minutesLeft;
  } cases[] = {
      {60, 30 * kMinute, 0.5f, 30},
      {60, 59 * kMinute + 30'000, 59.5f / 60, 0},
      {60, 120 * kMinute, 1, -60},
      {60, -kMinute, 0, 61},
      {0, 0, 1, 0},
  };
  for (const auto& [fillingMinutes, elapsed, progress, minutesLeft] : cases) {
    config::Config config;
    config.common.Set().hornOfPlentyFillingMinutes = fillingMinutes;
    Inventory inventory;
    inventory.hornOfPlenty.Set().refreshed = kNow - elapsed;
    EXPECT_FLOAT_EQ(inventory.GetHornOfPlentyProgress(config), progress) << elapsed;
    EXPECT_EQ(inventory.GetHornOfPlentyMinutesLeft(config, game::FromEpochMilli(kNow)), minutesLeft) << elapsed;
  }
}

TEST(InventoryTest, MasteryPointsIgnoreTheCaseOfTheCard) {
  const auto inventory = FromJson<Inventory>(R"({"masteryPointsByCard": {"tiger": {"amount": 3}}})");
  EXPECT_EQ(inventory.GetMasteryPoints("Tiger"), 3);
  EXPECT_TRUE(inventory.HasAnyMasteryCard());
  EXPECT_FALSE(FromJson<Inventory>(R"({"masteryPointsByCard": {"tiger": {}}})").HasAnyMasteryCard());
}

}  // namespace
}  // namespace protomodel::player::inventory
