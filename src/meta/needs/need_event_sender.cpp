/*
 * Carries need events from the battle, the meta-game and direct senders to the subscribed
 * handlers. Every event passes through the static SendNeedEvent, which finds the bus by a weak
 * pointer and either dispatches the event or, while the bus is closed, buffers it. Initialize has
 * to run first; the holder of Open's subscription then calls ApplyAllFalseStartedEvents to deliver
 * what came early. Handlers may subscribe, unsubscribe or send further events while they are
 * called, so entries are removed only once no dispatch is running.
 */
#include "meta/needs/need_event_sender.h"

#include <algorithm>
#include <utility>

#include "meta/server/meta_server.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/scenario/events.h"

namespace game {
namespace {

using simulation::NeedType;

// Does not keep the bus alive: once its owners let go of it, Instance gives null and the static
// operations do nothing.
std::weak_ptr<NeedEventSender> s_instance;

// With a member pointer the event's amount becomes the parameter's first value; without one the
// event goes out with no parameter.
template <class E>
void Relay(NeedEventSender* bus, NeedType type, int E::* value = nullptr) {
  MetaServer::Subscribe<E>(bus, [type, value](const E& event) {
    NeedEventSender::SendNeedEvent(type, value ? std::optional(NeedParam{event.*value}) : std::nullopt);
  });
}

}  // namespace

std::shared_ptr<NeedEventSender> NeedEventSender::Instance() { return s_instance.lock(); }

void NeedEventSender::Initialize() {
  // Set before the relays, because they send through Instance and an event would be lost without
  // it.
  s_instance = SharedOf(this);
  RelayMetaEvents();
  _battleEvents = lockstep::SessionRunner::Events()->Subscribe<simulation::EventOnNeedEventSent>(
      [](const auto& event) { SendNeedEvent(event.needType, NeedParam::Convert(event.needParam)); });
}

void NeedEventSender::RelayMetaEvents() {
  Relay(this, NeedType::DailyQuestRewardsCountChanged, &DailyQuestRewardsCountChangedEvent::amount);
  Relay<DailyQuestRewardTakenEvent>(this, NeedType::DailyQuestRewardTaken);
  Relay(this, NeedType::LeagueRewardsCountChanged, &LeagueRewardsCountChangedEvent::amount);
  Relay<LeagueRewardTakenEvent>(this, NeedType::LeagueRewardTaken);
  Relay(this, NeedType::MarathonRewardsCountChanged, &MarathonRewardsCountChangedEvent::amount);
  Relay<MarathonRewardTakenEvent>(this, NeedType::MarathonRewardTaken);
  Relay(this, NeedType::HornOfPlentyFillmentChanged, &HornOfPlentyFillmentChangedEvent::amount);
  Relay(this, NeedType::CheckPlayerRating, &RatingChangedEvent::rating);
}

Subscription NeedEventSender::Open() {
  _isOpen = true;
  // The subscription shares ownership of the bus, so the bus lives at least as long as it stays
  // open. When it ends, events are buffered again.
  return Subscription([self = SharedOf(this)] { self->_isOpen = false; });
}

void NeedEventSender::ApplyAllFalseStartedEvents() {
  // The list is emptied before sending, so a second call repeats nothing. If the bus is still
  // closed, the events go back into the fresh list in the same order instead of growing the one
  // being walked.
  for (auto& [type, param] : std::exchange(_falseStartNeedEvents, {})) SendNeedEvent(type, std::move(param));
}

void NeedEventSender::SendNeedEvent(NeedType type, std::optional<NeedParam> param) {
  const auto bus = Instance();
  if (!bus) return;
  if (bus->_isOpen)
    bus->Dispatch(type, param ? &*param : nullptr);
  else
    bus->_falseStartNeedEvents.push_back({type, std::move(param)});
}

void NeedEventSender::Dispatch(NeedType type, const NeedParam* param) {
  // Stored before the handlers run, so that they can already read the button of this click.
  if (type == NeedType::ButtonClicked && param) LastClickedButton = static_cast<UIElementId>(param->value);
  {
    // The guard lives in its own block so that the count is back down before the test below. A
    // nested dispatch ends with a count of 1 or more and removes nothing, which keeps the index of
    // the outer loop valid.
    ++_dispatches;
    const Subscription end([this] { --_dispatches; });
    // By index, because a handler may subscribe others; they hear this event too.
    for (std::size_t i = 0; i < _handlers.size(); ++i)
      if (const auto alive = _handlers[i].listener.Lock()) _handlers[i].handler->CheckNeedEvent(type, param);
  }
  if (_dispatches == 0)
    std::erase_if(_handlers, [](const Entry& entry) { return entry.isLeaving || !entry.listener.Lock(); });
}

NeedEventSender::Entry* NeedEventSender::Find(const INeedEventHandler* handler) {
  // Entries whose listener has ended are passed over, so a new handler at the address of an old
  // one gets an entry of its own.
  const auto found = std::ranges::find_if(
      _handlers, [handler](const Entry& entry) { return entry.handler == handler && entry.listener.Lock(); });
  return found == _handlers.end() ? nullptr : &*found;
}

// A handler that subscribes twice keeps its one entry and its place in the order. Clearing the
// mark also cancels an Unsubscribe that has not taken effect yet. The reference holds only until
// the next entry is added.
NeedEventSender::Entry& NeedEventSender::Add(INeedEventHandler* handler) {
  auto* entry = Find(handler);
  if (!entry) entry = &_handlers.emplace_back(Listener(handler), handler);
  entry->isLeaving = false;
  return *entry;
}

void NeedEventSender::Subscribe(INeedEventHandler* handler) {
  if (const auto bus = Instance()) bus->Add(handler);
}

void NeedEventSender::Subscribe(const std::shared_ptr<INeedEventHandler>& handler) {
  if (const auto bus = Instance()) bus->Add(handler.get()).kept = handler;
}

// Only marks the entry, so a handler can leave in the middle of a dispatch. One kept by shared
// pointer is held until the entry is erased.
void NeedEventSender::Unsubscribe(const INeedEventHandler* handler) {
  const auto bus = Instance();
  if (auto* const entry = bus ? bus->Find(handler) : nullptr) entry->isLeaving = true;
}

}  // namespace game
