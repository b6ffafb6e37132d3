/*
 * Turns a fixed offer's first sub-offer into an offer for the player. GenerateOffer lets
 * Offer::Begin settle the times, then copies the goods, the product and the percentages from the
 * sub-offer.
 */
#include "protomodel/shop/offer_config.h"

#include "framework/logging/log_manager.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/offer.h"

namespace protomodel::shop {
namespace {

const game::LoggerOf<OfferConfig> s_log;

}  // namespace

std::string OfferConfig::GetProductId(const player::Profile&, const config::Config& config) const {
  if (composition.empty()) return {};
  return config.subOffers.Get(composition.front()).OrEmpty().productId;
}

std::optional<Offer> OfferConfig::GenerateOffer(const player::Profile& profile, const config::Config& config,
                                                std::int64_t now, std::string_view assetarioGroup) const {
  // Checked before anything else, because front() on an empty list is undefined.
  if (composition.empty()) {
    s_log.Error("Offer {0} has no sub-offer", id);
    return std::nullopt;
  }
  auto offer = Offer::Begin(*this, lifeTime, now, assetarioGroup);
  // Begin has logged the reason already.
  if (!offer) return std::nullopt;

  // An unknown sub-offer reads as an empty one: the offer is still made, with no reward, no
  // product and a bonus of 0.
  const auto& subOffer = config.subOffers.Get(composition.front()).OrEmpty();
  std::string items;
  for (const auto& [slot, item] : subOffer.slots) items += "," + item;
  // Drops the comma in front of the first item. With no slots the text is empty, and erasing at 0
  // is still allowed.
  offer->reward = items.erase(0, 1);
  offer->productId = GetProductId(profile, config);
  offer->bonusPercent = subOffer.bonus;
  offer->discountPercent = subOffer.discount;
  return offer;
}

}  // namespace protomodel::shop
