// An offer that is made to the player.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/core/date_time.h"
#include "protomodel/shop/offers.proto.h"

namespace protomodel::config {
struct Config;
}

namespace protomodel::shop {

struct IOfferConfig;

struct Offer final : OfferFields {
  // An offer without goods yet. A lifetime of -1 lasts as long as the conditions say, which may be for ever; where they
  // say nothing there is no offer.
  static std::optional<Offer> Begin(const IOfferConfig& config, std::int64_t lifeTime, std::int64_t now,
                                    std::string_view assetarioGroup);

  // Raises an error when the configuration doesn't know the offer any more.
  OfferVisualization GetOfferWindowType(const config::Config& config) const;

  // Whether it can still be bought. Some offers have a lifetime of -1 and no end.
  bool HasEnded(std::int64_t now) const;

  // Whether a countdown runs.
  bool IsActive() const;
  game::TimeSpan TimeRemaining() const;  // negative once the offer has ended
};

}  // namespace protomodel::shop
