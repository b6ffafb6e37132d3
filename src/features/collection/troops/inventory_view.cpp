/*
 * Fills a scrolling grid with the generals and units of the selected nation, sorts them and shows
 * them bit by bit. An update collects the ids, gives them to slots that are reused where possible,
 * sorts the slots and scrolls to the top. From then on each frame adapts the column gaps to the
 * width and shows cards that are still missing. The sort button works directly on the view's own
 * list of slots.
 */
#include "features/collection/troops/inventory_view.h"

#include <algorithm>
#include <cmath>
#include <typeindex>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/ui/tween_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

// An entry's position in kOrders is also the number kept in the player's preferences, so new
// orders belong at the end, or stored choices would change their meaning.
struct Order {
  std::type_index sorter;
  const char* label;
};

// By InventorySortType.
const Order kOrders[] = {{typeid(RarityCardSlotSorter), "UnitInfoScreen/ORDER_RARITY"},
                         {typeid(TierCardSlotSorter), "UnitInfoScreen/ORDER_TIER"},
                         {typeid(LevelCardSlotSorter), "UnitInfoScreen/ORDER_LEVEL"},
                         {typeid(UnitTypeCardSlotSorter), "UnitInfoScreen/ORDER_TYPE"}};

}  // namespace

void SortButton::Visit(Fields& fields) {
  fields("_sort", _sort, ".");
  fields("_localization", _localization);
}

void SortButton::OnWake() { _sort->Clicked.Subscribe(this, &SortButton::SortNextType); }

void SortButton::Initialize(CardSlots& slots) {
  _inventorySorter = GlobalServices::Get<InventorySorter>();
  _slots = &slots;
  SortByType(CurrentSortType());
}

// A stored number outside of the table counts as Rarity, so callers can use the result as an
// index.
InventorySortType SortButton::CurrentSortType() const {
  const int stored = _sortingPrefsWrapper;
  return stored >= 0 && stored < std::ssize(kOrders) ? static_cast<InventorySortType>(stored)
                                                     : InventorySortType::Rarity;
}

// Wraps around: after Type, 3, comes (3 + 1) % 4 = 0, Rarity. Before Initialize there are no
// slots, and a click does nothing.
void SortButton::SortNextType() {
  if (_slots)
    SortByType(static_cast<InventorySortType>((static_cast<int>(CurrentSortType()) + 1) % std::size(kOrders)));
}

void SortButton::SortByType(InventorySortType type) {
  const auto place = static_cast<std::size_t>(type);
  if (place >= std::size(kOrders)) throw ArgumentOutOfRangeException("type");
  const auto& [sorter, label] = kOrders[place];
  // Of equal cards those come first that can still go into the deck.
  StableSortBy(*_slots, [](const auto& slot) { return slot->State() == CardSlotState::InUse; });
  // Has to come second: these sorters decide, and the split by use above remains only between
  // cards that they hold equal.
  _inventorySorter->Sort({sorter, typeid(LockedCardSlotSorter), typeid(TypeCardSlotSorter)}, *_slots);
  _localization->SetTerm(label);
  if (type != CurrentSortType()) _sortingPrefsWrapper.SetValue(static_cast<int>(type));
  UIService::RaiseNew<ICardSlotHandler::DeselectedEvent>();
}

void InventoryView::Visit(Fields& fields) {
  fields("_slotResolver", _slotResolver);
  fields("_sortButton", _sortButton);
  fields("_scrollRect", _scrollRect);
  fields("_layoutGroup", _layoutGroup);
  fields("_cardsContainer", _cardsContainer, "_layoutGroup");
  fields("_scrollHelperTime", _scrollHelperTime);
}

// Must be read before the first SpreadColumns, which overwrites the spacing with the widened gap.
void InventoryView::OnWake() { _leastGap = _layoutGroup->Spacing().x; }

// The columns share what a row of them leaves of the screen's width.
void InventoryView::SpreadColumns() {
  const auto width = _cardsContainer->Size().x;
  if (std::exchange(_spreadWidth, width) == width) return;
  const auto& padding = _layoutGroup->GetPadding();
  const auto room = width - static_cast<float>(padding.Left + padding.Right);
  const auto cell = _layoutGroup->CellSize().x;
  // A row of n cards has n - 1 gaps, so one gap is added to the room before dividing. With a room
  // of 960, cells of 180 and a least gap of 20, 980 / 200 gives 4 columns, and the gap becomes
  // (960 - 720) / 3 = 80. A single column has no gap to widen and would divide by zero.
  const auto columns = std::floor((room + _leastGap) / (cell + _leastGap));
  const auto gap = columns > 1 ? (room - columns * cell) / (columns - 1) : _leastGap;
  _layoutGroup->SetSpacing({gap, _layoutGroup->Spacing().y});
}

void InventoryView::OnFrame() {
  SpreadColumns();
  ShowCards();
}

void InventoryView::OnEnable() {
  UIService::Subscribe<ICardSlotHandler::SelectedEvent>(this, &InventoryView::OnSelected);
}

void InventoryView::OnDisable() {
  UIService::UnsubscribeListener(this);
  Tween::KillAll(_scrollRect);
}

void InventoryView::Initialize(InventoryPtr inventory, CardSlot::GoToEvents onGoToEventsWindow,
                               CardSlot::StateChanged onSlotStateChanged) {
  _inventory = std::move(inventory);
  _onGoToEventsWindow = std::move(onGoToEventsWindow);
  _onSlotStateChanged = std::move(onSlotStateChanged);
  UpdateInventory();
}

void InventoryView::UpdateInventory() {
  SetCards();
  _sortButton->Initialize(_cards);
  // A scroll still under way would pull the list away from the top again.
  Tween::KillAll(_scrollRect);
  _scrollRect->SetVerticalNormalizedPosition(1);
}

void InventoryView::SetCards() {
  const auto config = MetaServer::Config();
  const auto nation = _inventory->SelectedNation();
  std::vector<std::string> generals;
  for (const auto& [id, general] : config->GetAvailableGeneralCards())
    if (general->nation == nation && id != config->common.OrEmpty().softTutorialGeneral) generals.push_back(id);
  std::vector<std::string> units;
  for (const auto& [id, card] : config->GetAvailableCards())
    if (card->nation == nation && VisualConfigProvider::SquadResourcesConfig().IsResourcePresent(id))
      units.push_back(id);

  // Emptying the list first lets both calls append to it, while each picks the slots of its own
  // type from the old ones.
  const auto spare = std::exchange(_cards, {});
  TakeCards<GeneralCardSlot>(generals, spare);
  TakeCards<UnitCardSlot>(units, spare);
}

// A slot that is there already is set up anew: that is much cheaper than a way through its pool.
template <class TSlot>
void InventoryView::TakeCards(const std::vector<std::string>& ids, const CardSlots& spare) {
  std::vector<Ref<TSlot>> slots;
  for (const auto& slot : spare)
    if (const auto typed = slot ? slot->template As<TSlot>() : nullptr) slots.push_back(typed);
  // With 12 old slots and 9 ids, slots 9 to 11 go back to the resolver; with 15 ids, three more
  // are taken from it.
  for (std::size_t i = ids.size(); i < slots.size(); ++i) _slotResolver->Release(slots[i]);
  for (std::size_t i = 0; i < ids.size(); ++i) {
    const Ref<TSlot> slot = i < slots.size() ? slots[i] : _slotResolver->GetOrCreate<TSlot>(_cardsContainer);
    slot->GetGameObject()->SetName(ids[i]);
    if constexpr (std::derived_from<TSlot, UnitCardSlot>)
      slot->TakeInInventory(ids[i], _inventory, _onGoToEventsWindow, _onSlotStateChanged);
    else
      slot->InitializeInInventory(ids[i], _inventory, _onGoToEventsWindow, _onSlotStateChanged).Forget();
    _cards.push_back(slot);
  }
}

// Makes a few cards in each frame, those in sight first.
void InventoryView::ShowCards() {
  constexpr int kMostInSight = 8, kMostAhead = 3;
  const auto step = _layoutGroup->CellSize().y + _layoutGroup->Spacing().y;
  const auto height = _scrollRect->Viewport()->Size().y;
  // The distance scrolled out at the top, where position 1 is the top itself. With contents of
  // 2000, a viewport of 800 and position 0.75 it is 0.25 * 1200 = 300.
  const auto above =
      (1 - _scrollRect->VerticalNormalizedPosition()) * std::max(_cardsContainer->Size().y - height, 0.0f);
  const auto columns = ColumnCount();
  std::vector<Ref<CardSlot>> ahead;
  int made = 0;
  for (int i = 0; const auto& card : _cards) {
    const auto top = static_cast<float>(i++ / columns) * step;
    if (card->IsShown()) continue;
    if (top + step <= above || top >= above + height) {
      if (ahead.size() < kMostAhead) ahead.push_back(card);
      continue;
    }
    // A slot that has shown another card is cheap to fill, and mustn't be seen with the old one.
    const bool isNew = card->GetTransform()->ChildCount() == 0;
    // Only new cards count towards the limit, as ++made isn't reached for the others. New cards
    // beyond the eighth wait for a later frame.
    if (!isNew || ++made <= kMostInSight) card->Show().Forget();
  }
  // Cards out of sight get their turn only in a frame that found no new one in sight.
  if (made == 0)
    for (const auto& card : ahead) card->Show().Forget();
}

void InventoryView::UpdateFigures() {
  for (const auto& card : _cards)
    if (card->IsShown()) card->UpdateData({});
}

void InventoryView::ReleaseGeneralCards() {
  // The predicate runs once for each slot, so a general is released once and leaves the list in
  // the same pass.
  std::erase_if(_cards, [this](const Ref<CardSlot>& slot) {
    if (slot->Kind() != CardSlotKind::General) return false;
    _slotResolver->Release(slot);
    return true;
  });
}

void InventoryView::ResetCardStateById(const std::string& id) {
  const auto found = std::ranges::find_if(_cards, [&](const auto& slot) { return slot->Id() == id; });
  if (found != _cards.end()) (*found)->ResetState();
}

void InventoryView::ScrollShift(float shift) {
  const auto position = _scrollRect->VerticalNormalizedPosition() + shift;
  _scrollRect->SetVerticalNormalizedPosition(std::clamp(position, 0.0f, 1.0f));
}

int InventoryView::ColumnCount() const {
  const auto step = _layoutGroup->CellSize().x + _layoutGroup->Spacing().x;
  // The least of one column keeps ShowCards from dividing by zero while the container has no
  // width.
  return std::max(static_cast<int>((_cardsContainer->Size().x + _layoutGroup->Spacing().x) / step), 1);
}

void InventoryView::OnSelected(const ICardSlotHandler::SelectedEvent& event) {
  if (!event.Slot) return LoggerOf<InventoryView>().Error("eventData.Slot is NULL!");
  // Cards of the deck have no place in this list, so selecting one doesn't scroll it.
  if (event.Slot->InDeck()) return;
  ScrollListTo(_scrollRect, ScrollPositionOf(event.Slot->SiblingIndex(), _cardsContainer->ChildCount(), ColumnCount()),
               _scrollHelperTime);
}

}  // namespace game::collection
