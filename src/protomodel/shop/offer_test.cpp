/*
 * Checks how offers keep time and what the two kinds of configuration generate. The tests read
 * small configurations from JSON, generate offers for a profile and compare them with tables of
 * expected values. The time test sets a fake clock instead, since the methods it checks take no
 * time as an argument. For dynamic offers the rating and the money spent are varied, as these pick
 * the prices, the weight and the product.
 */
#include "protomodel/shop/offer.h"

#include <gtest/gtest.h>

#include "framework/testing/fake_clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "protomodel/shop/dynamic_offer_config.h"
#include "protomodel/shop/offer_config.h"

namespace protomodel::shop {
namespace {

TEST(OfferTest, LastsByTheSynchronizedClock) {
  // With a start of 1'000 and a lifetime of 100 the end is 1'100. At that very moment 0 remain and
  // the offer is no longer active. The last case shows that a lifetime of -1 counts as past here.
  const struct {
    std::int64_t lifetime, now, remaining;
  } cases[] = {{100, 999, 101}, {100, 1'099, 1}, {100, 1'100, 0}, {100, 1'200, -100}, {-1, 1'000, -1}};
  game::FakeClock clock;
  for (const auto& [lifetime, now, remaining] : cases) {
    Offer offer;
    offer.startTime = 1'000;
    offer.lifetime = lifetime;
    clock.synchronized = now;
    EXPECT_EQ(offer.IsActive(), remaining > 0) << lifetime << " " << now;
    EXPECT_EQ(offer.TimeRemaining(), std::chrono::milliseconds(remaining)) << lifetime << " " << now;
  }
}

TEST(OfferConfigTest, SellsTheFirstSubOffer) {
  // Slot 3 stands before slot 1 on purpose: the expected reward begins with the coins, so the
  // items aren't sorted by ascending slot number.
  const auto config = FromJson<config::Config>(R"({"subOffers": {"sub": {"productId": "product", "discount": 10,
    "bonus": 20, "slots": {"3": "Coins#100", "1": "Tokens#5"}}}})");
  // Offers are generated at 1'000, so an endTime of 1'500 leaves 500. The unknown sub-offer still
  // gives an offer, though an empty one; a missing composition, or a lifetime of -1 without
  // conditions, gives none.
  const struct {
    const char* offer;
    bool isGenerated;
    std::int64_t lifetime;
    const char *reward, *productId;
    int bonus;
  } cases[] = {
      {R"({"composition": ["sub", "x"], "lifeTime": 60})", true, 60, "Coins#100,Tokens#5", "product", 20},
      {R"({"composition": ["sub"], "lifeTime": -1, "conditions": {"lifeTime": {"endTime": 1500}}})", true, 500,
       "Coins#100,Tokens#5", "product", 20},
      {R"({"composition": ["sub"], "lifeTime": -1, "conditions": {"lifeTime": {"endTime": -1}}})", true,
       253'402'300'799'000, "Coins#100,Tokens#5", "product", 20},
      {R"({"composition": ["unknown"], "lifeTime": 60})", true, 60, "", "", 0},
      {R"({"lifeTime": 60})", false, 0, "", "", 0},
      {R"({"composition": ["sub"], "lifeTime": -1})", false, 0, "", "", 0},
  };
  for (const auto& [text, isGenerated, lifetime, reward, productId, bonus] : cases) {
    const auto offer = FromJson<OfferConfig>(text).GenerateOffer(player::Profile(), config, 1'000, "group");
    ASSERT_EQ(offer.has_value(), isGenerated) << text;
    // A refused offer has no fields to compare.
    if (!offer) continue;
    EXPECT_EQ(offer->lifetime, lifetime) << text;
    EXPECT_EQ(offer->reward, reward) << text;
    EXPECT_EQ(offer->productId, productId) << text;
    EXPECT_EQ(offer->bonusPercent, bonus) << text;
  }
}

TEST(DynamicOfferConfigTest, RewardsAreWorthThePrice) {
  // Prices depend on the league: a token costs 10 from league 0 and 20 from league 3. Tiger has no
  // price of its own and, being Epic, goes by shards_epic, or by mastery_epic with MP_ in front;
  // the general goes by shards_generals.
  const auto config = FromJson<config::Config>(R"({
    "leagues": [{"points": 10}, {"points": 100}, {"points": 200}, {"points": 300}],
    "products": {"five": {"id": "five", "price": 4.99}, "ten": {"id": "ten", "price": 10}},
    "cards": {"tiger": {"rarity": "Epic"}}, "generalCards": {"general": {}},
    "dynamicOffersEntityPrices": {
      "tokens": {"leaguePrice": {"0": 10, "3": 20}}, "Coins": {"leaguePrice": {"0": 1, "3": 1}},
      "shards_epic": {"leaguePrice": {"0": 50}}, "mastery_epic": {"leaguePrice": {"0": 25}},
      "shards_generals": {"leaguePrice": {"0": 100}}}})");
  // Two tokens and one coin cost 2 * 10 + 1 = 21, and 500 / 21 is about 23.8, which gives 48
  // tokens and 24 coins. Worth 1000, the tokens come to 95.2, pass the threshold of 50 and become
  // 100 in steps of 10, while the 47.6 coins stay below it and become 48.
  const std::string tokensAndCoins = R"("ltvBrackets": [{"productId": "five", "min": -1, "max": -1}],
    "rewardStepThreshold": 50, "rewardStep": 10, "dynamicReward": [
      {"id": "Tokens", "weight": 2, "costMultiplier": 1}, {"id": "Coins", "weight": 1, "costMultiplier": 1}])";
  // The threshold is far above the amounts, so they aren't brought to steps and show the plain
  // division: 500 at 50 for a shard is 10.
  const auto one = [](const char* id) {
    return R"("ltvBrackets": [{"productId": "five", "max": -1}], "rewardStepThreshold": 999999, "dynamicReward": [
      {"id": ")" +
           std::string(id) + R"(", "weight": 1, "costMultiplier": 1}])";
  };
  // A target bonus of 20 makes the goods worth 600, and rounding lifts them to 60 * 10 + 29 = 629.
  // That is 25.8 percent over 500, reported as 25 in steps of 5, unless bonusPercent sets the
  // figure itself. Fixed rewards are paid first: 100 coins leave 400, or 40 tokens, and 500 coins
  // leave nothing.
  const struct {
    std::string offer;
    int rating;
    const char* reward;
    int bonus, discount;
  } cases[] = {
      // 500 are 4.99 rounded up; the discount makes 1000 of them
      {R"("targetDiscountPercent": 50, "targetDiscountPercentStep": 5, )" + tokensAndCoins, 10, "Tokens#100,Coins#48",
       0, 50},
      {R"("targetBonusPercent": 20, "targetBonusPercentStep": 5, )" + tokensAndCoins, 10, "Tokens#60,Coins#29", 25, 0},
      {tokensAndCoins, 10, "Tokens#48,Coins#24", 0, 0},
      {tokensAndCoins, 0, "Tokens#48,Coins#24", 0, 0},    // below the first league
      {tokensAndCoins, 300, "Tokens#24,Coins#12", 0, 0},  // where tokens are dearer
      {R"("bonusPercent": 15, "targetBonusPercent": 20, "targetBonusPercentStep": 5, )" + tokensAndCoins, 10,
       "Tokens#60,Coins#29", 15, 0},
      {R"("fixedReward": [{"id": "Coins", "weight": 100, "costMultiplier": 1}, {"id": "Free"}], )" + one("Tokens"), 10,
       "Coins#100,Free#0,Tokens#40", 0, 0},
      {R"("fixedReward": [{"id": "Coins", "weight": 500, "costMultiplier": 1}], )" + one("Tokens"), 10, "Coins#500", 0,
       0},
      {one("Tiger"), 10, "Tiger#10", 0, 0},
      {one("MP_tiger"), 10, "MP_tiger#20", 0, 0},
      {one("general"), 10, "general#5", 0, 0},
      {R"("targetDiscountPercent": 50, "targetDiscountPercentStep": 5, )" + one("worthless"), 10, "", 0, 0},
      // equal entries keep their amounts, and 2.5 becomes 2
      {R"("ltvBrackets": [{"productId": "five", "max": -1}], "rewardStepThreshold": 99, "dynamicReward": [
         {"id": "Tokens", "weight": 1, "costMultiplier": 10}, {"id": "Tokens", "weight": 1, "costMultiplier": 10}])",
       10, "Tokens#2,Tokens#2", 0, 0},
      {R"("ltvBrackets": [{"productId": "unknown", "max": -1}], "fixedReward": [{"id": "Coins", "weight": 1}])", 10,
       "Coins#1", 0, 0},
  };
  for (const auto& [text, rating, reward, bonus, discount] : cases) {
    player::Profile profile;
    // The rating under key 1 is the one that decides the league.
    profile.rating[1] = rating;
    const auto offer = FromJson<DynamicOfferConfig>("{" + text + "}").GenerateOffer(profile, config, 0, "");
    EXPECT_EQ(offer->reward, reward) << text;
    EXPECT_EQ(offer->bonusPercent, bonus) << text;
    EXPECT_EQ(offer->discountPercent, discount) << text;
  }
}

TEST(DynamicOfferConfigTest, FollowsLeagueAndSpending) {
  const auto config =
      FromJson<config::Config>(R"({"leagues": [{"points": 1}, {"points": 2}, {"points": 3}, {"points": 4}]})");
  // The first bracket has neither bound and must match nobody, not even a player who has spent
  // nothing.
  auto offer = FromJson<DynamicOfferConfig>(R"({"weightList": [1, 2, 3], "ltvBrackets": [
    {"productId": "nobody"}, {"productId": "A", "min": -1, "max": 10}, {"productId": "B", "min": 10, "max": 20}]})");
  player::Profile profile;
  // Ratings 1 to 4 reach the four leagues. A rating of 0 counts as the first league, and the
  // fourth league takes the last of the three weights. The first pair is spelled out to give the
  // braces after it their type.
  for (const auto& [rating, weight] : {std::pair(0, 1), {1, 1}, {2, 2}, {3, 3}, {4, 3}}) {
    profile.rating[1] = rating;
    EXPECT_EQ(offer.GetWeight(profile, config), weight) << rating;
  }
  offer.weightList.clear();
  EXPECT_EQ(offer.GetWeight(profile, config), 0);
  // The lower bound belongs to a bracket and the upper one doesn't: 10 already buys B, and 20 is
  // outside both.
  for (const auto& [spent, productId] : {std::pair(0.0, "A"), {9.99, "A"}, {10.0, "B"}, {20.0, ""}}) {
    profile.gameInfo.Set().priceOfPurchases = spent;
    EXPECT_EQ(offer.GetProductId(profile, config), productId) << spent;
  }
}

}  // namespace
}  // namespace protomodel::shop
