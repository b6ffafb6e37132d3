// The interface of static and dynamic offers.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "protomodel/common/triggers.proto.h"
#include "protomodel/shop/offers.proto.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}

namespace protomodel::shop {

// A forward declaration is enough here, because naming std::optional<Offer> as a return type
// doesn't need the whole type. Code that implements or calls GenerateOffer has to include offer.h.
struct Offer;

// Lets code work with an offer's configuration without knowing whether its product and rewards are
// fixed or computed. GenerateOffer hands the object itself to Offer::Begin, which reads the id and
// the conditions through this interface, so both kinds start their offers by the same rules.
struct IOfferConfig {
  virtual ~IOfferConfig() = default;

  virtual const String& Id() const = 0;

  // When the offer comes, and for whom.
  virtual common::TriggerType Trigger() const = 0;
  virtual const Part<common::TriggerParameters>& TriggerParams() const = 0;
  virtual common::TriggerType TriggerSecondary() const = 0;
  virtual const Part<common::TriggerParameters>& TriggerSecondaryParams() const = 0;
  // Offer::Begin takes the end of an offer from the lifeTime window in here when the offer's own
  // lifetime is -1. It reads the part through OrEmpty, so conditions that are left out count as
  // having no window.
  virtual const Part<common::ConditionsConfig>& Conditions() const = 0;
  virtual const std::vector<common::ClientPlatform>& Platforms() const = 0;  // empty: all
  virtual bool Repeatable() const = 0;
  virtual int Quantity() const = 0;
  virtual const String& Family() const = 0;
  virtual const std::vector<String>& ExceptingOfferIds() const = 0;
  virtual const std::vector<String>& BlockedByActiveOffers() const = 0;
  virtual int Slot() const = 0;
  virtual std::int64_t SlotCooldown() const = 0;
  virtual std::int64_t OfferCooldown() const = 0;

  // How it is shown and reported.
  virtual int Priority() const = 0;
  virtual const String& Title() const = 0;
  virtual const String& SubTitle() const = 0;
  virtual const String& BannerTitle() const = 0;
  virtual const String& Back() const = 0;
  virtual const String& BannerBack() const = 0;
  virtual OfferVisualization Visualization() const = 0;
  // The type carries its namespace because the method of the same name hides it inside the struct.
  virtual shop::PopupVisual PopupVisual() const = 0;
  virtual const String& AnalyticsOfferType() const = 0;
  // Returned by value, unlike the texts above, since an implementation may have to make up an
  // empty one.
  virtual std::string AnalyticsPurchaseId() const = 0;
  virtual std::optional<std::string> SubOfferId() const = 0;  // nullopt for offers without sub-offers

  // The offer's weight for this player.
  virtual double GetWeight(const player::Profile& profile, const config::Config& config) const = 0;
  // Empty when no product fits: a fixed offer without a known sub-offer, or a player whose
  // spending lies in none of the brackets.
  virtual std::string GetProductId(const player::Profile& profile, const config::Config& config) const = 0;
  // Nullopt, with an error in the log, when the configuration is broken.
  virtual std::optional<Offer> GenerateOffer(const player::Profile& profile, const config::Config& config,
                                             std::int64_t now, std::string_view assetarioGroup) const = 0;
};

// Answers with the fields that both kinds of offers have.
template <class Fields>
struct OfferConfigBase : Fields, IOfferConfig {
  // Fields is a template parameter, so its members are found only through this->. The getters are
  // final: a kind of offer that needs another answer must have the getter moved out of here, as
  // with Platforms and PopupVisual. The references point into this object and last no longer than
  // it does.
  const String& Id() const final { return this->id; }
  common::TriggerType Trigger() const final { return this->trigger; }
  const Part<common::TriggerParameters>& TriggerParams() const final { return this->triggerParams; }
  common::TriggerType TriggerSecondary() const final { return this->triggerSecondary; }
  const Part<common::TriggerParameters>& TriggerSecondaryParams() const final { return this->triggerSecondaryParams; }
  const Part<common::ConditionsConfig>& Conditions() const final { return this->conditions; }
  bool Repeatable() const final { return this->repeatable; }
  int Quantity() const final { return this->quantity; }
  const String& Family() const final { return this->family; }
  const std::vector<String>& ExceptingOfferIds() const final { return this->exceptingOfferIds; }
  int Slot() const final { return this->slot; }
  std::int64_t SlotCooldown() const final { return this->slotCooldown; }
  std::int64_t OfferCooldown() const final { return this->offerCooldown; }
  int Priority() const final { return this->priority; }
  const String& Title() const final { return this->title; }
  const String& SubTitle() const final { return this->subTitle; }
  const String& BannerTitle() const final { return this->bannerTitle; }
  const String& Back() const final { return this->back; }
  const String& BannerBack() const final { return this->bannerBack; }
  OfferVisualization Visualization() const final { return this->visualization; }
  const String& AnalyticsOfferType() const final { return this->analyticsOfferType; }
};

}  // namespace protomodel::shop
