// What follows the events of the meta-game: offers, in-game events, popups and polls that begin by them, and the
// comparison of each profile with the one before it. None of it has rules yet.
#pragma once

#include <memory>

#include "meta/events/meta_events.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

class ITriggerProcessor : public virtual Object {};

class OffersOps final : public Implements<ITriggerProcessor> {
 public:
  static Task<> UpdateTimers() { return CompletedTask(); }
};
class InGameEventsOps final : public Implements<ITriggerProcessor> {};
class CustomPopupsOps final : public Implements<ITriggerProcessor> {};

class TriggerSubscriber final : public Object {
 public:
  void Subscribe(std::shared_ptr<ITriggerProcessor>, const std::shared_ptr<MetaEventBus>&) {}
};

class PollSubscriber final : public Object {
 public:
  void Subscribe(const std::shared_ptr<MetaEventBus>&) {}
};

class ProfileObserver final : public Object {
 public:
  static void Initialize(const std::shared_ptr<MetaEventBus>&) {}
  static void Subscribe() {}
};

}  // namespace game
