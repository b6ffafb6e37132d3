/*
 * Tests the parser and the equality of items against one small configuration made in memory.
 * Describe turns parsed items into text with their class names, so that a case checks kind, id,
 * amount and order in one comparison. The other tests parse each listed reward back, merge items,
 * compare items made directly and draw random amounts.
 */
#include <gmock/gmock.h>

#include "meta/items/item_parser.h"
#include "platform/core/type.h"
#include "protomodel/all_messages.h"

namespace game {
namespace {

using protomodel::cards::CardType;
using protomodel::config::Config;
using ::testing::AnyOf;

// Holds just enough for each rule: a unit and a fortification, a key shared by two sections, and
// an event with its sprint.
Config MakeConfig() {
  Config config;
  config.cards["Tiger"].Set().id = "Tiger";
  config.cards["Bunker"].Set().id = "Bunker";
  // Makes the card one that the list of rewards leaves out.
  config.cards["Bunker"]->type = CardType::Fortification;
  config.generalCards["Rommel"].Set();
  // The same key as a list and as a lootbox shows which kind comes first.
  config.itemsLists["both"].Set();
  config.lootboxes["both"].Set();
  config.lootboxes["box"].Set();
  config.growthFunds["USA"].Set();
  // An event pass is listed only if the sprint has a product and an event has the same key, so
  // both are set.
  config.sprintEvents["race"].Set().productId = "race_pass";
  config.events["race"].Set();
  return config;
}

// The items with their kinds: "CurrencyItem coins#5".
std::string Describe(const Items& items) {
  std::string text;
  for (const auto& item : items) {
    if (!text.empty()) text += ", ";
    // The class name tells apart items that print alike, such as a list and a lootbox called
    // "both".
    text += ClassNameOf(*item) + " " + item->ToString();
  }
  return text;
}

TEST(ItemParserTest, ReadsTokens) {
  const struct {
    std::string text;
    std::string items;
  } cases[] = {
      {"", ""},
      {" , ,", ""},
      {"coins#100, tokens ", "CurrencyItem coins#100, CurrencyItem tokens#1"},
      {"COINS#5,coins #5", "CurrencyItem COINS#5"},
      {"coins#,coins#x,coins#1.5,coins#99999999999999999999",
       "CurrencyItem coins#0, CurrencyItem coins#0, "
       "CurrencyItem coins#0, CurrencyItem coins#0"},
      {"coins#-5,coins# 7,coins#+3,coins#5#9",
       "CurrencyItem coins#-5, CurrencyItem coins#7, CurrencyItem coins#3, "
       "CurrencyItem coins#5"},
      {"joker_RARE#3,,passpoints#20", "JokerItem joker_RARE#3, PassPointsItem PassPoints#20"},
      {"Joker_rare,joker_mastery_epic,joker_mastery", "MasteryJokerItem joker_mastery_epic#1"},
      {"both,box", "ListItem both#1, LootboxItem box#1"},
      {"tiger#2,MP_tiger#2,rommel", "CardShardItem Tiger#2, MasteryPointItem MP_tiger#2, GeneralItem Rommel#1"},
      {"growthfund,growthfund_usa,growthfund_x", "GrowthFundItem growthfund#1, GrowthFundItem growthfund_usa#1"},
      {"event_pass_race,subsday#7", "EventPassItem event_pass_race#1, SubscriptionDay SubsDay#7"},
  };
  const auto config = MakeConfig();
  for (const auto& [text, items] : cases) EXPECT_EQ(Describe(ItemParser::Parse(text, config)), items) << text;
  // The multiplier applies to the amount that was read: 5 * 3 = 15.
  EXPECT_EQ(ItemParser::TryParseToken("coins#5", config, 3)->Amount, 15);
}

TEST(ItemParserTest, EveryPossibleRewardIsAnItemThatSaysSo) {
  const auto config = MakeConfig();
  const auto ids = ItemParser::GetAllPossibleRewardsInGame(config);
  // The list spells ids in its own way: units by their card's id, currencies in lower case.
  EXPECT_THAT(ids, ::testing::IsSupersetOf({"Tiger", "mp_Tiger", "coins", "event_pass_race", "growthfund_USA", "box"}));
  EXPECT_THAT(ids, ::testing::Not(::testing::Contains("Bunker")));
  for (const auto& id : ids) {
    // The kind may differ from the one that listed the id: the lootbox "both" is parsed as a list.
    const auto item = ItemParser::TryParseToken(id, config);
    ASSERT_TRUE(item) << id;
    // Goes from item to text and back, which fails if ToString writes an id that the parser
    // doesn't take or reads as another kind.
    EXPECT_EQ(*ItemParser::TryParseToken(item->ToString(), config), *item) << id;
  }
}

TEST(ItemParserTest, MergesById) {
  const auto config = MakeConfig();
  // Both spellings of the pass points become "PassPoints" when parsed, so they merge, while
  // "coins" and "Coins" keep their spelling and don't.
  const auto items = ItemParser::Parse("coins#5,tokens#1,coins#2,Coins#1,PASSPOINTS#1,passpoints#1", config);
  EXPECT_EQ(Describe(ItemParser::MergeItems(items, config)),
            "CurrencyItem coins#7, CurrencyItem tokens#1, CurrencyItem Coins#1, PassPointsItem PassPoints#2");
}

TEST(ItemTest, EqualWhenKindIdAndAmountAre) {
  EXPECT_EQ(CurrencyItem("Coins", 1), CurrencyItem("coins", 1));
  // Equal items must have equal hashes, or hashed containers would keep both.
  EXPECT_EQ(std::hash<CurrencyItem>()(CurrencyItem("Coins", 1)), std::hash<CurrencyItem>()(CurrencyItem("coins", 1)));
  EXPECT_NE(LootboxItem("Box", 1), LootboxItem("box", 1));
  // Compared through the base class, as the two are of different classes.
  EXPECT_NE(static_cast<const Item&>(LootboxItem("box", 1)), ListItem("box", 1));
  EXPECT_NE(LootboxItem("box", 1), LootboxItem("box", 2));
}

TEST(ItemParserTest, DrawsAmountsInSteps) {
  protomodel::player::inventory::ItemConfig drop;
  drop.max = 100;
  drop.step = 25;
  // Many draws, since a single one could hit a valid step by luck.
  for (int i = 0; i < 100; ++i) EXPECT_THAT(ItemParser::RandomAmount(drop), AnyOf(0, 25, 50, 75, 100));
  // With min equal to max there is one possible amount, whatever the step.
  drop.min = 100;
  EXPECT_EQ(ItemParser::RandomAmount(drop), 100);
}

}  // namespace
}  // namespace game
