// An offer that is the same for all players.
#pragma once

#include "protomodel/shop/i_offer_config.h"

namespace protomodel::shop {

// Sells the first sub-offer of its composition.
struct OfferConfig final : OfferConfigBase<OfferConfigFields> {
  const std::vector<common::ClientPlatform>& Platforms() const override { return platforms; }
  const std::vector<String>& BlockedByActiveOffers() const override { return blockedByActiveOffers; }
  shop::PopupVisual PopupVisual() const override { return popupVisual; }
  // The id of the sub-offer that is sold, not of the offer. The check keeps front() away from an
  // empty list.
  std::string AnalyticsPurchaseId() const override { return composition.empty() ? String() : composition.front(); }
  std::optional<std::string> SubOfferId() const override { return AnalyticsPurchaseId(); }

  // The weight is the same for each player, so neither argument is read.
  double GetWeight(const player::Profile&, const config::Config&) const override { return weight; }
  // The composition holds just ids, so the product has to be looked up in the configuration, by
  // the same first sub-offer that GenerateOffer sells.
  std::string GetProductId(const player::Profile& profile, const config::Config& config) const override;
  std::optional<Offer> GenerateOffer(const player::Profile& profile, const config::Config& config, std::int64_t now,
                                     std::string_view assetarioGroup) const override;
};

}  // namespace protomodel::shop
