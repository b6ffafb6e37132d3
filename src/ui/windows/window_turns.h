// The order of the window service's operations, one of which runs at a time. Only for this folder's files.
#pragma once

#include <cstdint>

#include "platform/core/object.h"
#include "platform/core/subscription.h"
#include "platform/tasks/task.h"
#include "platform/ui/canvas.h"

namespace game {

class WindowTurns final : public Object {
 public:
  // While it is enabled, the blocker keeps the pointer from everything else.
  explicit WindowTurns(Ref<Canvas> raycastBlocker);

  bool IsBusy() const { return _running > 0; }
  // Whether a window's hook may be waiting for what is asked for now. The running operation ends only after the hook.
  bool IsAskedByHook() const;

  // Waits for all that were asked for before: a window that is opened and then closed is closed in the end.
  Task<> Wait();
  // Others wait until the subscription ends.
  Subscription Begin(bool blocksPointers);

 private:
  const Ref<Canvas> _raycastBlocker;
  int _running = 0;
  std::uint32_t _ticketsGiven = 0;
  std::uint32_t _ticketsServed = 0;
};

}  // namespace game
