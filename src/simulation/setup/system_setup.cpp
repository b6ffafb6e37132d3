// All systems of a battle, in the order in which they run in every tick and hear of signals.
#include "platform/lockstep/culling_system.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/behaviour/unit_ai_systems.h"
#include "simulation/bot/bot_activation_system.h"
#include "simulation/bot/building_order_systems.h"
#include "simulation/bot/capture_points_management_systems.h"
#include "simulation/bot/squad_systems.h"
#include "simulation/bot/troops_systems.h"
#include "simulation/buffs/buff_systems.h"
#include "simulation/buffs/trigger_systems.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damage_area_systems.h"
#include "simulation/combat/damage_systems.h"
#include "simulation/combat/death_systems.h"
#include "simulation/combat/detection_systems.h"
#include "simulation/combat/void_zone_systems.h"
#include "simulation/covers/cover_systems.h"
#include "simulation/covers/repairer_system.h"
#include "simulation/covers/unit_deployment_systems.h"
#include "simulation/economy/battle_points_system.h"
#include "simulation/economy/capture_point_systems.h"
#include "simulation/economy/resource_package_systems.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/tier_system.h"
#include "simulation/economy/victory_points_systems.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/flow/commands.h"
#include "simulation/flow/game_state_system.h"
#include "simulation/flow/player_init_systems.h"
#include "simulation/model/map.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/simulation_config.h"
#include "simulation/movement/carrier_systems.h"
#include "simulation/movement/movable_system.h"
#include "simulation/movement/squads_group_systems.h"
#include "simulation/scenario/trigger_events.h"
#include "simulation/skills/skill_systems.h"
#include "simulation/squads/delayed_appearing_systems.h"
#include "simulation/squads/human_animator_systems.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/unit_systems.h"
#include "simulation/weapons/projectile_systems.h"
#include "simulation/weapons/target_search_systems.h"
#include "simulation/weapons/weapon_systems.h"

namespace game::simulation {
namespace {

// Puts the map's entities into the battle.
class MapEntitiesSystem : public System {
  // Works on the frame handed in and keeps nothing in the system itself, so everything it puts
  // into the battle lies in the frame's state.
  void OnInit(Frame& frame) override {
    // Finds the map by the reference in the battle's RuntimeConfig. If the asset can't be found,
    // nothing is created and the battle goes on without map entities. CreateSystems answers the
    // same case with a default MapGeometry, so entities and geometry are missing together.
    if (const auto* const map = frame.Find(frame.Setup<RuntimeConfig>().Map)) map->entities.Create(frame);
  }
};

// Builder for the ordered list of systems. Each call appends to the end and hands back the same
// list, so the schedule can be written as one chain whose reading order is the running order. Take
// ends the chain.
class SystemList {
 public:
  // For systems that need no constructor arguments. The fold over the comma operator is evaluated
  // from left to right, so the order of the template arguments becomes the order in the list:
  // Add<UnitSystemAdd, UnitSystem>() puts UnitSystemAdd first.
  template <class... T>
  SystemList& Add() {
    (_systems.push_back(std::make_unique<T>()), ...);
    // In CreateSystems this reference leads to a temporary. It lives until the end of the full
    // expression, hence through the whole chain including Take, but must not be kept beyond that.
    return *this;
  }
  // For systems that are built with arguments, such as physics and navigation, and for the groups
  // from AddGroup. The list takes over the ownership.
  SystemList& Add(std::unique_ptr<System> system) {
    _systems.push_back(std::move(system));
    return *this;
  }
  // A group takes a single place in the outer list, however many members it has. What stands after
  // the group in the chain therefore comes after all of its members.
  template <class... T>
  SystemList& AddGroup(std::string name) {
    // The group is created first and then goes through the overload above, so groups and single
    // systems share one sequence.
    return Add(std::make_unique<SystemGroup>(std::move(name), MakeSystems<T...>()));
  }
  // Moves the systems out, which has to be the last call: the list no longer holds them
  // afterwards. They are returned by value because the temporary list in CreateSystems is gone
  // once the statement ends.
  Systems Take() { return std::move(_systems); }

 private:
  // Owns the systems until Take. The position in here is the only record of the order.
  Systems _systems;
};

}  // namespace

// Builds the schedule for one battle. Most systems are default-constructed and get at their data
// later through the frame; physics and navigation need the map's geometry in their constructors,
// so map and settings are looked up here, before the chain begins.
Systems BattleRules::CreateSystems(const BattleSetup& setup) const {
  // The cast is unchecked: the caller must pass a RuntimeConfig, the type that MapEntitiesSystem
  // also asks the frame for. Any other kind of setup would be undefined behaviour.
  const auto& config = static_cast<const RuntimeConfig&>(setup);
  const auto* const map = assets->Find(config.Map);
  // The conditional yields a value, so this is a copy of the map's geometry, or a default one
  // without a map. It ends with this call, so a system must copy what it wants to keep.
  const auto geometry = map ? map->geometry : MapGeometry();
  // May be null, in which case physics runs with default PhysicsSettings.
  const auto* const settings = assets->Find(config.SimulationConfig);

  // The place in this chain is behaviour, not style. What CommandProcessingSystem changes is there
  // for the buff group in the same tick; placed behind the group, it would be seen one tick later.
  // In a lockstep battle every device must use the same order, or their results drift apart. Pairs
  // such as UnitSystemAdd and UnitSystem stand next to each other with the Add system in front,
  // and CustomHitCleanupSystem comes last, after everything that may still want the hits of the
  // tick.
  return SystemList()
      .Add<CullingSystem, SideRaycastsSystem, DamagerLoSRaycastSystem, ProjectileHitSystem>()
      .Add(std::make_unique<PhysicsSystem>(geometry.colliders, settings ? settings->physics : PhysicsSettings()))
      .Add(std::make_unique<NavigationSystem>(geometry))
      .Add<MapEntitiesSystem, PlayerConnectionSystem>()

      .Add<BattleTimeSystem, GameStateSystem, TeamInitSystem, PlayerInitSystem, CommandProcessingSystem>()
      .Add<SelfExplosiveDelaySystem, AutoDestructableProcessingSystem>()

      .AddGroup<BuffZoneSystem, BuffListUpdateSystem, PassiveSkillBuffSystem, BuffApplySystem,
                BuffImmunityProcessingSystem, BuffImmediatelyDestroyInfrastructureSystem,
                BuffResetToNeutralCapturePointSystem>("BuffsSystemGroup")
      .AddGroup<TriggersInitSystem, TriggerLinkInitializationSystem, TriggerLinkRemoveSystem,
                TriggerLinkTargetValidationSystem, AfterDestroyingEnemySquadTriggerHandleSystemSignalsOnly,
                AfterResourcePointCapturedTriggerHandleSystemSignalsOnly, AfterSpawnTriggerHandleSystemSignalsOnly,
                AfterStrategicPointCapturedTriggerHandleSystemSignalsOnly, AlwaysTriggerHandleSystemMainThread,
                WhileCapturingStrategicPointTriggerHandleSystemMainThread,
                WhileHpLessThenPercentTriggerHandleSystemMainThread, WhileRetreatingTriggerHandleSystemMainThread>(
          "TriggerHandleSystems")
      .Add<TriggerBuffApplySystem, HealthBuffCalculationSystem>()
      .AddGroup<VoidZoneDistanceCheckSystem, VoidZoneDamageSystem, VoidZoneLifetimeSystem, VoidZoneDelayedSpawnSystem>(
          "VoidZoneSystemGroup")

      .Add<DetectionSystem, DamagerSystemAddRemove, DamagerSystem, ProjectileSystem, WeaponSystem>()
      .Add<HumanAnimatorSystemAdd, HumanAnimatorSystem, MovableSystem, TaggedSquadMovementEventSender>()
      .Add<UnitSystemAdd, UnitSystem, SquadInitSystem, SquadSystem>()
      .Add<DamageableSystemAddRemove, DamageableSystem, CustomHitApplySystem>()
      .Add<DeathSystem, DeathVoidZoneSpawnSystem, SelfExplosiveSystem>()
      .AddGroup<UnitDeploymentModeSwitchSystem, DeployedSquadDelayedRetreatSystem, UnitDeploymentAutoSwitchSystem>(
          "UnitDeployment")

      .AddGroup<CapturePointConquerorClearSystem, CapturePointSystem>("CapturePointSystemGroup")
      .Add<DelayedSpawnSkillProcessingSystem, ResourceSystem>()
      .Add<VictoryPointsSystem, VPDeductingPerPointSystem, DefeatIfLostSystem, RecruitmentSystem>()
      .AddGroup<BuildingConstructorAddedSystem, ConstructionsSystemAddAdd, ConstructionsSystem,
                ConstructionCancellationCooldownSystem, BuildingReconstructionSystem>("ConstructionSystemGroup")
      .Add<RecruitmentInitSystem, DamageAreaSystemAdd, DamageAreaSystem>()

      .Add<BotActivationSystem, EntityBuildingManagementSystemAdd, EntityBuildingManagementSystem>()
      .Add<CapturePointsManagementSystemAdd, CapturePointsManagementSystem, UnitAISystem>()
      .AddGroup<ResourcePackagePointsSystemAdd, ResourcePackagePointConquerorClearSystem,
                ResourcePackagePointsSpawnSystem, ResourcePackagePointsConquerSystem>(
          "ResourcePackagePointsSystemGroup")
      .Add<InfluenceMapSystem, SceneryTroopsAllocationSystemAdd, SceneryTroopsAllocationSystem, TroopAllocationSystem>()

      .AddGroup<DamagerTargetSearchRequestInvalidateSystem, DamagerTargetSearchRequestSystem>(
          "DamagerTargetSearchRequestGroup")
      .Add<RepairerSystem, PassiveAISystem, SquadsGroupSystem, InCoverHouseBotSystem, BotRetreatSystem, TierSystem>()
      .Add<CoverSystemAdd, CoverSystem, UnitEnterPositionCorrectionForCarriersSystem,
           UnitPositionCorrectionForCarriersSystem>()
      .Add<BattlePointsSystem, RocketAttackSkillSystem, SquadSkillsCooldownSystem, HighlightSystem>()
      .Add<BotGeneralSkillsUsageSystem, SquadMovementIdlingTimeSystem>()
      .AddGroup<UnitDelayedAppearSystem, SquadDelayedAppearCheckSystem>("Unit Delayed Appear")
      .Add<ShadowWeaponReloadSystem, CustomHitCleanupSystem>()
      .Take();
}

}  // namespace game::simulation
