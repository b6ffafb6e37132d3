/*
 * Sends the requests of in-game events to the backend and turns the answers into results and
 * client events. Each operation awaits Ask, logs a refusal and then builds its result; sprints end
 * in TakeRewards, gachas and draws in TakeOpenings, and both of these raise the events too. A call
 * without an answer isn't logged here, since IsRefused needs a response. Ask has already stored
 * the profile of the answer, where the call takes one, when ProfileChangedEvent is raised.
 */
#include "meta/server/operations/event_operations.h"

#include "meta/server/operations/operation.h"
#include "net/calls/event_calls.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using EventInfo = ItemSource::InGameEventInfo;
using EventType = ItemSource::InGameEventType;
using SourceType = ItemSource::SourceType;

const LoggerOf<RemoteServer> s_log;

// Describes where sprint items came from. The points go as text into the last field, so 250
// becomes "250"; the field before it, which TakeOpenings fills with the attempts, stays empty.
ItemSource FromSprint(std::string eventId, int currentPoints) {
  return {.gainedSourceType = SourceType::SprintEventReward,
          .sourceInGameEventInfo =
              EventInfo{EventType::SprintEvent, std::move(eventId), {}, std::to_string(currentPoints)}};
}

// The end of the purchase of some openings, which are announced together.
template <class Response>
EventOperations::Openings TakeOpenings(const Answer<Response>& answer, EventType type, std::string eventId,
                                       int attempts) {
  // Starts with the outcome and no openings, which is what the caller gets after a refusal or
  // without an answer.
  EventOperations::Openings openings{answer.Success(), {}};
  Items all;
  if (answer.IsSuccess()) {
    // The items are gathered twice, by opening for the caller and in one list for the event.
    // Openings of 3 and 2 items give two entries and a single ItemGainedEvent with 5 items.
    for (const auto& opening : answer->openings) {
      // An opening whose tokens give no items still gets its entry, so positions here match those
      // in the answer.
      openings.items.push_back(ParseTokens(opening->addedItems));
      all.insert(all.end(), openings.items.back().begin(), openings.items.back().end());
    }
  }
  // Raised after a failure as well, while the next call raises nothing when the list is empty.
  RaiseProfileChanged();
  RaiseItemsGained(all, {.gainedSourceType = SourceType::GachaEventReward,
                         .sourceInGameEventInfo = EventInfo{type, std::move(eventId), std::to_string(attempts), {}}});
  return openings;
}

}  // namespace

// Sends the present collection together with the new events, keyed by their ids.
Task<Outcome<bool>> EventOperations::UpdateInGameEventsCollection(
    std::vector<std::shared_ptr<protomodel::events::InGameEvent>> items) {
  protomodel::Map<std::string, protomodel::Part<protomodel::events::InGameEvent>> newEvents;
  for (const auto& item : items) {
    // A map has one value for a key, so a second event with the same id is an error of the caller.
    // It is raised before anything is sent.
    if (newEvents.Find(item->id)) throw DuplicateKeyException(Format("There are two new events {0}.", item->id));
    newEvents.Set(item->id, item);
  }
  const auto answer =
      co_await Ask(calls::UpdateEventsCollection, CurrentProfile()->eventsCollection.Hold(), std::move(newEvents));
  if (answer.IsRefused()) s_log.Error("Unable to update events collection: ({0})", answer->result);
  // A refusal and a missing answer both end here, so no event is raised unless the backend has
  // accepted the collection.
  if (!answer.IsSuccess()) co_return answer.Success();
  RaiseProfileChanged();
  // The loop above copied the pointers into the map, so the vector is still whole and can be
  // handed over.
  MetaServer::Raise<InGameEventGeneratedEvent>(std::move(items));
  co_return true;
}

// The points name the stage and go to the backend; currentPoints stays in the client and only
// describes the source of the items.
Task<Rewards<bool>> EventOperations::TakeSprintReward(std::string eventId, int points, int currentPoints,
                                                      bool isPremium) {
  const auto answer = co_await Ask(calls::TakeSprintReward, eventId, points, isPremium);
  // The placeholders go by number and not by place: {1} is points and {0} the result, though the
  // result comes last in the text.
  if (answer.IsRefused())
    s_log.Error("Unable to take a reward for the {1} stage of the {2} event: {0}", answer->result, points, eventId);
  co_return TakeRewards(answer, FromSprint(eventId, currentPoints));
}

Task<Rewards<bool>> EventOperations::TakeAllSprintRewards(std::string eventId, int currentPoints) {
  const auto answer = co_await Ask(calls::TakeAllSprintRewards, eventId);
  if (answer.IsRefused())
    s_log.Error("Unable to take available rewards of the {1} event: {0}", answer->result, eventId);
  co_return TakeRewards(answer, FromSprint(eventId, currentPoints));
}

Task<EventOperations::Openings> EventOperations::BuyGacha(std::string eventId, int count, int currentStep) {
  const auto answer = co_await Ask(calls::BuyGacha, eventId, count);
  if (answer.IsRefused())
    s_log.Error("Unable to buy gacha of the event {1} (openings count = {2}): {0}", answer->result, eventId, count);
  // The attempts are the total after this purchase: 10 openings bought at step 5 are told as "15".
  co_return TakeOpenings(answer, EventType::GachaEvent, eventId, count + currentStep);
}

Task<EventOperations::Openings> EventOperations::BuyDraw(std::string eventId, int count, bool adsWatched,
                                                         int currentStep) {
  const auto answer = co_await Ask(calls::BuyDraw, eventId, count, adsWatched);
  if (answer.IsRefused())
    s_log.Error("Unable to buy draw of the event {0} (openings count = {1}, adsWatched = {2}): {3}", eventId, count,
                adsWatched, answer->result);
  co_return TakeOpenings(answer, EventType::DrawEvent, eventId, count + currentStep);
}

// No value means a refusal or no answer; an empty list is a success with nothing to select.
Task<std::optional<std::vector<std::string>>> EventOperations::GetSelectableFeaturedItems(std::string eventId) {
  const auto answer = co_await Ask(calls::GetSelectableFeaturedItems, eventId);
  if (answer.IsRefused())
    s_log.Error("Unable to get selectable featured items of the event {0}: {1}", eventId, answer->result);
  if (!answer.IsSuccess()) co_return std::nullopt;
  co_return std::vector<std::string>(answer->items.begin(), answer->items.end());
}

Task<Outcome<bool>> EventOperations::SelectFeaturedItem(std::string eventId, std::string itemId) {
  const auto answer = co_await Ask(calls::SelectFeaturedItem, eventId, itemId);
  if (answer.IsRefused())
    s_log.Error("Unable to select featured item {0} of the event {1}: {2}", itemId, eventId, answer->result);
  co_return answer.Success();
}

Task<Purchased> EventOperations::PurchaseEventPass(std::string passId, std::string receipt) {
  const auto store = MetaServer::GetCurrentStoreFromReceipt(receipt);
  const auto answer = co_await Ask(calls::PurchaseEventPass, passId, receipt, store);
  if (answer.IsRefused()) s_log.Warning("Unable to buy event pass ({0}): {1}", answer->result, answer->cause);
  // ToPurchased raises nothing itself, unlike TakeRewards, so the profile is announced here. The
  // items of the pass are only returned, without an ItemGainedEvent.
  RaiseProfileChanged();
  co_return ToPurchased(answer);
}

}  // namespace game
