// The component types of a battle.
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/links.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "platform/lockstep/physics/physics_system.h"
#include "platform/lockstep/transform.h"
#include "simulation/behaviour/unit_ai.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/building_order.h"
#include "simulation/bot/influence_map.h"
#include "simulation/bot/troops.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buffs/triggers.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/void_zone.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/repairer.h"
#include "simulation/covers/unit_deployment.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/player_state.h"
#include "simulation/economy/resource_package.h"
#include "simulation/flow/player_statistics.h"
#include "simulation/flow/players.h"
#include "simulation/model/markers.h"
#include "simulation/model/registry.h"
#include "simulation/movement/forbidden_zone.h"
#include "simulation/movement/formation_data.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/squads_group.h"
#include "simulation/scenario/tags.h"
#include "simulation/skills/general.h"
#include "simulation/skills/modifiers.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/human_animator.h"
#include "simulation/squads/map_points.h"
#include "simulation/squads/recruiter.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/projectile.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon.h"

namespace game::simulation {
namespace {

// Keeps a number: of a kind of behaviour that this game's data doesn't use.
template <int>
struct Unused {};

}  // namespace

// The order numbers the types, in every frame and snapshot: the engine's, then the game's by their names.
ComponentTypes MakeComponentTypes() {
  // Both calls below add to this one list, so the second continues the numbering where the first
  // stops. Swapping the calls, or adding a type to the first, would renumber all of the game's
  // types.
  ComponentTypes types;
  // These eight come from the engine and take the first eight places, which makes Blackboard the
  // ninth type.
  types.Add<Transform3D, Collider3D, PathFinder, Steering, AvoidanceObstacle, NavigationState, View, MapEntityLink>();
  // A place in this list is part of the format of frames and snapshots, so a type can't be
  // inserted, removed or moved without renumbering those behind it. Unused<1> shows how a gap is
  // held: it is the ninth entry here and the 17th type overall, and it keeps Bot the 18th. Each
  // gap has its own argument, since Unused<1> and Unused<2> are different types while a repeated
  // one would be the same type twice. Types without fields, such as PropsForDetection, take a
  // place like the others.
  types.Add<Blackboard, AfterDestroyingEnemySquadTriggerComponent, AfterResourcePointCapturedTriggerComponent,
            AfterSpawnTriggerComponent, AfterStrategicPointCapturedTriggerComponent, AlwaysTriggerComponent,
            AtTheCapturePoint, AutoDestructable, Unused<1>, Bot, BotGeneralSkillsUser, BotSquadRetreatHealth,
            BuffImmunityList, BuffList, BuffZone, Building, BuildingConstructor, BuildingDestroyed,
            BuildingReconstructionComponent, CapturePoint, CapturePointsManager, Unused<2>, Conqueror,
            ConstructionCancellationCooldown, ConstructionObstacle, ConstructionPoint, ConstructionTask, Cover,
            CoverSquad, Coverable, CustomHit, CustomHitApplied, CustomResourcePackageSpawnPoint, DamageArea, Damageable,
            Damager, DamagerLoSRaycast, DamagerTargetSearchRequest, DefeatIfLost, DelayedAppearingSquad,
            DelayedAppearingUnit, DelayedSpawnSkill, DeployedSquadDelayedRetreat, EntityBuildingManager, ForbiddenZone,
            FormationTestData, Unused<3>, Unused<4>, StateMachineAgent, Headquarters, HiddenOnMinimap, Highlightable,
            HumanAnimator, InfluenceMap, KinematicBody, LastCheckedSquadPosition, MapObject, MetaInfo,
            MetaModifiersIdHash, Movable, PassiveAIInitializer, PlayerAvatar, PlayerComponent, PlayerMetaModifiers,
            PlayerState, PlayerStatistics, Projectile, PropsForDetection, PropsForDetectionSpawnPoint, RallyPoint,
            RankExperience, Recruiter, Repairer, ResourceGenerator, ResourcePackagePoint, ResourcePackagePointsManager,
            RespawnPoint, RetreatPoint, SceneryTroopsAllocation, ScheduledDefensiveMap, Selectable, SelfExplosionDelay,
            SelfExplosive, SideRaycasts, SkillStates, SpawnPoint, Squad, SquadMovementIdlingTime, SquadSkillApplier,
            SquadsGroup, StrategyPoint, Surrendered, TaggedSpawnPoint, TeamComponent, TeamPlayerSpawnSpot,
            TeamPointsHolder, TriggerBuffTarget, TriggerDynamicBuffData, TriggerLink, TriggerSource, TriggerTarget,
            Turret, TutorialStringTag, Unused<5>, Unit, UnitAI, UnitDeployment, VictoryPointsDebiting, ViewRange,
            VoidZone, VoidZoneDelaySpawn, VoidZoneOnDeathSpawn, VoidZoneVictimKeeper, Weapon,
            WhileCapturingStrategicPointTriggerComponent, WhileHpLessThanPercentTriggerComponent,
            WhileRetreatingTriggerComponent>();
  // Whoever exchanges frames or snapshots must build this same list, as a number means a type only
  // by its place. Don't sort the names again to tidy them: StateMachineAgent stands between
  // Unused<4> and Headquarters, and Blackboard before the names that begin with A. Code that
  // filters by several components may draw on both calls: the sender of squad movements needs
  // Transform3D from the first, and TutorialStringTag and LastCheckedSquadPosition from the
  // second.
  return types;
}

}  // namespace game::simulation
