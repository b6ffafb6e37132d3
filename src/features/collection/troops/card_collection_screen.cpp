/*
 * Runs the screen on which the player puts cards into decks. It edits an Inventory object of its
 * own, shared with the deck view, the inventory view and both switchers, and SaveCurrentDeck sends
 * the decks from it to the backend. Slot events change that object first, then the slots
 * concerned, and end in FinishEdit, which sorts the deck at once and redraws it later.
 * OnProfileChanged compares the profile with _shown, the inventory last taken over. Initialize
 * must come before any edit, as it creates the shared object.
 */
#include "features/collection/troops/card_collection_screen.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "features/collection/nation/nation_rewards.h"
#include "features/collection/troops/skill_tutorial.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/collections.h"
#include "meta/events/meta_events.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/lists.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/offer.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "services/audio/music_player.h"
#include "services/guidance/game_triggers.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_facade.h"
#include "simulation/model/entity_tag.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

using protomodel::cards::CardConfig;
using protomodel::cards::DeckSet;
using protomodel::cards::Nation;
using protomodel::config::Config;

const LoggerOf<CardCollectionScreen> s_log;

bool IsConqueror(const CardConfig& card) {
  // The tags are bits of one number, so a card may carry others beside this one.
  return (card.visibleTags & static_cast<std::int64_t>(simulation::EntityTag::Conqueror)) != 0;
}

// What the backend gets: places that are empty mean nothing to it.
DeckSet WithoutEmptyPlaces(DeckSet decks) {
  // Erasing closes the gaps: cards behind an empty place move up, and their order stays.
  for (auto& [nation, presets] : decks.byNation)
    for (auto& [index, deck] : presets->byIndex) std::erase(deck->cardIds, "");
  return decks;
}

// The units, in their order, that can go into a deck of the nation.
template <class Visit>
void ForEachUnitOf(Nation nation, const CardSlot::Inventory& inventory, const Config& config, Visit visit) {
  for (const auto& [id, owned] : inventory.cards)
    if (const auto& card = config.GetAvailableCards().Get(id);
        card && card->nation == nation && !CardCollection::IsBuilding(*card))
      visit(id, *card);
}

std::vector<std::string> ActiveOffers() {
  std::vector<std::string> ids;
  // OnProfileChanged compares the whole list with the last one, so an offer that is new, gone or
  // moved leads to a full update.
  for (const auto& offer : MetaServer::Profile()->offersCollection.OrEmpty().activeOffers) ids.emplace_back(offer->id);
  return ids;
}

std::int64_t Coins() { return MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins); }

}  // namespace

void CardCollectionScreen::Visit(Fields& fields) {
  fields("_deckView", _deckView);
  fields("_warningNoConqueror", _warningNoConqueror);
  fields("_nationSwitcher", _nationSwitcher);
  fields("_nationInfoButton", _nationInfoButton);
  fields("_inventoryView", _inventoryView);
  fields("_deckSwitcher", _deckSwitcher);
  fields("_animator", _animator, ".");
  fields("_delayAfterUpdate", _delayAfterUpdate);
  fields("_deselectionSources", _deselectionSources);
}

void CardCollectionScreen::OnWake() {
  // The warning stays hidden until a deck is there to be judged.
  SetVisible(_warningNoConqueror, false);
  // Pressing and all stages of dragging lead to the same handler.
  for (const auto& source : _deselectionSources)
    for (auto* const event : {&source->onPointerDown, &source->onBeginDrag, &source->onDrag, &source->onEndDrag})
      event->Subscribe(this, &CardCollectionScreen::OnPressedBeside);
}

// The subscriptions last only while the screen is enabled. OnDisable ends them all, so enabling it
// again doesn't make handlers run twice.
void CardCollectionScreen::OnEnable() {
  UIService::Subscribe<ICardSlotHandler::SelectedEvent>(this, &CardCollectionScreen::OnSelected);
  UIService::Subscribe<ICardSlotHandler::DeselectedEvent>(this, &CardCollectionScreen::OnDeselected);
  UIService::Subscribe<ICardSlotHandler::PlaceEvent>(this, &CardCollectionScreen::OnCardPlaced);
  UIService::Subscribe<ICardSlotHandler::ReplaceEvent>(this, &CardCollectionScreen::OnCardReplaced);
  UIService::Subscribe<ICardSlotHandler::TakeEvent>(this, &CardCollectionScreen::OnCardTaken);
  UIService::Subscribe<ICardSlotHandler::RemoveEvent>(this, &CardCollectionScreen::OnCardRemoved);
  UIService::Subscribe<DeckSwitchedEvent>(this, &CardCollectionScreen::OnDeckSwitched);
  UIService::Subscribe<NationSwitchedEvent>(this, &CardCollectionScreen::OnNationSwitched);
  _onProfile = FollowProfile(this, [this] { OnProfileChanged(); });
}

void CardCollectionScreen::OnDisable() {
  UIService::UnsubscribeListener(this);
  _onProfile.End();
}

void CardCollectionScreen::Initialize(CardSlot::GoToEvents onGoToEventsWindow) {
  _onGoToEventsWindow = std::move(onGoToEventsWindow);
  // The screen works on its own object, so edits don't touch the profile's inventory before they
  // are saved.
  _inventory = std::make_shared<Inventory>(MetaServer::Profile()->inventory.OrEmpty());
  const std::string player = MetaServer::Profile()->Id();
  // The exchange stores the new id and compares the one before it. Unsaved decks are taken out of
  // the member either way, so those of another player are dropped.
  const bool isSamePlayer = std::exchange(_player, player) == player;
  if (auto unsaved = std::exchange(_unsavedDecks, {}); unsaved && isSamePlayer) {
    // This must be read before the next line replaces the deck set it comes from.
    unsaved->selected = _inventory->SelectedNation();  // which may have been chosen in the menu meanwhile
    _inventory->deckSet = std::move(unsaved);
    // _shown still holds the inventory from the last opening here, which tells what has changed in
    // the profile since. UpdateInventory below replaces it.
    TakeDecksOfOthers(MetaServer::Profile()->inventory.OrEmpty());
  }
  _skins.Clear();
  _deckSwitcher->Initialize(_inventory);
  // The view keeps this callback, so it checks that the screen is still there.
  _deckView->Initialize(_inventory, _onGoToEventsWindow, [screen = Ref(this)](CardSlotState previous, auto state) {
    if (screen) screen->OnSlotStateChanged(previous, state);
  });
  TryFillDeck();
  UpdateInventory();
}

void CardCollectionScreen::UpdateInventory() {
  const auto config = MetaServer::Config();
  // These record what is about to be shown, so that OnProfileChanged can tell whether a later
  // profile differs.
  _shownOffers = ActiveOffers();
  _shownCoins = Coins();
  _shown = MetaServer::Profile()->inventory.Hold();
  // An empty inventory stands in for a missing one, so the loops below need no check.
  if (!_shown) _shown = std::make_shared<Inventory>();
  // Cards and generals are refilled in place, because the views share this object. The deck set is
  // left alone, as it may hold edits that aren't saved yet.
  _inventory->cards.Clear();
  for (const auto& [id, card] : _shown->cards)
    if (CardExt::IsCardAvailable(*card, *config)) _inventory->cards[id] = card;
  _inventory->generals.Clear();
  for (const auto& [id, general] : _shown->generals)
    if (CardExt::IsGeneralAvailable(*general, *config)) _inventory->generals[id] = general;
  _inventory->progress = _shown->progress;
  _nationSwitcher->Initialize(_inventory);  // A card may have opened a nation.

  // The slots are set up anew below, so the old selection is given up first.
  _selectedSlot = nullptr;
  _inventoryView->Initialize(_inventory, _onGoToEventsWindow, [screen = Ref(this)](CardSlotState previous, auto state) {
    if (screen) screen->OnSlotStateChanged(previous, state);
  });
  // The skins passed are still those of the previous update, or none after Initialize. The loop
  // further down brings them up to date for the next call.
  _deckView->UpdateInventory(_skins);
  _animator->Setup(true);
  for (const auto& [id, card] : config->cards) {
    const auto& skin = _inventory->cards.Get(id).OrEmpty().skin;
    _skins[id] = config->GetAvailableUnitsSkins().Find(skin) ? std::string(skin) : "";
  }
  UpdateWarning();
  UpdateNationInfoButton();
  ShowSkillTutorial(*_deckView, *_inventoryView);
}

void CardCollectionScreen::OnProfileChanged() {
  const auto inventory = MetaServer::Profile()->inventory.Hold();
  // Until Initialize has run there is nothing to update.
  if (!_inventory || !inventory) return;
  // The merge needs the former _shown, so it comes before anything that replaces it.
  const bool hasNewDecks = TakeDecksOfOthers(*inventory);
  if (hasNewDecks) {
    _deckSwitcher->Initialize(_inventory);
    _deckView->SetCards();
  }
  // The deck set is replaced by the former one for the comparison, so a change in the decks alone
  // doesn't rebuild the whole screen. Decks that were taken over are covered by hasNewDecks.
  auto seen = *inventory;  // The decks are the player's own affair while he edits them.
  if (_shown) seen.deckSet = _shown->deckSet;
  if (hasNewDecks || !_shown || seen != *_shown || ActiveOffers() != _shownOffers) UpdateInventory();
  // If UpdateInventory ran, it has stored the new amount already and this finds no difference. The
  // figures are refreshed here when, say, 500 coins became 700 and nothing else changed.
  if (std::exchange(_shownCoins, Coins()) != Coins()) {
    _deckView->UpdateFigures();
    _inventoryView->UpdateFigures();
  }
  UpdateNationInfoButton();  // Its rewards may be taken on another device, which leaves the cards as they are.
  _shown = inventory;
}

// The player may have edited decks on another device meanwhile, or chosen others. What he hasn't touched here is taken
// from there.
bool CardCollectionScreen::TakeDecksOfOthers(const Inventory& inventory) {
  if (!_shown) return false;
  auto& decks = _inventory->deckSet.Set();
  // This is taken before anything is merged. Empty places are left out, since a gap alone would
  // otherwise count as an edit by the player.
  const auto edited = WithoutEmptyPlaces(decks);
  const auto& latest = inventory.deckSet.OrEmpty();
  const auto& former = _shown->deckSet.OrEmpty();
  bool hasTaken = false;
  // A value is taken over if it changed in the profile but not here. With a former selectedIndex
  // of 0, a 1 in the profile and 0 here give 1, while a 1 there and 2 here leave 2.
  const auto follow = [&](const auto& valueIn, const auto& own) {
    if (valueIn(latest) == valueIn(former) || valueIn(edited) != valueIn(former)) return;
    own() = valueIn(latest);
    hasTaken = true;
  };
  follow([](const DeckSet& set) { return set.selected; }, [&]() -> auto& { return decks.selected; });
  for (const auto& [nation, presets] : latest.byNation) {
    // A nation that one of the sides lacks is compared as an empty one.
    const auto presetsIn = [&](const DeckSet& set) -> const auto& { return set.byNation.Get(nation).OrEmpty(); };
    // This is a function so that an entry is made only when a value is really taken; comparing
    // alone adds nothing to the decks.
    const auto own = [&]() -> auto& { return decks.byNation[nation].Set(); };
    follow([&](const DeckSet& set) { return presetsIn(set).selectedIndex; },
           [&]() -> auto& { return own().selectedIndex; });
    for (const auto& [index, deck] : presets->byIndex)
      follow([&](const DeckSet& set) { return presetsIn(set).byIndex.Get(index).OrEmpty(); },
             [&]() -> auto& { return own().byIndex[index]; });
  }
  return hasTaken;
}

void CardCollectionScreen::Release() {
  // A redraw still waiting would otherwise go on after the release.
  _redraw.Cancel();
  _inventoryView->ReleaseGeneralCards();
}

bool CardCollectionScreen::HasConqueror() const {
  return !DeckCollection::LacksConqueror(*_inventory, *MetaServer::Config());
}

void CardCollectionScreen::UpdateWarning() const { SetVisible(_warningNoConqueror, !HasConqueror()); }

void CardCollectionScreen::ResetSelectedCard() {
  if (_selectedSlot) UIService::RaiseNew<ICardSlotHandler::DeselectedEvent>();
}

void CardCollectionScreen::OnSlotStateChanged(CardSlotState previous, CardSlotState state) const {
  // Only steps between resting and selected matter to the skill tutorial. InUse to Selected
  // counts, Normal to InUse doesn't.
  const auto isResting = [](CardSlotState at) { return at == CardSlotState::Normal || at == CardSlotState::InUse; };
  if ((isResting(previous) && state == CardSlotState::Selected) ||
      (previous == CardSlotState::Selected && isResting(state)))
    ShowSkillTutorial(*_deckView, *_inventoryView);
}

void CardCollectionScreen::OnCardPlaced(const ICardSlotHandler::PlaceEvent& event) {
  if (event.Slot->Kind() == CardSlotKind::General)
    return s_log.Error("{0} is not implemented for {1}", "OnCardPlaced", "GeneralCardSlot");
  if (_selectedSlot) Place(event.Slot, _selectedSlot, event.UnitTutorialId);
}

// The slots are passed by value because FinishEdit clears _selectedSlot, which may be the very
// card given here.
void CardCollectionScreen::Place(Ref<CardSlot> deckSlot, Ref<CardSlot> card, std::optional<UIElementId> tutorialId) {
  _inventory->PlaceCardInDeckAtIndex(card->Id(), deckSlot->IndexInDeck());
  _deckView->InitializeSlot(deckSlot, card->Id());
  card->ResetState();
  FinishEdit();
  TellTutorial(tutorialId).Forget();
}

void CardCollectionScreen::OnCardReplaced(const ICardSlotHandler::ReplaceEvent& event) {
  if (_selectedSlot) Replace(event.Slot, _selectedSlot);
}

void CardCollectionScreen::Replace(Ref<CardSlot> deckSlot, Ref<CardSlot> card) {
  // The id is kept now, as InitializeSlot gives the slot another card, while the replaced one
  // still has to be reset in the inventory.
  const auto replaced = deckSlot->Id();
  if (deckSlot->Kind() == CardSlotKind::General)
    _inventory->ReplaceCurrentGeneral(card->Id());
  else if (!DeckCollection::ReplaceCard(replaced, card->Id(), *_inventory->GetCurrentDeck().second,
                                        *MetaServer::Config()))
    return;
  // A refused replacement has returned before this line, so the views and the selection stay as
  // they were.
  _deckView->InitializeSlot(deckSlot, card->Id());
  card->ResetState();
  _inventoryView->ResetCardStateById(replaced);
  FinishEdit();
  TellTutorial(std::nullopt).Forget();
}

// Takes a card without a chosen place. A general goes to the general's slot, a unit to a free
// slot, and if the deck is full it replaces the card in the first one.
void CardCollectionScreen::OnCardTaken(const ICardSlotHandler::TakeEvent& event) {
  if (event.Slot->Kind() == CardSlotKind::General) return Replace(_deckView->GeneralSlot(), event.Slot);
  if (const auto free = _deckView->TryGetFreeUnitCardSlot()) return Place(free, event.Slot, event.UnitTutorialId);
  Replace(_deckView->UnitCardSlots().front(), event.Slot);
}

void CardCollectionScreen::OnCardRemoved(const ICardSlotHandler::RemoveEvent& event) {
  if (event.Slot->Kind() == CardSlotKind::General)
    return s_log.Error("{0} is not implemented for {1}", "OnCardRemoved", "GeneralCardSlot");
  // The id is needed for the inventory view after the card has left the deck.
  const auto removed = event.Slot->Id();
  DeckCollection::RemoveCard(removed, *_inventory->GetCurrentDeck().second);
  _inventoryView->ResetCardStateById(removed);
  _deckView->InitializeSlot(event.Slot, "");
  FinishEdit();
}

void CardCollectionScreen::FinishEdit() {
  _deckView->ResetUnitCardSlotsState();
  _deckView->GeneralSlot()->ResetState();
  _selectedSlot = nullptr;
  // The data is sorted at once, so a save right after the edit sends the sorted deck. The slots
  // follow in RedrawDeckLater.
  DeckCollection::SortDeck(*_inventory->GetCurrentDeck().second, *MetaServer::Config());
  RedrawDeckLater().Forget();
  UpdateWarning();
}

// The cards move to their sorted places after a pause in milliseconds, which lets the player see
// where his card went first.
Task<> CardCollectionScreen::RedrawDeckLater() {
  const auto redraw = _redraw.Begin(DestroyToken());
  co_await Delay(std::chrono::milliseconds(_delayAfterUpdate), redraw);
  // Slots don't change places while one of them is selected.
  co_await WaitUntil([this] { return !_selectedSlot; }, redraw);
  co_await _deckView->UpdateCards();
}

void CardCollectionScreen::ShowNewDeck() {
  _selectedSlot = nullptr;
  // A redraw still waiting belongs to the deck shown before.
  _redraw.Cancel();
  TryFillDeck();
  UpdateWarning();
  ShowSkillTutorial(*_deckView, *_inventoryView);
}

void CardCollectionScreen::OnNationSwitched(const NationSwitchedEvent& event) {
  _inventoryView->UpdateInventory();
  std::shared_ptr<IMusicPlayer> player;
  // Music changes only if the nation has some and a player is registered; otherwise what is
  // playing goes on.
  if (const auto music = GlobalServices::Get<IMusicConfig>()->TryResolveNationMusicData(event.Nation);
      music && GlobalServices::TryGet(player))
    player->Play(music->eventRef, music->paramRef).Forget();
  ShowNewDeck();
  UpdateNationInfoButton();
}

void CardCollectionScreen::TryFillDeck() {
  auto& deck = _inventory->GetCurrentDeckCards();
  // Only a wholly empty deck is filled. One with a single card is left as the player made it.
  if (!deck.empty()) return;
  for (auto& id : GetAutofilledDeck()) deck.emplace_back(std::move(id));
  _deckView->SetCards();
  // These cards are in the deck now, so their slots in the inventory have to show it.
  for (const auto& id : deck) _inventoryView->ResetCardStateById(id);
}

// Two passes put one conqueror first and then fill up in inventory order. With three slots and
// units a, b, c and d, of which c is the conqueror, the first pass gives c and the second c, a, b.
// Without a conqueror the deck is filled all the same, after a warning.
std::vector<std::string> CardCollectionScreen::GetAutofilledDeck() const {
  const auto config = MetaServer::Config();
  const auto nation = _inventory->SelectedNation();
  std::vector<std::string> ids;
  ForEachUnitOf(nation, *_inventory, *config, [&](const std::string& id, const CardConfig& card) {
    if (ids.empty() && IsConqueror(card)) ids.push_back(id);
  });
  if (ids.empty()) s_log.Warning("There is no conqueror in inventory");
  ForEachUnitOf(nation, *_inventory, *config, [&](const std::string& id, const CardConfig&) {
    if (ids.size() < _deckView->UnitCardSlots().size()) AddOnce(id, ids);
  });
  // Cutting takes cards from the end, so the conqueror in front stays as long as one card is
  // allowed.
  if (const auto& settings = config->deckSettings) ResizeIfBigger(ids, settings->maxCards);
  return ids;
}

void CardCollectionScreen::TrySelectNextCard(bool isReverse) {
  // Searches one list in a circle from the selected slot. The result is null if the selection
  // isn't in that list, and the selected slot itself if no other fits, so a selection in the deck
  // doesn't jump to the inventory.
  const auto next = [&](const CardSlots& slots, auto isSkipped) -> Ref<CardSlot> {
    const auto count = slots.size();
    const auto selected = std::ranges::find(slots, _selectedSlot);
    if (!_selectedSlot || selected == slots.end()) return nullptr;
    const auto from = static_cast<std::size_t>(selected - slots.begin());
    for (std::size_t step = 1; step < count; ++step) {
      // Adding count keeps the unsigned index from going below zero. Backwards from slot 0 of 5,
      // step 1 gives 4; forwards from slot 4 it gives 0.
      const auto& slot = slots[(isReverse ? from + count - step : from + step) % count];
      if (!slot->IsLocked() && slot->Kind() == CardSlotKind::Unit && !isSkipped(*slot)) return slot;
    }
    return _selectedSlot;
  };
  const auto& units = _deckView->UnitCardSlots();
  auto found = next(CardSlots(units.begin(), units.end()), [](const CardSlot&) { return false; });
  // Cards in use are passed over here, since they have their place in the deck.
  if (!found)
    found = next(_inventoryView->Cards(), [](const CardSlot& slot) { return slot.State() == CardSlotState::InUse; });
  if (found)
    UIService::RaiseNew<ICardSlotHandler::SelectedEvent>(
        [&](auto& event) { event.SetUpInInventory(found, CardSlotKind::Unit); });
}

void CardCollectionScreen::UpdateNationInfoButton() {
  const auto nation = _inventory->SelectedNation();
  // The callback asks for the nation at the click, so it follows the selection.
  _nationInfoButton->Init({[this] { OnGoToNationInfo.Raise(_inventory->SelectedNation()); },
                           MetaServer::Profile()->LevelByNation(nation), ReadyNationRewards(nation)});
}

Task<> CardCollectionScreen::SaveCurrentDeck() {
  if (!_inventory || _player != MetaServer::Profile()->Id()) co_return;  // The next player's login closes the screen.
  // Both sides are compared without empty places, so moving a gap about doesn't cause a request.
  const auto former = WithoutEmptyPlaces(MetaServer::Profile()->inventory.OrEmpty().deckSet.OrEmpty());
  auto decks = WithoutEmptyPlaces(_inventory->deckSet.OrEmpty());
  // This can change the decks, so it comes before the comparison and the sending.
  DeckCollection::KeepUnknownCards(former, decks, *MetaServer::Config());
  if (decks == former) {
    _unsavedDecks.Clear();
    co_return;
  }
  // They are shown again at the next opening, and sent again after it, until the backend has answered.
  _unsavedDecks = decks;
  // One that it has refused, it would refuse again.
  if ((co_await MetaServer::ChangeDeckSet(decks)).verdict == Verdict::Answered) _unsavedDecks.Clear();
}

// A tutorial may wait for a card in the saved deck, by whatever button it has come there.
Task<> CardCollectionScreen::TellTutorial(std::optional<UIElementId> id) {
  // Outside a tutorial an edit isn't sent from here. During one, the save is awaited before the
  // click is reported, so the step that follows finds the deck saved.
  const auto tutorial = TutorialController::Instance();
  std::shared_ptr<INewTutorialFacade> facade;
  if ((tutorial && tutorial->CurrentTutorialStep) ||
      (GlobalServices::TryGet(facade) && facade->IsMetaTutorialInProgress()))
    co_await SaveCurrentDeck();
  // A replacement passes no id: it is saved for the tutorial but reports no click.
  if (id) ReportButtonClick(*id);
}

}  // namespace game::collection
