// Starts the in-game events that a trigger calls for, and hands them to the backend.
#pragma once

#include "meta/triggers/trigger_subscriber.h"
#include "platform/tasks/async_lock.h"

namespace game {

// Updates run one after the other, so that each sees the events of those before it. They log what went wrong, and never
// fail. The rules are those of InGameEventsOps.
class InGameEventsProcessor final : public Implements<ITriggerProcessor> {
 public:
  Task<> Update(TriggerType trigger, TriggerParameters param) override;

 private:
  AsyncLock _lock;
};

}  // namespace game
