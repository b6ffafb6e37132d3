/*
 * Wires the reveals into the container. It registers the component classes of the reward widget
 * and its windows, the resolver that picks a reveal, the displayer that runs it and the two reward
 * states, then lets each kind of reveal add its own states.
 */
#include "features/reveals/reveals.h"

#include "features/reveals/lootbox_model.h"
#include "features/reveals/mastery_onboarding.h"
#include "features/reveals/reveal_screen.h"
#include "features/reveals/reward_state_resolver.h"
#include "features/reveals/reward_states.h"
#include "features/reveals/reward_windows.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/scene/component_classes.h"

namespace game::reveals {

void RegisterReveals(ContainerBuilder& builder) {
  ComponentClasses::Register<LootboxRewardUIWindow, RewardReceiveUIWindow, UILootboxRewardWidget,
                             UILootboxRewardCardsPool, LootboxRewardsShowMode, PopupRewardsShowMode, LootBoxModel,
                             Lootbox, LootBoxAnimationsEvents>();
  // The singleton displayer keeps the one resolver it was built with. That works because the
  // resolver holds nothing between calls except the object resolver.
  builder.Register<RewardStateResolver>(Lifetime::Transient).As<IRewardStateResolver>();
  builder.Register<RewardsDisplayer>(Lifetime::Singleton).As<IRewardsDisplayer>();
  RegisterController<LootboxRewardState>(builder);
  RegisterController<PopupRewardState>(builder);

  RegisterUnitReveals(builder);
  RegisterGeneralReveal(builder);
  RegisterMapReveals(builder);
  RegisterLeagueReveal(builder);
  RegisterMasteryOnboarding(builder);
}

}  // namespace game::reveals
