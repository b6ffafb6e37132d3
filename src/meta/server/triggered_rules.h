// The rules that follow the meta-game's events. They call MetaServer, so they lie above it.
#pragma once

#include <memory>

#include "meta/events/meta_events.h"
#include "platform/core/cancellation.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

class ITriggeredRules : public virtual Object {
 public:
  virtual void Subscribe(const std::shared_ptr<MetaEventBus>& events) = 0;
  // Runs before each periodic save, while a player is logged in. The token is cancelled when his line breaks.
  virtual Task<> UpdateTimers(CancellationToken line) = 0;
};

}  // namespace game
