// All cards of the selected nation in a scrolling grid, in an order that the player chooses.
#pragma once

#include <memory>
#include <string>

#include "features/collection/cards/card_slot_resolver.h"
#include "features/collection/cards/inventory_sorter.h"
#include "framework/storage/player_prefs_wrap.h"
#include "platform/localisation/localized_text.h"
#include "platform/ui/layout.h"
#include "platform/ui/scroll_view.h"

namespace game::collection {

enum class InventorySortType : std::uint8_t { Rarity, Tier, Level, Type };

// Remembers the order, and changes it with each click.
class SortButton final : public Component {
 public:
  void Initialize(CardSlots& slots);  // sorts them at once; they have to stay where they are
  InventorySortType CurrentSortType() const;
  void SortByType(InventorySortType type);
  void SortNextType();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Ref<UIButton> _sort;
  Ref<LocalizedText> _localization;
  std::shared_ptr<InventorySorter> _inventorySorter;
  CardSlots* _slots = nullptr;
  PlayerPrefsWrapInt _sortingPrefsWrapper{"META_COLLECTION_SORTING_TYPE", 0, nullptr, true};
};

class InventoryView final : public Component {
 public:
  using InventoryPtr = CardSlot::InventoryPtr;

  void Initialize(InventoryPtr inventory, CardSlot::GoToEvents onGoToEventsWindow,
                  CardSlot::StateChanged onSlotStateChanged);
  void UpdateInventory();  // after another nation was selected, or the cards have changed
  void UpdateFigures();    // after what the cards cost can be paid, or can't any more
  void ReleaseGeneralCards();
  void ResetCardStateById(const std::string& id);
  void ScrollShift(float shift);  // by a part of the whole way
  const CardSlots& Cards() const { return _cards; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void SpreadColumns();
  void SetCards();
  template <class TSlot>
  void TakeCards(const std::vector<std::string>& ids, const CardSlots& spare);
  void ShowCards();
  void OnSelected(const ICardSlotHandler::SelectedEvent& event);
  int ColumnCount() const;

  Ref<CardSlotResolver> _slotResolver;
  Ref<RectTransform> _cardsContainer;
  Ref<SortButton> _sortButton;
  Ref<ScrollView> _scrollRect;
  Ref<GridLayoutGroup> _layoutGroup;
  float _scrollHelperTime = 0.3f;
  float _leastGap = 0;  // between two columns
  float _spreadWidth = 0;
  InventoryPtr _inventory;
  CardSlots _cards;  // in the order in which they are shown
  CardSlot::GoToEvents _onGoToEventsWindow;
  CardSlot::StateChanged _onSlotStateChanged;
};

}  // namespace game::collection
