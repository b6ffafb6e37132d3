/*
 * Keeps a squad's totals, leader, rank and list of units in step with what happens to its units. A
 * hit that kills marks the unit as dead at once, and the death of the last one can reward the
 * killer's squad. The dead unit stays in the list until UpdateBeforeUnitDestroy takes it out, so
 * the list and unitsCount can differ in between. Reinforcement fills the list up again from
 * SquadData and, for a squad in cover, assigns slots to the newcomers. Experience from damage and
 * from kills meets in OnGainExperience, which may raise the rank and with it the units' health.
 */
#include "simulation/squads/squad_life.h"

#include <algorithm>

#include "platform/lockstep/transform.h"
#include "simulation/behaviour/behaviour.h"
#include "simulation/buildings/building.h"
#include "simulation/combat/damageable.h"
#include "simulation/combat/events.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/statistics.h"
#include "simulation/movement/movable.h"
#include "simulation/skills/general.h"
#include "simulation/squads/events.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/signals.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/squad_orders.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/targets.h"

namespace game::simulation {
namespace {

constexpr FP kHealthOfReinforcement = 0.01_fp;  // of the maximum

// The reward depends on the rank of the squad that died, not on the killer's. Nothing is given if
// the killer is no unit or the dead squad has no rank experience.
void GiveExperienceForKill(Frame& frame, EntityRef squad, EntityRef killer) {
  const auto* const unit = frame.Get<Unit>(killer);
  const auto* const experience = frame.Get<RankExperience>(squad);
  const auto* const config = experience ? frame.Find(experience->assetConf) : nullptr;
  const auto rank = experience ? static_cast<std::size_t>(experience->rank) : 0;
  if (unit && config && rank < config->rankInfo.size())
    OnGainExperience(frame, unit->squad, config->rankInfo[rank].ExperienceForKill);
}

// Does nothing while a listed unit still lives, so the caller must clear isAlive of the dying unit
// first. A killer without an owner brings neither experience nor OnSquadDead.
void OnUnitDeath(Frame& frame, EntityRef squad, EntityRef killer) {
  for (const auto entity : frame.Resolve(frame.Get<Squad>(squad)->units))
    if (const auto* const unit = frame.Get<Unit>(entity); unit && unit->isAlive) return;
  if (!frame.Has<PlayerComponent>(killer)) return;
  GiveExperienceForKill(frame, squad, killer);
  frame.Signal(&ISignalOnSquadDead::OnSquadDead, squad, killer);
}

void RankUp(Frame& frame, EntityRef entity, RankExperience& experience, const RankExperienceData& config) {
  // The cost is read at the old rank, so this must come before the increment. What exceeds it is
  // kept: 250 points against a cost of 100 leave 150.
  experience.rankExperience -= config.rankInfo[static_cast<std::size_t>(experience.rank)].ExperienceToNextLevel;
  ++experience.rank;
  auto& squad = *frame.Get<Squad>(entity);
  for (const auto unit : frame.Resolve(squad.units)) {
    auto* const damageable = frame.Get<Damageable>(unit);
    if (!damageable) continue;
    const auto oldMaximum = MaxHealth(*damageable);
    // The share is taken before the buff changes the maximum, so that a unit keeps it: 50 of 100
    // becomes 60 of 120.
    const auto ratio = damageable->health / oldMaximum;
    damageable->healthBuff = CalculateAllHealthBuffs(frame, unit);
    const auto maximum = MaxHealth(*damageable);
    damageable->health = Min(maximum, ratio * maximum);
    // Adding the difference keeps the part of units already lost in the squad's maximum, which a
    // new sum over the list would drop.
    squad.maxHealth += maximum - oldMaximum;
  }
  frame.Raise<EventOnRankUp>(entity, experience.rank);
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (config.IsHighest(experience.rank) && owner) ProcessRankUpMaxSquadStatistics(frame, owner->value);
}

// The new leader takes over the order, unless it has come to its end.
void TransferLeadership(Frame& frame, const Unit& oldLeader, EntityRef entity, Squad& squad) {
  // An attack whose target is no longer valid turns into Stop, and no event is sent for it.
  if (squad.activeCommand == UnitCommand::Attack && !IsValidTarget(frame, squad.activeCommandTarget) &&
      !frame.Has<DelayedSpawnSkill>(entity)) {
    squad.activeCommand = UnitCommand::Stop;
    return;
  }
  // The squad keeps the command, but the new leader isn't sent into a retreat that the old one
  // wasn't in.
  if (squad.activeCommand == UnitCommand::Retreat && oldLeader.state != UnitState::Retreat) return;
  TriggerLeaderHFSEvent(frame, squad, passive_ai_events::kSquadCommandChanged);
}

// The player's point nearest to the leader.
FPVector3 FindRespawnPoint(const Frame& frame, PlayerRef player, FPVector3 leaderPosition) {
  // Without any point of the player's, the leader's own position is the result.
  auto found = leaderPosition;
  auto distance = FP::kMax;
  for (const auto [entity, point, transform, owner] : frame.Filter<RespawnPoint, Transform3D, PlayerComponent>()) {
    const auto own = Distance(transform.position, leaderPosition);
    if (owner.value != player || own >= distance) continue;
    found = transform.position;
    distance = own;
  }
  return found;
}

// Returns the first kind of unit of which the squad has fewer than at full strength.
AssetRef<EntityPrototype> FindLostKind(const Frame& frame, const SquadData& data, const List<EntityRef>& units) {
  for (const auto kind : data.Units) {
    const auto isOfKind = [&](EntityRef entity) {
      const auto* const unit = frame.Get<Unit>(entity);
      return unit && unit->type == kind;
    };
    // Counts kinds, not places: if A, A, B are wanted and A, B are there, 1 < 2 brings back an A.
    // A list shorter than data.Units lacks at least one kind, so one is found.
    if (std::ranges::count_if(units, isOfKind) < std::ranges::count(data.Units, kind)) return kind;
  }
  return {};
}

// The unit's own slot is looked for first, so that a unit already placed doesn't take a second
// one. Otherwise it gets the first slot whose holder no longer exists.
CoverSlot* FindSlot(const Frame& frame, const List<CoverSlot>& slots, EntityRef unit) {
  for (auto& slot : slots)
    if (slot.unitRef == unit) return &slot;
  for (auto& slot : slots)
    if (!frame.IsValid(slot.unitRef)) return &slot;
  return nullptr;
}

}  // namespace

// Dead units may still be listed, so unitsCount can end up lower than units.Count(). Without a
// living unit the health is 0 and the squad counts as dead.
void RecalculateValues(const Frame& frame, Squad& squad, bool recalculateMaxHealth) {
  FP health;
  FP maxHealth;
  squad.unitsCount = 0;
  for (const auto unit : frame.Resolve(squad.units)) {
    const auto* const damageable = frame.Get<Damageable>(unit);
    if (!damageable || !IsAlive(*damageable)) continue;
    health += damageable->health;
    maxHealth += MaxHealth(*damageable);
    ++squad.unitsCount;
  }
  squad.health = health;
  squad.isAlive = health > 0;
  if (recalculateMaxHealth) squad.maxHealth = maxHealth;
}

// Expects the damage to be taken off already, since it judges life and ignition by the health that
// is left.
void ProcessPostDamageAction(Frame& frame, EntityRef unit, const CustomHit& hit, const Damageable& damageable) {
  auto* const component = frame.Get<Unit>(unit);
  if (!component) return;
  if (hit.finalDamage > 0 && hit.IsFlammable() && damageable.health <= MaxHealth(damageable) / 2)
    frame.Raise<EventOnIgnition>(unit, hit.effectType);
  auto* const squad = frame.Get<Squad>(component->squad);
  if (IsAlive(damageable)) {
    if (squad) squad->lastDamageTime = frame.GameTime();
    return;
  }
  // Must precede OnUnitDeath, which searches the squad for units that still have isAlive set.
  component->isAlive = false;
  frame.Raise<EventOnUnitDeath>(unit, hit.damageType, hit.damageSourcePosition);
  if (squad) OnUnitDeath(frame, component->squad, hit.shooterRef);
  frame.Signal(&ISignalOnUnitDeath::OnUnitDeath, unit);
}

void OnDealingDamage(Frame& frame, const CustomHit& hit) {
  const auto* const unit = frame.Get<Unit>(hit.shooterRef);
  if (unit && unit->isAlive && hit.finalDamage > 0 &&
      (frame.Has<Unit>(hit.victimRef) || frame.Has<Building>(hit.victimRef)))
    OnGainExperience(frame, unit->squad, hit.finalDamage);
}

void OnGainExperience(Frame& frame, EntityRef squad, FP experience) {
  const auto* const component = frame.Get<Squad>(squad);
  auto* const own = frame.Get<RankExperience>(squad);
  const auto* const config = own ? frame.Find(own->assetConf) : nullptr;
  if (!component || !component->isAlive || !config || config->IsHighest(own->rank)) return;
  // Experience is kept in whole points, so fractions of separate gains don't add up.
  own->rankExperience += experience.ToInt();
  if (own->rankExperience >= config->rankInfo[static_cast<std::size_t>(own->rank)].ExperienceToNextLevel)
    RankUp(frame, squad, *own, *config);
}

// The unit must still exist here, because its state is read when the leadership passes on.
void UpdateBeforeUnitDestroy(Frame& frame, EntityRef squad, EntityRef unit) {
  auto* const component = frame.Get<Squad>(squad);
  if (!component) return;
  const auto units = frame.Resolve(component->units);
  // A unit that isn't listed leaves the count alone, so a second call can't take it off twice.
  if (units.Remove(unit)) --component->unitsCount;
  // The list tells whether anyone is left, because RecalculateValues may already have left the
  // dead out of unitsCount.
  if (component->leader != unit || units.Count() == 0) return;
  component->leader = units[0];
  TransferLeadership(frame, *frame.Get<Unit>(unit), squad, *component);
}

void TrySpawnDeadUnits(Frame& frame, EntityRef squad) {
  auto& component = *frame.Get<Squad>(squad);
  const auto* const data = frame.Find(component.assetConf);
  const auto* const owner = frame.Get<PlayerComponent>(squad);
  const auto* const leader = frame.Get<Transform3D>(component.leader);
  const auto units = frame.Resolve(component.units);
  if (!data || !owner || !leader || units.Count() >= std::ssize(data->Units)) return;

  const SquadSpawn spawn{.player = owner->value,
                         .position = FindRespawnPoint(frame, owner->value, leader->position),
                         .isSkill = component.createdBySkill};
  // FindLostKind sees the unit added by the pass before. The loop ends with a full list or with a
  // kind that can't be instantiated.
  while (units.Count() < std::ssize(data->Units)) {
    const auto entity = InstantiateUnit(frame, FindLostKind(frame, *data, units), spawn);
    auto* const unit = frame.Get<Unit>(entity);
    if (!unit) return;  // there is no such unit
    unit->squad = squad;
    if (auto* const damageable = frame.Get<Damageable>(entity)) {
      damageable->healthBuff = CalculateAllHealthBuffs(frame, entity);
      damageable->health = MaxHealth(*damageable) * kHealthOfReinforcement;
    }
    units.Add(entity);
    component.unitsCount = units.Count();
    frame.Signal(&ISignalOnUnitCreated::OnUnitCreated, entity, true);
    frame.Raise<EventOnSquadReinforce>(squad);
  }

  component.maxHealth = 0;
  // Removals shift the places in the list, so the index of each unit is renewed, not just that of
  // the newcomers.
  for (std::int32_t i = 0; i < units.Count(); ++i) {
    if (auto* const unit = frame.Get<Unit>(units[i])) unit->squadIndex = i;
    if (const auto* const damageable = frame.Get<Damageable>(units[i])) component.maxHealth += MaxHealth(*damageable);
  }
  const auto* const coverable = frame.Get<Coverable>(squad);
  if (coverable && coverable->isInCover) ReassignUnitsInCoverSlots(frame, component, *coverable);
}

void ReassignUnitsInCoverSlots(Frame& frame, const Squad& squad, const Coverable& coverable) {
  const auto* const cover = frame.Get<Cover>(coverable.cover);
  const auto* const place = frame.Get<Transform3D>(coverable.cover);
  if (!cover || !place) return;
  const auto yaw = place->rotation.EulerAngles().y;
  for (const auto unit : frame.Resolve(squad.units)) {
    auto* const slot = FindSlot(frame, frame.Resolve(cover->slots), unit);
    // Units placed before this one keep their slots; the rest stay where they are.
    if (!slot) return frame.Log(Severity::Error, "Cover slots not enough.");
    slot->unitRef = unit;
    if (auto* const damager = frame.Get<Damager>(unit)) damager->lineOfSightCheckFromSelf = true;
    // Slots are local to the cover: a yaw of 90 and a slot angle of 45 face the unit to 135.
    if (auto* const transform = frame.Get<Transform3D>(unit))
      *transform = {place->ToWorld(slot->position), FPQuaternion::Yaw(yaw + slot->angle)};
    if (auto* const movable = frame.Get<Movable>(unit))
      movable->stats.movement.moveSpeed = movable->stats.movement.rotationSpeed = 0;
  }
}

}  // namespace game::simulation
