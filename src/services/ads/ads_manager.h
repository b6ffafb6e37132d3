// The one gateway to video ads:
//
//   if (_ads->IsAdAvailable(AdsType::RewardedVideo))
//     if (co_await _ads->Show({.placementId = ad.placementId, .adType = AdsType::RewardedVideo})) GiveReward();
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/tasks/task.h"
#include "protomodel/config/config.h"

namespace game {

class ContainerBuilder;

using protomodel::config::AdsType;

struct WatchAdParams {
  std::string placementId;
  AdsType adType = AdsType::RewardedVideo;
  std::string itemId;  // what the reward is for: a quest's or an event's id, or "OFFER|SUB_OFFER"
  std::vector<std::pair<std::string, std::string>> analyticParams;
};

// The mediation service's report about an ad that was shown.
struct ImpressionData {
  std::string Placement;
  std::string AdFormat;
  std::string AdNetwork;
  std::string InstanceName;
  std::string MediationAdUnitName;
  std::optional<double> Revenue;  // US dollars

  std::string ToString() const;  // for the log
};

class IAdsManager : public virtual Object {
 public:
  Event<const ImpressionData&> ImpressionDataReady;
  Event<bool> AvailabilityUpdated;  // a rewarded ad has been loaded, or has failed to load

  virtual void Initialize() = 0;
  virtual bool IsAdAvailable(AdsType adType) = 0;
  // Returns whether a rewarded ad counts as watched. An interstitial isn't waited for, and the result says whether it
  // was started.
  virtual Task<bool> Show(WatchAdParams watchAdParams) = 0;
};

// The number of rewarded ads that the player has watched, which the profile keeps.
class IViewedAdsProvider : public virtual Object {
 public:
  int ViewedAdsCount() const;
};

// A screen of another service where players earn currency. The backend sends what they have earned by mail.
class IOfferwallService : public virtual Object {
 public:
  virtual bool IsReady() const = 0;
  virtual Task<> Initialize(CancellationToken token) = 0;
  virtual void RequestOfferwall() = 0;
  virtual Task<> ShowOfferwall(CancellationToken token) = 0;
};

// The services of a platform without ads.
void RegisterNoVideoAds(ContainerBuilder& builder);

}  // namespace game
