// The items of which the player may choose one in each draw. Asking for them takes a call, so they are fetched ahead.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "features/events/window/active_events.h"
#include "framework/controllers_tree/controller.h"
#include "meta/items/item.h"

namespace game {
class ITimeService;
}

namespace game::events {

class DrawFeaturedItemsCacher final : public Object {
 public:
  DrawFeaturedItemsCacher(GetConfig getConfig, std::shared_ptr<ActiveEventsGetter> activeEvents)
      : _getConfig(std::move(getConfig)), _activeEvents(std::move(activeEvents)) {}

  Task<> PrewarmSelectableFeaturedItems(CancellationToken token);  // for all running draws, one after another
  // Empty when the backend has none or refuses; then the next request asks again.
  Task<Items> GetSelectableFeaturedItemsAsync(std::string eventId);
  void Clear() { _featuredItemsByEventId.clear(); }

 private:
  const GetConfig _getConfig;
  const std::shared_ptr<ActiveEventsGetter> _activeEvents;
  std::map<std::string, Items> _featuredItemsByEventId;
};

// Fetches them each minute, and shortly after midnight, unless the player is in a battle or at the events.
class DrawFeaturedItemsCacheUpdateController final : public Implements<ISimpleController> {
 public:
  DrawFeaturedItemsCacheUpdateController(std::shared_ptr<ITimeService> timeService,
                                         std::shared_ptr<DrawFeaturedItemsCacher> cacher)
      : _timeService(std::move(timeService)), _drawFeaturedItemsCacher(std::move(cacher)) {}

  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override;

 private:
  Task<> AfterMidnightUpdate(CancellationToken token);
  Task<> DelayedUpdate(CancellationToken token);
  Task<> Update(CancellationToken token);
  static bool SkipUpdate();

  const std::shared_ptr<ITimeService> _timeService;
  const std::shared_ptr<DrawFeaturedItemsCacher> _drawFeaturedItemsCacher;
};

}  // namespace game::events
