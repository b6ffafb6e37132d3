/*
 * Changes units between their default and deployed modes in two steps. SwitchDeployment flips the
 * deployed flag at once, starts the timer and turns movement and weapons off;
 * UnitDeploymentModeSwitchSystem counts the timer down and has FinishSwitch apply the new mode.
 * Whole squads start through StartSquadDeployment, single units through
 * UnitDeploymentAutoSwitchSystem, and a delayed retreat packs its squad up before it moves it. All
 * of them share the UnitDeployment component, where deployed already names the mode that a unit is
 * heading for while isDeploying is set.
 */
#include "simulation/covers/unit_deployment_systems.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/detection.h"
#include "simulation/combat/events.h"
#include "simulation/covers/unit_deployment_data.h"
#include "simulation/flow/players.h"
#include "simulation/movement/movable.h"
#include "simulation/movement/movable_data.h"
#include "simulation/skills/events.h"
#include "simulation/skills/general.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/turret.h"
#include "simulation/weapons/weapon.h"
#include "simulation/weapons/weapon_data.h"

namespace game::simulation {
namespace {

using Mode = UnitDeploymentData::Mode;

const Mode& ModeOf(const UnitDeploymentData& data, bool deployed) {
  return deployed ? data.deployedMode : data.defaultMode;
}

// Units without a UnitDeployment are passed over. If no unit has one the result is false, unlike
// that of std::all_of on an empty range, so a squad that can't deploy never counts as deployed.
template <class Predicate>
bool AreAll(const Frame& frame, const Squad& squad, Predicate predicate) {
  bool any = false;
  for (const auto unit : frame.Resolve(squad.units)) {
    const auto* const deployment = frame.Get<UnitDeployment>(unit);
    if (!deployment) continue;
    if (!predicate(*deployment)) return false;
    any = true;
  }
  return any;
}

// Starts a change and leaves its end to FinishSwitch. It doesn't look whether a change is already
// running, so callers check isDeploying first: a second call would flip deployed back and restart
// the timer.
void SwitchDeployment(Frame& frame, EntityRef entity, UnitDeployment& deployment) {
  const auto* const data = frame.Find(deployment.settings);
  if (!data) return frame.Log(Severity::Error, "Data not found for unit deployment component.");
  deployment.deploymentTimer = data->deploymentTimeSeconds;
  deployment.deployed = !deployment.deployed;
  deployment.isDeploying = true;
  // A change that takes no time leaves movement and weapons on. isDeploying is set all the same,
  // so the mode itself is still applied by the next update of UnitDeploymentModeSwitchSystem.
  if (deployment.deploymentTimer > 0) {
    if (auto* const movable = frame.Get<Movable>(entity)) movable->disabled = true;
    if (const auto* const damager = frame.Get<Damager>(entity))
      for (const auto weaponRef : frame.Resolve(damager->weapons))
        if (auto* const weapon = frame.Get<Weapon>(weaponRef)) weapon->disabled = true;
  }
  frame.Raise<EventUnitDeploymentModeSwitchStarted>(entity, static_cast<std::uint8_t>(deployment.deployed));
}

// What a mode changes

void ModifyMovableSettings(Movable& movable, const UnitDeploymentData::MovementSettings& settings) {
  // A mode that sets neither leaves the component alone, with the disabled flag that
  // SwitchDeployment may have set. After a timed change, movement comes back here only if the new
  // mode names movable data.
  if (!settings.disabled && !settings.movableDataRef) return;
  movable.disabled = settings.disabled;
  if (settings.disabled)
    movable.stats.movement.moveSpeed = movable.stats.movement.rotationSpeed = 0;
  else
    movable.assetMovable = settings.movableDataRef;
}

// Matches settings to weapons by their position in the damager's list. A weapon that the mode
// doesn't list isn't touched, so after a timed change it stays disabled.
void ModifyWeaponsSettings(Frame& frame, EntityRef entity, const Damager& damager, const Mode& mode) {
  const auto weapons = frame.Resolve(damager.weapons);
  for (const auto& settings : mode.weaponsSettings) {
    // The index comes from the configuration and the list from the unit, so they may disagree.
    // With two weapons, 0 and 1 pass, while 2 is logged and skipped before it can reach past the
    // end.
    if (settings.weaponIndex >= weapons.Count()) {
      frame.Log(Severity::Warning,
                Format("Weapon index is more than weapon count for entity, skipping. EntityRef: {0}", entity));
      continue;
    }
    auto* const weapon = frame.Get<Weapon>(weapons[settings.weaponIndex]);
    if (!weapon) continue;
    weapon->disabled = settings.disabled;
    // A weapon that is turned off keeps its data and its turret's data.
    if (settings.disabled) continue;
    // A reference that finds no asset leaves the present data in place; the same goes for the
    // turret below.
    if (frame.Find(settings.weaponDataRef)) weapon->assetConfId = settings.weaponDataRef;
    auto* const turret = frame.Get<Turret>(weapons[settings.weaponIndex]);
    if (turret && frame.Find(settings.turretDataRef)) turret->assetConf = settings.turretDataRef;
  }
  // The reload covers every weapon of the unit, also disabled and unlisted ones. It comes after
  // the loop above so that ReloadFinish is called on the data that the new mode has set.
  if (!mode.instantReloadAfterDeployment) return;
  for (const auto weaponRef : weapons)
    if (auto* const weapon = frame.Get<Weapon>(weaponRef)) {
      weapon->data.currentReloadTime = 0;
      weapon->data.shadowReloading = false;
      if (const auto* const data = frame.Find(weapon->assetConfId)) data->ReloadFinish(frame, *weapon);
    }
}

// Needs the unit's Damageable and a valid squad, and changes nothing when either is missing. The
// unit is initialized with its new data before the values of the squad are recalculated.
void ReplaceDamageableData(Frame& frame, EntityRef entity, AssetRef<DamageableData> data) {
  auto* const damageable = frame.Get<Damageable>(entity);
  const auto* const unit = frame.Get<Unit>(entity);
  auto* const squad = unit && frame.IsValid(unit->squad) ? frame.Get<Squad>(unit->squad) : nullptr;
  if (!damageable || !squad) return;
  damageable->assetRef = data;
  PostInitialize(frame, entity, *damageable, true);
  RecalculateValues(frame, *squad, false);
}

// Each part is applied only if the mode names it and the entity has the component for it, so one
// configuration may leave out what a unit lacks.
void ApplyMode(Frame& frame, EntityRef entity, const Mode& mode) {
  auto* const unit = frame.Get<Unit>(entity);
  auto* const damager = frame.Get<Damager>(entity);
  if (const auto* const data = frame.Find(mode.unitDataAssetRef); data && unit && damager) {
    unit->assetConf = mode.unitDataAssetRef;
    // The range is a copy of the value in the unit's data, so it has to be renewed whenever that
    // data is replaced.
    damager->agroRange = data->AgroRange;
  }
  if (auto* const movable = frame.Get<Movable>(entity)) ModifyMovableSettings(*movable, mode.movementSettings);
  if (auto* const view = frame.Get<ViewRange>(entity); view && frame.Find(mode.viewRangeDataRef))
    view->assetRef = mode.viewRangeDataRef;
  const bool changesWeapons = damager && !mode.weaponsSettings.empty();
  if (changesWeapons) ModifyWeaponsSettings(frame, entity, *damager, mode);
  if (frame.Find(mode.damageableDataRef)) ReplaceDamageableData(frame, entity, mode.damageableDataRef);
  // Raised last, when weapons, turrets and damageable data are all those of the new mode.
  if (changesWeapons) frame.Raise<EventOnDamagerWeaponsChanged>(entity);
}

// Puts the request on the unit as a DelayedSpawnSkill component instead of creating the entity
// here. The offset is turned into a world position with the transform that the unit has at this
// moment.
void TrySpawnEntity(Frame& frame, EntityRef entity, const UnitDeploymentData::EntityToSpawn& spawn) {
  const auto* const transform = frame.Get<Transform3D>(entity);
  if (!transform || spawn == UnitDeploymentData::EntityToSpawn()) return;
  frame.Set(entity, DelayedSpawnSkill{.EntityPrototypeRef = spawn.entityPrototypeRefToSpawn,
                                      .Position = transform->ToWorld(spawn.offset),
                                      .Rotation = transform->rotation});
  frame.Raise<EventDelayedSpawnSkillStarted>(entity);
}

// The deployed flag was flipped when the change began, so it selects the new mode here.
void FinishSwitch(Frame& frame, EntityRef entity, UnitDeployment& deployment, const UnitDeploymentData& data) {
  const auto& mode = ModeOf(data, deployment.deployed);
  deployment.isDeploying = false;
  ApplyMode(frame, entity, mode);
  frame.Raise<EventUnitDeploymentModeSwitchFinished>(entity, static_cast<std::uint8_t>(deployment.deployed));
  TrySpawnEntity(frame, entity, mode.entityToSpawnData);
  auto* const collider = frame.Get<Collider3D>(entity);
  // A shape of type None means that the mode sets no shape, and the collider keeps the one it has.
  if (collider && mode.shapeConfig.shape.type != ShapeType::None) mode.shapeConfig.ApplyTo(frame, *collider);
}

// Whether a unit that has to be whole for the change is so.
bool HasRequiredHealth(const Frame& frame, EntityRef entity, const UnitDeploymentData& data) {
  // Read from the default mode, because the automatic change leads only from deployed back to
  // default.
  if (!data.defaultMode.requirements.requiredMaxHealth) return true;
  const auto* const damageable = frame.Get<Damageable>(entity);
  if (!damageable) frame.Log(Severity::Error, "Can't get Damageable");
  return damageable && damageable->health >= MaxHealth(*damageable);
}

}  // namespace

// Gives a new unit its default mode directly. Timer, spawned entity and collider shape are left
// out, as they belong to FinishSwitch.
void UnitDeploymentModeSwitchSystem::OnAdded(Frame& frame, EntityRef entity, UnitDeployment& deployment) {
  if (const auto* const data = frame.Find(deployment.settings)) ApplyMode(frame, entity, data->defaultMode);
}

void UnitDeploymentModeSwitchSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (auto [entity, deployment] : frame.Filter<UnitDeployment>()) {
    const auto* const data = deployment.isDeploying ? frame.Find(deployment.settings) : nullptr;
    if (!data) continue;
    // With a change of 1 second and a DeltaTime of 0.25 the timer goes 0.75, 0.5, 0.25, 0, and the
    // fourth update finishes the change.
    deployment.deploymentTimer -= frame.DeltaTime();
    if (deployment.deploymentTimer <= 0) FinishSwitch(frame, entity, deployment, *data);
  }
}

// Works as a small state machine over several updates. A squad in the middle of a change waits; a
// deployed one is told to pack up and waits again; once it is neither, it gets its move order and
// the component is removed. A squad without deployable units moves in the first update.
void DeployedSquadDelayedRetreatSystem::Update(Frame& frame) {
  for (auto [entity, retreat, squad] : frame.Filter<DeployedSquadDelayedRetreat, Squad>()) {
    // Must come before the test for deployed, which is already true while the units are still
    // unfolding.
    if (IsSquadDeploying(frame, squad)) continue;
    if (IsSquadDeployed(frame, squad)) {
      // The component stays on the squad during this call, since StartSquadDeployment recognizes a
      // squad that is called back by it.
      StartSquadDeployment(frame, entity, false);
      continue;
    }
    MoveTo(frame, entity, {.target = retreat.target, .lookDirection = retreat.lookDirection, .retreat = true});
    frame.Remove<DeployedSquadDelayedRetreat>(entity);
  }
}

void UnitDeploymentAutoSwitchSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (auto [entity, buffs, owner, unit, deployment] :
       frame.Filter<BuffList, PlayerComponent, Unit, UnitDeployment>()) {
    const auto* const data = frame.Find(deployment.settings);
    if (!data || data->defaultMode.isManualDeployEnabled) continue;
    // Resets the countdown in every update in which the change isn't called for, so the buff has
    // to last without a break. With a cooldown of 1 second and a DeltaTime of 0.25, four updates
    // bring it to 0 and the fifth starts the change.
    if (!deployment.deployed || deployment.isDeploying ||
        !IsEffectApplied(frame, buffs.conditionalBuffs, EffectType::SwitchDeployment)) {
      deployment.deploymentCooldownLeft = data->defaultMode.requirements.deployCooldown;
      continue;
    }
    // Missing health only pauses the countdown; what has run off so far is kept.
    if (!HasRequiredHealth(frame, entity, *data)) continue;
    if (deployment.deploymentCooldownLeft > 0)
      deployment.deploymentCooldownLeft -= frame.DeltaTime();
    else
      SwitchDeployment(frame, entity, deployment);
  }
}

void StartSquadDeployment(Frame& frame, EntityRef squad, bool deployed) {
  const auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  // A squad that is called back packs up also where the player can't order only that.
  const bool isCalledBack = !deployed && frame.Has<DeployedSquadDelayedRetreat>(squad);
  bool any = false;
  bool takesTime = true;
  for (const auto unit : frame.Resolve(component->units)) {
    auto* const deployment = frame.Get<UnitDeployment>(unit);
    const auto* const data = deployment ? frame.Find(deployment->settings) : nullptr;
    takesTime = !data || data->deploymentTimeSeconds > 0;
    // A unit that is still changing towards the wanted mode is skipped here too, because its flag
    // has been flipped already.
    if (!deployment || deployment->deployed == deployed) continue;
    // When called back, a unit needs only its data and no change in progress. Otherwise the mode
    // that it would change to must also allow manual orders.
    if (isCalledBack ? !data || deployment->isDeploying : !IsUnitReadyForDeploy(frame, unit)) continue;
    SwitchDeployment(frame, unit, *deployment);
    any = true;
  }
  if (any && takesTime) CancelCurrentCommand(frame, squad);
}

bool IsUnitReadyForDeploy(const Frame& frame, EntityRef unit) {
  const auto* const deployment = frame.Get<UnitDeployment>(unit);
  const auto* const data = deployment && !deployment->isDeploying ? frame.Find(deployment->settings) : nullptr;
  // The negation picks the mode that the unit would enter: a deployed unit can be packed up by
  // order only if defaultMode has the flag.
  return data && ModeOf(*data, !deployment->deployed).isManualDeployEnabled;
}

bool IsSquadReadyForDeploy(const Frame& frame, EntityRef squad) {
  const auto* const component = frame.Get<Squad>(squad);
  if (!component) return false;
  const auto units = frame.Resolve(component->units);
  return std::any_of(units.begin(), units.end(), [&](EntityRef unit) { return IsUnitReadyForDeploy(frame, unit); });
}

// Packing up counts as well, as isDeploying is set in both directions. Only a unit that rests in
// its default mode makes this false.
bool IsSquadDeployedOrDeploying(const Frame& frame, const Squad& squad) {
  return AreAll(frame, squad, [](const UnitDeployment& unit) { return unit.deployed || unit.isDeploying; });
}
bool IsSquadDeploying(const Frame& frame, const Squad& squad) {
  return AreAll(frame, squad, [](const UnitDeployment& unit) { return bool(unit.isDeploying); });
}
bool IsSquadDeployed(const Frame& frame, const Squad& squad) {
  return AreAll(frame, squad, [](const UnitDeployment& unit) { return bool(unit.deployed); });
}

// A unit that has begun to pack up no longer has the deployed flag and so gets true, although its
// change may still be running. A deployed unit whose data isn't found gets false.
bool CanDeployedUnitRetreat(const Frame& frame, EntityRef unit) {
  const auto* const deployment = frame.Get<UnitDeployment>(unit);
  if (!deployment || !deployment->deployed) return true;
  const auto* const data = frame.Find(deployment->settings);
  return data && data->canRetreatWhileDeployed;
}

// One deployed unit that may not retreat holds back the whole squad. Units without a
// UnitDeployment don't, and a squad with no units gets true.
bool CanDeployedSquadRetreat(const Frame& frame, const Squad& squad) {
  const auto units = frame.Resolve(squad.units);
  return std::all_of(units.begin(), units.end(), [&](EntityRef unit) { return CanDeployedUnitRetreat(frame, unit); });
}

}  // namespace game::simulation
