#pragma once

#include <memory>

#include "platform/tasks/task.h"

namespace game {

struct RewardScreenData;

// A window that presents what the player has been given.
class IRewardReceiveWindow : public virtual Object {
 public:
  virtual Task<> ShowReward(std::shared_ptr<RewardScreenData> rewardScreenData) = 0;
};

}  // namespace game
