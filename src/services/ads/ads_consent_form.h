#pragma once

#include <memory>
#include <optional>

#include "platform/tasks/task.h"

namespace game {

class IAdConsent;
class IAnalyticTechStream;
class IFeatureFlags;
struct AdError;

class IConsentForm : public virtual Object {
 public:
  // Ends when the player has been asked, if that is required. It never fails, and callers share a request under way.
  virtual Task<> TryShow() = 0;
};

class AdsConsentForm final : public Implements<IConsentForm> {
 public:
  AdsConsentForm(std::shared_ptr<IAdConsent> consent, std::shared_ptr<IFeatureFlags> featureFlags,
                 std::shared_ptr<IAnalyticTechStream> techStream)
      : _consent(std::move(consent)), _featureFlags(std::move(featureFlags)), _techStream(std::move(techStream)) {}

  Task<> TryShow() override;

 private:
  Task<> Request();
  void SendTechEvent(const std::optional<AdError>& error);

  const std::shared_ptr<IAdConsent> _consent;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<IAnalyticTechStream> _techStream;
  bool _isRequesting = false;
};

}  // namespace game
