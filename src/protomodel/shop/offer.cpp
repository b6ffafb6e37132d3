/*
 * Starts offers and tells how much of their time is left. Begin stamps the id, the start and the
 * lifetime, and the configuration that called it adds the goods afterwards. HasEnded goes by the
 * time it is given, while IsActive and TimeRemaining ask the synchronized clock. Times are in
 * milliseconds.
 */
#include "protomodel/shop/offer.h"

#include <limits>

#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "platform/core/errors.h"
#include "protomodel/clock.h"
#include "protomodel/common/triggers.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/i_offer_config.h"

namespace protomodel::shop {
namespace {

const game::LoggerOf<Offer> s_log;

}  // namespace

std::optional<Offer> Offer::Begin(const IOfferConfig& config, std::int64_t lifeTime, std::int64_t now,
                                  std::string_view assetarioGroup) {
  if (lifeTime == -1) {
    const auto& window = config.Conditions().OrEmpty().lifeTime;
    if (!window) {
      s_log.Error("Offer {0} has neither a lifetime nor an end", config.Id());
      return std::nullopt;
    }
    // An endTime of 1'500 with now at 1'000 leaves 500. An endTime of -1 means no end: InCalendar
    // brings the largest number down to 253'402'300'800'000, so the lifetime is finite and no
    // longer -1.
    lifeTime = InCalendar(window->endTime == -1 ? std::numeric_limits<std::int64_t>::max() : window->endTime) - now;
  }
  Offer offer;
  offer.id = config.Id();
  offer.startTime = now;
  offer.lifetime = lifeTime;
  offer.assetarioGroup = assetarioGroup;
  return offer;
}

OfferVisualization Offer::GetOfferWindowType(const config::Config& config) const {
  const auto offerConfig = config.GetOfferConfig(id);
  if (!offerConfig) throw game::MissingReferenceException("The configuration has no offer " + id);
  return offerConfig->Visualization();
}

bool Offer::HasEnded(std::int64_t now) const { return lifetime != -1 && EndOf(startTime, lifetime) <= now; }

// A start of 1'000 with a lifetime of -1 puts the end at 999, so no countdown runs although
// HasEnded calls the offer open.
bool Offer::IsActive() const { return EndOf(startTime, lifetime) > SynchronizedNow(); }

game::TimeSpan Offer::TimeRemaining() const {
  return std::chrono::milliseconds(EndOf(startTime, lifetime) - SynchronizedNow());
}

}  // namespace protomodel::shop
