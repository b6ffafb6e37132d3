/*
 * Connects the events of the ad services to analytics and the log. Impressions of the ads manager
 * become one analytics event each. For offline ads, a feature flag decides at initialization
 * whether to subscribe at all, and the service's own report of its start then decides whether it
 * stays enabled. Work that could disturb the service is put off to a later turn of the main
 * thread.
 */
#include "services/ads/ads_listeners.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "platform/core/main_thread.h"
#include "platform/core/text.h"
#include "services/ads/ad_ports.h"
#include "telemetry/analytics/app_sdk.h"
#include "telemetry/analytics/zell_analytics.h"

namespace game {
namespace {

const LoggerOf<OfflineAdsListener> s_log;

// The service raises its events within its own work, which a failure here mustn't reach.
void ProcessLater(std::function<void()> work, std::string failure) {
  // The work runs after the event has returned, so it must own what it uses: references to the
  // event's arguments are no longer good by then.
  PostToMainThread([work = std::move(work), failure = std::move(failure)] {
    try {
      work();
    } catch (...) {
      s_log.Error(std::current_exception(), "Offline ads listener failed to process {0}", failure);
    }
  });
}

}  // namespace

void AdsImpressionsListener::Initialize() {
  _adsManager->ImpressionDataReady.Subscribe(this, &AdsImpressionsListener::OnImpression);
}

void AdsImpressionsListener::OnImpression(const ImpressionData& data) {
  _appSdk->LogEvent("ad_impression",
                    AnalyticsProperties()
                        .Add("ad_platform", "ironSource")
                        .Add("ad_source", data.AdNetwork)
                        .Add("ad_unit_name", data.InstanceName)
                        .Add("ad_format", data.MediationAdUnitName)
                        .Add("currency", "USD")
                        .Add("value", data.Revenue ? std::optional(Format("{0}", *data.Revenue)) : std::nullopt));
}

void OfflineAdsListener::Initialize() {
  const bool isEnabled = _featureFlags->IsActive(FeatureNames::featureOfflineAdsEnabled);
  s_log.Information(isEnabled ? "Offline ads start listener initialization" : "Offline ads feature flag disabled");
  if (isEnabled) {
    const auto logAs = [](const char* text) {
      // Keeps only the pointer, and the handler outlives this call, so the text must be a literal.
      return [text](const std::string& value) { s_log.Information(text, value); };
    };
    auto& ads = *_offlineAds;
    ads.StartCompleted.Subscribe(this, &OfflineAdsListener::OnStartCompleted);
    // Handlers without an owner are kept through their subscriptions, which the listener holds as
    // a member.
    _subscriptions.push_back(ads.ShowImpression.Subscribe([](const std::string& id) {
      ProcessLater([id] { ZellAnalytics::ShowOffer(id, "Playgap"); }, "show impression");
    }));
    _subscriptions.push_back(ads.ShowCompleted.Subscribe([] { s_log.Information("Offline ads show completed"); }));
    _subscriptions.push_back(ads.ShowFailed.Subscribe(logAs("Offline ads show fail. Error: '{0}'")));
    _subscriptions.push_back(ads.UserEarnedReward.Subscribe(logAs("Offline ads user earned reward {0}")));
    _subscriptions.push_back(ads.PlaybackPeriod.Subscribe(logAs("Offline ads playback event. Period: '{0}'")));
    _subscriptions.push_back(ads.UserPurchasedProducts.Subscribe([](const std::vector<std::string>& products) {
      // Joined at once, while the list is still there, since both the work and its failure text
      // need the result later.
      const auto ids = Join(products, ", ");
      ProcessLater([ids] { s_log.Information("Offline ads user purchase products: {0}", ids); },
                   "user purchase products: " + ids);
    }));
  }
  // Comes after the subscriptions, so that an event raised from within this call finds its
  // handler. It also runs when the flag is off, to tell the service so.
  _offlineAds->SetIntegrationEnabled(isEnabled);
}

bool OfflineAdsListener::HasAds() const {
  // The flag is read anew at each call, so turning it off hides the ads even after a good start.
  return _isInitialized && _featureFlags->IsActive(FeatureNames::featureOfflineAdsEnabled);
}

void OfflineAdsListener::OnStartCompleted(const std::string& error) {
  // An empty text means success. After a failed start the integration is switched off again.
  _isInitialized = error.empty();
  _offlineAds->SetIntegrationEnabled(_isInitialized);
  s_log.Information("Offline ads initialization complete. {0}", _isInitialized ? "" : "Error: '" + error + "'");
}

}  // namespace game
