/*
 * Registers the component types of the quest pages, their rows and pools, and the quest widgets
 * shown elsewhere, with the shared ComponentClasses rather than with the container, in two calls
 * that do not depend on each other.
 */
#include "features/quests/quests.h"

#include "features/quests/battle_quests.h"
#include "features/quests/quest_pages.h"
#include "features/quests/watch_ads_button.h"
#include "platform/scene/component_classes.h"

namespace game::quests {

void RegisterQuests(ContainerBuilder& /*builder*/) {
  ComponentClasses::Register<QuestRow, QuestRowPool, WatchAdsButton, ChestSlot, UIBattlePassDailyQuestsWidget,
                             UIBattlePassWeeklyQuestWidget, WeekHeading, WeekHeadingPool>();
  ComponentClasses::Register<UIDailyQuestsNotificator, UIDailyQuestChestProgress, UIDailyQuestItemSimple,
                             DailyQuestItemLocalPool, UIDailyQuestProgressWidget>();
}

}  // namespace game::quests
