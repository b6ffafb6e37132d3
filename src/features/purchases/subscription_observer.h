// The observer of the player's subscription, which knows whether it is active now.
#pragma once

#include <cstdint>

#include "meta/events/meta_events.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "ui/windows/ui_events.h"

namespace game::purchases {

// Raised on the interface's bus when the subscription begins or ends.
struct SubscriptionStatusChanged final : IUIControllerEvent {
  bool Status = false;
  void Reset() override { Status = false; }
};

// Follows the profile and the synchronized clock, so that screens change at the very end without an answer of the
// backend.
class SubscriptionObserver final : public Object {
 public:
  void Initialize();  // once, before the first login
  bool IsSubscriptionActive() const { return _isActive; }

 private:
  void CheckAndUpdateValues(const protomodel::player::Profile& profile);
  void OnItemGained(const ItemGainedEvent& event);
  Task<> MonitorActiveStatus(CancellationToken token);

  bool _isActive = false;
  std::int64_t _subscriptionEndTime = -1;
  LatestLoad _monitor;
};

}  // namespace game::purchases
