/*
 * Builds what the draw screen shows: the progress towards the guaranteed and the featured units,
 * the rewards with their chances and amounts, and the purchase buttons. The configuration supplies
 * the rules of a draw, and the player's event supplies the counts and the chosen unit.
 * FeaturedItems decides which units are featured, both for the list on the screen and for
 * StandardChance, so a change there affects the two together.
 */
#include "features/events/draw/draw_model.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "meta/items/item_parser.h"
#include "protomodel/events/draw.proto.h"
#include "services/ads/ads_manager.h"
#include "ui/items/item_facts.h"
#include "ui/visual/item_looks.h"

namespace game::events {
namespace {

using protomodel::cards::Rarity;
using protomodel::events::DrawConfig;
using AmountsByLeague = decltype(DrawConfig::rareRewardAmounts);

const LoggerOf<DrawSubscreenModelCreator> s_log;

// A maximum below 1 means a fixed amount: 5 and 0 give "5", while 5 and 10 give "5 - 10". A league
// without an entry gives an empty text.
std::string AmountText(const AmountsByLeague& amounts, int league) {
  const auto& amount = amounts.Get(league);
  if (!amount) return "";
  return amount->maxAmount < 1 ? std::to_string(amount->minAmount)
                               : Format("{0} - {1}", amount->minAmount, amount->maxAmount);
}

std::string AmountOf(Rarity rarity, const DrawConfig& draw, int league) {
  if (rarity == Rarity::Rare) return AmountText(draw.rareRewardAmounts, league);
  return rarity == Rarity::Epic ? AmountText(draw.epicRewardAmounts, league) : "";
}

double ChanceOf(Rarity rarity, const DrawConfig& draw) {
  if (rarity == Rarity::Rare) return draw.rareDropChance;
  return rarity == Rarity::Epic ? draw.epicDropChance : 0;
}

// The item with its chance and amount, where its rarity has them.
std::shared_ptr<const IItem> WithChance(std::shared_ptr<Item> item, const DrawConfig& draw, const InGameEvent& event,
                                        const Config& config, int league) {
  const auto rarity = VisualConfigUtils::GetRarity(*item, config);
  // Rare and epic units show the chance and amount from the configuration. A legendary one has a
  // chance of 0 and shows mainIncrement + 1 as its amount, so an increment of 0 reads "1". Other
  // rarities are returned without a chance.
  switch (rarity) {
    case Rarity::Rare:
    case Rarity::Epic:
      return std::make_shared<ChanceItem>(ChanceOf(rarity, draw), AmountOf(rarity, draw, league), item);
    case Rarity::Legendary: return std::make_shared<ChanceItem>(0, std::to_string(event.mainIncrement + 1), item);
    default: return item;
  }
}

// Configured fake rewards replace the generated ones and are listed backwards. The chosen unit is
// inserted after the reversal so that it stays in front: fakes a, b, c with s chosen give s, c, b,
// a. If the chosen unit can't be parsed, the others are still returned.
Items FeaturedItems(const DrawConfig& draw, const InGameEvent& event, const Config& config) {
  const bool isFake = !draw.fakeFeaturedRewards.empty();
  auto items = isFake ? ItemParser::Parse(draw.fakeFeaturedRewards, config)
                      : ItemParser::Parse(event.generatedFeaturedItems, config);
  if (isFake) std::ranges::reverse(items);
  if (!event.selectedFeaturedItem.empty()) {
    if (auto selected = ItemParser::TryParseOneItem(event.selectedFeaturedItem, config))
      items.insert(items.begin(), std::move(selected));
    else
      s_log.Error("Failed to parse selected draw unit: {0}", event.selectedFeaturedItem);
  }
  return items;
}

RewardItems FeaturedRewards(const DrawConfig& draw, const InGameEvent& event, const Config& config,
                            const Profile& profile) {
  const auto league = profile.LeagueIdx(config);
  RewardItems rewards;
  for (auto& item : FeaturedItems(draw, event, config))
    rewards.push_back(draw.fakeFeaturedRewards.empty() ? WithChance(item, draw, event, config, league) : item);
  return rewards;
}

}  // namespace

// The share left for ordinary units once the main drop and the featured units have theirs; chances
// are fractions of 1. With a main chance of 0.1, two featured rares at 0.1 each and an epic at
// 0.3, it is 0.9 * 0.5 = 0.45. Should the featured chances add up to more than 1, the result is 0
// and not negative.
double StandardChance(const DrawConfig& draw, const InGameEvent& event, const Config& config) {
  double featured = 0;
  for (const auto& item : FeaturedItems(draw, event, config))
    featured += ChanceOf(VisualConfigUtils::GetRarity(*item, config), draw);
  return (1 - draw.mainDropChance) * std::max(1 - featured, 0.0);
}

bool DrawAdsFeature::IsEnabled() const {
  return _platform->IsMobile() && _featureFlags->IsActive(FeatureNames::featureDrawAds);
}

DrawSubscreenModelCreator::DrawSubscreenModelCreator(GetConfig getConfig, GetProfile getProfile,
                                                     std::shared_ptr<IAdsManager> adsManager,
                                                     std::shared_ptr<DrawAdsFeature> drawAdsFeature)
    : _getConfig(std::move(getConfig)),
      _getProfile(std::move(getProfile)),
      _adsManager(std::move(adsManager)),
      _drawAdsFeature(std::move(drawAdsFeature)) {}

// Only the id of the given event is used; the counts come from the event of that id in the current
// profile. Returns null if the draw isn't configured or the event is no longer active, so callers
// have to check. Configuration and profile must be loaded before the call.
std::shared_ptr<DrawSubscreenModel> DrawSubscreenModelCreator::Create(
    const EventPtr& inGameEvent, std::shared_ptr<const protomodel::events::InGameEventConfig> eventConfig) const {
  const auto config = _getConfig();
  const auto profile = _getProfile();
  const auto& draw = config->eventsCollection.OrEmpty().draws.Get(inGameEvent->id);
  if (!draw) {
    s_log.Error("Failed to find draw config by id: {0}", inGameEvent->id);
    return nullptr;
  }
  const auto event = InGameEventUtils::TryFindActiveEventById(*profile, inGameEvent->id);
  if (!event) {
    s_log.Error("Failed to find draw event by id: {0}", inGameEvent->id);
    return nullptr;
  }

  auto model = std::make_shared<DrawSubscreenModel>();
  model->InGameEvent = event;
  model->InGameEventConfig = std::move(eventConfig);
  model->CurrencyId = draw->currencyId;
  model->HasSelectedFeaturedItem = !event->selectedFeaturedItem.empty();
  // The count is capped for display: 12 draws with 10 required show as 10 of 10.
  model->GuaranteedUnitsList = {.Attempt = std::min(event->drawCount, draw->guarantAttempts),
                                .RequiredAttempt = draw->guarantAttempts};
  for (auto& item : ItemParser::Parse(draw->guarantReward, *config))
    model->GuaranteedUnitsList.Rewards.push_back(
        std::make_shared<ChanceItem>(ToDrawItem(std::move(item), *profile, *config, *draw, *event)));
  // The openings are counted on until a unit is chosen, which then comes with the next one.
  model->FeaturedUnitsList = {.Attempt = std::min(event->progress, draw->featuredAttempts),
                              .RequiredAttempt = draw->featuredAttempts,
                              .Rewards = FeaturedRewards(*draw, *event, *config, *profile)};
  return model;
}

// An id without a draw is read as an empty configuration, not as an error.
std::vector<PurchaseButtonModel> DrawSubscreenModelCreator::CreateButtons(const std::string& eventId) const {
  using enum PurchaseButtonModel::AdsState;
  const auto config = _getConfig();
  const auto profile = _getProfile();
  const auto& draw = config->eventsCollection.OrEmpty().draws.Get(eventId).OrEmpty();
  // A cooldown takes precedence, even when an ad is ready to be shown.
  const auto adsState = profile->GetAdCooldown(eventId) > TimeSpan::zero()   ? OnCooldown
                        : _adsManager->IsAdAvailable(AdsType::RewardedVideo) ? Available
                                                                             : NoAdsAvailable;
  // Sorted in a copy, because the configuration is shared and must keep its order.
  auto options = draw.openAtOnceOptions;
  std::ranges::sort(options);
  std::vector<PurchaseButtonModel> buttons;
  for (const int multiplier : options) {
    // Widened before multiplying, so that a large multiplier can't overflow int.
    const auto price = std::int64_t{multiplier} * draw.priceAmount;
    // An ad can stand in for a single opening only, so the buttons for several offer just the
    // purchase.
    const bool hasAds = _drawAdsFeature->IsEnabled() && multiplier == 1 && draw.adsSlot;
    buttons.push_back(
        {multiplier, price, hasAds ? adsState : OnlyPurchase, profile->IsEnoughCurrency(draw.currencyId, price)});
  }
  return buttons;
}

}  // namespace game::events
