// The two ads after a battle: the video that multiplies the reward, and the interstitial on the way out.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "meta/items/item.h"
#include "platform/core/event.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "protomodel/requests/requests.proto.h"

namespace game {
class IAdsManager;
class IFeatureFlags;
namespace session {
class ISessionContextProvider;
}
}  // namespace game

namespace game::game_over {

class IAdAndRewardsView : public virtual Object {
 public:
  virtual void UpdateRewardsView(const Items& addedItems) = 0;
  virtual void UpdateAdButtonState(bool isShown) = 0;
};

class MatchRewardMultiplierWithAdController final : public Object {
 public:
  MatchRewardMultiplierWithAdController(std::shared_ptr<IAdsManager> ads, std::shared_ptr<IFeatureFlags> featureFlags)
      : _ads(std::move(ads)), _featureFlags(std::move(featureFlags)) {}

  // Keeps the view's button up to date until Unload. The function says whether the match itself qualifies.
  void Attach(protomodel::requests::BattleMode battleMode, Ref<IAdAndRewardsView> view,
              std::function<bool()> qualifies);
  void Unload() { _onAvailability.End(); }

  void UpdateRewardMultiplyButton(bool isAdAvailable);

  bool IsAdsAvailable() const;
  bool IsRewardMultiplyAvailable() const;
  // Returns whether the reward has grown. Otherwise the player has been told.
  Task<bool> ShowAdAndMultiplyMatchReward(protomodel::requests::MatchState matchState);

 private:
  const std::shared_ptr<IAdsManager> _ads;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  std::string _configId;
  Ref<IAdAndRewardsView> _view;
  std::function<bool()> _qualifies;
  Subscription _onAvailability;
};

// Spares new players, subscribers and everybody who has ever paid.
class AfterBattleAdController final : public Object {
 public:
  AfterBattleAdController(std::shared_ptr<IAdsManager> ads, std::shared_ptr<IFeatureFlags> featureFlags,
                          std::shared_ptr<session::ISessionContextProvider> sessionContext)
      : _ads(std::move(ads)), _featureFlags(std::move(featureFlags)), _sessionContext(std::move(sessionContext)) {}

  bool TryShowInterstitial();  // says whether one has started

 private:
  bool IsDue() const;

  const std::shared_ptr<IAdsManager> _ads;
  const std::shared_ptr<IFeatureFlags> _featureFlags;
  const std::shared_ptr<session::ISessionContextProvider> _sessionContext;
};

}  // namespace game::game_over
