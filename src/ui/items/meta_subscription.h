#pragma once

#include <utility>

#include "meta/server/meta_server.h"

namespace game {

// Hears an event of the meta server until the subscription ends, which ends the listener's others on that bus too. It
// keeps the bus in hand: views outlast the meta server when the program ends.
template <class TEvent, class Handler>
Subscription SubscribeToMeta(Component* listener, Handler handler) {
  MetaServer::Subscribe<TEvent>(listener, std::function<void(const TEvent&)>(std::move(handler)));
  return Subscription([events = MetaServer::Instance()->Events(), key = static_cast<const Object*>(listener)] {
    events->UnsubscribeListener(key);
  });
}

}  // namespace game
