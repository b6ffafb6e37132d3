/*
 * Runs a draw from the button press to the reveal, including the choice of a featured unit.
 * OnDrawButtonClicked takes the turn and calls Draw, which first asks NeedToGoToSelectUnit whether
 * to buy, to open the selection or to do nothing. A purchase goes through the draw service and its
 * items are shown by the reward state, while the selection is a path of its own that ends without
 * buying. The event may end while a popup is open, so premises built from StaysOn close those
 * popups.
 */
#include "features/events/draw/draw_featured_items.h"
#include "features/events/draw/draw_page.h"
#include "features/events/draw/draw_purchaser.h"
#include "features/events/draw/featured_unit_selection.h"
#include "features/events/draw/rules_window.h"
#include "features/events/window/in_game_events_state.h"
#include "framework/logging/log_manager.h"
#include "meta/items/item_parser.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/sprint.proto.h"
#include "services/guidance/game_triggers.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/premise.h"
#include "ui/popups/waiting_screen.h"

namespace game::events {
namespace {

constexpr auto kDrawSkipAnimation = "DrawSkipAnimation";
constexpr auto kNoDrawEvent = "Failed to find draw event by id: {0}";

const LoggerOf<InGameEventsState> s_log;

// Brings units and mastery points to one shape, so that both can be compared by UnitId. Mastery
// points give the id of the card they belong to and their amount; any other item gives its own id
// twice and an amount of 0.
ItemModel ToItemModel(const Item& item) {
  if (const auto* const points = item.As<MasteryPointItem>()) return {points->CardId, points->Id, points->Amount};
  return {item.Id, item.Id, 0};
}

// The best event beside the draws in which the unit, or mastery of it, can be earned.
std::string FindEventWith(const std::string& unitId, const Events& events) {
  const auto config = MetaServer::Config();
  for (const auto& event : events) {
    const auto& sprint = config->sprintEvents.Get(event->id).OrEmpty();
    // Free and premium rewards count alike, and the first match wins, so the order of the events
    // passed in decides. An event without a sprint config has empty lists here and is passed over.
    for (const auto* const rewards : {&sprint.rewards, &sprint.premiumRewards})
      for (const auto& [points, reward] : *rewards)
        for (const auto& item : ItemParser::Parse(reward->reward, *config))
          if (ToItemModel(*item).UnitId == unitId) return event->id;
  }
  return {};
}

}  // namespace

std::vector<PurchaseButtonModel> InGameEventsState::GetPurchaseButtons(const std::string& eventId) {
  return _services.DrawPages->CreateButtons(eventId);
}

bool InGameEventsState::IsDrawAnimationSkipped() { return _dataProvider->Get<bool>(kDrawSkipAnimation); }

void InGameEventsState::SetDrawAnimationSkipped(bool isSkipped) { _dataProvider->Set(kDrawSkipAnimation, isSkipped); }

// One draw at a time: a second button that is pressed while the first one asks or pays does nothing.
Task<> InGameEventsState::OnDrawButtonClicked(std::string eventId, int multiplier, bool wantWatchAd) {
  // Not const, because the turn is given back below before the coroutine ends. OnBuyLootbox takes
  // the same one.
  auto turn = _draw.TryEnter();
  if (!turn) co_return;
  const auto draw = Draw(std::move(eventId), multiplier, wantWatchAd);
  // Waits for the end of the draw without yet taking its outcome. The turn is released and the
  // window refreshed first, and only the last await passes on a failure, so an error in Draw can't
  // leave the buttons locked or the page stale.
  co_await draw.Ended();
  turn.reset();
  if (!UntilStop().IsCancelled()) co_await UpdateWindow();
  co_await draw;
}

Task<> InGameEventsState::Draw(std::string eventId, int multiplier, bool wantWatchAd) {
  // Holds while the event is on and this state runs. Its token closes the question about the unit
  // when either ends.
  const Premise isOn(InGameEventUtils::StaysOn(eventId), UntilStop());
  const auto choice = co_await NeedToGoToSelectUnit(eventId, isOn.UntilOver());
  // The premise is checked again since the question may have been open for a while. Nothing also
  // covers a missing draw or event and a popup that was closed from outside.
  if (!isOn.Holds() || choice == DrawChoice::Nothing) co_return;
  // Selecting a unit doesn't go on to the purchase; the player presses the draw button again
  // afterwards.
  if (choice == DrawChoice::SelectUnit) co_return co_await OnSelectFeatureUnit(eventId);

  const auto items = co_await _services.Draws->PurchaseDraw(eventId, multiplier, wantWatchAd);
  if (!items) co_return s_log.Warning("[{0}] purchase failed", "OnDrawButtonClicked");
  if (items->empty()) co_return s_log.Warning("[{0}] no rewards to display", "OnDrawButtonClicked");
  // Sent before the reveal, so they go out even if the player leaves while it is shown.
  NeedEventSender::SendNeedEvent(simulation::NeedType::DrawRewardCollected);
  GameTriggersManager::Fire(DrawRewardCollected());
  auto reveal = _rewards->Show({.addedItems = *items,
                                .sourceWidget = Type::Of<DrawSubscreenView>(),
                                .obtainSource = ObtainSource::DrawEvent,
                                .showMode = ShowMode::Scene,
                                .animated = !IsDrawAnimationSkipped()});
  LogInstruction(reveal, s_log);
  co_await Reveal(std::move(reveal));
  // Recorded only after the reveal and only if the window is still open. It tells whether the last
  // finished draw was one for an ad.
  if (IsOpen()) _wasWatchingAds = wantWatchAd;
}

// Decides what a press on the draw button leads to. The player is asked only if the event has
// generated featured items, none is selected yet and CanSelectDrawItem finds some to choose from;
// in the other valid cases the draw is bought at once.
Task<InGameEventsState::DrawChoice> InGameEventsState::NeedToGoToSelectUnit(std::string eventId,
                                                                            CancellationToken untilOver) {
  const auto draw = MetaServer::Config()->eventsCollection.OrEmpty().draws.Get(eventId).Hold();
  if (!draw) {
    s_log.Error("Failed to find draw config: {0}", eventId);
    co_return DrawChoice::Nothing;
  }
  const auto event = InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), eventId);
  if (!event) {
    s_log.Error(kNoDrawEvent, eventId);
    co_return DrawChoice::Nothing;
  }
  if (event->generatedFeaturedItems.empty()) {
    s_log.Warning("Nothing to select. Draw: {0}", draw->type);
    co_return DrawChoice::Buy;
  }
  if (!event->selectedFeaturedItem.empty() || !co_await CanSelectDrawItem(eventId)) co_return DrawChoice::Buy;
  co_return co_await ShowDrawConfirmationPopupAndWaitResult(std::move(untilOver));
}

Task<bool> InGameEventsState::CanSelectDrawItem(std::string eventId) {
  const auto& draw = MetaServer::Config()->eventsCollection.OrEmpty().draws.Get(eventId).OrEmpty();
  // Draws without an entry in the profile, or with fake featured rewards, offer no choice. This is
  // settled before the service is asked for the items.
  if (!MetaServer::Profile()->eventsCollection.OrEmpty().drawInfos.Find(draw.type) || !draw.fakeFeaturedRewards.empty())
    co_return false;
  const auto items = co_await _services.DrawFeaturedItems->GetSelectableFeaturedItemsAsync(std::move(eventId));
  co_return !items.empty();
}

Task<InGameEventsState::DrawChoice> InGameEventsState::ShowDrawConfirmationPopupAndWaitResult(
    CancellationToken untilOver) {
  // The button handlers write to this local by reference. That works because the coroutine, and
  // with it the local, stays alive until RunOver has returned.
  auto choice = DrawChoice::Nothing;
  auto accept =
      ButtonConfig::Of("Draw/NOT_SELECTED_UNIT_POPUP_ACCEPT_BUTTON", [&choice] { choice = DrawChoice::SelectUnit; });
  accept.Style = ButtonStyle::Green;
  const auto end = co_await RunOver<ConfirmationState>(
      {.TitleText = Translate("Draw/NOT_SELECTED_UNIT_POPUP_TITLE"),
       .ContentText = Translate("Draw/NOT_SELECTED_UNIT_POPUP_DESCRIPTION"),
       .AcceptButton = accept,
       .CancelButton =
           ButtonConfig::Of("Draw/NOT_SELECTED_UNIT_POPUP_CANCEL_BUTTON", [&choice] { choice = DrawChoice::Buy; }),
       .DisableBackgroundCloseAction = true},
      std::move(untilOver));
  // No result means that the popup was ended from outside, for example because the event is over.
  // Then nothing is bought.
  co_return end ? choice : DrawChoice::Nothing;
}

Task<> InGameEventsState::OnSelectFeatureUnit(std::string eventId) {
  const auto featured = co_await _services.DrawFeaturedItems->GetSelectableFeaturedItemsAsync(eventId);
  // The state may have stopped while the items were loading, so this comes before anything is
  // shown over it.
  if (UntilStop().IsCancelled()) co_return s_log.Warning("[{0}] state was closed", "OnSelectFeatureUnit");
  if (featured.empty()) co_return s_log.Warning("[{0}] No featured units to show", "OnSelectFeatureUnit");
  const auto event = InGameEventUtils::TryFindActiveEventById(*MetaServer::Profile(), eventId);
  if (!event) co_return s_log.Error(kNoDrawEvent, eventId);

  SelectFeaturedUnitViewPayload payload{.EventId = eventId};
  // Fetched once for all units, so each of them is searched for in the same list in the same
  // order.
  const auto otherEvents = _services.ActiveEvents->GetActiveEvents(InGameEventsUIWindowMode::Other);
  for (const auto& item : featured) {
    auto& model = payload.Items.emplace_back(ToItemModel(*item));
    model.EventId = FindEventWith(model.UnitId, otherEvents);
  }
  // Nothing is preselected when the stored item can't be parsed, as when the player hasn't chosen
  // yet.
  if (const auto selected = ItemParser::TryParseOneItem(event->selectedFeaturedItem, *MetaServer::Config()))
    payload.SelectedUnit = ToItemModel(*selected);
  const Premise isOn(InGameEventUtils::StaysOn(eventId));
  const auto next = co_await RunOver<SelectFeaturedUnitViewController>(std::move(payload), isOn.UntilOver());
  if (!next)
    co_return s_log.Warning("[{0}] state was closed, during SelectFeaturedUnitView show", "OnSelectFeatureUnit");
  // An instruction that leads elsewhere ends the whole events window with it. None and GoBack stay
  // here and refresh the page, so that it shows the new choice.
  if (*next != StateMachineInstruction::None && *next != StateMachineInstruction::GoBack) co_return End(*next);
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  co_await UpdateWindow();
}

// Also serves the rules button of the gacha page, which passes its own event id.
Task<> InGameEventsState::OnDrawInfoButtonClicked(std::string eventId) {
  if (!co_await RunOver<DrawRulesController>({std::move(eventId)}))
    s_log.Warning("[{0}] state was closed, while the rules were shown", "OnDrawInfoButtonClicked");
}

}  // namespace game::events
