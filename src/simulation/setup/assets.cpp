// The types of assets that a battle reads.
#include "platform/core/fields.h"
#include "platform/lockstep/behaviour/state_machine.h"
#include "platform/lockstep/links.h"
#include "platform/lockstep/navigation/navigation_system.h"
#include "simulation/behaviour/behaviour.h"
#include "simulation/bot/bot_data.h"
#include "simulation/bot/building_order_data.h"
#include "simulation/bot/troops_data.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buildings/building_data.h"
#include "simulation/combat/damage_area.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/death.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/entity_filter.h"
#include "simulation/combat/void_zone.h"
#include "simulation/covers/cover_data.h"
#include "simulation/covers/repairer.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/economy_data.h"
#include "simulation/economy/resource_package_data.h"
#include "simulation/model/entity_prewarm_config.h"
#include "simulation/model/map.h"
#include "simulation/model/registry.h"
#include "simulation/model/simulation_config.h"
#include "simulation/movement/formation_data.h"
#include "simulation/movement/movable_data.h"
#include "simulation/scenario/need.h"
#include "simulation/skills/skill_data.h"
#include "simulation/squads/delayed_appearing.h"
#include "simulation/squads/human_animator.h"
#include "simulation/squads/recruit_config.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

// Adds the types one after another, from left to right, each under the name that its type
// information gives.
template <class... T>
void AddBaseTypes(AssetDatabase& assets) {
  (assets.AddBaseType<T>(Type::Of<T>().Name()), ...);
}

}  // namespace

// Fills the database group by group. An asset type that no call here adds stays unknown to the
// database as far as this function goes, so a new type needs an entry in one of the lists.
void AddAssetTypes(AssetDatabase& assets, const std::shared_ptr<PrototypeStore>& prototypes) {
  // This type and Map are added singly because they take the prototype store as well as a name.
  // Both share the one store.
  assets.AddType<EntityPrototype>("EntityPrototype", prototypes);
  assets.AddType<Map>("Map", prototypes);
  // The explicit type arguments select the template that takes only the database. They keep this
  // call from meaning the function that it stands in, which has the same name.
  AddAssetTypes<AIValues, EntityPrewarmConfig, EntityViewAsset, NavAgentConfig, SimulationConfig, StateMachine>(assets);

  // Names within a list are sorted, which makes a missing or doubled entry easy to see. The lists
  // themselves are grouped by area of the game.
  AddAssetTypes<DelayedAppearingData, HumanAnimatorData, RankExperienceData, RecruitConfig, RecruiterConfig, ShapeData,
                SoldierData, SquadData, TankData, UnitIds, WheeledTankData>(assets);
  AddAssetTypes<FormationData, HumanMovableData, WheeledMovableData>(assets);
  AddAssetTypes<CoverData, RepairerData, UnitDeploymentData>(assets);
  // Weapons, damage and death stand together with the buildings here, so a new kind of building
  // data belongs in this list.
  AddAssetTypes<ArtilleryCannonData, ArtilleryTurretData, BlockedWeaponsToDamagePropsData, CannonData,
                CommandCenterBuildingData, CommonBuildingData, ConstructionData, DamageAreaData, DamageableData,
                DamagingVoidZoneData, DeathData, DisbandWeaponData, EntityFilterData, ExplosiveData, ExplosiveDeathData,
                FlamethrowerData, HighlightableData, MachinegunData, MortarData, PillboxBuildingData, RifleData,
                RocketLauncherData, SmallArmsData, TargetPriorityData, TurretData, ViewRangeData, VoidZoneData,
                WatchtowerBuildingData>(assets);
  AddAssetTypes<BattlePointsData, CapturePointData, DebuffStagesData, InitialPlayerState,
                ResourcePackagePointBalanceConfig, ResourcePackagePointsManagerConfig,
                ResourcePackagePointsSpawnConditionsConfig, TierData, VictoryPointData>(assets);
  AddAssetTypes<SkillBuffsData, SkillData, SkillPassiveData, SkillsContainer>(assets);
  AddAssetTypes<BuffZoneData, ConditionalBuffsData, ProjectileBuffData>(assets);
  // What the bots read: their orders for building and capturing, and how they share out troops.
  AddAssetTypes<AIPData, BattlingPlayerSquadsVariant, BotGeneralSkillsUsageData, BotSquadTaskData, BuildingOrderData,
                BuildingOrderVariantsConfig, CapturePointsOrderData, OneCapturePointAttackVariant,
                SceneriesTroopsAllocationData, SceneryTroopsAllocationData, TargetedLowHealthIdlingEnemySquadVariant>(
      assets);
  // Conditions can be assets of their own, besides the ones that a NeedsArray holds directly.
  AddAssetTypes<Need>(assets);
  // The types of behaviours are listed elsewhere and join the same database.
  AddBehaviourTypes(assets);
  // None of these seven is in the lists above: they are added as bases, through AddBaseType, and
  // not as assets in their own right.
  AddBaseTypes<AIAction, AIDecision, BaseGeneralSkillUsageVariant, BuildingData, MovableData, UnitData, WeaponData>(
      assets);
}

}  // namespace game::simulation
