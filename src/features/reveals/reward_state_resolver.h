// Chooses the reveal for what a screen has gained.
#pragma once

#include <memory>

#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/routes/reward_states.h"

namespace game {
class ILegacyStateSwitcher;
}

namespace game::reveals {

// One item for each id, with the shards of units last, from the rarest down. The given items stay as they are.
Items CompositeAddedItems(const Items& items, const protomodel::config::Config& config);

class RewardStateResolver final : public Implements<IRewardStateResolver> {
 public:
  explicit RewardStateResolver(std::shared_ptr<Resolver> objectResolver) : _objectResolver(std::move(objectResolver)) {}

  InstructionPtr Show(const GainedRewards& rewards) override;

 private:
  InstructionPtr TryCreateGeneralState(const Items& addedItems) const;
  InstructionPtr CreateReveal(const GainedRewards& rewards) const;
  InstructionPtr CreateMapOrModeState(const MapItem& map) const;

  const std::shared_ptr<Resolver> _objectResolver;
};

class RewardsDisplayer final : public Implements<IRewardsDisplayer> {
 public:
  RewardsDisplayer(std::shared_ptr<IRewardStateResolver> rewardStateResolver,
                   std::shared_ptr<ILegacyStateSwitcher> stateSwitcher)
      : _rewardStateResolver(std::move(rewardStateResolver)), _stateSwitcher(std::move(stateSwitcher)) {}

  void Show(const GainedRewards& rewards, bool runAsChildState) override;

 private:
  const std::shared_ptr<IRewardStateResolver> _rewardStateResolver;
  const std::shared_ptr<ILegacyStateSwitcher> _stateSwitcher;
};

}  // namespace game::reveals
