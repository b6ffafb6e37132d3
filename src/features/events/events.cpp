/*
 * Makes the timed events known to the dependency container: their services, controllers, screens
 * and scene components. RegisterEvents is the entry point and calls one function for each area.
 * Services are registered with a lifetime, while components are listed by class and screens tie a
 * controller to its view.
 */
#include "features/events/events.h"

#include "features/events/card_sources/card_caches.h"
#include "features/events/draw/draw_featured_items.h"
#include "features/events/draw/draw_page.h"
#include "features/events/draw/draw_purchaser.h"
#include "features/events/draw/featured_unit_selection.h"
#include "features/events/draw/rules_window.h"
#include "features/events/leaderboards/event_finished.h"
#include "features/events/window/gacha_page.h"
#include "features/events/window/in_game_events_state.h"
#include "features/events/window/menu_buttons.h"
#include "features/events/window/sprint_page.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/scene/component_classes.h"
#include "ui/windows/register_screen.h"

namespace game::events {
namespace {

// Components of the draw page and of the unit selection are listed by class, with their pools
// beside them. The two screens at the end bring their own views.
void RegisterDraws(ContainerBuilder& builder) {
  ComponentClasses::Register<DrawSubscreenView, EventTitleView, HighlightedProgressText, GuaranteedUnitsListView,
                             PurchaseButtonView, PurchaseButtonViewPool, DrawUnitCardSlot, DrawCardSlotPool,
                             DrawSelectedUnitCardSlotStateView, DrawCardsList>();
  builder.Register<DrawFeaturedItemsCacher>(Lifetime::Singleton);
  RegisterController<DrawFeaturedItemsCacheUpdateController>(builder);
  builder.Register<DrawAdsFeature>(Lifetime::Singleton);
  builder.Register<DrawSubscreenModelCreator>(Lifetime::Singleton);
  // Transient gives each user a purchaser of its own, so state kept in one isn't seen by another.
  // The singletons around it are shared by all who ask for them.
  builder.Register<DrawPurchaser>(Lifetime::Transient);
  RegisterScreen<DrawRulesController, DrawRulesView, DrawRulesView>(builder);
  RegisterScreen<SelectFeaturedUnitViewController, SelectFeaturedUnitView, SelectFeaturedUnitView>(builder);
}

void RegisterLeaderboards(ContainerBuilder& builder) {
  ComponentClasses::Register<LeaderboardSubscreenView, LeaderboardView, PlayerPlaceView, PlayerPlaceViewPool,
                             PlacesDelimiterView, PlacesDelimiterViewPool, PlayerCrossedRewardLineView,
                             LeaderboardPlaceAndRewardsPreviewView, LeaderboardLobbyStatusView,
                             TournamentInfoPlayerPlaceView, TournamentPlaceRewardsView,
                             TournamentPlaceRewardsViewPool>();
  RegisterLeaderboardStatuses(builder);
  // Its constructor takes the status storage and the status checker, so the container must be able
  // to supply both when this is first resolved.
  builder.Register<LeaderboardModelCreator>(Lifetime::Singleton);
  builder.Register<LeaderboardSubScreenModelCreator>(Lifetime::Singleton);
  builder.Register<TournamentInfoModelCreator>(Lifetime::Singleton);
  RegisterScreen<TournamentInfoState, TournamentInfoView, TournamentInfoView>(builder);
  RegisterEventFinished(builder);
}

void RegisterWindow(ContainerBuilder& builder) {
  // Some of these serve other areas too: the rules window of draws holds RewardsListView, and the
  // window of a finished leaderboard holds EventPicture. Taking one out of this list therefore
  // affects more than the events window.
  ComponentClasses::Register<InGameEventsUIWindow, InGameSubScreenBase, InGameEventsSideBarController,
                             InGameEventsSideBarElement, InGameEventsSideBarElementPool, EventPicture, RewardsListView,
                             GachaSubScreen, SprintEventSubScreen, SprintEventProgressItem, SprintEventProgressItemPool,
                             SprintEventWatchAdsButton, BuyEventPassButtonView, EventMainMenuButton,
                             GachaMainMenuButton>();
  builder.Register<ActiveEventsGetter>(Lifetime::Singleton);
  builder.Register<GachaPurchaser>(Lifetime::Transient);
  RegisterController<InGameEventsState>(builder);
  RegisterScreen<BuyEventPassState, BuyEventPassPopupView, BuyEventPassPopupView>(builder);
}

}  // namespace

// Card sources, leaderboards, draws and the events window are separate groups, but their screens
// use one another's components, so they are registered together.
void RegisterEvents(ContainerBuilder& builder) {
  RegisterCardSources(builder);
  RegisterLeaderboards(builder);
  RegisterDraws(builder);
  RegisterWindow(builder);
}

}  // namespace game::events
