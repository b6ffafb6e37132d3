/*
 * Pins down the rules for a player's cards, generals, decks, skins, nickname, shard offers,
 * ratings and skill rolls. Many tests are tables whose rows run in order; where the rows share one
 * card, deck or profile, a row starts from what the former one left, so rows can't be reordered or
 * dropped freely. The tests of the fixture share the text of one config and a stopped clock, while
 * those outside it build the small config they need, if any.
 */
#include <gmock/gmock.h>

#include "framework/testing/test_log.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/customizations.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/general_collection.h"
#include "meta/rules/joker_rules.h"
#include "meta/rules/league_ops.h"
#include "meta/rules/local_profile_manager.h"
#include "meta/rules/offer_item_data.h"
#include "meta/rules/unit_skills.h"
#include "meta/rules/unit_skins.h"
#include "meta/testing/test_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace protomodel::cards;
using ::testing::ElementsAre;

// GoogleTest builds a new fixture for every TEST_F, so the clock and the config are made anew for
// each test.
class CollectionsTest : public ::testing::Test {
 protected:
  CollectionsTest() { TestLog::Install().Clear(); }

  // The jet is available from 2000 to 3000. At 1000 it isn't yet, which keeps it out of the decks
  // of a new profile.
  const protomodel::StoppedClock clock{1000};
  // The expected numbers below are worked out from these. The cards name no rarity and fall under
  // entry 0 of byRarity. The ids gone and relic have no entry among the cards on purpose, as tests
  // use them for unknown cards.
  const Config config = MessageFrom<Config>(R"({
    "common": {"defaultCards": ["tank", "rifles", "tower", "jet", "gone"], "initialItems": "jeep"},
    "deckSettings": {"maxCards": 3, "MaxDeckPresets": 2},
    "nicknameSettings": {"nameChangePrice": 50, "nameLengthMin": 3, "nameLengthMax": 4, "nameChangeFreeTimes": 1},
    "unitSkins": {"snow": {"cardId": "tank"}},
    "cardsSettings": {"byRarity": {"0": {"maxLevel": 3, "defaultLevel": 1, "subLevels": 2,
      "modifierByLevel": {"2": 2, "3": 3}, "modifierBySubLevel": {"3": 1.25, "4": 1.5},
      "upCostByLevel": {"2": 20}, "upCostBySubLevel": {"3": 300}, "skillsByLevel": {"2": 1, "3": 2}}}},
    "generalCards": {"patton": {"nation": "USA"}}, "generalsSettings": {"upCostByLevel": {"1": 5, "2": 10}},
    "cards": {
      "tank": {"nation": "USA", "combatParameters": {"tier": 2, "supplyCost": 5}},
      "rifles": {"nation": "USA", "visibleTags": 20, "combatParameters": {"tier": 1, "supplyCost": 9}},
      "jeep": {"nation": "USA", "combatParameters": {"tier": 1, "supplyCost": 9}},
      "gun": {"nation": "USA", "combatParameters": {"tier": 2, "supplyCost": 3}},
      "jet": {"nation": "USA", "availabilityParameters": {"startTime": 2000, "endTime": 3000}},
      "tower": {"nation": "USA", "type": "Infrastructure"},
      "foreign": {"nation": "UK"}}})");
};

TEST_F(CollectionsTest, ACardClimbsItsLadder) {
  using enum UpgradeAction;
  using Result = protomodel::rpc::BatchLevelUpCardResponse::Result;
  // Health is the modifier of the level times that of the sub-level. The keys of sub-levels run on
  // across levels: with two to a level, level 2 and sub-level 1 make 1 * 2 + 1 = 3, so health is 2
  // * 1.25 = 2.5. The next step gives 2 * 1.5 = 3, and level 3 gives 3 * 1.5 = 4.5. The first row
  // is refused because a level rises only once its sub-levels are full.
  const struct {
    UpgradeAction action;
    Result result;
    std::int64_t cost;  // of a success
    double health;      // after the step
  } steps[] = {
      {LevelUpCard, Result::ConditionNotMet, 0, 2.5},     {SubLevelUpCard, Result::Success, 300, 3},
      {SubLevelUpCard, Result::MaxSubLevelReached, 0, 3}, {LevelUpCard, Result::Success, 20, 4.5},
      {LevelUpCard, Result::MaxLevelReached, 0, 4.5},     {SubLevelUpCard, Result::Success, 0, 4.5},  // past the tables
  };
  auto card = MessageFrom<Card>(R"({"id": "tank", "level": 2, "subLevel": 1})");
  for (const auto& [action, result, cost, health] : steps) {
    // The step refers to the card itself: the action gets only the step, yet the card has changed
    // afterwards.
    const auto step = CardCollection::NewUpgradeCardActionOpts(card, config, action).value();
    // Asked before the action, as the cost goes by where the card still stands: 300 under
    // sub-level key 3, then 20 under level 2.
    if (result == Result::Success) EXPECT_EQ(CardCollection::UpgradeCardActionCost(step), cost);
    EXPECT_EQ(CardCollection::UpgradeCardAction(step), result);
    EXPECT_EQ(CardCollection::CalculateParametersModifiers(card, config).Values().Health, health);
  }
}

TEST_F(CollectionsTest, ACardAboveAShortenedLadderIsAsStrongAsItsTopAndCanRise) {
  using enum UpgradeAction;
  using Result = protomodel::rpc::BatchLevelUpCardResponse::Result;
  // Sub-level 9 counts as the full 2, so health is 2 * 1.5 = 3 and the level can rise. Level 9
  // counts as the top level 3, with health 3 * 1.5 = 4.5 and two slots.
  const struct {
    int level, subLevel;
    double health;
    int skillSlots;
    Result levelUp;
  } cases[] = {{2, 9, 3, 1, Result::Success}, {9, 5, 4.5, 2, Result::MaxLevelReached}};
  for (const auto& [level, subLevel, health, skillSlots, levelUp] : cases) {
    auto card = MessageFrom<Card>(Format(R"({{"id": "tank", "level": {0}, "subLevel": {1} }})", level, subLevel));
    EXPECT_EQ(CardCollection::CalculateParametersModifiers(card, config).Values().Health, health);
    EXPECT_EQ(UnitSkills::OpenSlots(card, config), skillSlots);
    const auto step = CardCollection::NewUpgradeCardActionOpts(card, config, LevelUpCard).value();
    EXPECT_EQ(CardCollection::UpgradeCardAction(step), levelUp);
  }
}

TEST_F(CollectionsTest, AGeneralNeverRisesAboveTheLevelOfHisNation) {
  // Key 3 is the USA, the nation of this general. In the first row only another nation has a
  // level, so he stays at 1. He may draw level with his nation, from 2 to 3, but not pass it.
  const struct {
    const char* nationLevels;
    int level, levelAfter;
    std::int64_t cost;
  } cases[] = {
      {R"({"1": 9})", 1, 1, 5}, {R"({"3": 3})", 2, 3, 10}, {R"({"3": 2})", 2, 2, 10},
      {R"({"3": 2})", 3, 3, 0}, {R"({"3": 9})", 3, 4, 0},  // The table of costs doesn't bound him.
  };
  for (const auto& [nationLevels, level, levelAfter, cost] : cases) {
    SCOPED_TRACE(Format("level {0} with {1}", level, nationLevels));
    const auto profile =
        MessageFrom<Profile>(Format(R"({{"inventory": {{"progress": {{"levelByNation": {0} }} }} }})", nationLevels));
    auto general = GeneralCollection::Create("patton", config).value();
    general.level = level;
    const auto step = GeneralCollection::NewUpgradeGeneralOpts(general, profile, config).value();
    // The cost goes by his present level, 5 at 1 and 10 at 2, and is quoted even where the rise is
    // then refused.
    EXPECT_EQ(GeneralCollection::UpgradeGeneralCost(step), cost);
    EXPECT_EQ(GeneralCollection::UpgradeGeneral(step) == protomodel::rpc::BatchLevelUpGeneralResponse::Result::Success,
              levelAfter > level);
    EXPECT_EQ(general.level, levelAfter);
  }
}

TEST_F(CollectionsTest, ADeckTakesEachCardOfItsNationOnce) {
  auto deck = DeckCollection::Create(Nation::USA);
  // The tower is a building and takes none of the three places for cards, so tank, jeep and gun
  // fit and rifles is one too many.
  const std::pair<const char*, bool> additions[] = {{"tank", true},   {"tank", false},    {"tower", true},
                                                    {"tower", false}, {"foreign", false}, {"gone", false},
                                                    {"jeep", true},   {"gun", true},      {"rifles", false}};
  for (const auto& [id, isAdded] : additions) EXPECT_EQ(DeckCollection::AddCard(id, deck, config), isAdded) << id;
  // A full deck isn't yet a valid one. It becomes valid when rifles replaces jeep, and the entries
  // of these two cards differ only in visibleTags.
  EXPECT_FALSE(DeckCollection::QuietValidate(deck, config));
  // The gun is already in the deck, so it can't take a second place.
  EXPECT_FALSE(DeckCollection::ReplaceCard("jeep", "gun", deck, config));
  EXPECT_TRUE(DeckCollection::ReplaceCard("jeep", "rifles", deck, config));
  EXPECT_THAT(deck.cardIds, ElementsAre("tank", "rifles", "gun"));
  EXPECT_TRUE(DeckCollection::QuietValidate(deck, config));

  deck.cardIds = {"tank", "rifles", "", "gun", "gone", "jeep"};
  // Sorts by tier, then by supply cost: gun costs 3 and tank 5 in tier 2. The tie of rifles and
  // jeep keeps their order, and ids without a config entry drop out.
  DeckCollection::SortDeck(deck, config);
  EXPECT_THAT(deck.cardIds, ElementsAre("rifles", "jeep", "gun", "tank"));
}

TEST_F(CollectionsTest, AnEditedDeckKeepsWhatThisVersionDoesntKnow) {
  using DeckSet = DeckCollection::DeckSet;
  const auto decks = [](const char* cards) {
    return MessageFrom<DeckSet>(
        Format(R"({{"byNation": {{"3": {{"byIndex": {{"0": {{"cardIds": {0} }} }} }} }} }})", cards));
  };
  // An unknown card of the former deck is added at the end unless the edited deck still has it or
  // is full. An unknown card that the former deck lacks is removed, and a deck above three cards
  // is cut.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {R"(["relic", "tank"])", R"(["jeep"])", R"(["jeep","relic"])"},
      {R"(["tank", "relic"])", R"(["relic", "tank"])", R"(["relic","tank"])"},
      {R"(["relic"])", R"(["tank", "jeep", "gun"])", R"(["tank","jeep","gun"])"},
      {R"(["tank"])", R"(["relic", "jeep"])", R"(["jeep"])"},  // The card has gone while the deck was edited.
      {R"(["tank"])", R"(["tank", "jeep", "gun", "rifles"])", R"(["tank","jeep","gun"])"}};
  for (const auto& [former, edited, saved] : cases) {
    auto result = decks(edited);
    DeckCollection::KeepUnknownCards(decks(former), result, config);
    // The list is compared as JSON text, so the expected values have no spaces.
    EXPECT_EQ(ValueAt("/byNation/3/byIndex/0/cardIds", result), saved);
  }
}

TEST_F(CollectionsTest, ANewProfileHasItsAvailableDefaultCardsInEveryDeck) {
  const auto profile = LocalProfileManager::CreateProfile(config);
  // Index 1 is the second of the two presets. The jeep is missing because it is an initial item
  // and not a default card.
  EXPECT_EQ(ValueAt("/inventory/deckSet/byNation/3/byIndex/1", profile),
            R"({"buildingIds":["tower"],"cardIds":["tank","rifles"],"nation":"USA"})");
  EXPECT_TRUE(profile.IsCardInInventory("jet") && profile.IsCardInInventory("jeep"));
}

TEST_F(CollectionsTest, OnlyAnOwnedSkinIsPutOn) {
  auto profile = MessageFrom<Profile>(
      R"({"inventory": {"cards": {"tank": {}, "jeep": {}}, "unitSkins": {"tank": {"availableSkins": ["snow"]}}}})");
  EXPECT_FALSE(UnitSkins::ApplySkin("sand", "tank", profile, config));
  EXPECT_TRUE(UnitSkins::ApplySkin("snow", "tank", profile, config));
  // The skin is already on, so there is nothing to change.
  EXPECT_FALSE(UnitSkins::ApplySkin("snow", "tank", profile, config));
  // The skin is listed under tank alone, yet jeep can wear it too.
  EXPECT_TRUE(UnitSkins::ApplySkin("snow", "jeep", profile, config));
  EXPECT_FALSE(UnitSkins::ApplySkin("snow", "gone", profile, config));
  EXPECT_TRUE(UnitSkins::ApplySkin("", "tank", profile, config));
}

TEST_F(CollectionsTest, NicknamesKeepOnlyTheInvisibleSignsThatChangeTheirLook) {
  // A joiner stays where it shapes Persian or Devanagari letters or links emoji, and goes between
  // Latin letters. Of a repeated sign one is left.
  const std::pair<const char*, const char*> names[] = {
      {"می\u200cخواهم", "می\u200cخواهم"},
      {"क्\u200dष", "क्\u200dष"},
      {"👩🏽\u200d❤\ufe0f\u200d👨", "👩🏽\u200d❤\ufe0f\u200d👨"},
      {"An\u200dn\u200ca\ufe0f", "Anna"},
      {"❤\ufe0f\ufe0f\u200d\u200d", "❤\ufe0f\u200d"},
  };
  for (const auto& [typed, name] : names) EXPECT_EQ(NicknameChanger::VisibleLetters(typed), name);
}

TEST_F(CollectionsTest, NicknamesAreCountedInCharactersAndPaidAfterTheFreeChange) {
  using Result = protomodel::rpc::ChangeNicknameResponse::Result;
  // One change is free and the 50 pays for one more, so Bob, though a valid name, comes too late.
  auto profile = MessageFrom<Profile>(R"({"info": {"freeNameChangesAmount": 1}, "currencies": {"1": 50}})");
  // Spaces don't count, so the first name has two letters, below the least of three. The no-break
  // space drops out of the third, leaving four characters in eight bytes of UTF-8; the fourth is
  // then the current name and is refused.
  const std::pair<const char*, Result> changes[] = {
      {" a b ", Result::WrongNickname}, {"\u200b\u3164\u2800\u202e", Result::WrongNickname},
      {"Юр\u00a0ий", Result::Success},  {"Юрий", Result::WrongNickname},
      {"Anna", Result::Success},        {"Bob", Result::NotEnoughMoney}};
  for (const auto& [name, result] : changes)
    EXPECT_EQ(NicknameChanger::ChangeNickname(name, profile, config), result) << name;
  EXPECT_EQ(profile.Name(), "Anna");
}

TEST(JokerRulesTest, ShardsAreSoldToACardThatIsNearlyThereButNotAtItsTop) {
  const auto rules = MessageFrom<Config>(R"({"leagues": [{}], "cards": {"tank": {}},
    "cardsSettings": {"byRarity": {"0": {"maxLevel": 3, "subLevels": 1, "upCostByLevel": {"2": 20, "3": 20}}}},
    "jokersSettings": {"byRarity": {"0": {"exchangeRateFromHardByLeague": {"0": 1.5}}}}})");
  // The price covers the missing shards: 20 - 13 = 7, times 1.5 is 10.5, charged as 10. With 9 or
  // 4 missing there is no offer. At sub-level 0 the card can't rise yet, and level 3 is the top
  // although the table has a cost for it.
  const struct {
    int level, subLevel, shards, price;
  } cases[] = {{2, 1, 13, 10}, {2, 1, 11, 0}, {2, 1, 16, 0}, {2, 0, 13, 0}, {3, 1, 13, 0}};
  for (const auto& [level, subLevel, shards, price] : cases) {
    const auto card = MessageFrom<Card>(
        Format(R"({{"id": "tank", "level": {0}, "subLevel": {1}, "shards": {2} }})", level, subLevel, shards));
    EXPECT_EQ(JokerRules::FindOffer("tank", &card, {}, rules).value_or(JokerRules::Offer()).price, price)
        << level << " " << subLevel << " " << shards;
  }
}

TEST(OfferItemDataTest, OnlyASingleBarSeparatesTheSubOffer) {
  // A bar at the end gives a sub-offer that is present but empty, which differs from none. Text
  // with two bars stays whole as the offer id.
  const std::tuple<const char*, std::string, std::optional<std::string>> cases[] = {
      {"offer|sub", "offer", "sub"}, {"offer|", "offer", ""}, {"offer", "offer", {}}, {"a|b|c", "a|b|c", {}}};
  for (const auto& [text, offerId, subOfferId] : cases) {
    const auto data = OfferItemData::FromString(text);
    EXPECT_EQ(std::pair(data.OfferId, data.SubOfferId), std::pair(offerId, subOfferId)) << text;
  }
}

TEST(EloRatingTest, RoundsAwayFromZeroAndStopsAtIt) {
  // Equal ratings move by half of the factor 32. The loser with 5 can lose only 5, while the
  // winner still gains 16. For a winner 2400 points ahead the change is a tiny fraction, which
  // becomes a full point.
  const struct {
    int winner, loser;
    bool isDraw;
    int gain, loss;
  } cases[] = {{500, 500, false, 16, -16}, {500, 500, true, 0, 0}, {5, 5, false, 16, -5}, {2500, 100, false, 1, -1}};
  for (const auto& [winner, loser, isDraw, gain, loss] : cases) {
    const auto changes = EloRating::Calculate(winner, loser, 32, isDraw);
    EXPECT_EQ(std::pair(changes.winner, changes.loser), std::pair(gain, loss)) << winner << " against " << loser;
  }
}

// The backend may keep an entry for a place without a skill.
TEST(UnitSkillsTest, ARollCountsSkillsAndAReRollPlaces) {
  const auto rules = MessageFrom<Config>(
      R"({"skillCollection": {"settings": {"rollCostBySkillsNumber": {"1": 10, "2": 15, "3": 20}}}})");
  const auto card = MessageFrom<Card>(R"({"skillBySlot": {"0": {"id": "aim"}, "1": {"id": "drill"}, "2": {}}})");
  // Slot 2 has an entry without an id, so a roll counts two skills, while the re-roll counts all
  // three places.
  EXPECT_EQ(UnitSkills::RollCost(card, rules), 15);
  EXPECT_EQ(UnitSkills::ReRollCost(card, rules), 20);
}

}  // namespace
}  // namespace game
