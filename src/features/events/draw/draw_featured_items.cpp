/*
 * Fetches the items a player may choose from in a draw and keeps them by event id. The controller
 * runs two loops side by side, one by the minute and one by the clock, and both go through Update,
 * which may skip its turn. Ids already in the map are answered without a call, so a pass asks the
 * server only for the rest. A login empties the map.
 */
#include "features/events/draw/draw_featured_items.h"

#include <algorithm>
#include <chrono>

#include "battle/contracts/rts_game.h"
#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "framework/time/time_service.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "ui/windows/ui_service.h"

namespace game::events {

class InGameEventsUIWindow;

namespace {

constexpr std::chrono::minutes DelayAfterMidnightMinutes{5};
constexpr std::chrono::minutes RefreshAfterEvery{1};

const LoggerOf<DrawFeaturedItemsCacheUpdateController> s_log;

}  // namespace

// The id is taken by value because the coroutine still needs it after the wait, when a caller's
// string could be gone.
Task<Items> DrawFeaturedItemsCacher::GetSelectableFeaturedItemsAsync(std::string eventId) {
  if (const auto known = _featuredItemsByEventId.find(eventId); known != _featuredItemsByEventId.end())
    co_return known->second;
  const auto rewards = co_await MetaServer::GetSelectableFeaturedItems(eventId);
  Items items;
  for (const auto& reward : rewards.value_or(std::vector<std::string>()))
    for (auto& item : ItemParser::Parse(reward, *_getConfig())) items.push_back(std::move(item));
  if (!items.empty()) _featuredItemsByEventId[eventId] = items;
  co_return items;
}

Task<> DrawFeaturedItemsCacher::PrewarmSelectableFeaturedItems(CancellationToken token) {
  for (const auto& event : _activeEvents->GetActiveEvents(InGameEventsUIWindowMode::Draw)) {
    co_await GetSelectableFeaturedItemsAsync(event->id);
    if (token.IsCancelled()) co_return;
  }
}

Task<EmptyPayloadType> DrawFeaturedItemsCacheUpdateController::Execute(ResourcesPtr, ChildrenPtr,
                                                                       CancellationToken token) {
  // The next player may be offered other items.
  MetaServer::Subscribe<AuthenticatedEvent>(this, [this](const auto&) { _drawFeaturedItemsCacher->Clear(); });
  co_await WhenAll(AfterMidnightUpdate(token), DelayedUpdate(token));
  co_return EmptyPayloadType();
}

// Waits by the clock in short steps, because a device that sleeps doesn't count its frames.
Task<> DrawFeaturedItemsCacheUpdateController::AfterMidnightUpdate(CancellationToken token) {
  while (!token.IsCancelled()) {
    const auto now = _timeService->GetCurrentUtcTime();
    DateTime target = std::chrono::floor<std::chrono::days>(now) + DelayAfterMidnightMinutes;
    // At 00:03 UTC the target is 00:05 today, and from 00:05 on it is tomorrow's. With > in place
    // of >=, a pass at exactly 00:05 would find no time left and update again at once.
    if (now >= target) target += std::chrono::days(1);
    for (auto rest = target - now; rest > TimeSpan::zero(); rest = target - _timeService->GetCurrentUtcTime())
      co_await Delay(std::min<GameTime::Duration>(rest, RefreshAfterEvery), token);
    co_await Update(token);
  }
}

Task<> DrawFeaturedItemsCacheUpdateController::DelayedUpdate(CancellationToken token) {
  while (!token.IsCancelled()) {
    co_await Delay(RefreshAfterEvery, token);
    co_await Update(token);
  }
}

// An error is taken from the finished task and logged here, so that a failed fetch doesn't end the
// loop that asked for it. Cancellation is expected and isn't logged.
Task<> DrawFeaturedItemsCacheUpdateController::Update(CancellationToken token) {
  if (SkipUpdate()) co_return;
  const auto update = _drawFeaturedItemsCacher->PrewarmSelectableFeaturedItems(token);
  co_await update.Ended();
  if (update.Error() && !IsCausedByCancellation(update.Error()))
    s_log.Error(update.Error(), "The items to choose from can't be fetched");
}

bool DrawFeaturedItemsCacheUpdateController::SkipUpdate() {
  std::shared_ptr<battle::IRTSGame> battle;
  // The pointer is read only if TryGet has succeeded.
  return (BattleServices::TryGet(battle) && battle->IsRunning()) || UIService::IsWindowCurrent<InGameEventsUIWindow>();
}

}  // namespace game::events
