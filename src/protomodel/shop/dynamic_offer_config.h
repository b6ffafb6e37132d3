// An offer that is computed for each player.
#pragma once

#include "protomodel/shop/i_offer_config.h"

namespace protomodel::shop {

// The product follows from what the player has spent so far. The rewards are scaled so that they are worth its price
// and the bonus on top. The backend keeps the result: every device must compute the same to the last digit.
struct DynamicOfferConfig final : OfferConfigBase<DynamicOfferConfigFields> {
  const std::vector<common::ClientPlatform>& Platforms() const override;
  const std::vector<String>& BlockedByActiveOffers() const override;
  shop::PopupVisual PopupVisual() const override { return shop::PopupVisual::Empty; }
  std::string AnalyticsPurchaseId() const override { return id; }
  std::optional<std::string> SubOfferId() const override { return std::nullopt; }

  double GetWeight(const player::Profile& profile, const config::Config& config) const override;
  std::string GetProductId(const player::Profile& profile, const config::Config& config) const override;
  std::optional<Offer> GenerateOffer(const player::Profile& profile, const config::Config& config, std::int64_t now,
                                     std::string_view assetarioGroup) const override;
};

}  // namespace protomodel::shop
