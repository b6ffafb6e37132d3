// The growth funds: tracks of rewards, a free one for everybody and a premium one for owners of the fund.
//
// A fund is a configuration and the player's state under the same id. Without a state it doesn't exist for the player.
// Every call reads the present profile and configuration, so ask when a screen opens or changes, not in every frame.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "meta/items/item.h"
#include "platform/core/object.h"
#include "protomodel/growthfund/growthfund.proto.h"
#include "protomodel/leagues/league.proto.h"

namespace game {
class ContainerBuilder;
}

namespace game::growth_funds {

using protomodel::cards::Nation;
using protomodel::growthfund::GrowthFundType;

struct OwnedFund {
  std::shared_ptr<const protomodel::growthfund::GrowthFundConfig> config;
  std::shared_ptr<const protomodel::growthfund::GrowthFund> state;  // null only from TryGetFundByItem
};

class IGrowthFundProvider : public virtual Object {
 public:
  // In the order of the configuration.
  virtual std::vector<OwnedFund> GetGrowthFundsByType(GrowthFundType type) = 0;
  virtual std::vector<OwnedFund> GetGrowthFundsByNation(Nation nation) = 0;
  virtual std::optional<OwnedFund> TryGetFundByItem(const std::string& itemId) = 0;  // "growthfund_" and the fund's id

  virtual int GetTargetProgressValue(const std::string& growthFundId) = 0;     // of the next step; 0 when there is none
  virtual Nation GetNationForGrowthFund(const std::string& growthFundId) = 0;  // NoNation unless it is a nation's fund
  virtual GrowthFundType GetTypeForGrowthFund(const std::string& growthFundId) = 0;

  // A kind is locked as long as all of its funds are.
  virtual bool IsFundLocked(GrowthFundType type) = 0;
  virtual bool IsFundLocked(const std::string& fundId) = 0;
};

// Rewards of the funds' steps. An unknown fund gives nothing.
class IGrowthFundRewardsProvider : public virtual Object {
 public:
  virtual Items GetAllBasicRewards(const std::string& growthFundId) = 0;
  virtual Items GetAllPremiumRewards(const std::string& growthFundId) = 0;

  // Reached and not yet collected, the free ones first. The premium ones count without the purchase only if it is
  // ignored: that is what the purchase would give at once.
  virtual Items GetAllReadyToTakeRewards(const std::string& growthFundId, bool ignoreNotActivePremium) = 0;
  virtual Items GetReadyToTakeBasicRewards(const std::string& growthFundId) = 0;
  virtual Items GetReadyToTakePremiumRewards(const std::string& growthFundId, bool ignoreNotActivePremium) = 0;

  virtual int GetNextRewardPoints(const std::string& growthFundId) = 0;
  virtual Items GetNextRewards(Nation nation) = 0;  // of the next step of each of the nation's funds
};

void RegisterGrowthFundProviders(ContainerBuilder& builder);

}  // namespace game::growth_funds
