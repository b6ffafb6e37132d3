// The model of a draw's page, as the player's profile has it now.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "features/events/window/event_page.h"
#include "features/events/window/rewards_list_view.h"
#include "protomodel/common/common.proto.h"

namespace game {
class IAdsManager;
class IFeatureFlags;
class IPlatformUtils;
}  // namespace game

namespace protomodel::events {
struct DrawConfig;
}

namespace game::events {

// One way to pay: for so many openings at once.
struct PurchaseButtonModel {
  enum class AdsState : std::uint8_t {
    OnlyPurchase,
    NoAdsAvailable,  // an ad could pay, but none is loaded
    OnCooldown,
    Available,
  };

  int Multiplier = 1;
  std::int64_t Price = 0;
  AdsState State{};
  bool IsEnoughCurrency = false;

  bool operator==(const PurchaseButtonModel&) const = default;
};

// Rewards, and how many openings have been made of those that they take.
struct GuaranteedUnitsListModel {
  int Attempt = 0;
  int RequiredAttempt = 1;
  RewardItems Rewards;
};

struct DrawSubscreenModel final : EventWindowSubScreenModelBase {
  GuaranteedUnitsListModel GuaranteedUnitsList;
  GuaranteedUnitsListModel FeaturedUnitsList;
  bool HasSelectedFeaturedItem = false;
  protomodel::common::CurrencyId CurrencyId{};
};

// The chance that an opening brings the standard reward: neither the main one nor anything featured.
double StandardChance(const protomodel::events::DrawConfig& draw, const InGameEvent& event, const Config& config);

class DrawAdsFeature final : public Object {
 public:
  DrawAdsFeature(std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<IPlatformUtils> platform)
      : _featureFlags(std::move(featureFlags)), _platform(std::move(platform)) {}
  bool IsEnabled() const;  // never on a desktop, which has no ads

 private:
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<IPlatformUtils> _platform;
};

class DrawSubscreenModelCreator final : public Object {
 public:
  DrawSubscreenModelCreator(GetConfig getConfig, GetProfile getProfile, std::shared_ptr<IAdsManager> adsManager,
                            std::shared_ptr<DrawAdsFeature> drawAdsFeature);

  // Null, with an error in the log, when the draw isn't configured or doesn't run.
  std::shared_ptr<DrawSubscreenModel> Create(
      const EventPtr& inGameEvent, std::shared_ptr<const protomodel::events::InGameEventConfig> eventConfig) const;
  // These change with the player's purse, the ads and the time.
  std::vector<PurchaseButtonModel> CreateButtons(const std::string& eventId) const;

 private:
  const GetConfig _getConfig;
  const GetProfile _getProfile;
  const std::shared_ptr<IAdsManager> _adsManager;
  const std::shared_ptr<DrawAdsFeature> _drawAdsFeature;
};

}  // namespace game::events
