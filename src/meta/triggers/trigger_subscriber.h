// Turns the meta-game's events into the triggers that the configuration names.
#pragma once

#include <memory>

#include "meta/events/meta_events.h"
#include "meta/rules/condition_checker.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

class ITriggerProcessor : public virtual Object {
 public:
  virtual Task<> Update(TriggerType trigger, TriggerParameters param) = 0;
};

// Feeds one processor. An event's handling ends when the processor's update has ended.
class TriggerSubscriber final : public Object {
 public:
  void Subscribe(std::shared_ptr<ITriggerProcessor> subscriber, MetaEventBus& events);

 private:
  template <class... Events>
  void Follow(MetaEventBus& events);
  template <class E>
  Task<> On(const E* event);

  std::shared_ptr<ITriggerProcessor> _processor;
};

}  // namespace game
