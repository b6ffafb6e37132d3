/*
 * Turns the configuration of a dynamic offer into an offer for one player. What the player has
 * spent selects the product, and the product's price, raised by the wanted bonus or discount, sets
 * the worth that the rewards should reach. Fixed rewards count towards it first; the dynamic ones
 * share the rest in proportion to their weights, priced for the player's league. Amounts are
 * rounded, and the percentages are then worked out from the rounded amounts.
 */
#include "protomodel/shop/dynamic_offer_config.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "platform/core/enum_names.h"
#include "platform/core/text.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "protomodel/shop/shop.proto.h"

namespace protomodel::shop {
namespace {

using Rewards = std::vector<Part<DynamicOfferRewardConfig>>;

// The rewards' worth and its aim, in hundredths of the price's currency.
struct Cost {
  double target = 0;
  double base = 0;
};

struct Reward {
  std::string items;
  int bonusPercent = 0;
  int discountPercent = 0;
};

int ToInt(double value) {
  using Limits = std::numeric_limits<int>;
  // Clamped first, because converting a double beyond int's range is undefined. NaN passes through
  // clamp, so callers have to check for it before.
  return static_cast<int>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

// The nearest multiple of the step, halves to the even one; 0 for what isn't a number.
int RoundToStep(double value, int step) {
  // With a step of 5, 37 gives 7.4 steps and so 35, while 12.5 gives 2.5 steps and so 10. A step
  // of 0 makes the quotient infinite or NaN, and the result 0.
  const auto steps = std::nearbyint(value / step);
  return std::isfinite(steps) ? ToInt(static_cast<double>(step) * ToInt(steps)) : 0;
}

void AddItem(std::string& items, const String& id, int amount) {
  if (!items.empty()) items += ",";
  items += id + "#" + std::to_string(amount);
}

// Players below the first league count to it.
int LeagueOf(const player::Profile& profile, const config::Config& config) {
  return std::max(profile.LeagueIdx(config), 0);
}

template <class T>
const Part<T>* FindIgnoringCase(const Map<std::string, Part<T>>& entries, std::string_view id) {
  // Looks at one entry after another until the key matches. The result points into the map and is
  // valid only as long as the entry is.
  const auto found =
      std::ranges::find_if(entries, [&](const auto& entry) { return game::EqualIgnoringCase(entry.first, id); });
  return found == entries.end() ? nullptr : &found->second;
}

double GetEntityPrice(std::string_view entityPriceId, int league, const config::Config& config) {
  return config.dynamicOffersEntityPrices.Get(entityPriceId).OrEmpty().leaguePrice.Get(league);
}

double GetCardPrice(const char* prefix, cards::Rarity rarity, int league, const config::Config& config) {
  return GetEntityPrice(prefix + game::ToLower(game::ToString(rarity)), league, config);
}

// The worth of one unit.
double GetItemCost(std::string_view itemId, int league, const config::Config& config) {
  constexpr std::string_view kMastery = "mp_";
  // The order matters: a price listed for the item itself wins over the one for its card's rarity.
  // An item that matches nothing is worth 0 and adds nothing to the sum.
  if (const auto* price = FindIgnoringCase(config.dynamicOffersEntityPrices, itemId))
    return (*price)->leaguePrice.Get(league);
  if (const auto* card = FindIgnoringCase(config.cards, itemId))
    return GetCardPrice("shards_", (*card)->rarity, league, config);
  if (FindIgnoringCase(config.generalCards, itemId))
    return GetCardPrice("shards_", cards::Rarity::Generals, league, config);
  if (game::EqualIgnoringCase(itemId.substr(0, kMastery.size()), kMastery))
    if (const auto* card = FindIgnoringCase(config.cards, itemId.substr(kMastery.size())))
      return GetCardPrice("mastery_", (*card)->rarity, league, config);
  return 0;
}

// For fixed rewards the weight is the amount, so this is their real worth. For dynamic ones it is
// the worth at a factor of 1, by which GetDynamicReward divides.
double RewardsCost(const Rewards& rewards, int league, const config::Config& config) {
  double cost = 0;
  for (const auto& reward : rewards)
    cost += reward->costMultiplier * (GetItemCost(reward->id, league, config) * reward->weight);
  return cost;
}

Cost GetTargetCost(const DynamicOfferConfig& offer, std::string_view productId, const config::Config& config) {
  const auto& product = config.products.Get(productId);
  if (!product) return {};
  // A price of 4.99 counts as 500. A bonus of 50 percent aims at 750, a discount of 50 percent at
  // 1000. The bonus wins when both are set, and discounts above 99 use a fixed factor, so that 100
  // doesn't divide by zero.
  const auto base = std::ceil(product->price) * 100;
  const double bonus = offer.targetBonusPercent;
  const double discount = offer.targetDiscountPercent;
  if (bonus >= 1) return {base * (1 + bonus / 100), base};
  if (discount < 1) return {base, base};
  if (discount > 99) return {base * 1000, base};
  return {base * (1 / (1 - discount / 100)), base};
}

int RewardAmount(const DynamicOfferConfig& offer, double weight, double factor) {
  const auto amount = std::nearbyint(weight * factor);
  // The factor is infinite when the dynamic rewards have no worth; no amount comes of it then.
  if (!std::isfinite(amount)) return 0;
  // Small amounts stay exact: with a threshold of 10 and a step of 5, 8 remains 8 and 23 becomes
  // 25.
  return amount <= offer.rewardStepThreshold ? ToInt(amount) : RoundToStep(amount, offer.rewardStep);
}

Reward GetDynamicReward(const DynamicOfferConfig& offer, int league, std::string_view productId,
                        const config::Config& config) {
  const auto cost = GetTargetCost(offer, productId, config);
  const auto fixedCost = RewardsCost(offer.fixedReward, league, config);
  // Without a product or a price the target is 0, and fixed rewards may use it up alone. Both
  // percentages stay 0 then too. Past this line the base isn't 0, so it can be divided by.
  if (cost.target == 0 || cost.target - fixedCost <= 0) return {};
  const auto factor = (cost.target - fixedCost) / RewardsCost(offer.dynamicReward, league, config);

  Reward result;
  // Added up again from the rounded amounts, because rounding and dropped rewards move the worth
  // away from the target.
  auto value = fixedCost;
  for (const auto& reward : offer.dynamicReward) {
    const auto amount = RewardAmount(offer, reward->weight, factor);
    if (amount < 1) continue;
    AddItem(result.items, reward->id, amount);
    value += reward->costMultiplier * (GetItemCost(reward->id, league, config) * amount);
  }
  // A base of 500 and a value of 740 make 48 percent, which a step of 5 turns into 50.
  if (offer.targetBonusPercent >= 1)
    result.bonusPercent = RoundToStep((value - cost.base) / cost.base * 100, offer.targetBonusPercentStep);
  // If every reward was dropped and the value is 0, the quotient is infinite and RoundToStep
  // returns 0.
  if (offer.targetDiscountPercent >= 1)
    result.discountPercent = RoundToStep((1 - cost.base / value) * 100, offer.targetDiscountPercentStep);
  return result;
}

std::string GetFixedReward(const DynamicOfferConfig& offer) {
  std::string items;
  for (const auto& reward : offer.fixedReward) AddItem(items, reward->id, reward->weight);
  return items;
}

}  // namespace

const std::vector<common::ClientPlatform>& DynamicOfferConfig::Platforms() const {
  static const std::vector<common::ClientPlatform> s_all;
  return s_all;
}

const std::vector<String>& DynamicOfferConfig::BlockedByActiveOffers() const {
  static const std::vector<String> s_none;
  return s_none;
}

double DynamicOfferConfig::GetWeight(const player::Profile& profile, const config::Config& config) const {
  if (weightList.empty()) return 0;
  // The last weight serves all leagues beyond the list: with three weights, league 5 takes index
  // 2. LeagueOf is never negative, so the cast can't wrap.
  return weightList[std::min(static_cast<std::size_t>(LeagueOf(profile, config)), weightList.size() - 1)];
}

std::string DynamicOfferConfig::GetProductId(const player::Profile& profile, const config::Config&) const {
  const auto spent = profile.gameInfo.OrEmpty().priceOfPurchases;
  for (const auto& bracket : ltvBrackets) {
    // A negative bound leaves its side open. The minimum belongs to the bracket and the maximum
    // doesn't: with brackets 0 to 10 and 10 to 50, a player who spent 10 gets the second. The
    // first match in the list wins.
    const bool isAboveMin = !(bracket->min >= 0) || spent >= bracket->min;
    const bool isBelowMax = !(bracket->max >= 0) || spent < bracket->max;
    if (isAboveMin && isBelowMax) return bracket->productId;
  }
  return {};
}

std::optional<Offer> DynamicOfferConfig::GenerateOffer(const player::Profile& profile, const config::Config& config,
                                                       std::int64_t now, std::string_view assetarioGroup) const {
  auto offer = Offer::Begin(*this, lifeTime, now, assetarioGroup);
  if (!offer) return std::nullopt;

  // Has to be set before the dynamic reward is computed, which takes its target from this
  // product's price.
  offer->productId = GetProductId(profile, config);
  const auto dynamic = GetDynamicReward(*this, LeagueOf(profile, config), offer->productId, config);
  const auto fixed = GetFixedReward(*this);
  // The comma stands only between two lists that both have items.
  offer->reward = fixed + (fixed.empty() || dynamic.items.empty() ? "" : ",") + dynamic.items;
  // A percentage set in the configuration replaces the computed one; 0 counts as not set.
  offer->bonusPercent = bonusPercent != 0 ? bonusPercent : dynamic.bonusPercent;
  offer->discountPercent = discountPercent != 0 ? discountPercent : dynamic.discountPercent;
  return offer;
}

}  // namespace protomodel::shop
