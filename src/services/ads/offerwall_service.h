/*
 * Offers the offerwall port to the game as a service whose readiness rests on one string,
 * _placement. Initialize fills it at the very end, and requests and shows are turned away before
 * that.
 */
#pragma once

#include <memory>
#include <string>

#include "services/ads/ads_manager.h"

namespace game {

class IAdConsent;
class IFeatureFlags;
class IOfferwall;
class ServerSettings;

class OfferwallService final : public Implements<IOfferwallService> {
 public:
  OfferwallService(std::shared_ptr<IOfferwall> offerwall, std::shared_ptr<IAdConsent> consent,
                   std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<ServerSettings> settings)
      : _offerwall(std::move(offerwall)),
        _consent(std::move(consent)),
        _featureFlags(std::move(featureFlags)),
        _settings(std::move(settings)) {}

  bool IsReady() const override { return !_placement.empty(); }
  Task<> Initialize(CancellationToken token) override;
  void RequestOfferwall() override;
  Task<> ShowOfferwall(CancellationToken token) override;

 private:
  const std::shared_ptr<IOfferwall> _offerwall;
  const std::shared_ptr<IAdConsent> _consent;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<ServerSettings> _settings;
  std::string _placement;  // empty until the service is connected
  // Belongs to the service and not to a single show, so the window is reported once in its
  // lifetime.
  bool _isAnalyticsSent = false;
  // Held here so that the notices go on being logged after Initialize has returned.
  Subscription _notices;
};

}  // namespace game
