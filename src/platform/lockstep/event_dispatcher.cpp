/*
 * Raises an event on the channel of its own type, then up the chain of parents, skipping types
 * without a channel.
 */
#include "platform/lockstep/event_dispatcher.h"

#include "platform/core/call_safely.h"
#include "platform/lockstep/event_types.h"

namespace game::lockstep {

void EventDispatcher::Dispatch(const FrameEvent& event, const EventTypes& types) const {
  for (auto id = event.id; id >= 0; id = types.ParentOf(id))
    if (const auto& channel = _channels[types.TypeIndexOf(id)]) CallSafely([&] { channel->Raise(event); });
}

}  // namespace game::lockstep
