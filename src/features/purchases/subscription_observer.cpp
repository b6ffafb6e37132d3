/*
 * Turns the profile's subscription end into a live status and tells the interface when that status
 * flips. Profile and login events run the same check, which compares with the cached status and
 * end; while the subscription is active, one waiting task repeats the check just after the end,
 * since no profile event need come then. Separately, gained subscription days write a name into
 * the client info, and the check clears it once the subscription is over.
 */
#include "features/purchases/subscription_observer.h"

#include <algorithm>
#include <chrono>

#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "protomodel/subscription/subscription.proto.h"
#include "telemetry/analytics/user_properties_handler.h"
#include "ui/windows/ui_service.h"

namespace game::purchases {
namespace {

using protomodel::player::ClientInfo;

constexpr std::chrono::milliseconds kCheckDelay{200};

void SetName(const std::string& name) {
  if (MetaServer::Profile()->clientInfo.OrEmpty().lastPurchasedSubscription == name) return;
  MetaServer::ModifyClientInfo([&](ClientInfo& info) { info.lastPurchasedSubscription = name; });
}

}  // namespace

void SubscriptionObserver::Initialize() {
  MetaServer::Subscribe<ItemGainedEvent>(this, &SubscriptionObserver::OnItemGained);
  MetaServer::Subscribe<ProfileChangedEvent>(this, [this](const auto& event) { CheckAndUpdateValues(*event.profile); });
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto& event) { CheckAndUpdateValues(*event.profile); });
  if (MetaServer::IsAuthenticated()) CheckAndUpdateValues(*MetaServer::Profile());
}

void SubscriptionObserver::CheckAndUpdateValues(const protomodel::player::Profile& profile) {
  const auto endTime = profile.subscription.OrEmpty().endTime;
  const bool isActive = profile.GetSubscriptionStatus(protomodel::SynchronizedNow(), false);
  const bool hasFlipped = isActive != _isActive;
  const bool hasMoved = endTime != _subscriptionEndTime;
  // Stored before the event goes out, as listeners ask IsSubscriptionActive while they handle it.
  _isActive = isActive;
  _subscriptionEndTime = endTime;
  // Other profile changes leave the running wait alone. A new end cancels it, and a wait for that
  // end begins if the subscription is active.
  if (hasFlipped || hasMoved) {
    _monitor.Cancel();
    if (isActive) MonitorActiveStatus(_monitor.Begin()).Forget();
  }
  if (hasFlipped) UIService::RaiseNew<SubscriptionStatusChanged>([&](auto& event) { event.Status = isActive; });
  // An end that moved while the status stayed inactive keeps the name for now; the next check with
  // the same end clears it.
  if (!isActive && (hasFlipped || !hasMoved)) SetName("");
}

// The clock may be set back while it waits.
Task<> SubscriptionObserver::MonitorActiveStatus(CancellationToken token) {
  do {
    // An end already past counts as 0, so at least the check delay is waited: 5000 ms left make
    // 5200, -300 make 200.
    const auto left = std::max(_subscriptionEndTime - protomodel::SynchronizedNow(), std::int64_t{0});
    co_await Delay(std::chrono::milliseconds(left) + kCheckDelay, token);
  } while (protomodel::SynchronizedNow() < _subscriptionEndTime);
  CheckAndUpdateValues(*MetaServer::Profile());
}

// What was paid for names the subscription; a gift or a trial only where there is no name yet.
void SubscriptionObserver::OnItemGained(const ItemGainedEvent& event) {
  using SourceType = ItemSource::SourceType;
  for (const auto& item : event.gainedItems) {
    if (!item->As<SubscriptionDay>()) continue;
    const bool hasName = !MetaServer::Profile()->clientInfo.OrEmpty().lastPurchasedSubscription.empty();
    if (event.gainedSourceType == SourceType::Purchase)
      SetName(UserPropertiesHandler::SubscriptionDaysToName(item->Amount));
    else if (!hasName)
      SetName(event.gainedSourceType == SourceType::Trial ? "Trial" : "Reward");
  }
}

}  // namespace game::purchases
