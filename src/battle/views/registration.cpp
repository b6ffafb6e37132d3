/*
 * Registers the component and asset classes of the battle views, and the one service here that
 * lives in the container. RegisterViews does both, while RegisterViewClasses needs no container
 * and can be called alone. LoadLandingMarkers then initialises that service, so it can run only
 * once the container has been filled by RegisterViews and can resolve.
 */
#include "battle/views/registration.h"

#include "battle/land/map_land.h"
#include "battle/views/battle_entity_view.h"
#include "battle/views/benchmark_data.h"
#include "battle/views/blitzkrieg_effect.h"
#include "battle/views/buff_display.h"
#include "battle/views/buff_markers.h"
#include "battle/views/building_spot_view.h"
#include "battle/views/building_view.h"
#include "battle/views/capture_point_view.h"
#include "battle/views/click_point_controller.h"
#include "battle/views/construction_visuals.h"
#include "battle/views/cover_view.h"
#include "battle/views/damageable_props.h"
#include "battle/views/death_effect.h"
#include "battle/views/delayed_appearing_target_display.h"
#include "battle/views/deployment_looks.h"
#include "battle/views/explosive_unit_view.h"
#include "battle/views/fog_of_war.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/prohibited_zone.h"
#include "battle/views/projectile_view.h"
#include "battle/views/rally_point_view.h"
#include "battle/views/render_detected_view.h"
#include "battle/views/resource_package_point_view.h"
#include "battle/views/select_view.h"
#include "battle/views/sim_prediction_culling_updater.h"
#include "battle/views/skill_aim.h"
#include "battle/views/skill_visual_zone.h"
#include "battle/views/skill_visual_zones_controller.h"
#include "battle/views/skin_applier.h"
#include "battle/views/skin_material_applier.h"
#include "battle/views/soldier_pose.h"
#include "battle/views/soldier_view.h"
#include "battle/views/squad_view.h"
#include "battle/views/strategy_point_info.h"
#include "battle/views/tank_animation.h"
#include "battle/views/targeted_recruitment_visual_zone.h"
#include "battle/views/team_materials.h"
#include "battle/views/trailer_behavior.h"
#include "battle/views/unit_fire_range.h"
#include "battle/views/unit_path.h"
#include "battle/views/unit_view.h"
#include "battle/views/vehicle_view.h"
#include "battle/views/view_templates.h"
#include "battle/views/void_zone_view.h"
#include "battle/views/weapon_helpers.h"
#include "battle/views/weapon_view.h"
#include "framework/assets/asset_provider.h"
#include "platform/assets/asset_types.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "ui/visual/building_looks.h"

namespace game::views {

void RegisterViewClasses() {
  // Lockstep's own entity view classes come along with this call, so a caller of
  // RegisterViewClasses needn't register them separately.
  lockstep::RegisterEntityViewClasses();
  // RenderDetectedView looks for FowObject on the renderers it collects, so the two belong
  // together here.
  ComponentClasses::Register<PooledEntityViewUpdater, ViewTemplates, BattleEntityView, GameplayObjectView, FowObject,
                             RenderDetectedView, SelectionCircle, SelectView, UnitRadiusDynamicRenderer, UnitFireRange,
                             DeathEffectComponent>();
  ComponentClasses::Register<SquadView, UnitSkin, UnitView, DummyUnitView, AimAnimationLayerSwitcher, SoldierSkin,
                             SoldierView, SoldierPose, ExplosiveUnitView, LandmineUnitView>();
  ComponentClasses::Register<BaseVehicleViewDepender, KubelWagenDriver, VehicleSkin, TankSkin, VehicleView, TankView,
                             TankAnimationController, VehiclePose, DeploymentModeDisplayComponent,
                             CarrierAnimationDisplayer, TrailerBehavior>();
  // ProjectileView is listed beside the artillery view derived from it because it is a usable
  // class of its own: its collision handler is empty, and the destruction event alone sends it
  // back to the pool. ProjectileTrail is needed too, as the artillery view spawns it from a
  // template reference.
  ComponentClasses::Register<BaseWeaponViewDepender, WeaponView, CannonView, MachinegunView, RifleView, Grw34View,
                             FlamethrowerView, WeaponOwnerView, KubelWagenShooter, Grw34TransformHelper, VFX_FadeObject,
                             ProjectileTrail, ProjectileView, ArtilleryProjectileView>();
  ComponentClasses::Register<SkinApplierComponent, SkinMaterialApplierComponent, SkinEffectsApplierComponent,
                             CustomizationRenderMaterial, CustomizationParticleMaterial, CustomizationBuilding,
                             BlitzkriegVFXPoolObject, ShinySwitcher, BlitzkriegEffect, BuffDisplayComponent,
                             DefenceView, HealView, RepairView, UIBuffView, PropagandaSkillView, PropagandaBoxView,
                             RTSClickSpawn>();
  // RallyPointView takes its other renderers from its children when it wakes, so its template
  // needs to name only the flag's renderer.
  ComponentClasses::Register<BuildingView, BuildingSpotView, ScaffoldingPoolObject, ConstructionModelRaiseAnimation,
                             CommandCenterDestructionPlayer, RallyPointView, CoverView, CoverSelectionAnimation,
                             DamageablePropsView, DamageablePropsController>();
  // CaptureProgressCircle serves more than the capture points: ResourcePackagePointView spawns one
  // as its ring from a prototype field.
  ComponentClasses::Register<CaptureProgressCircle, CircleProgressView, CapturePointFlagView, FlagHoist,
                             FlagViewsContainer, CapturePointVisualSpawner, CapturePointView,
                             ResourcePackagePointView>();
  // SkillProhibitedZone has no members of its own, yet it has to be registered, since the
  // activator's template field refers to it by that type. The activator needs no entry in the
  // container: on waking it registers itself with BattleServices under both of its interfaces.
  ComponentClasses::Register<SkillVisualZoneAnimatorEventProcessor, BaseSkillVisualZone, AttackSkillVisualZone,
                             MissileStrikeSkillVisualZone, OneRocketAttackSkillVisualZone, ScorchedEarthSkillVisualZone,
                             DefensiveShellingSkillVisualZone, BlackMarkSkillVisualZone, RectAttackSkillVisualZone,
                             VictoryHighwayRectSkillVisualZone, IncreaseVisibilitySkillVisualZone,
                             SpawnVoidZoneVisualZone, DeadMenAttackVisualZone, SkillVisualZonesController,
                             SkillProhibitedZone, SkillProhibitedZoneActivator, AoeIndicatorEffect, DefaultVoidZoneView,
                             OwnerDifferedVoidZoneView, ThermiteMixtureVoidZoneView>();
  // DelayedAppearingTargetDisplay is the component; the instantiator with the similar name is a
  // service and goes into the container in RegisterViews.
  ComponentClasses::Register<SkillAim, SkillAimPool, TargetedRecruitmentVisualZone, DelayedAppearingTargetDisplay,
                             ClickPointController, UnitPath, UnitPathController, FoWController, MinimapFoWLayerUI,
                             SimPredictionCullingUpdater>();
  // SeasonalModel is the one class in these lists that is qualified with the land namespace, and
  // it is why the map's header is included.
  ComponentClasses::Register<StrategyPointInfo, UnitDeploymentButtonVisualConfigComponent, land::SeasonalModel>();
  // These are assets, not components, and so go into a separate registry.
  // UnitDeploymentButtonVisualConfig is the asset, while the class with the Component suffix is
  // registered among the components above.
  AssetTypes::Register<EffectsDisplayConfig, TeamMaterialConfig, UnitDeploymentButtonVisualConfig, BenchmarkData>();
}

void RegisterViews(ContainerBuilder& builder) {
  RegisterViewClasses();
  // A singleton, so that the object LoadLandingMarkers initialises is the same one that later
  // users resolve.
  builder.Register<DelayedAppearingTargetDisplayInstantiator>(Lifetime::Singleton);
}

Task<> LoadLandingMarkers(Resolver& services) {
  // This isn't a coroutine: the service is resolved during the call itself, and just the
  // initialisation is left to the returned task. The caller has to await that task to know that
  // the markers are ready.
  return services.Resolve<DelayedAppearingTargetDisplayInstantiator>()->Initialize();
}

}  // namespace game::views
