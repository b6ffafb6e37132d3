#include "ui/items/item_classes.h"

#include "platform/scene/component_classes.h"
#include "ui/items/amounts.h"
#include "ui/items/limited_card_group_view.h"
#include "ui/items/reward_card.h"
#include "ui/items/reward_details.h"
#include "ui/items/tag_views.h"
#include "ui/items/training_progress_bar_view.h"

namespace game {

void RegisterItemClasses() {
  ComponentClasses::Register<MetaItemImage, CardViewBase, CardViewPool, UIRewardCard, UiGameOverRewardCard,
                             JokerPopupRulesWindow>();
  ComponentClasses::Register<RankedMatchTicketsCurrencyWidget, UIShardsItem, MetaTagView, UnitInfoTagView>();
  ComponentClasses::Register<LimitedCardGroupView, TrainingProgressBarView>();
}

}  // namespace game
