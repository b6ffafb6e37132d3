/*
 * Makes the lobby known to the container through one function. It registers the component classes,
 * the root and idle controllers, two singletons and the client needs, then passes the same builder
 * to the registrations of the smaller features.
 */
#include "features/lobby/lobby.h"

#include "features/lobby/client_needs.h"
#include "features/lobby/custom_popup/custom_popup_state.h"
#include "features/lobby/feature_control/feature_control_system.h"
#include "features/lobby/lobby_idle_state.h"
#include "features/lobby/lobby_scene_objects.h"
#include "features/lobby/main_menu/main_menu.h"
#include "features/lobby/main_menu/main_menu_battle.h"
#include "features/lobby/main_menu/menu_banners.h"
#include "features/lobby/main_menu/meta_main_ui_window.h"
#include "features/lobby/popups/lobby_popups.h"
#include "features/lobby/ranked_match_status_keeper.h"
#include "features/lobby/root_lobby_state.h"
#include "framework/controllers_tree/controller_registration.h"
#include "platform/scene/component_classes.h"

namespace game::lobby {

void RegisterLobby(ContainerBuilder& builder) {
  RegisterFeatureElementClasses();
  // Component classes are registered by type alone, without the builder that the controllers and
  // services below need.
  ComponentClasses::Register<MetaMainUIWindow, MainMenu, MainMenuChat, MetaWidget, MainMenuBattle, MainMenuBattleNation,
                             MetaMainNationSelector, NationDepentObject, LobbyBattleButton, TroopsButtonView,
                             UpgradeNotificator, DrawMainMenuButton, RoadToGloryMainMenuButton, BannerRotator,
                             DailyRewardsMenuBanner, GoToBootcampBanner, RearSupportMenuBanner, LobbyCamera>();
  RegisterController<RootLobbyState>(builder);
  RegisterController<LobbyIdleState>(builder);
  // A single instance is needed here, because its list of subscribers is shared state: the camera
  // that subscribes and whoever sends the intentions have to meet at the same list.
  builder.Register<LobbySceneObjectsActivenessManipulator>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<RankedMatchStatusKeeper>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterClientNeeds();

  RegisterFeatureControl(builder);
  RegisterRateUs(builder);
  RegisterMailRewards(builder);
  RegisterPolls(builder);
  RegisterSocialNetworks(builder);
  RegisterCustomPopups(builder);
}

}  // namespace game::lobby
