// A scrolling grid of cards, of which one can be selected. The code that fills it decides which cards it shows.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "features/collection/cards/general_card_slot.h"
#include "features/collection/cards/inventory_sorter.h"
#include "features/collection/cards/unit_card_slot.h"
#include "platform/ui/layout.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/cards/joker.proto.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::collection {

struct CardListEntry {
  std::string CardId;
  bool IsLastLevel = false;
  std::int64_t MasteryCount = 0;
};

struct UnitsListData {
  protomodel::cards::CardKind CardKind{};
  std::shared_ptr<const protomodel::player::Profile> Profile;  // whose cards they are
  std::vector<CardListEntry> CardsIds;
  bool IsAnimating = false;  // the cards begin unseen: the window's animation brings them in
};

class CardsListView : public Component {
 public:
  Event<const std::string&> CardSelected;  // with the card's id

  virtual Task<> Initialize(CardSlot::GoToEvents onGoToEventsWindow, CancellationToken token);
  virtual void Subscribe();  // to the selections, while the list is in use
  virtual void UnSubscribe();
  virtual void Dispose();

  void Refresh(const UnitsListData& data, CancellationToken token);
  std::string SelectFirstCard();  // empty without any
  void SelectCard(const std::string& cardId);
  void ScrollTo(const std::string& cardId);
  void ScrollTo(int siblingIndex);
  static bool IsCardSelected(const CardSlot& card);

  const CardSlots& Cards() const { return _cards; }
  Ref<GridLayoutGroup> Grid() const { return _layoutGroup; }
  Ref<CanvasGroup> GetCanvasGroup() const { return _canvasGroup; }

  void Visit(Fields& fields) override;

 protected:
  virtual int ColumnCount() const = 0;
  virtual Ref<CardSlot> GetOrCreate(protomodel::cards::CardKind cardKind, Ref<Transform> container) = 0;
  virtual void Release(Ref<CardSlot> card) = 0;
  virtual void SortCards(CardSlots& cards) = 0;
  virtual void CustomItemInitialization(Ref<CardSlot> /*item*/) {}

 private:
  void ReleaseAllCards();
  void OnCardSelected(const ICardSlotHandler::SelectedEvent& event);
  Ref<CardSlot> FindCard(const std::string& cardId) const;

  float _scrollToDuration = 0.3f;
  Ref<ScrollView> _scrollRect;
  Ref<GridLayoutGroup> _layoutGroup;
  Ref<CanvasGroup> _canvasGroup;
  Ref<RectTransform> _cardsContainer;
  CardSlots _cards;  // in the order in which they are shown
  CardSlot::GoToEvents _onGoToEventsWindow;
};

// The cards that jokers can be spent on, with a tab for each nation and one for all.
class JokersCardsList final : public CardsListView {
 public:
  Event<protomodel::cards::Nation> NationClicked;

  Task<> Initialize(CardSlot::GoToEvents onGoToEventsWindow, CancellationToken token) override;
  void Subscribe() override;
  void UnSubscribe() override;
  void Dispose() override;
  // The tabs of other nations can't be chosen. NoNation is the one of all.
  void RefreshToggles(protomodel::cards::Nation selectedNation,
                      const std::vector<protomodel::cards::Nation>& possibleNations);
  Ref<ContentSizeFitter> Fitter() const { return _fitter; }

  void Visit(Fields& fields) override;

 private:
  int ColumnCount() const override { return 3; }
  Ref<CardSlot> GetOrCreate(protomodel::cards::CardKind cardKind, Ref<Transform> container) override;
  void Release(Ref<CardSlot> card) override;
  void SortCards(CardSlots& cards) override;
  void OnTabClicked(Ref<UIToggleButton> tab);

  Ref<ToggleController> _toggleController;  // its buttons' parameters name the nations
  Ref<GeneralCardSlotPool> _generalsCardsPool;
  Ref<UnitCardSlotPool> _unitsCardsPool;
  Ref<ContentSizeFitter> _fitter;
  std::unordered_map<protomodel::cards::Nation, Ref<UIToggleButton>> _toggles;
  std::shared_ptr<InventorySorter> _inventorySorter;
};

}  // namespace game::collection
