/*
 * Lets the player choose the unit that a draw features. The controller gives the window its items
 * and the present choice; the window lists them as cards and reports a placed card through
 * CardChoose. A card's select button doesn't call the window but raises a PlaceEvent on the UI
 * service, which the window hears between Initialize and Release. The controller then saves the
 * choice on the server, and only after that shows it and goes back. _featuredCardId is what the
 * cards compare themselves with to appear as in use.
 */
#include "features/events/draw/featured_unit_selection.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/items/item_titles.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/progress_states.h"
#include "ui/windows/ui_service.h"

namespace game::events {
namespace {

using collection::CardSlotState;

const LoggerOf<SelectFeaturedUnitViewController> s_log;

// The card that shows its buttons goes back to rest.
void DeselectCard() {
  TooltipExtensions::HideTooltips();
  UIService::RaiseNew<collection::ICardSlotHandler::DeselectedEvent>();
}

}  // namespace

// Computes the look anew from the card's id and the in-use check, so it has to run again whenever
// the featured card changes.
void DrawUnitCardSlot::ResetState() {
  ShowNation(_nation, MetaServer::Config()->cards.Get(Id()).OrEmpty().nation);
  SetState(IsInUse(Id()) ? CardSlotState::InUse : CardSlotState::Normal);
}

void DrawUnitCardSlot::Visit(Fields& fields) {
  UnitCardSlot::Visit(fields);
  fields("_nation", _nation);
}

void DrawSelectedUnitCardSlotStateView::Visit(Fields& fields) {
  UnitCardSlotStateView::Visit(fields);
  fields("_buttonSelect", _buttonSelect);
  fields("_buttonTooltip", _buttonTooltip);
}

void DrawSelectedUnitCardSlotStateView::OnWake() {
  UnitCardSlotStateView::OnWake();
  _buttonSelect->Clicked.Subscribe(this, &DrawSelectedUnitCardSlotStateView::Select);
  _buttonTooltip->Clicked.Subscribe(this, &DrawSelectedUnitCardSlotStateView::Explain);
}

// A click on the card that already shows its buttons puts it back to rest.
void DrawSelectedUnitCardSlotStateView::OnClick() { DeselectCard(); }

void DrawSelectedUnitCardSlotStateView::Select() {
  // Heard by SelectFeaturedUnitView::OnCardPlaced, which reads the card's id from the slot.
  UIService::RaiseNew<collection::ICardSlotHandler::PlaceEvent>([this](auto& event) { event.SetUp(Slot()); });
}

void DrawSelectedUnitCardSlotStateView::Explain() {
  TooltipExtensions::ShowCardTooltip(Slot()->Id(), GetTransform()->Position());
}

void DrawCardsList::Visit(Fields& fields) {
  CardsListView::Visit(fields);
  fields("_cardsPool", _cardsPool);
}

// The kind is ignored, because the window fills this list with unit cards alone and one pool
// serves them.
Ref<collection::CardSlot> DrawCardsList::GetOrCreate(protomodel::cards::CardKind /*cardKind*/,
                                                     Ref<Transform> container) {
  return _cardsPool->GetOrCreate(container);
}

void DrawCardsList::Release(Ref<collection::CardSlot> card) {
  // A slot of another type didn't come from this pool, so it isn't put there.
  if (const auto slot = card->As<DrawUnitCardSlot>()) _cardsPool->Release(slot);
}

void DrawCardsList::SortCards(collection::CardSlots& cards) {
  using namespace collection;
  GlobalServices::Get<InventorySorter>()
      ->Sort<UnitTypeCardSlotSorter, LevelCardSlotSorter, TierCardSlotSorter, RarityCardSlotSorter>(cards);
}

void DrawCardsList::CustomItemInitialization(Ref<collection::CardSlot> item) {
  // Must come before ResetState, which asks this check whether the card is in use.
  item->As<DrawUnitCardSlot>()->SetInUseCheck(_isInUseCheck);
  item->ResetState();
  item->GetGameObject()->SetName(item->Id());
}

void SelectFeaturedUnitView::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &SelectFeaturedUnitView::InvokeBackButton);
  _featuredUnitButton->Clicked.Subscribe(this, &SelectFeaturedUnitView::ExplainFeatured);
  _eventButton->Clicked.Subscribe(this, &SelectFeaturedUnitView::GoToEvent);
  _cardsList->CardSelected.Subscribe(this, &SelectFeaturedUnitView::OnCardSelected);
  // Reads the member at each call rather than a copy, so the cards follow a new choice as soon as
  // they are reset.
  _cardsList->SetInUseCheck([this](const std::string& cardId) { return cardId == _featuredCardId; });
  for (const auto& source : _deselectionSources)
    for (auto* const event : {&source->onPointerDown, &source->onBeginDrag, &source->onDrag, &source->onEndDrag})
      event->Subscribe(this, &SelectFeaturedUnitView::OnPressedBeside);
}

// Has to run before RefreshView, which goes over the cards of the list. Release undoes the
// subscriptions made here.
void SelectFeaturedUnitView::Initialize(const std::vector<ItemModel>& items, CancellationToken token) {
  _items = items;
  collection::UnitsListData data{.CardKind = protomodel::cards::CardKind::UnitCard, .Profile = MetaServer::Profile()};
  // The item's amount is shown as the card's mastery count.
  for (const auto& item : items) data.CardsIds.push_back({.CardId = item.UnitId, .MasteryCount = item.Amount});
  _cardsList->Refresh(data, std::move(token));
  _cardsList->Subscribe();
  UIService::Subscribe<collection::ICardSlotHandler::PlaceEvent>(this, &SelectFeaturedUnitView::OnCardPlaced);
}

void SelectFeaturedUnitView::Release() {
  UIService::UnsubscribeListener(this);
  _cardsList->UnSubscribe();
}

void SelectFeaturedUnitView::RefreshView(const std::optional<ItemModel>& featured) {
  // An empty id stands for no choice, and the texts, the frame and the card view below follow from
  // it.
  _featuredCardId = featured ? featured->UnitId : "";
  const bool hasUnit = !_featuredCardId.empty();
  _titleText->SetText(Translate(hasUnit ? "Draw/FEATURED_TITLE" : "Draw/FEATURED_EMPTY_TITLE"));
  _descriptionText->SetText(Translate(hasUnit ? "Draw/FEATURED_DESCRIPTION" : "Draw/FEATURED_EMPTY_DESCRIPTION"));
  SetVisible(_selectedCardFrame, !hasUnit);
  SetVisible(_selectedCardView, hasUnit);
  if (hasUnit) {
    _selectedCardView->SetMasteryCount(featured->Amount);
    _selectedCardView->InitializeInInventory(_featuredCardId, MetaServer::Profile()->inventory.Hold(), nullptr, nullptr)
        .Forget();
  }
  // Comes after the new _featuredCardId is set: the card chosen before loses its in-use mark, and
  // the new one gets it.
  for (const auto& card : _cardsList->Cards()) card->ResetState();
  // Drops the selection, which hides the event button without scrolling the list.
  OnCardSelected("");
}

// An empty or unknown id finds no item, so the event id becomes empty and the button is hidden.
// The button also stays hidden for an item that names no event.
void SelectFeaturedUnitView::OnCardSelected(const std::string& unitId) {
  const auto item = std::ranges::find(_items, unitId, &ItemModel::UnitId);
  _eventId = item == _items.end() ? "" : item->EventId;
  SetVisible(_eventButton, !_eventId.empty());
  if (!unitId.empty()) _cardsList->ScrollTo(unitId);
}

void SelectFeaturedUnitView::OnCardPlaced(const collection::ICardSlotHandler::PlaceEvent& event) {
  // Read before the deselection, which raises an event of its own that slots may react to.
  const auto unitId = event.Slot->Id();
  DeselectCard();
  // Not waited for: the controller's ChooseCard goes on by itself and refreshes the window when
  // the choice is saved.
  CardChoose.Raise(unitId).Forget();
}

void SelectFeaturedUnitView::OnPressedBeside(PointerEvent&) {
  DeselectCard();
  OnCardSelected("");
}

// The event is that of the card selected last; the button is visible only while there is one.
void SelectFeaturedUnitView::GoToEvent() { EventWanted.Raise(_eventId); }

// The player may feature a unit that he doesn't have yet.
void SelectFeaturedUnitView::ExplainFeatured() {
  auto values = TooltipExtensions::Card(_featuredCardId);
  values.showNotFound = !MetaServer::Profile()->IsCardInInventory(_featuredCardId);
  TooltipExtensions::Show<CardTooltip>(std::move(values), _selectedCardView->GetTransform()->Position());
}

void SelectFeaturedUnitView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_titleText", _titleText);
  fields("_descriptionText", _descriptionText);
  fields("_selectedCardFrame", _selectedCardFrame);
  fields("_selectedCardView", _selectedCardView);
  fields("_featuredUnitButton", _featuredUnitButton);
  fields("_cardsList", _cardsList);
  fields("_eventButton", _eventButton);
  fields("_deselectionSources", _deselectionSources);
}

Task<> SelectFeaturedUnitViewController::Prepare(SelectFeaturedUnitViewPayload payload) {
  // Kept for as long as the controller runs, because ChooseCard looks the units up in it.
  _payload = std::move(payload);
  Window->Initialize(_payload.Items, UntilStop());
  Window->RefreshView(_payload.SelectedUnit);
  Listen(Window->CardChoose, [this](std::string unitId) { return ChooseCard(std::move(unitId)); });
  // Leaves the window for the events screen, opened at the event of the selected card.
  Listen(Window->EventWanted, [this](const std::string& eventId) {
    End(GoTo<IInGameEventsState>(
        Services, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Other, .ActiveEventId = eventId}));
  });
  return CompletedTask();
}

Task<> SelectFeaturedUnitViewController::ChooseCard(std::string unitId) {
  // These are references into _payload, not copies, so they stay valid through the wait below as
  // long as the payload isn't replaced.
  const auto& [eventId, items, selected] = _payload;
  // Choosing the featured unit again changes nothing, so the server isn't asked and the window
  // stays open.
  if (selected && selected->UnitId == unitId) co_return;
  const auto item = std::ranges::find(items, unitId, &ItemModel::UnitId);
  if (item == items.end()) co_return s_log.Error("Can't find card={0} to select in event={1} list.", unitId, eventId);
  // The window speaks of unit ids, but the server is given the item's id, hence the search above.
  const auto isSaved = co_await AwaitAnswer([&] { return MetaServer::SelectFeaturedItem(eventId, item->ItemId); });
  if (!isSaved)
    co_return s_log.Error("Save selected featured card={0} for event={1} not success.", item->ItemId, eventId);
  // The window may have been closed during the wait. The choice is saved by then, but there is no
  // view left to refresh or to go back from.
  if (!IsOpen()) co_return;
  // Changes only the selection and not the items, so the iterator is still good on the next line.
  _payload.SelectedUnit = *item;
  Window->RefreshView(*item);
  End(StateMachineInstruction::GoBack);
}

}  // namespace game::events
