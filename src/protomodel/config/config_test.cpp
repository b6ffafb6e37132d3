/*
 * Checks the configuration's queries on small configurations parsed from JSON, mostly at the
 * limits where an answer changes. Each test builds its own configuration, and the expected values
 * record the rules callers depend on: which section wins, which bounds are inclusive and what
 * comes back without a match. The availability test also drives a fake clock, since the cache
 * depends on the time between refreshes.
 */
#include "protomodel/config/config.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "platform/core/errors.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/find_by_hash.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/requests/requests.proto.h"
#include "protomodel/runtime/json.h"
#include "protomodel/shop/i_offer_config.h"
#include "protomodel/shop/shop.proto.h"

namespace protomodel::config {
namespace {

TEST(ConfigTest, LeaguesAndRatingRoad) {
  const auto config = FromJson<Config>(R"({
    "leagues": [{"points": 0}, {"points": 100}, {"points": 300}],
    "ratingRewards": [{"id": "a", "points": 10}, {"id": "b", "points": 20, "growthFundReward": "Coins#1"}],
    "growthFunds": {"fund": {"rewards": {"x": {}, "y": {}, "z": {}}}}})");
  // 99 and 100 lie on either side of the second league's limit, and -1 lies below the first
  // league.
  for (const auto& [rating, league] : {std::pair(-1, -1), {0, 0}, {99, 0}, {100, 1}, {5000, 2}})
    EXPECT_EQ(config.GetLeagueIndex(rating), league) << rating;
  // A rating of 10 has already passed reward "a", so "b" is next; 25 is beyond both and falls back
  // to the last.
  for (const auto& [rating, reward] : {std::pair(5, 0), {10, 1}, {25, 1}})
    EXPECT_EQ(config.GetNextRatingRewardIndex(rating), reward) << rating;
  EXPECT_EQ(config.GetRatingRewardIndex("a"), 0);
  EXPECT_EQ(config.GetRatingRewardIndex("unknown"), 1);
  EXPECT_EQ(config.GetRatingRewardIndex("fund", "y"), 1);
  EXPECT_EQ(config.GetRatingRewardIndex("fund", "unknown"), 2);
  EXPECT_THROW(config.GetRatingRewardIndex("unknown", "y"), game::KeyNotFoundException);

  // In the third case "a" is still open although the later "b" is collected, so the search stops
  // at 0. In the last, "a" has no fund reward and is passed over, while the fund part of "b" is
  // still open.
  const std::pair<const char*, int> claims[] = {
      {R"({})", 0},
      {R"({"leagues": {"collectedRatingRewards": ["a"]}})", 1},
      {R"({"leagues": {"collectedRatingRewards": ["b"], "growthFund": {"activated": true}}})", 0},
      {R"({"leagues": {"collectedRatingRewards": ["a", "b"], "growthFund": {"activated": true}}})", 1},
  };
  for (const auto& [profile, reward] : claims)
    EXPECT_EQ(config.GetFirstUnclaimedRewardIndex(FromJson<player::Profile>(profile)), reward) << profile;

  const Config empty;
  EXPECT_EQ(empty.GetLeagueIndex(0), -1);
  EXPECT_EQ(empty.GetLeague(0), nullptr);
  EXPECT_EQ(empty.GetNextRatingRewardIndex(0), -1);
}

TEST(ConfigTest, PurchasesAreToldApart) {
  // The ids "both" and "same" each occur in two sections to show which one wins. Only the dynamic
  // "same" sets a priority of 1, so reading 0 below proves that the static offer was returned.
  const auto config = FromJson<Config>(R"({
    "shopItems": {"1": {"id": "both"}}, "offers": {"static": {"composition": ["both", "sub"]}, "same": {"id": "same"}},
    "dynamicOffers": {"dynamic": {}, "same": {"id": "same", "priority": 1}}, "battlePasses": {"1": {"id": "pass"}}})");
  // The first case pairs an empty item with a product that would otherwise mean Playgap.
  // "growthfunds" and "EVENT_PASS" are near misses: the first isn't the exact prefix, the second
  // has the wrong case.
  const struct {
    const char* item;
    const char* product;
    std::optional<PurchaseType> type;
  } cases[] = {
      {"", "IAP_VIDEO_BP_PREMIUM", std::nullopt},
      {"both", "", PurchaseType::Item},
      {"sub", "", PurchaseType::Offer},
      {"dynamic", "", PurchaseType::Offer},
      {"pass", "", PurchaseType::BattlePass},
      {"GrowthFund", "", PurchaseType::GrowthFund},
      {"GROWTHFUND_Nation", "", PurchaseType::GrowthFund},
      {"growthfunds", "", std::nullopt},
      {"my_event_pass_1", "", PurchaseType::EventPass},
      {"EVENT_PASS", "", std::nullopt},
      {"other", "IAP_VIDEO_BP_PREMIUM", PurchaseType::Playgap},
  };
  for (const auto& [item, product, type] : cases)
    EXPECT_EQ(config.FindPurchaseTypeByItemId(item, product), type) << item;
  EXPECT_EQ(config.GetOfferConfig("same")->Priority(), 0);
  EXPECT_EQ(config.GetOfferConfig("unknown"), nullptr);
}

TEST(ConfigTest, ProductsComeFromTheFirstSectionThatHasTheItem) {
  // "item" is in two sections with different products, so "A" shows that shop items come first.
  // "lost" has an unknown product in the shop and a valid one among the sub-offers, and must still
  // give nothing.
  const auto config = FromJson<Config>(R"({
    "products": {"a": {"id": "A"}, "b": {"id": "B"}, "c": {"id": "C"}, "": {"id": "nameless"}},
    "shopItems": {"item": {"productId": "a"}, "lost": {"productId": "x"}},
    "subOffers": {"item": {"productId": "b"}, "sub": {"productId": "b"}, "lost": {"productId": "b"}},
    "dynamicOffers": {"sub": {}, "dynamic": {"ltvBrackets": [{"productId": "c", "max": -1}]}}})");
  const std::pair<const char*, std::optional<std::string>> cases[] = {
      {"item", "A"}, {"sub", "B"}, {"dynamic", "C"}, {"lost", std::nullopt}, {"unknown", std::nullopt}};
  for (const auto& [item, product] : cases) EXPECT_EQ(config.RetrieveProductId(item, {}), product) << item;
}

TEST(ConfigTest, BankItemsHaveBounds) {
  const auto config = FromJson<Config>(R"({"leagues": [{}, {"points": 100}, {"points": 200}], "shopItems": {
    "all": {"id": "all"}, "lootbox": {"id": "lootbox", "type": "Lootbox"},
    "late": {"id": "late", "startingLeague": 2}, "early": {"id": "early", "endingLeague": 1},
    "rich": {"id": "rich", "priceOfPurchasesMin": 10}, "poor": {"id": "poor", "priceOfPurchasesMax": 5}}})");
  // The player is in league 1 and has spent 5, which hits two limits exactly: "early" ends at
  // league 1 and "poor" at 5, and both stay in. "late" needs league 2, "rich" needs 10, and
  // "lootbox" fails by its type.
  const auto profile = FromJson<player::Profile>(R"({"rating": {"1": 100}, "gameInfo": {"priceOfPurchases": 5}})");
  std::vector<std::string> ids;
  for (const auto& item : config.RetrieveBankItems(profile)) ids.push_back(item->id);
  EXPECT_THAT(ids, testing::ElementsAre("all", "early", "poor"));
}

TEST(ConfigTest, MatchmakingTiers) {
  const auto config = FromJson<Config>(R"({"matchmakingByMode": {"3": {"values": [
    {"minRating": 0}, {"minRating": 1000}, {"minRating": 2000, "botsEnabled": true}]}, "4": {}}})");
  // -10 is below every tier and still gets the first; 999.5 shows that the rating isn't rounded up
  // into the next tier.
  for (const auto& [rating, tier] : {std::pair(-10.0f, 0), {999.5f, 0}, {1000.0f, 1000}, {5000.0f, 2000}})
    EXPECT_EQ(config.FindMatchmakingByModeConfig(rating, requests::BattleMode::PvpMode1X1)->minRating, tier) << rating;
  EXPECT_TRUE(config.IsPlayWithBotEnabled(2000, requests::BattleMode::PvpMode1X1));
  // A mode without tiers gives no configuration, which counts as bots being off.
  EXPECT_FALSE(config.IsPlayWithBotEnabled(2000, requests::BattleMode::PvpMode2X2));
}

TEST(ConfigTest, AvailabilityIsRefreshedOnceAMinute) {
  game::FakeClock clock(1'000'000);
  auto config = FromJson<Config>(R"({
    "cards": {"now": {"availabilityParameters": {"startTime": "1000000", "endTime": "1100000"}},
              "past": {"availabilityParameters": {"endTime": "1000000"}},
              "soon": {"availabilityParameters": {"startTime": "1030000", "endTime": "2000000"}}},
    "unitSkins": {"a": {"hpMultiplier": 1.125}, "b": {"hpMultiplier": 1.375}, "c": {"hpMultiplier": 1},
                  "d": {"hpMultiplier": "Infinity"}}})");
  // The card's time has already begun, but nothing is cached before the first refresh.
  EXPECT_FALSE(config.IsCardAvailable("now"));
  config.RefreshItemsAvailabilityCache();
  // Taken once and read after every later refresh, so the map must be refilled in place rather
  // than replaced.
  const auto& available = config.GetAvailableCards();

  // "soon" starts at 1,030,000 but enters the cache only at 1,060,000, a full minute after the
  // first refresh. At 1,100,000 only 40 seconds have passed since then, so "now" is still cached,
  // yet the direct check refuses it because its end is reached.
  const struct {
    std::int64_t now;
    std::vector<std::string> cached;
    bool now_, soon;
  } cases[] = {
      {1'000'000, {"now"}, true, false},
      {1'059'999, {"now"}, true, false},
      {1'060'000, {"now", "soon"}, true, true},
      {1'100'000, {"now", "soon"}, false, true},
  };
  for (const auto& [now, cached, isNow, isSoon] : cases) {
    clock.synchronized = now;
    config.RefreshItemsAvailabilityCache();
    std::vector<std::string> ids;
    for (const auto& [id, card] : available) ids.push_back(id);
    EXPECT_EQ(ids, cached) << now;
    EXPECT_EQ(config.IsCardAvailable("now"), isNow) << now;
    EXPECT_EQ(config.IsCardAvailable("soon"), isSoon) << now;
  }
  // 12.5 and 37.5 are exact ties and go to the even neighbour, 12 and 38. A multiplier of 1 is no
  // buff, and an infinite one is capped.
  EXPECT_EQ(config.TryGetSkinHpBuffInPercentage("a"), 12);
  EXPECT_EQ(config.TryGetSkinHpBuffInPercentage("b"), 38);
  EXPECT_EQ(config.TryGetSkinHpBuffInPercentage("c"), std::nullopt);
  EXPECT_EQ(config.TryGetSkinHpBuffInPercentage("d"), std::numeric_limits<int>::max());

  // A copy starts with an empty cache, and the cache takes no part in comparison.
  auto copy = config;
  EXPECT_TRUE(copy.GetAvailableCards().empty());
  EXPECT_TRUE(copy == config);
}

TEST(ConfigTest, FindsByHash) {
  const auto config = FromJson<Config>(R"({"profileAvatars": {"1": {"id": "a"}, "2": {"id": "abc"}}})");
  EXPECT_EQ(TryGetByHashcode(config.profileAvatars, 1099313834)->id, "abc");
  // A hash that no entry has gives null.
  EXPECT_EQ(TryGetByHashcode(config.profileAvatars, 0), nullptr);
}

}  // namespace
}  // namespace protomodel::config
