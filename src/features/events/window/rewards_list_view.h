// Rewards as a row of cards.
#pragma once

#include <memory>
#include <vector>

#include "ui/items/reward_card.h"

namespace game::events {

using RewardItems = std::vector<std::shared_ptr<const IItem>>;

class RewardsListView final : public Component {
 public:
  void Init(const RewardItems& rewards);  // in place of those before; the last one stands first
  void Dispose() { _rewardPool->ReleaseMany(_rewards); }
  void Visit(Fields& fields) override;

 private:
  Ref<Transform> _rewardsContainer;
  Ref<CardViewPool> _rewardPool;
  std::vector<Ref<CardViewBase>> _rewards;
};

}  // namespace game::events
