/*
 * Enters the widgets of this folder in ComponentClasses and one asset type in AssetTypes, so that
 * templates and asset files can name them. One function does it and keeps no state of its own, so
 * what matters is the moment of the call: it has to run before a template that names one of these
 * widgets is loaded. The tests call it while their container is being built, ahead of the first
 * widget.
 */
#include "ui/items/item_classes.h"

#include "platform/assets/asset_types.h"
#include "platform/scene/component_classes.h"
#include "ui/items/amounts.h"
#include "ui/items/card_parts.h"
#include "ui/items/currency_views.h"
#include "ui/items/item_titles.h"
#include "ui/items/limited_card_group_view.h"
#include "ui/items/lootbox_item.h"
#include "ui/items/meta_tooltips.h"
#include "ui/items/newbie_reward_state_view.h"
#include "ui/items/product_price_view.h"
#include "ui/items/rarity_views.h"
#include "ui/items/reward_card.h"
#include "ui/items/reward_details.h"
#include "ui/items/reward_slot.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tag_views.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/items/training_progress_bar_view.h"

namespace game {

// A class that is missing from these lists still compiles, but templates can't name it, so a new
// widget needs its entry here.
void RegisterItemClasses() {
  ComponentClasses::Register<MetaItemImage, CardViewBase, CardViewPool, UIRewardCard, UiGameOverRewardCard,
                             JokerPopupRulesWindow>();
  ComponentClasses::Register<RankedMatchTicketsCurrencyWidget, UIShardsItem, MetaTagView, UnitInfoTagView>();
  ComponentClasses::Register<LimitedCardGroupView, TrainingProgressBarView, UITrainingProgressBar, ItemTitleView>();
  ComponentClasses::Register<UIRewardCardPool, UIRatingRewardCard, UILootboxRewardCard, UIRewardCardSlot, UILootboxItem,
                             UICardGlow, LootBoxHangar>();
  ComponentClasses::Register<UICardFlag, UICardFlagPool, UICardFooterGroup, UICardLevel, UICardUnitInfo, TierNumberView,
                             MetaCardTrainingView, UnitCardMasteryWidget, UnitCardTextMasteryWidget>();
  ComponentClasses::Register<UIRarityView, UIColorRarityView, UIGlowRarityView, UISpriteRarityView, UITextRarityView,
                             RarityBackgroundView, IRarityView, RarityView>();
  ComponentClasses::Register<SkinBonuses, SkinBonusToTextColourApplier, UICustomizationMetaLabel>();
  ComponentClasses::Register<RewardSlot, IndexItemController, ProductPriceView>();
  ComponentClasses::Register<UICurrency, UICurrencyItem, DrawFeatureCurrencySwitcher>();
  ComponentClasses::Register<SimpleTooltipActivator, OneLineFlexibleTooltipActivator>();
  ComponentClasses::Register<MetaTooltipActivator, MetaTooltipBody, MetaUnitCardInfoBody, MetaUnitCardTooltipActivator,
                             NewbieRewardStateView>();
  // An asset is loaded by itself rather than attached to an object, so it goes into a registry of
  // its own.
  AssetTypes::Register<LootBoxSounds>();
}

}  // namespace game
