/*
 * Makes the hangar's component classes, its camera settings asset and its services known to the
 * platform. It has to run before the container is asked for one of these services.
 */
#include "features/hangar/hangar.h"

#include "features/hangar/hangar_controller.h"
#include "features/hangar/hangar_slot_loader.h"
#include "features/hangar/scene_props.h"
#include "features/hangar/units_show.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"

namespace game::hangar {

void RegisterHangar(ContainerBuilder& builder) {
  ComponentClasses::Register<HangarSlot, HangarUnit, HangarSkin, VisualModelStates, VFXLevelControl,
                             SingleHangarCameraParent, HangarRotator, UnitRotator, HangarController,
                             HangarSlotLightInitializer, UIUnitsShowScreen, UnitSlot, SingleHangarCameraParentBone,
                             HangarAnimationEvents, HangarNationMaterial, HangarNationSprite, HangarToggleObjects,
                             ShootingActor>();
  AssetTypes::Register<HangarCameraSettings>();
  builder.Register<SingleUnitHangarActivityChanged>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<HangarSlotLoader>(Lifetime::Singleton);
  // One instance under both types: whoever asks for ILobbyHangar gets the same object as through
  // EventSceneManager.
  builder.Register<EventSceneManager>(Lifetime::Singleton).AsSelf().As<ILobbyHangar>();
}

}  // namespace game::hangar
