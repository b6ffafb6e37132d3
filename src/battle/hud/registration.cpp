/*
 * Makes the battle interface known to the rest of the program in two ways. Services go into the
 * container through the builder, to be resolved by interface, while component classes go to
 * ComponentClasses, which takes no builder. RegisterBattleHud is the single entry: it registers
 * the services, then calls the plates, notifications, minimap and widgets for their own classes
 * and the helpers here for the rest. A class is passed as a template argument, so a new one needs
 * its header included as well as its name in a list.
 */
#include "battle/hud/registration.h"

#include "battle/contracts/battle_hud_window.h"
#include "battle/hud/arrow_mesh_generator.h"
#include "battle/hud/battle_blur_screenshot.h"
#include "battle/hud/battle_hud.h"
#include "battle/hud/building_spot_pins.h"
#include "battle/hud/capture_point_selection.h"
#include "battle/hud/exit_battle.h"
#include "battle/hud/general_widget.h"
#include "battle/hud/group_buttons.h"
#include "battle/hud/hover_hint.h"
#include "battle/hud/joystick_view.h"
#include "battle/hud/not_enough_tooltip.h"
#include "battle/hud/plain_tier_up_button.h"
#include "battle/hud/rally_point_controls.h"
#include "battle/hud/recruit_squad_button.h"
#include "battle/hud/recruitment_panel.h"
#include "battle/hud/replacing_button.h"
#include "battle/hud/resource_pack_timer.h"
#include "battle/hud/resource_tooltips.h"
#include "battle/hud/resources_widget.h"
#include "battle/hud/selection_effects.h"
#include "battle/hud/skill_aiming.h"
#include "battle/hud/skill_buttons.h"
#include "battle/hud/skill_statuses.h"
#include "battle/hud/squad_item_battle_status.h"
#include "battle/hud/squad_skill_buttons.h"
#include "battle/hud/supply_drops.h"
#include "battle/hud/tier_up_button.h"
#include "battle/hud/troop_actions.h"
#include "battle/hud/troops_list.h"
#include "battle/minimap/ui_minimap_widget.h"
#include "battle/notifications/notification.h"
#include "battle/plates/battle_plates.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "ui/windows/ui_service.h"

namespace game::hud {
namespace {

// Lets code that knows only the contract open and start the window, without depending on BattleHUD
// itself.
class BattleHudWindow final : public Implements<battle::IBattleHudWindow> {
 public:
  // Finishes only when OpenWindow has, so a caller that awaits it can go on to Init.
  Task<> Open() override { co_await UIService::OpenWindow<BattleHUD>(false); }
  void Init() override {
    // Does nothing while the window isn't loaded, and doesn't remember the request; call it again
    // after Open in that case.
    if (const auto hud = UIService::TryGetLoadedWindow<BattleHUD>()) hud->Init();
  }
};

// These classes refer to one another: the panel holds the tier sub-panels and a card template, a
// sub-panel its tier-up button, and a card its drag button, the shared info panel and the
// not-enough placement. Keep them registered together.
void RegisterRecruitment() {
  ComponentClasses::Register<UIRecruitmentPanel, UITierSubpanel, UIRecruitSquadButton, UIRecruitSquadDragButton,
                             UISquadInfoBattleTooltip, UITierUpDoubleTapButton, TierUpButtonState, UITierUpButton,
                             UITooltipNotEnoughBattleResources, UITooltipNotEnoughPlacement>();
}

// Covers the resource counters, their tooltips and the supply drop widgets; the not-enough
// tooltips belong to the recruitment list instead.
void RegisterResources() {
  ComponentClasses::Register<UIResourcesWidget, TeamPointsChangeEventListener, SupplyDecreaseEventListener,
                             ResourcePackTimer>();
  ComponentClasses::Register<TooltipActivator, AmmoTooltipActivator, SupplyTooltipActivator, TeamPointsTooltipActivator,
                             ResourceTooltip, AmmoResourceTooltip, SupplyResourceTooltip, TeamPointsTooltip>();
  ComponentClasses::Register<UIDropSupplyCostPanel, UIDropSupplyCostItem, UIDropSupplyCostItemPool,
                             UIResourcesReceivedWidget>();
}

void RegisterSkills() {
  ComponentClasses::Register<WidgetGeneralInBattle, GeneralButton, BattlePointsProgressBar,
                             WidgetGeneralInBattleAnimationController, SkillButtonBase, DoubleStateSkillButton,
                             SkillButton, UISkillInfoBattleBody>();
  // Aiming has its own group here, with the joystick and the choice of a capture point beside the
  // skill aim.
  ComponentClasses::Register<SkillInputUIElement, ConfirmPositionButton, RectangleSelection, RectSkillAim, JoystickView,
                             CapturePointSelectionWidget, CapturePointSelectionButton,
                             CapturePointSelectionButtonPool>();
  ComponentClasses::Register<SkillStatusesWidget, SkillStatusList, SkillStatusView, SkillStatusViewPool,
                             ActivateSquadSkillButton, CarrierSkillButton>();
}

void RegisterTroops() {
  ComponentClasses::Register<UIGroupsWidget, UIGroupButton, UIGroupsMenu, UIGroupsMenuJoin, UIGroupsMenuDisband,
                             UIRadialMenu, UIRadialMenuElement, UIRadialMenuForceDirection>();
  ComponentClasses::Register<UITroopsList, UITroopsPlaceholdersList, UISquadItemLocalPool, UISquadItem,
                             UISquadItemUIObjectIdUpdater, UISquadItemBattleStatus, DoubleTapHandler>();
  ComponentClasses::Register<UITroopsFeatureSelect, UITroopsFeatureDeselect, UITroopsFeatureStop,
                             UITroopsFeatureRetreat, UITroopsFeatureDisband, DisbandConfirmationTip,
                             UIDisbandConfirmPanel, UIDeselectWidget, UITroopsControlsWidget, UIRallyPointControls>();
  ComponentClasses::Register<UIToolsWidget, ScreenSelectionEffect, MinimapSelectionEffect, SelectionButtonsGroup>();
}

}  // namespace

void RegisterBattleHud(ContainerBuilder& builder) {
  // One instance serves the whole container, and it is found through IBattleHudWindow, not by its
  // class, which is local to this file.
  builder.Register<BattleHudWindow>(Lifetime::Singleton).AsImplementedInterfaces();
  // This event and the next share one interface, so whoever resolves IUIControllerEvent needs no
  // knowledge of either class.
  builder.Register<DisbandConfirmationShown>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<DisbandConfirmationHidden>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<ArrowMeshGenerator>(Lifetime::Singleton).AsImplementedInterfaces();
  widgets::RegisterBattleWidgetClasses();
  ComponentClasses::Register<BattleHUD, ExitBattleUIWindow, UIExitBattleWidget, BattleBlurScreenshot, HoverHint,
                             ReplacingButton, SuddenButton>();
  ComponentClasses::Register<BuildingSpotPins, UIBuildingSpot, UIBuildingPinState>();
  plates::RegisterPlateClasses();
  notifications::RegisterNotificationClasses();
  minimap::RegisterMinimapClasses();
  RegisterRecruitment();
  RegisterResources();
  RegisterSkills();
  RegisterTroops();
}

}  // namespace game::hud
