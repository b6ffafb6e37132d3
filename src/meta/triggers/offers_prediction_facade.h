// The web service that chooses offers for A/B tests.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/player/profile.h"

namespace game {

class IDeviceInfo;
class IFeatureFlags;
class INetworkHttpClient;

struct PredictedOfferData {
  std::string OfferId;          // empty when the service has chosen nothing usable
  std::string PredictionGroup;  // empty after a failure
};

class IOffersPredictionFacade : public virtual Object {
 public:
  virtual bool IsFeatureEnabled() = 0;
  // Never fails: what went wrong is logged, and the caller chooses the offer itself.
  virtual Task<PredictedOfferData> TryGetPredictedOfferForSlot(int slotIndex,
                                                               std::vector<std::string> availableOfferIds,
                                                               std::map<int, std::string> currentOfferIdsInSlots,
                                                               CancellationToken token) = 0;
};

struct OffersPredictionSettings {
  std::string PredictionServiceBaseUrl;
  std::string PredictionAccessToken;  // a secret

  // Reads the settings GAME_PREDICTION_URL and GAME_PREDICTION_TOKEN (BuildSettings).
  static OffersPredictionSettings Load();
};

class OffersPredictionFacade final : public Implements<IOffersPredictionFacade> {
 public:
  OffersPredictionFacade(std::shared_ptr<IFeatureFlags> featureFlags, std::shared_ptr<INetworkHttpClient> httpClient,
                         std::shared_ptr<IDeviceInfo> deviceInfo, protomodel::player::GetProfile getProfile,
                         OffersPredictionSettings settings);

  bool IsFeatureEnabled() override;
  Task<PredictedOfferData> TryGetPredictedOfferForSlot(int slotIndex, std::vector<std::string> availableOfferIds,
                                                       std::map<int, std::string> currentOfferIdsInSlots,
                                                       CancellationToken token) override;

 private:
  std::shared_ptr<IFeatureFlags> _featureFlags;
  std::shared_ptr<INetworkHttpClient> _httpClient;
  std::shared_ptr<IDeviceInfo> _deviceInfo;
  protomodel::player::GetProfile _getProfile;
  OffersPredictionSettings _settings;
};

}  // namespace game
