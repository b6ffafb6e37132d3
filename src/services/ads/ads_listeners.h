// Listeners to the ad services, which report to analytics.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/core/object.h"
#include "platform/core/subscription.h"

namespace game {

class IAdsManager;
class IAppSdk;
class IFeatureFlags;
class IOfflineAds;
struct ImpressionData;

// Logs the revenue of each impression straight to the app-analytics service.
class AdsImpressionsListener final : public Object {
 public:
  AdsImpressionsListener(std::shared_ptr<IAdsManager> adsManager, std::shared_ptr<IAppSdk> appSdk)
      : _adsManager(std::move(adsManager)), _appSdk(std::move(appSdk)) {}

  void Initialize();

 private:
  void OnImpression(const ImpressionData& data);

  const std::shared_ptr<IAdsManager> _adsManager;
  const std::shared_ptr<IAppSdk> _appSdk;
};

class OfflineAdsListener final : public Object {
 public:
  OfflineAdsListener(std::shared_ptr<IOfflineAds> offlineAds, std::shared_ptr<IFeatureFlags> featureFlags)
      : _offlineAds(std::move(offlineAds)), _featureFlags(std::move(featureFlags)) {}

  void Initialize();
  bool HasAds() const;  // the feature is on and the service has started

 private:
  void OnStartCompleted(const std::string& error);

  const std::shared_ptr<IOfflineAds> _offlineAds;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  std::vector<Subscription> _subscriptions;
  bool _isInitialized = false;
};

}  // namespace game
