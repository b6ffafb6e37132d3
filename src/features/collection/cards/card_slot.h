// The tile of one card: a place in a deck, or a cell of a list. It runs through states, each of which has a view.
//
// What all states show alike, the template gives to one view that stands there all the time; the others hold only what
// they add. Every field of a view may be left out.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "features/collection/cards/card_slot_events.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/guidance/card_place.h"
#include "ui/guidance/id_updater.h"
#include "ui/items/skin_bonuses.h"
#include "ui/visual/shop_looks.h"
#include "ui/widgets/labeled_bars.h"

namespace game::collection {

// Views are found by exact values: each combination is a state of its own.
enum class CardSlotState : std::uint8_t {
  None = 0,
  Empty = 1,   // a place in the deck without a card
  Locked = 2,  // the player doesn't own the card
  Normal = 4,
  Highlighted = 8,  // an occupied place in the deck, as a target for the selected card
  EmptyHighlighted = 9,
  NormalHighlighted = 12,
  Selected = 16,
  EmptySelected = 17,
  InUse = 32,  // in the current deck
  InUseHighlighted = 40,
  MaxLevel = 64,
  MaxLevelSelected = 128,
};

// A change that a slot takes over without being set up anew. An absent member changes nothing.
struct UpdateCardData {
  template <class T>
  using Progress = std::function<std::pair<T, T>()>;  // what is owned, and what is required

  const protomodel::Map<std::string, std::string>* Skins = nullptr;  // the skin that each card has worn, by its id
  Progress<int> Shards;
  Progress<std::int64_t> MasteryShards;
};

class CardSlot;

class CardSlotStateView : public Component {
 public:
  virtual void Initialize(Ref<CardSlot> slot) { _slot = slot; }
  // Shows by an icon what can be done with the card.
  virtual void SetSellingWidgetState(UpgradeCardState state);

  Ref<CardSlot> Slot() const { return _slot; }
  UpgradeCardState State() const { return _state; }
  void SetSkinBonus(const std::string& skinId);
  void SetActive(bool isActive);
  void SetShardsProgress(int owned, int required);
  void SetShardsProgress(const std::string& text);
  void HideShardsProgress();

  void Visit(Fields& fields) override;

 protected:
  // Only of views with a fade group. These stay active while they are hidden.
  virtual void SetActiveInternal(bool /*isActive*/) {}

 private:
  Task<> ShowUpgradeIcon(CardUpgradeStateIcon* look, CancellationToken load);

  Ref<CanvasGroup> _fadeGroup;
  Ref<SkinBonuses> _skinBonuses;
  Ref<UILabeledBar> _shardsBar;
  Ref<Image> _upgradeTypeIcon;
  Ref<GameObject> _trainGlow;
  Ref<GameObject> _upgradeGlow;
  std::vector<Ref<GameObject>> _replaced;  // parts of the card whose place this view takes
  Ref<CardSlot> _slot;
  UpgradeCardState _state{};
  LatestLoad _iconLoad;
};

using CardSlotIdUpdater = BaseDynamicUIObjectIdUpdater<CardSlot>;

class CardSlot : public Component, public Implements<ICardPlace> {
 public:
  using Inventory = protomodel::player::inventory::Inventory;
  using InventoryPtr = std::shared_ptr<const Inventory>;
  using GoToEvents = std::function<void(const std::string& eventId)>;
  using StateChanged = std::function<void(CardSlotState previous, CardSlotState state)>;

  virtual CardSlotKind Kind() const = 0;
  virtual bool IsLocked() const { return false; }
  virtual int Tier() const;
  virtual int Level() const { return 0; }
  virtual int MasteryLevel() const { return 0; }
  virtual int SubLevel() const { return 0; }
  virtual protomodel::cards::Rarity Rarity() const = 0;
  virtual protomodel::cards::Nation Nation() const = 0;

  // Everything but the portrait is there when these return; their tasks end with it. An empty id is an empty place. The
  // inventory may change afterwards.
  virtual Task<> InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                       StateChanged onSlotStateChanged);
  virtual Task<> InitializeInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                                  StateChanged onSlotStateChanged);

  // Long lists take all their cards over at once, and show them by and by.
  virtual bool IsShown() const { return true; }
  virtual Task<> Show() { return CompletedTask(); }

  // The state that the slot is on its way to, if any, else the one that it shows.
  CardSlotState State() const { return _stateCandidate != CardSlotState::None ? _stateCandidate : _state; }
  void SetState(CardSlotState state, bool isForced = false);
  virtual void ResetState() = 0;  // to that of a card at rest
  virtual void UpdateState() {}
  virtual void UpdateData(const UpdateCardData& /*data*/) {}

  const std::string& Id() const { return _id; }
  const std::string& CardId() const override { return _id; }
  const InventoryPtr& GetInventory() const { return _inventory; }
  bool InDeck() const { return _isInDeck; }
  int IndexInDeck() const { return _indexInDeck; }  // -1 before there was one
  int SiblingIndex() const { return GetTransform()->SiblingIndex(); }
  void PlaceCardToIndex(int index) { GetTransform()->SetSiblingIndex(index); }
  Ref<RectTransform> LayoutRect() const;
  Ref<CanvasGroup> FadeGroup() const;  // null without one

  int ShardsOwned = 0;
  int ShardsRequired = 0;
  bool IsMaxLevel = false;
  std::int64_t MasteryCount = 0;  // above 0 it is shown in place of the shards
  std::int64_t MasteryShards = 0;
  std::int64_t MasteryShardsRequired = 0;
  GoToEvents OnGoToEventsWindow;
  virtual void SetMaxLevel(bool isMaxLevel) { IsMaxLevel = isMaxLevel; }
  void SetMasteryCount(std::int64_t count) { MasteryCount = count; }

  void SetTutorialState(bool isActive);
  void SetGoToInfoFingerState(bool isActive);
  void SetViewShardsProgress(CardSlotStateView& view) const;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnDestroy() override;

  // Shows the state's view; says whether there is one.
  virtual bool TrySetStateInternal(CardSlotState targetState) = 0;
  virtual CardSlotState MutateToPossibleState(CardSlotState state) { return state; }
  virtual void OnSlotStateChanged() {}
  // Offers the slot as a target for a selected card.
  virtual bool TryHighlight(CardSlotKind selectedType) = 0;
  void SetFingers(Ref<GameObject> tutorial, Ref<GameObject> goToInfo);

 private:
  void Store(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow, StateChanged onSlotStateChanged);
  void OnSelected(const ICardSlotHandler::SelectedEvent& event);
  void OnDeselected(const ICardSlotHandler::DeselectedEvent&) { ResetState(); }
  void OnDeckSwitched(const DeckSwitchedEvent&) { ResetState(); }

  std::string _maxLevelTerm = "Common/MAX";
  Ref<CardSlotIdUpdater> _deckSlotIdUpdater;
  Ref<UIObject> _highlightedInUse;  // these two are seen in that state only
  Ref<UIObject> _selectedOnDeck;
  Ref<GameObject> _tutorialFinger;
  Ref<GameObject> _goToInfoFinger;
  bool _isTutorialShown = false;
  mutable Ref<CanvasGroup> _fadeGroup;

  InventoryPtr _inventory;
  CardSlotState _state = CardSlotState::None;
  CardSlotState _stateCandidate = CardSlotState::None;
  bool _isInDeck = false;
  std::string _id;
  int _indexInDeck = -1;
  StateChanged _onSlotStateChanged;
};

// A slot whose views are of one class.
template <class TView>
class CardSlotWith : public CardSlot {
 public:
  struct StateData {
    CardSlotState State{};
    Ref<TView> View;
    void Visit(Fields& fields) {
      fields("State", State);
      fields("View", View);
    }
  };

  void Visit(Fields& fields) override {
    CardSlot::Visit(fields);
    fields("_states", _states);
  }

 protected:
  bool TrySetStateInternal(CardSlotState targetState) override {
    if (!ViewOf(targetState)) return false;
    for (const auto& [state, view] : _states)
      if (state != targetState) view->SetActive(false);
    ViewOf(targetState)->SetActive(true);
    return true;
  }

  const std::vector<StateData>& Views() const { return _states; }
  void SetViews(std::vector<StateData> states) { _states = std::move(states); }
  Ref<TView> ViewOf(CardSlotState state) const {
    const auto found = std::ranges::find(_states, state, &StateData::State);
    return found != _states.end() ? found->View : nullptr;
  }

 private:
  std::vector<StateData> _states;
};

}  // namespace game::collection
