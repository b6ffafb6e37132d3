/*
 * Makes the unit screens available to the rest of the game: it registers their components by
 * class, binds the training lock event and the card upgrader as singletons, and leaves the states
 * to two registration functions of their own.
 */
#include "features/unit_info/unit_info.h"

#include "features/unit_info/unit_info_state.h"
#include "features/unit_info/unit_info_window.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::unit_info {

void RegisterUnitInfo(ContainerBuilder& builder) {
  ComponentClasses::Register<UnitInfoUIWindow, UIUnitInfoWidget, UIUnitCustomizationWidget, UICustomizationItemSlot,
                             CustomizationSlotPool, NationExperienceHandler, InfoScreenLockedStateView,
                             MetaVideoCluePopup, MetaVideoCluePopupPage>();
  builder.Register<TrainingButtonLockChangedEvent>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<UnitCardUpgrader>(Lifetime::Singleton);
  RegisterUnitInfoState(builder);
  RegisterCustomizationPreview(builder);
}

}  // namespace game::unit_info
