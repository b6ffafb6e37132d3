/*
 * Enters the card code in two registries: the container gets the events, the sorters and the
 * creator of unit signs, while ComponentClasses gets the component types of slots, state views,
 * pools and lists. Nothing is created here by this code itself; it has to run before other code
 * asks for one of these types.
 */
#include "features/collection/cards/cards.h"

#include "features/collection/cards/card_slot_resolver.h"
#include "features/collection/cards/cards_list_view.h"
#include "features/collection/cards/element_ids.h"
#include "features/collection/cards/inventory_sorter.h"
#include "features/collection/cards/unit_signs.h"
#include "framework/utils/register_each.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::collection {
void RegisterCards(ContainerBuilder& builder) {
  using Handler = ICardSlotHandler;
  // SlotEvent and TutorialSlotEvent are left out, as they only serve as bases of the events listed
  // here.
  RegisterEach<IUIControllerEvent, Handler::SelectedEvent, Handler::DeselectedEvent, Handler::PlaceEvent,
               Handler::ReplaceEvent, Handler::TakeEvent, Handler::RemoveEvent, DeckSwitchedEvent, NationSwitchedEvent>(
      builder);
  // JokersCardsList fetches this one through GlobalServices and names the sorters it wants as
  // template arguments.
  builder.Register<InventorySorter>(Lifetime::Singleton);
  RegisterEach<ICardSlotSorter, LevelCardSlotSorter, LockedCardSlotSorter, MaxLevelCardSlotSorter, RarityCardSlotSorter,
               TierCardSlotSorter, TypeCardSlotSorter, UnitTypeCardSlotSorter>(builder);
  builder.Register<UnitSignsModelCreator>(Lifetime::Transient).As<IUnitSignsModelCreator>();

  // CardsListView is not in the list because it is abstract; JokersCardsList is its concrete class
  // here.
  ComponentClasses::Register<CardSlot, CardSlotStateView, CardSlotIdUpdater, CardSlotResolver, JokersCardsList,
                             UnitSignsView, BattleRoleView>();
  ComponentClasses::Register<
      UnitCardSlot, UnitCardFace, UnitCardSlotPool, UnitCardSlotStateView, NormalUnitCardSlotStateView,
      SelectedUnitCardSlotStateView, DeckSelectedUnitCardSlotStateView, DeckHighlightedUnitCardSlotStateView,
      EmptyHighlightedUnitCardSlotStateView, InUseUnitCardSlotStateView, LockedUnitCardSlotStateView>();
  ComponentClasses::Register<
      GeneralCardSlot, GeneralCardSlotPool, GeneralCardSlotStateView, NormalGeneralCardSlotStateView,
      SelectedGeneralCardSlotStateView, DeckSelectedGeneralCardSlotStateView, DeckHighlightedGeneralCardSlotStateView,
      EmptyGeneralCardSlotStateView, InUseGeneralCardSlotStateView, LockedGeneralCardSlotStateView>();
  ComponentClasses::Register<MetaCardDeckSlotUIObjectIdUpdater, MetaCardUIObjectIdUpdater,
                             MetaCardUseButtonUIObjectIdUpdater>();
}

}  // namespace game::collection
