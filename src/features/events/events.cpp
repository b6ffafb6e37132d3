#include "features/events/events.h"

#include "features/events/card_sources/card_caches.h"
#include "features/events/draw/draw_featured_items.h"
#include "features/events/leaderboards/leaderboard_statuses.h"
#include "features/events/window/active_events.h"
#include "framework/controllers_tree/controller_registration.h"

namespace game::events {

void RegisterEvents(ContainerBuilder& builder) {
  RegisterCardSources(builder);
  RegisterLeaderboardStatuses(builder);
  builder.Register<DrawFeaturedItemsCacher>(Lifetime::Singleton);
  RegisterController<DrawFeaturedItemsCacheUpdateController>(builder);
  builder.Register<ActiveEventsGetter>(Lifetime::Singleton);
}

}  // namespace game::events
