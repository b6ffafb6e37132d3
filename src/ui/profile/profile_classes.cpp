/*
 * Registers the component classes of the profile's views, pools included, in one call.
 */
#include "ui/profile/profile_classes.h"

#include "platform/scene/component_classes.h"
#include "ui/profile/league_views.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/profile/player_views.h"
#include "ui/profile/portrait_item_view.h"
#include "ui/profile/ui_nation_rating_widget.h"

namespace game {

// Has to run before a template that uses one of these classes is loaded. A new view has to be
// added to one of the lists, whose grouping follows the headers and has no effect of its own.
void RegisterProfileClasses() {
  ComponentClasses::Register<NationRatingView, PlayerAvatarView, PlayerStatusView, ProfileAchievementView,
                             ProfileAchievementViewLocalPool, WinStreakView>();
  ComponentClasses::Register<UIPortraitItemView, PlayerPortraitSelectableViewLocalPool, UIPortraitSelectButton>();
  ComponentClasses::Register<PlayerNameController, PlayerPortraitController, UILeagueIcon, UIProfileRatingPanel,
                             UINationRatingWidget>();
}

}  // namespace game
