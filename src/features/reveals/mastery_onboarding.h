// Introduces mastery once, when the player gains the first points for a unit that he owns.
#pragma once

#include <memory>
#include <string>

#include "ui/routes/feature_control.h"
#include "ui/routes/reward_states.h"

namespace game::reveals {

// Whether the feature is open, and may come up outside the main menu.
bool IsOfferedAfterRewards(const std::string& featureName, IFeatureControlSystem& featureControl);

class MasteryOnboardingController final : public Object {
 public:
  MasteryOnboardingController(std::shared_ptr<IFeatureControlSystem> featureControlSystem,
                              std::shared_ptr<Resolver> objectResolver)
      : _featureControlSystem(std::move(featureControlSystem)), _objectResolver(std::move(objectResolver)) {}

  void CheckMasteryInItems(const Items& items);
  InstructionPtr TryOpenMasteryOnboarding() const;  // Gives None unless the last items call for it.

 private:
  const std::shared_ptr<IFeatureControlSystem> _featureControlSystem;
  const std::shared_ptr<Resolver> _objectResolver;
  std::string _masteryRewardCardId;
};

void RegisterMasteryOnboarding(ContainerBuilder& builder);

}  // namespace game::reveals
