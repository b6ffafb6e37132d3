// The event dispatcher, from which views, HUD, sounds and analytics hear of battles.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "platform/core/event.h"
#include "platform/lockstep/event.h"
#include "platform/lockstep/type_index.h"

namespace game::lockstep {

class EventTypes;
class Session;

// Serves all sessions of the process, also those that don't exist yet: a listener tells them apart by the session that
// the event names. A listener that throws is reported to UnobservedErrors, and the battle goes on. Main thread only.
class EventDispatcher : public Object {
 public:
  Event<Session&> started;    // a battle begins, or goes on from a snapshot
  Event<Session&> resynced;   // one was set to another state; also after the start from a snapshot
  Event<Session&> advanced;   // after each tick, before its events
  Event<Session&> predicted;  // after each tick without its inputs, which runs anew once they have come
  Event<Session&> simulated;  // after each tick and its events
  Event<Session&> updated;    // once a rendered frame
  Event<Session&> destroyed;

  // Calls the method for each event of this class and of those below it, until the owner ends or unsubscribes.
  template <class E, class Owner>
  void Subscribe(Owner* owner, void (Owner::*method)(const E&)) {
    ChannelOf<E>().Subscribe(owner, method);
  }
  template <class E, class Owner>
  void Unsubscribe(Owner* owner, void (Owner::*method)(const E&)) {
    ChannelOf<E>().Unsubscribe(owner, method);
  }
  template <class E>
  Subscription Subscribe(std::function<void(const E&)> function) {
    return ChannelOf<E>().Subscribe(std::move(function));
  }

  // Calls the handlers of the event's own class, then those of each base.
  void Dispatch(const FrameEvent& event, const EventTypes& types) const;

 private:
  struct IChannel {
    virtual ~IChannel() = default;
    virtual void Raise(const FrameEvent& event) const = 0;
  };
  template <class E>
  struct Channel final : IChannel {
    void Raise(const FrameEvent& raised) const override { event.Raise(static_cast<const E&>(raised)); }
    Event<const E&> event;
  };

  template <class E>
  Event<const E&>& ChannelOf() {
    auto& channel = _channels[detail::kTypeIndex<E>];
    if (!channel) channel = std::make_unique<Channel<E>>();
    return static_cast<Channel<E>&>(*channel).event;
  }

  std::vector<std::unique_ptr<IChannel>> _channels{detail::TypeCount()};  // by type index
};

}  // namespace game::lockstep
