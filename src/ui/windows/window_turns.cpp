/*
 * Lets operations through one by one, in the order of their tickets. A caller awaits Wait and then
 * holds the subscription from Begin until it is done; nothing may be awaited between the two,
 * since the next ticket is then held back only by IsBusy.
 */
#include "ui/windows/window_turns.h"

#include "platform/tasks/frame_loop.h"
#include "ui/windows/hooks.h"

namespace game {

WindowTurns::WindowTurns(Ref<Canvas> raycastBlocker) : _raycastBlocker(raycastBlocker) {
  if (_raycastBlocker) _raycastBlocker->SetEnabled(false);
}

bool WindowTurns::IsAskedByHook() const { return IsBusy() && IsInHook(); }

Task<> WindowTurns::Wait() {
  const auto ticket = _ticketsGiven++;
  // Counts the ticket as served however the coroutine ends, so that those behind it don't wait for
  // ever.
  const Subscription served([this] { ++_ticketsServed; });
  // Ticket 2, for example, goes on once 0 and 1 have left Wait and nothing runs.
  co_await WaitUntil([this, ticket] { return _ticketsServed == ticket && !IsBusy(); });
}

Subscription WindowTurns::Begin(bool blocksPointers) {
  ++_running;
  if (blocksPointers && _raycastBlocker) _raycastBlocker->SetEnabled(true);
  // Shares ownership, so that the counter is still there if the subscription ends last.
  return Subscription([self = SharedOf(this), blocksPointers] {
    --self->_running;
    if (blocksPointers && self->_raycastBlocker) self->_raycastBlocker->SetEnabled(false);
  });
}

}  // namespace game
