/*
 * Fills a scrolling grid with card slots and turns selections heard on the event bus into the
 * list's own CardSelected event. The base class refills, finds, selects and scrolls, while the
 * derived list supplies the pools, the sort order and the number of columns. Initialize has to
 * come before Refresh, since it stores the callback handed to the slots and, in JokersCardsList,
 * the sorter and the map of tabs. Selections reach CardSelected only between Subscribe and
 * UnSubscribe.
 */
#include "features/collection/cards/cards_list_view.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/ui/tween_extensions.h"
#include "platform/core/enum_names.h"
#include "protomodel/player/profile.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

using protomodel::cards::CardKind;
using protomodel::cards::Nation;

const LoggerOf<CardsListView> s_log;

// Empty when the tab's parameter names no nation; callers then pass over the tab.
std::optional<Nation> NationOf(const UIToggleButton& tab) { return ParseEnum<Nation>(tab.Param(), true); }

}  // namespace

void CardsListView::Visit(Fields& fields) {
  fields("_scrollToDuration", _scrollToDuration);
  fields("_scrollRect", _scrollRect);
  fields("_layoutGroup", _layoutGroup);
  fields("_canvasGroup", _canvasGroup);
  fields("_cardsContainer", _cardsContainer, "_layoutGroup");
}

Task<> CardsListView::Initialize(CardSlot::GoToEvents onGoToEventsWindow, CancellationToken /*token*/) {
  _onGoToEventsWindow = std::move(onGoToEventsWindow);
  return CompletedTask();
}

void CardsListView::Subscribe() {
  UIService::Subscribe<ICardSlotHandler::SelectedEvent>(this, &CardsListView::OnCardSelected);
}

void CardsListView::UnSubscribe() { UIService::UnsubscribeListener(this); }

void CardsListView::Dispose() {
  CardSelected.Clear();
  Tween::KillAll(_scrollRect);
  ReleaseAllCards();
}

void CardsListView::ReleaseAllCards() {
  // The exchange empties _cards before the first slot is reset, so code that runs during the
  // release finds no slots that are already back in a pool.
  for (const auto& card : std::exchange(_cards, {})) {
    card->ResetState();
    Release(card);
  }
}

void CardsListView::Refresh(const UnitsListData& data, CancellationToken token) {
  // A scroll still running from before would go on moving the list away from the position set
  // below.
  Tween::KillAll(_scrollRect);
  ReleaseAllCards();
  _scrollRect->SetNormalizedPosition({0, 1});
  const auto inventory = data.Profile->inventory.Hold();
  for (const auto& entry : data.CardsIds) {
    // A cancelled refill keeps the cards made so far, unsorted. They are already in _cards, so the
    // next Refresh or Dispose releases them.
    if (token.IsCancelled()) return;
    const auto card = GetOrCreate(data.CardKind, _cardsContainer);
    card->SetMaxLevel(entry.IsLastLevel);
    card->SetMasteryCount(entry.MasteryCount);
    // The task isn't awaited, so sorting and layout don't wait for what a slot still loads, such
    // as a general's portrait.
    card->InitializeInInventory(entry.CardId, inventory, _onGoToEventsWindow, nullptr).Forget();
    if (const auto group = card->FadeGroup()) group->SetAlpha(data.IsAnimating ? 0.0f : 1.0f);
    CustomItemInitialization(card);
    _cards.push_back(card);
  }
  SortCards(_cards);
  Layout::RebuildNow(*_cardsContainer);
}

std::string CardsListView::SelectFirstCard() {
  if (_cards.empty()) return "";
  // Taken before the event goes out, so the result stays the selected card's id even if a listener
  // refills the list.
  const auto id = _cards.front()->Id();
  SelectCard(id);
  return id;
}

Ref<CardSlot> CardsListView::FindCard(const std::string& cardId) const {
  const auto found = std::ranges::find_if(_cards, [&](const auto& card) { return card->Id() == cardId; });
  return found != _cards.end() ? *found : nullptr;
}

void CardsListView::SelectCard(const std::string& cardId) {
  // Takes the same way as a tap: the list hears its own event in OnCardSelected. An id that isn't
  // shown does nothing.
  if (const auto card = FindCard(cardId))
    UIService::RaiseNew<ICardSlotHandler::SelectedEvent>(
        [&](auto& event) { event.SetUpInInventory(card, CardSlotKind::Unit); });
}

void CardsListView::OnCardSelected(const ICardSlotHandler::SelectedEvent& event) {
  if (!event.Slot)
    return s_log.Error("[{0}]:{1} eventData.Slot is NULL!", Type::Of<CardsListView>().Name(), "OnCardSelected");
  CardSelected.Raise(event.Slot->Id());
}

void CardsListView::ScrollTo(const std::string& cardId) {
  if (const auto card = FindCard(cardId)) ScrollTo(card->SiblingIndex());
}

void CardsListView::ScrollTo(int siblingIndex) {
  // The column count turns an index into a row: with 3 columns, index 7 lies in the third row.
  ScrollListTo(_scrollRect, ScrollPositionOf(siblingIndex, _cardsContainer->ChildCount(), ColumnCount()),
               _scrollToDuration);
}

bool CardsListView::IsCardSelected(const CardSlot& card) {
  return card.State() == CardSlotState::Highlighted || card.State() == CardSlotState::MaxLevelSelected;
}

void JokersCardsList::Visit(Fields& fields) {
  CardsListView::Visit(fields);
  fields("_toggleController", _toggleController);
  fields("_generalsCardsPool", _generalsCardsPool);
  fields("_unitsCardsPool", _unitsCardsPool);
  fields("_fitter", _fitter, "");
}

Task<> JokersCardsList::Initialize(CardSlot::GoToEvents onGoToEventsWindow, CancellationToken token) {
  _inventorySorter = GlobalServices::Get<InventorySorter>();
  // If two tabs name the same nation, the later one stays in the map.
  for (const auto& tab : _toggleController->Buttons())
    if (const auto nation = NationOf(*tab)) _toggles[*nation] = tab;
  return CardsListView::Initialize(std::move(onGoToEventsWindow), std::move(token));
}

void JokersCardsList::Subscribe() {
  CardsListView::Subscribe();
  _toggleController->OnToggleButtonSwitchEvent.Subscribe(this, &JokersCardsList::OnTabClicked);
}

void JokersCardsList::UnSubscribe() {
  _toggleController->OnToggleButtonSwitchEvent.Unsubscribe(this, &JokersCardsList::OnTabClicked);
  CardsListView::UnSubscribe();
}

void JokersCardsList::Dispose() {
  NationClicked.Clear();
  CardsListView::Dispose();
}

void JokersCardsList::OnTabClicked(Ref<UIToggleButton> tab) {
  if (const auto nation = NationOf(*tab)) NationClicked.Raise(*nation);
}

void JokersCardsList::RefreshToggles(Nation selectedNation, const std::vector<Nation>& possibleNations) {
  // Closes all tabs first, so that a nation which was possible at the last call but isn't now
  // doesn't stay open.
  for (const auto& tab : _toggleController->Buttons()) {
    tab->SetUnavailable();
    tab->SetInteractable(false);
  }
  const auto open = [&](Nation nation) {
    const auto tab = _toggles.find(nation);
    if (tab == _toggles.end()) return;
    tab->second->Toggle(nation == selectedNation);
    tab->second->SetInteractable(true);
  };
  std::ranges::for_each(possibleNations, open);
  // The tab of all cards is opened whatever the list holds. With nations A and B possible and A
  // selected, A is toggled on, B and this tab are toggled off, and all three can be clicked.
  open(Nation::NoNation);
}

Ref<CardSlot> JokersCardsList::GetOrCreate(CardKind cardKind, Ref<Transform> container) {
  if (cardKind == CardKind::GeneralCard) return _generalsCardsPool->GetOrCreate(container);
  if (cardKind != CardKind::UnitCard && cardKind != CardKind::UnitMastery)
    throw ArgumentOutOfRangeException("cardKind");
  const auto card = _unitsCardsPool->GetOrCreate(container);
  // Both kinds share one pool, so the kind is set on each slot handed out; it may have shown the
  // other before.
  card->ShowKind(cardKind);
  return card;
}

void JokersCardsList::Release(Ref<CardSlot> card) {
  // The slot's class decides the pool, as the card kind isn't kept with it.
  if (const auto unit = card->As<UnitCardSlot>())
    _unitsCardsPool->Release(unit);
  else if (const auto general = card->As<GeneralCardSlot>())
    _generalsCardsPool->Release(general);
  else
    s_log.Error("Release card {0} not implemented", card->Name());
}

void JokersCardsList::SortCards(CardSlots& cards) {
  // The sorter comes from Initialize and is null before it.
  _inventorySorter->Sort<LevelCardSlotSorter, MaxLevelCardSlotSorter>(cards);
}

}  // namespace game::collection
