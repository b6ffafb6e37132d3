/*
 * Fills a row with pooled cards, one for each reward, and gives the former cards back to the pool
 * before taking new ones.
 */
#include "features/events/window/rewards_list_view.h"

namespace game::events {

void RewardsListView::Init(const RewardItems& rewards) {
  Dispose();
  for (const auto& reward : rewards) {
    _rewards.push_back(_rewardPool->GetOrCreate(_rewardsContainer, 0));
    _rewards.back()->Init(reward, {}).Forget();
  }
}

void RewardsListView::Visit(Fields& fields) {
  fields("_rewardsContainer", _rewardsContainer, ".");
  fields("_rewardPool", _rewardPool);
}

}  // namespace game::events
