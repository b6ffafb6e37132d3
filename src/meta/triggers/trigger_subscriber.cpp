/*
 * Translates game events into a trigger type with parameters, and passes them to one processor.
 * Subscribe stores the processor and has Follow hook up each event type; On then picks the
 * TriggerOf overload for the event and calls Update. A new event needs both an overload and a
 * place in the list in Subscribe.
 */
#include "meta/triggers/trigger_subscriber.h"

#include "framework/logging/log_manager.h"
#include "protomodel/cards/nation_name.h"

namespace game {

class RemoteServer;

namespace {

using enum TriggerType;

// RemoteServer is declared above just to name this logger, so the lines here appear under its
// name.
const LoggerOf<RemoteServer> s_log;

struct Trigger {
  TriggerType type;
  TriggerParameters parameters = {};
};

Trigger About(std::string_view word, TriggerType type) {
  Trigger trigger{type};
  trigger.parameters.first = protomodel::String(word);
  return trigger;
}

Trigger TriggerOf(const AuthenticatedEvent&) { return {OnLogin}; }
Trigger TriggerOf(const RatingReceivedEvent&) { return {OnRatingReceived}; }
Trigger TriggerOf(const OfferPurchaseEvent& event) { return About(event.offerId, OnOfferPurchase); }
Trigger TriggerOf(const NewUnitsReceivedEvent& event) { return About(event.newUnit, OnNewUnitReceived); }
Trigger TriggerOf(const LeagueRewardEvent& event) { return About(event.recordId, OnLeagueReward); }
Trigger TriggerOf(const UnitTrainedEvent& event) { return About(event.CardId, OnUnitTrained); }
Trigger TriggerOf(const NationLevelGainedEvent& event) { return About(NationName(event.nation), OnNationLvlUped); }
Trigger TriggerOf(const NewGeneralReceivedEvent& event) { return About(event.newGeneral, OnNewGeneralReceived); }
Trigger TriggerOf(const GeneralLevelUpedEvent& event) { return About(event.CardId, OnNewGeneralLvlUped); }
Trigger TriggerOf(const UnitBecameMVPEvent& event) { return About(event.CardId, OnUnitBecameMVP); }
// A win with a streak of 3 gives first = 1 and second = 3; a loss gives first = 0.
Trigger TriggerOf(const BattleEndEvent& event) {
  Trigger trigger{OnBattleEnd};
  trigger.parameters.first = event.win ? 1 : 0;
  trigger.parameters.second = event.streak;
  return trigger;
}

}  // namespace

// This is no coroutine: the event is read in full before the task is returned, so the task doesn't
// depend on the pointer.
template <class E>
Task<> TriggerSubscriber::On(const E* event) {
  s_log.Information("Received {0}", Type::Of<E>().Name());
  auto [type, parameters] = TriggerOf(*event);
  return _processor->Update(type, std::move(parameters));
}

template <class... Events>
void TriggerSubscriber::Follow(MetaEventBus& events) {
  (events.Subscribe<Events>(this, &TriggerSubscriber::On<Events>), ...);
}

void TriggerSubscriber::Subscribe(std::shared_ptr<ITriggerProcessor> subscriber, MetaEventBus& events) {
  // Set before the bus is followed, as On uses the processor without a check.
  _processor = std::move(subscriber);
  Follow<AuthenticatedEvent, BattleEndEvent, OfferPurchaseEvent, RatingReceivedEvent, NewUnitsReceivedEvent,
         LeagueRewardEvent, UnitTrainedEvent, NationLevelGainedEvent, NewGeneralReceivedEvent, GeneralLevelUpedEvent,
         UnitBecameMVPEvent>(events);
}

}  // namespace game
