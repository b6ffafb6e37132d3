/*
 * Runs the generator on the game's own content and checks the bots that come out. The Generate
 * helper makes a new profile, sets nation and rating and lets BotDeckGenerator fill it, and most
 * tests then look at the deck or the inventory. They cover how a deck follows its build order,
 * whether the prototypes' decks are valid and fit the player's league, and whether
 * battle::IsPossibleBot accepts such bots and rejects altered ones. The last test leaves the decks
 * out and draws levels from BotCardLevelGenerator directly.
 */
#include "battle/launch/bot_deck_generator.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <map>
#include <nlohmann/json.hpp>
#include <numeric>
#include <set>

#include "backend/game_content.h"
#include "battle/content/engine_db.h"
#include "battle/content/room_player_profile.h"
#include "battle/content/runtime_config_container.h"
#include "framework/testing/test_log.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/local_profile_manager.h"
#include "platform/lockstep/prototype.h"
#include "platform/storage/files.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/profile.h"
#include "simulation/bot/bot.h"
#include "simulation/scenario/need.h"

namespace game::launch {
namespace {

using battle::EngineDB;
using protomodel::cards::CardType;
using protomodel::cards::Nation;
using protomodel::player::Profile;
using simulation::EntityTag;
using simulation::UnitType;
using Entry = simulation::BuildingOrderData::BuildingOrderInfo;

// Loaded once and shared by the tests. A test that needs other settings changes a copy and passes
// that on.
const Config& GameConfig() {
  static const auto config = LoadGameContent();
  return config;
}

// Nation and rating are set before the generator runs, because it reads both. The 1 is the
// request's time, so cards whose window starts later can't be drawn.
Profile Generate(Nation nation, const battle::BuildOrders& orders, int deckSize, int rating = 0,
                 const Config& config = GameConfig()) {
  const protomodel::StoppedClock clock(0);
  auto bot = LocalProfileManager::CreateProfile(config);
  bot.SetSelectedNation(nation);
  bot.SetCurrentRating(rating);
  BotDeckGenerator::Generate(bot, config, {orders, deckSize, 1});
  return bot;
}

// With useSquadId set, the entry names one particular card, which the generator adds without a
// draw.
Entry Named(const char* id) { return {.useSquadId = true, .squadId = {id}}; }

TEST(BotDeckGeneratorTest, TheDeckServesTheOrder) {
  TestLog::Install();
  // Named entries go straight into the deck, and the others describe a group to draw from. In the
  // first case four names meet a size of 2, so the two in the middle are cut. In the fourth,
  // usa_infantry takes one of two places. The draw between two candidates yields index 0, so
  // usa_repair_truck gets the other place, and a second light vehicle finds no room.
  const struct {
    const char* what;
    std::vector<Entry> order;
    int size;
    std::vector<std::string> deck;
  } cases[] = {
      {"of too many named cards the last stays",
       {Named("usa_infantry"), Named("usa_tank"), Named("usa_carrier"), Named("usa_artillery")},
       2,
       {"usa_infantry", "usa_artillery"}},
      {"infantry is added to a deck without any",
       {{.unitType = UnitType::HeavyVehicle}},
       8,
       {"usa_infantry", "usa_heavy_tank"}},
      {"foreign infantry counts, but isn't added", {Named("germany_infantry"), Named("usa_tank")}, 8, {"usa_tank"}},
      {"of two candidates the first is taken",
       {Named("usa_infantry"), {.unitType = UnitType::LightVehicle}},
       2,
       {"usa_infantry", "usa_repair_truck"}},
      {"tags and rarity narrow a group",
       {Named("usa_infantry"),
        {.unitType = UnitType::LightVehicle},
        {.tags = EntityTag::InfantryCarrier},
        {.unitType = UnitType::MediumVehicle, .rarity = 1}},
       8,
       {"usa_infantry", "usa_carrier"}},
  };
  for (const auto& [what, entries, size, deck] : cases) {
    simulation::BuildingOrderData order;
    order.buildingsOrder = entries;
    // The order of the cards is left open, since the generator sorts the deck after choosing them.
    EXPECT_THAT(Generate(Nation::USA, {&order}, size).GetCurrentDeckCards(), ::testing::UnorderedElementsAreArray(deck))
        << what;
  }
}

TEST(BotDeckGeneratorTest, TheGamesBotsHaveValidDecksAndBringEveryUnit) {
  const auto& assets = EngineDB::Assets();
  const auto& prototype = EngineDB::Get(battle::RuntimeConfigContainerAsset::Of(assets).Config.botPrototypeRef);
  // Starts with the ids of all cards, and each bot strikes out those it brings. Whatever is left
  // at the end is a card that none of the bots had.
  std::set<std::string> missing;
  for (const auto& [id, card] : GameConfig().cards) missing.insert(id);
  for (const auto nation : GameConfig().common->nationsEnabled)
    for (const float draw : {0.0f, 0.5f, 0.9f})
      for (const int size : {2, 8}) {
        // A fixed number stands in for the random source, so the same variants of the build orders
        // are tested in each run. The draws of cards and levels remain random.
        const auto indexes = battle::PrepareBotVariantIndexes(assets, prototype, [draw] { return draw; });
        const auto bot = Generate(nation, battle::FindBuildOrders(assets, prototype, indexes), size);
        const auto deck = bot.GetCurrentDeck();
        EXPECT_TRUE(DeckCollection::QuietValidate(*deck, GameConfig()));
        // Checks both directions: the build orders must offer enough cards to fill 8 places, and 2
        // places must not be exceeded.
        EXPECT_EQ(std::ssize(deck->cardIds), size);
        EXPECT_EQ(GameConfig().generalCards.At(deck->generalCardId)->nation, nation);
        for (const auto& ids : {deck->cardIds, deck->buildingIds})
          for (const auto& id : ids) missing.erase(id);
      }
  EXPECT_THAT(missing, ::testing::IsEmpty());
}

// The bot has room for two.
TEST(BotDeckGeneratorTest, ANewBuildingTakesTheWholePlaceOfAnother) {
  auto config = GameConfig();
  // A copy of the card itself, as the next line takes the original out of the config.
  const auto tower = *config.cards.At("usa_watchtower");
  // Removed and set again so that it comes behind the new bunker. The generator takes buildings in
  // the config's order, so usa_pillbox and usa_bunker fill the two places and the watchtower gets
  // none.
  config.cards.Remove("usa_watchtower");
  for (const std::string id : {"usa_bunker", "usa_watchtower"}) {
    auto card = tower;
    card.id = id;
    config.cards.Set(id, card);
  }
  const auto bot = Generate(Nation::USA, {}, 8, 0, config);
  const auto deck = bot.GetCurrentDeck();
  EXPECT_THAT(deck->buildingIds, ::testing::ElementsAre("usa_pillbox", "usa_bunker"));
  for (const auto& id : deck->buildingIds) EXPECT_TRUE(bot.IsCardInInventory(id)) << id;
}

// They are ahead of him by one league at most: whoever has just been promoted meets no tanks.
TEST(BotDeckGeneratorTest, BotsHaveCardsOfThePlayersLeague) {
  std::map<std::string, int> leagueOf;
  // A card that several leagues list ends up with the highest of them, as later leagues overwrite
  // earlier ones.
  for (int league = 0; league < std::ssize(GameConfig().leagues); ++league)
    for (const auto& id : GameConfig().leagues[static_cast<std::size_t>(league)]->cardIds) leagueOf[id] = league;
  std::map<std::string, int> tanksSince;  // by their ids, the rating that brings the first of them
  for (const auto& reward : GameConfig().ratingRewards)
    for (const auto& [id, card] : GameConfig().cards) {
      const bool isTank = card->type == CardType::MediumVehicle || card->type == CardType::HeavyVehicle ||
                          card->type == CardType::UltraHeavyVehicle;
      // The # ends the id within the reward's text, so that usa_tank isn't found in a longer id
      // that begins with it. As emplace keeps an existing entry, the first reward with a tank
      // decides.
      if (isTank && std::string(reward->reward).find(std::string(id) + "#") != std::string::npos)
        tanksSince.emplace(id, reward->points);
    }
  // Without this, a change in how rewards are written would leave the map empty. The check of the
  // tanks below would then compare with 0 and pass for nothing.
  EXPECT_FALSE(tanksSince.empty());
  const auto& assets = EngineDB::Assets();
  const auto& bots = battle::RuntimeConfigContainerAsset::Of(assets).botComplexityConfigurationData;
  std::vector<std::pair<battle::AssetRefEntityPrototype, int>> ratings{{bots.hardTutorialBot, 0},
                                                                       {bots.softTutorialBot, 0}};
  for (const auto& [reference, needs] : bots.settings) ratings.emplace_back(reference, 0);  // of the first battles
  // Pairs each bot with the value of its first need, taken as the rating from which it is met. A
  // bot without needs counts from 0.
  for (const auto& [reference, needs] : bots.dynamicComplexityBots)
    ratings.emplace_back(reference, needs.empty() ? 0 : assets.Find(needs.front())->value);
  for (const auto& lesson : std::filesystem::directory_iterator(GameContentFolder() / "../Tutorial/Battles"))
    ratings.emplace_back(
        battle::AssetRefEntityPrototype::Parse(
            nlohmann::json::parse(ReadFile(lesson))["Enemy1Config"]["BotPrototype"].get<std::string>()),
        0);
  for (const auto& [reference, rating] : ratings) {
    const auto& prototype = EngineDB::Get(reference);
    const int size = prototype.Get<simulation::Bot>()->deckSize;
    for (const auto nation : GameConfig().common->nationsEnabled)
      for (const float draw : {0.0f, 0.5f, 0.9f}) {
        const auto indexes = battle::PrepareBotVariantIndexes(assets, prototype, [draw] { return draw; });
        const auto orders = battle::FindBuildOrders(assets, prototype, indexes);
        // A prototype's size of 0 means a full deck here, as it does in CalculateBotDeckSize
        // outside the first league.
        const auto bot = Generate(nation, orders, size == 0 ? GameConfig().deckSettings->maxCards : size, rating);
        for (const auto& id : bot.GetCurrentDeckCards()) {
          // Looking up an id that is missing from either map yields 0. A card that no league lists
          // therefore counts as one of the first league, and a card that isn't a rewarded tank
          // passes the second check at any rating from 0.
          EXPECT_LE(leagueOf[id], GameConfig().GetLeagueIndex(rating) + 1) << prototype.Path() << " has " << id;
          EXPECT_GE(rating, tanksSince[id]) << prototype.Path() << " has " << id;
        }
      }
  }
}

TEST(BotDeckGeneratorTest, PeersTakeTheseBotsAndNoOthers) {
  using battle::RoomPlayerProfile;
  const auto& assets = EngineDB::Assets();
  const auto& prototype = EngineDB::Get(battle::RuntimeConfigContainerAsset::Of(assets).Config.botPrototypeRef);
  const auto orders = battle::FindBuildOrders(assets, prototype, {});
  const auto isPossible = [&](const RoomPlayerProfile& bot, int playersRating) {
    RoomPlayerProfile player;
    player.rating = playersRating;
    player.cards.resize(4);
    return battle::IsPossibleBot(bot, std::span(&player, 1), GameConfig(), assets);
  };
  // Each change spoils one property of a bot that was accepted before, so a failure names the
  // property that the check overlooks.
  const std::pair<const char*, void (*)(RoomPlayerProfile&)> changes[] = {
      {"no cards", [](auto& bot) { bot.ClearCards(); }},
      {"a card that is too good", [](auto& bot) { bot.cardLevels[0] += 5; }},
      {"cards that are too bad", [](auto& bot) { std::ranges::fill(bot.cardLevels, 1); }},
      {"a master's card", [](auto& bot) { bot.cardMasteryLevels[0] = 5; }},
      {"somebody's skin", [](auto& bot) { bot.skins[0] = "usa_tank_winter"; }},
      {"no general", [](auto& bot) { bot.generalId.clear(); }},
      {"a general of the highest rank", [](auto& bot) { bot.generalLevel = 30; }},
      {"buildings of sand", [](auto& bot) { bot.buildingsLevel = 0; }},
      {"another league", [](auto& bot) { bot.rating /= 2; }},
  };
  for (const int rating : {0, 150, 480, 1000, 1700, 5000})
    for (const int size : {3, 5, 8})
      for (int i = 0; i < 20; ++i) {
        RoomPlayerProfile bot;
        bot.Fill(Generate(Nation::USA, orders, size, rating), GameConfig(), nullptr);
        // Puts the player's rating a little below the bot's, for instance 961 for a bot with 1000,
        // so that the check has to tolerate a difference.
        ASSERT_TRUE(isPossible(bot, rating * 100 / 104)) << size << " cards at the rating " << rating;
        // The changes need a rating at which they make a difference. At 0, for example, half the
        // rating is still 0.
        if (rating != 1700) continue;
        for (const auto& [what, change] : changes) {
          auto changed = bot;
          change(changed);
          EXPECT_FALSE(isPossible(changed, rating)) << what;
        }
      }
}

TEST(BotDeckGeneratorTest, LevelsScatterAroundTheRatingsLevel) {
  auto config = GameConfig();
  // Two points make the expected levels easy to work out: 3 at a rating of 1000 and 7 at 2000.
  // Halfway, 1500 gives 5, while 0 and 9000 lie outside and take the level of the nearer end.
  config.botMeta.resize(2);
  config.botMeta[0]->rating = 1000;
  config.botMeta[0]->level = 3;
  config.botMeta[1]->rating = 2000;
  config.botMeta[1]->level = 7;
  for (const auto& [rating, target] : {std::pair{0, 3}, {1500, 5}, {9000, 7}}) {
    BotCardLevelGenerator generator(rating, config);
    std::multiset<int> levels;
    for (int i = 0; i < 200; ++i) levels.insert(generator.GetRandomLevel(*config.cards.At("usa_infantry")).level);
    // Over 200 cards, 0.05 allows the sum to be off by 10 levels at most. The generator keeps to
    // that because each draw leans against the average so far.
    EXPECT_NEAR(std::accumulate(levels.begin(), levels.end(), 0) / 200.0, target, 0.05);
    EXPECT_THAT(levels, ::testing::Each(::testing::AllOf(::testing::Ge(target - 2), ::testing::Le(target + 2))));
    // Fails if all levels equal the target, that is, if they don't scatter at all.
    EXPECT_LT(levels.count(target), levels.size());
  }
}

}  // namespace
}  // namespace game::launch
