/*
 * Rebuilds the short-lived buffs of each tick, counts down the timed ones, and carries out those
 * effects that change the world themselves. Zones work in two steps: BuffZoneSystem notes who is
 * inside now and then, and BuffListUpdateSystem turns these notes into buffs on each run.
 * Projectile buffs enter by a signal instead, guarded by a list of immunities. Capture points
 * carry lists of buffs too, and two systems look there for effects to use up. At the end of the
 * chain, health buffs are turned into new maxima for units and their squads.
 */
#include "simulation/buffs/buff_systems.h"

#include <algorithm>

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"
#include "simulation/buffs/buff_data.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/buildings/building_systems.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_system.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/teams.h"
#include "simulation/model/math.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/movement/movable.h"
#include "simulation/skills/events.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/spatial/circle.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_evaluation.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Zones

bool IsQuiet(const Frame& frame, const Squad& squad, FP seconds) {
  // The later of firing and being hit counts. With 40 and 43 as these times and 5 seconds asked,
  // the squad is quiet only after 48.
  return frame.GameTime() - Max(squad.lastFireTime, squad.lastDamageTime) > seconds;
}

void FindUnitsInside(Frame& frame, EntityRef entity, const BuffZone& zone, FPVector3 position) {
  const auto inside = frame.Resolve(zone.unitsInside);
  // Emptied before the data is looked up, so a zone without data holds nobody.
  inside.Clear();
  const auto* const data = frame.Find(zone.assetConf);
  if (!data) return;
  // Only the ground plane matters; height is ignored. The squad's own position then decides for
  // all its units, wherever each of them stands.
  const Circle circle{position.XZ(), data->GetBuffZoneRadius(frame, entity)};
  for (const auto [other, squad, transform, team] : frame.Filter<Squad, Transform3D, TeamComponent>())
    if (circle.Contains(transform.position.XZ()) && IsQuiet(frame, squad, data->timeForLastDamageOrFire))
      for (const auto unit : frame.Resolve(squad.units)) inside.Add(unit);
}

// Runs on each tick with a list that may be some ticks old. That list holds units of all sides;
// the target type of each effect sorts them out here.
void ApplyZone(Frame& frame, EntityRef entity, const BuffZone& zone) {
  const auto* const data = frame.Find(zone.assetConf);
  const auto* const owner = frame.Get<PlayerComponent>(entity);
  if (!data || !owner) return;
  // Only a zone carried by a unit has its healing changed by modifiers of its entity.
  const auto repair = frame.Has<Unit>(entity) ? GetModifiers(frame, entity).repairValue : ParamModifier();

  for (const auto unit : frame.Resolve(zone.unitsInside)) {
    const auto* const buffs = frame.Get<BuffList>(unit);
    const auto* const receiver = frame.Get<PlayerComponent>(unit);
    if (!buffs || !receiver) continue;
    const bool isSameTeam = ArePlayersInSameTeam(frame, owner->value, receiver->value);
    // This holds back only healing; other effects of a unit's zone reach the unit itself in any
    // case.
    const bool isHealed = unit != entity || data->selfHealEnabled;
    Buff buff;
    std::size_t count = 0;
    // A copy, because the value may be changed below and the asset is shared by all zones that use
    // it.
    for (auto effect : data->Effects) {
      if (effect.type == EffectType::None || !effect.IsSuitableTarget(owner->value, receiver->value, isSameTeam))
        continue;
      if (effect.IsHealEffect()) {
        if (!isHealed) continue;
        effect.value = repair.GetModifiedBase(effect.value);
      }
      // Only effects that suit this receiver take a slot, so the data may list more than five. A
      // sixth suitable one is reported and dropped, and the first five still apply.
      if (count == buff.effects.size()) {
        frame.Log(Severity::Error,
                  Format("Tried to apply more effects that we can store. Limit: {0}, tried to apply: {1}", count,
                         data->Effects.size()));
        break;
      }
      buff.effects[count++] = effect;
    }
    AddWithCheck(frame, buffs->conditionalBuffs, buff);
  }
}

// States of units, and the end of buffs

void AddConditionalBuff(Frame& frame, const ConditionalBuffsData& data, ConditionalBuffsData::BuffType type,
                        const BuffList& buffs) {
  // The first entry of a type wins, and a type without an entry gives no buff.
  const auto found = std::ranges::find(data.Buffs, type, &ConditionalBuffsData::BuffInfo::Type);
  if (found != data.Buffs.end()) AddNewBuff(frame, buffs.conditionalBuffs, found->Effects);
}

// States add up: a unit that retreats in cover gets both buffs. Retreating and attacking exclude
// each other, as both are values of one field.
void AddBuffsOfState(Frame& frame, EntityRef entity, const Unit& unit, const ConditionalBuffsData& data,
                     const BuffList& buffs) {
  using enum ConditionalBuffsData::BuffType;
  if (unit.state == UnitState::Retreat) AddConditionalBuff(frame, data, Retreat, buffs);
  if (const auto* const movable = frame.Get<Movable>(entity);
      movable && movable->stats.state == State::Moving && unit.state == UnitState::Attack)
    AddConditionalBuff(frame, data, MoveAndAttack, buffs);
  if (IsInCover(frame, unit)) AddConditionalBuff(frame, data, Cover, buffs);
}

void CountDown(Frame& frame, EntityRef entity, const List<Buff>& buffs) {
  // From the back, so that a removal doesn't make the loop skip a buff.
  for (auto i = buffs.Count(); i-- > 0;) {
    auto& buff = buffs[i];
    // A buff that hasn't begun loses no time: with a start at 30 and 10 seconds left, it runs
    // until about 40.
    if (buff.timeStart > frame.GameTime()) continue;
    buff.timeLeft -= frame.DeltaTime();
    if (buff.timeLeft > 0) continue;
    // Asked before the removal, while the buff is still in its place. Only the bit of this cause
    // is cleared, so other reasons to be frozen stay.
    auto* const movable = buff.Find(EffectType::Lockdown) ? frame.Get<Movable>(entity) : nullptr;
    if (movable) movable->isFrozen = movable->isFrozen & ~FrozenBy::LockdownDeBuff;
    buffs.RemoveAt(i);
  }
}

// Passive skills

// Only the first skill that the battle knows counts. A health skill is no buff: the maximum of health includes it.
void GetPassiveEffects(const Frame& frame, PlayerRef player, std::vector<Effect>& effects) {
  // Empty on return means that the player has nothing to give, and the caller then skips the walk
  // over all units.
  effects.clear();
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (!data) return;
  for (const auto& [id, modifier] : data->general.passiveSkills) {
    const auto* const skill = GetPassiveSkillDataByHashcode(frame, id);
    if (!skill || skill->type == PassiveSkillType::None) continue;
    if (skill->type == PassiveSkillType::IncreaseHealth) return;
    effects = skill->effects;
    // Without a modifier the skill's effects keep the values and target types of their data.
    if (modifier == 0) return;
    auto value = modifier;
    if (const auto* const state = TryGetPlayerState(frame, player);
        state && skill->type == PassiveSkillType::GeneralIncreaseByTeampointsHeld)
      value = modifier * std::min(state->teamPoints, skill->TeamPointsCap);
    // Speed effects are multiplied, so a gain has to become a factor: 0.15 turns into 1.15, as
    // 0.15 itself would slow the unit down. From 1 on the modifier is taken as a factor already.
    if (skill->type == PassiveSkillType::GeneralIncreaseMoveSpeed && 0 < value && value < 1) value += 1;
    for (auto& effect : effects) {
      effect.value = value;
      effect.targetType = TargetType::All;
    }
    return;
  }
}

// Capture points

// The place of the first buff with the effect, if it counts already; -1 otherwise.
std::int32_t FindDue(const Frame& frame, const List<Buff>& buffs, EffectType type) {
  const auto* const found = std::ranges::find_if(buffs, [&](const Buff& buff) { return buff.Find(type) != nullptr; });
  return found != buffs.end() && found->timeStart <= frame.GameTime() ? static_cast<std::int32_t>(found - buffs.begin())
                                                                      : -1;
}

// Goes by what the site may hold, not by the kind of building on it. Sites with no valid building
// are passed over; an empty reference means that there is none.
EntityRef FindInfrastructure(const Frame& frame, CapturePointId point) {
  for (const auto [entity, site] : frame.Filter<ConstructionPoint>())
    if (site.capturePointId == point && HasAny(site.constructionsFilter, ConstructionType::Infrastructure) &&
        frame.IsValid(site.construction))
      return site.construction;
  return {};
}

}  // namespace

// Each zone looks around in one of four ticks. Few of them look at a time, so a search of all squads costs less than to
// sort these by place.
void BuffZoneSystem::Update(Frame& frame) {
  // A zone that has lost its owner keeps its old list, but none of its effects suits anyone, since
  // an empty owner is refused.
  for (const auto [entity, transform, zone, owner, team] :
       frame.Filter<Transform3D, BuffZone, PlayerComponent, TeamComponent>())
    if (CheckUpdateRate(frame, entity, 4) && owner.value) FindUnitsInside(frame, entity, zone, transform.position);
}

void BuffListUpdateSystem::Update(Frame& frame) {
  const auto* const data = frame.Find(frame.Setup<RuntimeConfig>().conditionalBuffData);
  for (const auto [entity, buffs] : frame.Filter<BuffList>()) {
    // Cleared even for entities that aren't units, since zones and skills add to these lists anew
    // on each tick.
    frame.Resolve(buffs.conditionalBuffs).Clear();
    if (const auto* const unit = frame.Get<Unit>(entity); unit && data)
      AddBuffsOfState(frame, entity, *unit, *data, buffs);
    CountDown(frame, entity, frame.Resolve(buffs.timedBuffs));
  }
  // A loop of its own, after all lists have been cleared: a zone writes into the lists of other
  // entities, and the loop above would wipe what it gave to those that come later.
  for (const auto [entity, zone] : frame.Filter<BuffZone>()) ApplyZone(frame, entity, zone);
}

// The effects are worked out once for each player and then given to all of that player's units.
void PassiveSkillBuffSystem::Update(Frame& frame) {
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i) {
    GetPassiveEffects(frame, PlayerRef(i), _effects);
    if (_effects.empty()) continue;
    for (const auto [entity, buffs, owner, unit] : frame.Filter<BuffList, PlayerComponent, Unit>())
      if (owner.value == PlayerRef(i)) AddNewBuff(frame, buffs.conditionalBuffs, _effects);
  }
}

void BuffApplySystem::OnProjectileBuffTriggered(Frame& frame, AssetRef<ProjectileBuffData> projectileBuffDataRef,
                                                EntityRef targetRef) {
  const auto* const buffs = frame.Get<BuffList>(targetRef);
  const auto* const data = frame.Find(projectileBuffDataRef);
  // All conditions are checked before the list of immunities is created, so a target that can't
  // take the buff gets no such list.
  if (frame.IsPredicted() || !buffs || !data || !data->IsTargetValidForBuff(frame, targetRef)) return;
  const auto immunities = frame.Resolve(frame.GetOrAdd<BuffImmunityList>(targetRef)->secondsByBuffReferenceValue);
  // The immunity is also the lock: while the number of this data is in the dictionary, the same
  // buff is refused. Other buffs have their own entries.
  if (!immunities.Add(projectileBuffDataRef.id, data->rebuffImmunityDuration)) return;

  const bool isTimed = AddBuff(frame, *buffs, data->effects, data->duration, frame.GameTime().ToInt());
  // Only the end of a timed buff sets the unit free again.
  const bool isLockdown =
      isTimed && std::ranges::find(data->effects, EffectType::Lockdown, &Effect::type) != data->effects.end();
  if (auto* const movable = isLockdown ? frame.Get<Movable>(targetRef) : nullptr)
    movable->isFrozen = movable->isFrozen | FrozenBy::LockdownDeBuff;
  // Raised whatever AddBuff answered, as its no also stands for a buff in the list of this tick.
  frame.Raise<EventOnProjectileBuffApplied>(projectileBuffDataRef, targetRef);
}

// Entries vanish when their time is up, and that alone lets the same buff in again. An immunity of
// 0 seconds lasts until the next run.
void BuffImmunityProcessingSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (const auto [entity, list] : frame.Filter<BuffImmunityList>()) {
    const auto immunities = frame.Resolve(list.secondsByBuffReferenceValue);
    for (const auto [id, seconds] : immunities) {
      seconds -= frame.DeltaTime();
      if (seconds <= 0) immunities.Remove(id);
    }
  }
}

void BuffImmediatelyDestroyInfrastructureSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (const auto [entity, point, list] : frame.Filter<CapturePoint, BuffList>()) {
    const auto buffs = frame.Resolve(list.timedBuffs);
    const auto due = FindDue(frame, buffs, EffectType::ImmediatelyDestroyInfrastructure);
    if (due < 0) continue;
    // Taken away before the search for a building, so the buff is spent even if there is nothing
    // to destroy.
    buffs.RemoveAt(due);
    if (const auto building = FindInfrastructure(frame, point.idForFirstPlayer)) DestroyBuilding(frame, building);
  }
}

void BuffResetToNeutralCapturePointSystem::Update(Frame& frame) {
  if (frame.IsPredicted()) return;
  for (const auto [entity, point, list, owner, team] :
       frame.Filter<CapturePoint, BuffList, PlayerComponent, TeamComponent>()) {
    const auto buffs = frame.Resolve(list.timedBuffs);
    const auto due = FindDue(frame, buffs, EffectType::ResetToNeutralCapturePoint);
    if (due < 0) continue;
    // FindDue has just found this effect in the buff, so the pointer can't be null.
    const auto speed = buffs[due].Find(EffectType::ResetToNeutralCapturePoint)->value;
    // The value is how much of the timer goes in a second: 10 on the timer and a value of 2 take
    // about 5 seconds. Zero or less empties it at once.
    point.timer = speed > 0 ? Max(0, point.timer - speed * frame.DeltaTime()) : 0;
    // The buff stays in the list and goes on next tick, unless its own time runs out first.
    if (point.timer > 0) continue;

    buffs.RemoveAt(due);
    // The old state and owner are kept for the events, and the point is wholly neutral before
    // anyone is told.
    const auto previousState = std::exchange(point.state, CaptureState::Neutral);
    const auto oldOwner = std::exchange(owner.value, PlayerRef());
    point.capturingPlayer = {};
    team.index = 0;
    // A point that was neutral already loses its capture progress in silence.
    if (previousState == CaptureState::Neutral) continue;
    frame.Raise<EventOnCapturePointStatusChanged>(entity, previousState, CaptureState::Neutral);
    frame.Raise<EventOnCapturePointOwnerChanged>(entity, oldOwner);
    frame.Signal(&ISignalOnCapturePointStatusChanged::OnCapturePointStatusChanged, entity);
  }
}

void HealthBuffCalculationSystem::Update(Frame& frame) {
  for (const auto [entity, squad] : frame.Filter<Squad>())
    for (const auto unit : frame.Resolve(squad.units)) {
      auto* const damageable = frame.IsValid(unit) ? frame.Get<Damageable>(unit) : nullptr;
      // The dead are left out, as the lower bound at the end would give them health again.
      if (!damageable || !IsAlive(*damageable)) continue;
      // Has to be asked before the buff changes, while health and maximum still belong together.
      const bool isWhole = !IsDamaged(*damageable);
      // The squad's total gives back the unit's old maximum and takes the new one, so the buff
      // must change between the two lines. From 100 to 120, a total of 500 goes to 400 and then
      // 520.
      squad.maxHealth -= MaxHealth(*damageable);
      damageable->healthBuff = CalculateAllHealthBuffs(frame, unit);
      squad.maxHealth += MaxHealth(*damageable);

      const auto skillHealthBuff = CalculateSkillHealthBuff(frame, unit);
      const auto change = skillHealthBuff - std::exchange(damageable->skillHealthBuff, skillHealthBuff);
      // The health keeps its share of the maximum, so that the end of a buff takes what its beginning gave: all of it
      // for who is whole, whatever the division loses. It never kills, and leaves no more than the maximum.
      const auto factor = 1 + damageable->healthBuff;
      // Dividing by the factor without the change undoes the old maximum. A skill buff going from
      // 0 to 0.5 lifts 50 to 50 * 1.5 / 1 = 75; its end gives 75 * 1 / 1.5 = 50. Other health
      // buffs don't scale health; the clamp alone follows them.
      if (change != 0)
        damageable->health = isWhole ? MaxHealth(*damageable) : damageable->health * factor / (factor - change);
      damageable->health = Clamp(damageable->health, FP::kEpsilon, MaxHealth(*damageable));
    }
}

}  // namespace game::simulation
