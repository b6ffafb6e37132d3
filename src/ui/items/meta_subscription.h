#pragma once

#include <functional>
#include <utility>

#include "meta/server/meta_server.h"

namespace game {

// Hears an event of the meta server until the subscription ends or the listener is destroyed. It keeps the bus in hand:
// views outlast the meta server when the program ends.
template <class TEvent, class Handler>
Subscription SubscribeToMeta(Component* listener, Handler handler) {
  class Hearing final : public Object {};  // the bus can only end all that one object hears
  const auto hearing = New<Hearing>();
  MetaServer::Subscribe<TEvent>(
      hearing.get(), std::function<void(const TEvent&)>([component = Listener(listener), handler](const TEvent& event) {
        if (const auto alive = component.Lock()) handler(event);
      }));
  return Subscription(
      [events = MetaServer::Instance()->Events(), hearing] { events->UnsubscribeListener(hearing.get()); });
}

}  // namespace game
