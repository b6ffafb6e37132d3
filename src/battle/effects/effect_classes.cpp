/*
 * Makes the effects' types known to the component and asset registries, so that templates can
 * refer to them. The platform's world and animation types are registered first, then the effects'
 * own components group by group, and last the records that are assets.
 */
#include "battle/effects/effect_classes.h"

#include "battle/effects/cloud_rendering.h"
#include "battle/effects/destroy_part.h"
#include "battle/effects/effect_events.h"
#include "battle/effects/effect_fog_creator.h"
#include "battle/effects/effect_motions.h"
#include "battle/effects/effect_projectile_controller.h"
#include "battle/effects/effect_view.h"
#include "battle/effects/fallen_body.h"
#include "battle/effects/heal_vfx.h"
#include "battle/effects/ignition.h"
#include "battle/effects/material_animations.h"
#include "battle/effects/muzzle.h"
#include "battle/effects/precipitation_manager.h"
#include "battle/effects/tread_marks.h"
#include "battle/effects/vehicle_fire.h"
#include "platform/animation/animation_classes.h"
#include "platform/assets/asset_types.h"
#include "platform/audio/sound.h"
#include "platform/scene/component_classes.h"
#include "platform/world/world_classes.h"

namespace game::effects {

// A new effect component needs its header included above and a place in one of these lists before
// a template can name it.
void RegisterEffectClasses() {
  RegisterWorldClasses();
  RegisterAnimationClasses();
  ComponentClasses::Register<SoundEmitter, PoolGameObject, GameObjectPool>();
  ComponentClasses::Register<VFX, RadiowaveVFX, PoolVFX, PlayablePoolVFX, AutoReleasePlayablePoolVFX,
                             PlayableParticlesVFX, RandomPlayVFX, EffectParticleRateFromScale, EffectView>();
  ComponentClasses::Register<Muzzle, SmallArmsMuzzle, SmallArmsBullet, Explosion>();
  ComponentClasses::Register<Fire, Smoke, VehicleFire, Ignition, ExtraMaterialDecorator, HealVFX, TreadMarks,
                             DestroyPart, FallenBody>();
  // StateActionProxy is left out on purpose of these lists: it is no component, and
  // StateActionComponent creates one for each state in its table.
  ComponentClasses::Register<ParticleSystemPlayer, ParticleSystemStopCallbackComponent, AnimationEventPlayer,
                             StateActionComponent, ActOnStateChange>();
  ComponentClasses::Register<EffectProjectileController, EffectProjectileMeshCreator, EffectAnimateParameterManager,
                             TextureAtlasAnimation, AnimatedUVs, EffectAnimatorWind, EffectSpring, FXConstraint,
                             CameraMovement>();
  ComponentClasses::Register<EffectFogCreator, RenderManager, GridHandler, PrecipitationManager,
                             CameraSnowVFXJobBehaviour, CloudConfig, CloudRendering>();
  // These go to AssetTypes because they are records that stand on their own, not components
  // attached to an object.
  AssetTypes::Register<VFXContainer, EffectAnimateParameter, FXFogParameters>();
}

}  // namespace game::effects
