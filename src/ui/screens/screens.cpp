/*
 * Makes the events of screen_events.h known to the container, and the buttons and camera helpers
 * known as component classes, so that templates can name them.
 */
#include "ui/screens/screens.h"

#include "framework/utils/register_each.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "ui/screens/switching_button.h"
#include "ui/screens/window_buttons.h"

namespace game {
void RegisterScreenParts(ContainerBuilder& builder) {
  // Every final event of screen_events.h has its place here. UISignal is only a base and stays
  // out.
  RegisterEach<IUIControllerEvent, HangarInitialized, CameraDragStateChanged, CameraLookAtCalled, MissClicked,
               BattleDoubleStateButtonSelected, MetaCardsOpened, UnitInfoOpened, UnitInfoClosed, CardCollectionExited,
               CardLevelSilentChangedEvent, ProfileLoadingStatusChangedEvent, FakeCurrencyChanged,
               BuildingSpecializationUIVisibilityChanged, UnitSelectedEvent, RallyPointSet, AssetsLifeTimeScopeEndEvent,
               TierButtonStateChanged, GeneralLevelUppedUIEvent, FriendInviteClickedInfo, ShopLootboxRefreshedEvent,
               PortraitSelectionChanged, QuestRewardCollectedEvent>(builder);
  // This doesn't go through the builder, so it isn't bound to one container.
  ComponentClasses::Register<UILinkButton, UIOpenWindowButton, OpenShopStateButton, UIButtonMissClick, SwitchingButton,
                             CameraDragRaycastDisabler, CameraDragSelectableDisabler>();
}

}  // namespace game
