/*
 * Hooks the battle pass into the game: its scene components are made known to ComponentClasses by
 * type, and then the window and the purchase register themselves with the container builder that
 * the caller passes in.
 */
#include "features/battle_pass/battle_pass.h"

#include "features/battle_pass/battle_pass_popups.h"
#include "features/battle_pass/battle_pass_progress.h"
#include "features/battle_pass/battle_pass_track.h"
#include "platform/scene/component_classes.h"

namespace game::battle_pass {

void RegisterBattlePass(ContainerBuilder& builder) {
  ComponentClasses::Register<UIBattlePassRewardsWidget, UIBattlepassProgressItem, UIBattlepassProgressItemsPool,
                             UIBattlepassRewardCard>();
  ComponentClasses::Register<BattlePassExperienceSlider, BattlePassLevelElementController, BattlePassMainMenuButton>();
  ComponentClasses::Register<BattlePassBuyLevelPopup, BattlePassRestartPopup, BattlePassRulesPopup,
                             BattlePassSkipDailyQuestPopup>();
  // Both get the same builder, so their registrations end up together.
  RegisterBattlePassWindow(builder);
  RegisterBattlePassPurchase(builder);
}

}  // namespace game::battle_pass
