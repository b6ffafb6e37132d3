#pragma once

#include <memory>
#include <string>
#include <vector>

#include "services/ads/ad_ports.h"
#include "services/ads/ads_manager.h"

namespace game {

class AdsImpressionsListener;
class IConsentForm;
class IFeatureFlags;
class OfflineAdsListener;
class Resolver;
class ServerSettings;

// The ads of phones. Keeps one rewarded ad and one interstitial loaded, and tries again a minute after each failure.
class AdsMediationManager final : public Implements<IAdsManager, IViewedAdsProvider, IDisposable> {
 public:
  AdsMediationManager(std::shared_ptr<IAdMediation> mediation, std::shared_ptr<IAdConsent> consent,
                      std::shared_ptr<IConsentForm> consentForm, std::shared_ptr<OfflineAdsListener> offlineAds,
                      std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<ServerSettings> settings);

  void Initialize() override;
  bool IsAdAvailable(AdsType adType) override;
  Task<bool> Show(WatchAdParams watchAdParams) override;
  void Dispose() override;

 private:
  enum class State : std::uint8_t { NotStarted, Starting, Disabled, Ready };

  // The rewarded show that is under way, or the last one.
  struct AdsShowData {
    std::string placementId;
    bool finished = true;
    bool result = false;
    std::string errorHappen;  // why the ad counts as watched although something went wrong
    double revenue = 0;
  };

  void StartSdk();
  void OnStarted();
  void OnStartFailed(const AdError& error);
  void ListenToRewardedAd();
  void ListenToInterstitial();
  void OnRewarded(const ImpressionData& ad, const AdReward& reward);
  Task<> RetryLater(std::function<void()> action);
  bool ShowInterstitial(const std::string& placementId);
  Task<bool> ShowRewardedVideo(WatchAdParams params);
  Task<> PlayRewardedAd(std::string placementId);

  template <class... Arguments, class Handler>
  void On(Event<Arguments...>& event, Handler handler) {
    _subscriptions.push_back(event.Subscribe(std::move(handler)));
  }

  const std::shared_ptr<IAdMediation> _mediation;
  const std::shared_ptr<IAdConsent> _consent;
  const std::shared_ptr<IConsentForm> _consentForm;
  const std::shared_ptr<OfflineAdsListener> _offlineAds;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<ServerSettings> _settings;
  State _state = State::NotStarted;
  std::shared_ptr<IAdUnit> _rewardedAd;
  std::shared_ptr<IAdUnit> _interstitialAd;
  AdsShowData _showData;
  int _watchFailCounter = 0;  // rewarded ads that failed to display since the last one that was watched
  std::vector<Subscription> _subscriptions;
  CancellationTokenSource _end;
};

// The services of a platform with ads. The caller registers the ports.
void RegisterVideoAds(ContainerBuilder& builder);
// Starts whichever ad services are registered.
void StartVideoAds(Resolver& services);

}  // namespace game
