/*
 * Turns the skills of players' cards into entities and gives buffs to units when the conditions of
 * those skills hold. A player's data yields an entity for each usable skill, and links then tie it
 * to the units with the same card and owner. The condition systems go through these links with
 * Fire, either on a game signal, for a buff that lasts, or on each update, for a buff that holds
 * only as long as its condition. Fire signals OnTriggerFire, which filters the effects for the
 * receiver and adds the buff. A unit without a link gets nothing, so links have to exist before a
 * condition fires.
 */
#include "simulation/buffs/trigger_systems.h"

#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "simulation/combat/damageable.h"
#include "simulation/economy/capture_point.h"
#include "simulation/flow/players.h"
#include "simulation/model/runtime_player.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/unit.h"

namespace game::simulation {
namespace {

// Making of skills

bool HasTriggers(const Frame& frame, PlayerRef player) {
  // One skill entity is enough to count the player as set up. A record that made none leaves the
  // player open to a later one.
  for (const auto [entity, trigger, owner] : frame.Filter<TriggerTarget, PlayerComponent>())
    if (owner.value == player) return true;
  return false;
}

// The component set here is what Fire looks for, so it alone decides which system serves the
// skill. With an unsupported type the entity gets no such component, and no condition fires it.
void AddTrigger(Frame& frame, EntityRef entity, CardSkillTriggerType type) {
  switch (type) {
    using enum CardSkillTriggerType;
    case AfterSpawn: frame.Set(entity, AfterSpawnTriggerComponent{}); break;
    case AfterStrategicPointCaptured: frame.Set(entity, AfterStrategicPointCapturedTriggerComponent{}); break;
    case AfterResourcePointCaptured: frame.Set(entity, AfterResourcePointCapturedTriggerComponent{}); break;
    case AfterDestroyingEnemyUnit: frame.Set(entity, AfterDestroyingEnemySquadTriggerComponent{}); break;
    case WhileCapturingStrategicPoint: frame.Set(entity, WhileCapturingStrategicPointTriggerComponent{}); break;
    // The share is about 0.3: a squad with 50 of 200 health is at 0.25 and gets the buff, one with
    // 80 of 200 is at 0.4 and doesn't.
    case WhileHpIsLessThan30: frame.Set(entity, WhileHpLessThanPercentTriggerComponent{0.01_fp * 30}); break;
    // Both types get the same component, so from here on nothing tells them apart but their
    // effects.
    case Always:
    case AlwaysWithTradeoff: frame.Set(entity, AlwaysTriggerComponent{}); break;
    case WhileRetreating: frame.Set(entity, WhileRetreatingTriggerComponent{}); break;
    default: frame.Log(Severity::Error, Format("Attempt to init triggers of type {0} but it isn't supported", type));
  }
}

// Each effect keeps its index: MaxSpeed, None, Spread fill slots 0 and 2 and leave slot 1 empty.
// Effects past the last slot are dropped with an error in the log.
TriggerDynamicBuffData MakeBuffData(const Frame& frame, const RuntimePlayerCard& card, const CardSkillDto& skill) {
  TriggerDynamicBuffData data{{.Duration = skill.Duration}};
  for (std::size_t i = 0; i < skill.Effects.size(); ++i) {
    const auto& effect = skill.Effects[i];
    // Comes before the check of the index, so empty entries past the last slot cause no error.
    if (effect.type == EffectType::None) continue;
    if (i < data.Content.Effects.size())
      data.Content.Effects[i] = effect;
    else
      frame.Log(Severity::Error, Format("Card {0} skill's {1} effect {2} has no place", card.idHash, skill.IdHash, i));
  }
  return data;
}

void CreateTriggerEntity(Frame& frame, PlayerRef player, const RuntimePlayerCard& card, const CardSkillDto& skill) {
  const bool hasTrigger = skill.TriggerType != CardSkillTriggerType::None;
  // Such a skill could never give a buff, so no entity is made for it. The player's other skills
  // are still made.
  if (!hasTrigger || skill.Effects.empty())
    return frame.Log(Severity::Error, Format(hasTrigger ? "Card {0} skill's {1} effects is empty"
                                                        : "Card {0} skill's {1} trigger is empty",
                                             card.idHash, skill.IdHash));
  const auto entity = frame.Create();
  frame.Set(entity, PlayerComponent{player});
  AddTrigger(frame, entity, skill.TriggerType);
  // Comes after PlayerComponent, because the handler for an added TriggerTarget reads the owner
  // from this entity and makes no links without one.
  frame.Set(entity, TriggerTarget{card.idHash});
  frame.Set(entity, MakeBuffData(frame, card, skill));
}

// Links

void CreateLink(Frame& frame, EntityRef targetRef, EntityRef triggerRef) {
  // A link is an entity of its own, so that one skill can serve many units and one unit can have
  // many skills.
  frame.Set(frame.Create(), TriggerLink{targetRef, triggerRef});
}

// Null, and an error in the log, for an entity that lacks it.
template <class T>
const T* Require(const Frame& frame, EntityRef entity, const char* what) {
  const auto* const component = frame.Get<T>(entity);
  if (!component)
    frame.Log(Severity::Error, Format("Missing [{0}] component at {1} [{2}]", Type::Of<T>().Name(), what, entity));
  return component;
}

// Fires the skills with this condition for their units, where it holds.
template <class Trigger, class Condition>
void Fire(Frame& frame, bool conditional, const Condition& holds) {
  // Signals once for each matching link, so a unit with two skills of the same condition is
  // signalled twice, each time with the other skill.
  for (const auto [entity, link] : frame.Filter<TriggerLink>()) {
    const auto* const trigger = frame.Get<Trigger>(link.TriggerComponentRef);  // first, as it leaves out most links
    // The condition is asked last, so it can count on a target that is still valid.
    if (trigger && frame.IsValid(link.TriggerComponentRef) && frame.IsValid(link.TargetRef) &&
        holds(link.TargetRef, *trigger))
      frame.Signal(&ISignalOnTriggerFire::OnTriggerFire, link.TargetRef, link.TriggerComponentRef, conditional);
  }
}

// Passes false for conditional, so the buff goes to the timed list and lasts for the skill's
// duration.
template <class Trigger>
void FireForTarget(Frame& frame, EntityRef targetRef) {
  Fire<Trigger>(frame, false, [&](EntityRef target, const Trigger&) { return target == targetRef; });
}

// Reaches each linked unit of the team whatever player owns it; units without a TeamComponent are
// passed over.
template <class Trigger>
void FireForTeam(Frame& frame, std::int32_t teamIdx) {
  Fire<Trigger>(frame, false, [&](EntityRef target, const Trigger&) {
    const auto* const team = frame.Get<TeamComponent>(target);
    return team && team->index == teamIdx;
  });
}

// Null if the entity isn't a unit or has lost its squad.
const Squad* ValidSquadOf(const Frame& frame, EntityRef unitRef) {
  // A result other than null also proves that the entity has a Unit, and callers read unit->squad
  // on the strength of that without another check.
  const auto* const unit = frame.IsValid(unitRef) ? frame.Get<Unit>(unitRef) : nullptr;
  return unit && frame.IsValid(unit->squad) ? frame.Get<Squad>(unit->squad) : nullptr;
}

// The team that holds the captured point; 0 when it isn't captured or is of the other kind.
std::int32_t CapturedBy(const Frame& frame, EntityRef pointRef, bool isStrategic) {
  const auto* const point = frame.IsValid(pointRef) ? frame.Get<CapturePoint>(pointRef) : nullptr;
  const auto* const team = frame.Get<TeamComponent>(pointRef);
  // The kind has to match as well: a captured resource point gives 0 when asked for as a strategic
  // one. As 0 means no team here, a team with index 0 would never be served.
  const bool isCaptured =
      point && team && point->state == CaptureState::Captured && frame.Has<StrategyPoint>(pointRef) == isStrategic;
  return isCaptured ? team->index : 0;
}

// Puts every effect to IsAffected, not just healing ones, and blanks the refused ones in place, so
// pass a copy. Without a Damageable it logs an error and leaves all effects as they are; the
// caller still adds the buff.
void FilterHealEffects(const Frame& frame, EntityRef targetRef, std::span<Effect> effects) {
  const auto* const damageable = frame.Get<Damageable>(targetRef);
  if (!damageable) return frame.Log(Severity::Error, Format("Can't resolve damageable. [{0}]", targetRef));
  for (auto& effect : effects)
    if (!IsAffected(frame, *damageable, effect.type)) effect.type = EffectType::None;
}

}  // namespace

// Players may send their record again; what their cards can do is settled by the first one.
void TriggersInitSystem::OnPlayerDataSet(Frame& frame, PlayerRef player) {
  const auto* const data = frame.PlayerData<RuntimePlayer>(player);
  if (!data) return frame.Log(Severity::Error, "Attempt to initialize null player.");
  // Without this, a second record would make each skill again, and every condition would fire
  // twice for its units.
  if (HasTriggers(frame, player)) return;
  for (const auto& card : data->cards)
    for (const auto& skill : card.skills) CreateTriggerEntity(frame, player, card, skill);
}

// Covers a unit that arrives when the skills are already there. The owner is compared as well as
// the card, since two players can have the same card and each skill serves its owner's units only.
void TriggerLinkInitializationSystem::OnAdded(Frame& frame, EntityRef entity, TriggerSource&) {
  const auto* const card = Require<MetaInfo>(frame, entity, "entity");
  const auto* const owner = card ? Require<PlayerComponent>(frame, entity, "entity") : nullptr;
  if (!owner) return;
  for (const auto [trigger, target] : frame.Filter<TriggerTarget>()) {
    if (target.idHashcode != card->idHashcode) continue;
    const auto* const triggerOwner = Require<PlayerComponent>(frame, trigger, "trigger");
    if (triggerOwner && triggerOwner->value == owner->value) CreateLink(frame, entity, trigger);
  }
}

// The mirror of the handler above, for a skill that arrives when units are already there.
void TriggerLinkInitializationSystem::OnAdded(Frame& frame, EntityRef entity, TriggerTarget& target) {
  const auto* const owner = Require<PlayerComponent>(frame, entity, "trigger entity");
  if (!owner) return;
  for (const auto [unit, source] : frame.Filter<TriggerSource>()) {
    const auto* const card = Require<MetaInfo>(frame, unit, "entity");
    const auto* const unitOwner = card ? Require<PlayerComponent>(frame, unit, "entity") : nullptr;
    if (!unitOwner) return;  // The content is broken and the log says so; going on would only repeat it for each unit.
    if (unitOwner->value == owner->value && card->idHashcode == target.idHashcode) CreateLink(frame, unit, entity);
  }
}

// A unit has a link for each skill of its card, so the search goes on after the first match.
void TriggerLinkRemoveSystem::OnRemoved(Frame& frame, EntityRef entity, TriggerSource&) {
  for (const auto [linkRef, link] : frame.Filter<TriggerLink>())
    if (link.TargetRef == entity) frame.Destroy(linkRef);
}

// A backstop: links normally go when their unit loses its TriggerSource, so one found here is
// logged as an error before it is destroyed.
void TriggerLinkTargetValidationSystem::Update(Frame& frame) {
  for (const auto [entity, link] : frame.Filter<TriggerLink>()) {
    if (frame.IsValid(link.TargetRef)) continue;
    frame.Log(Severity::Error, Format("[TriggerLinkTargetValidationSystem] Link had an invalid target reference: [{0}]",
                                      link.TargetRef));
    frame.Destroy(entity);
  }
}

// The killer is a unit, but the reward goes to each unit of its squad. If it has no valid squad,
// nothing fires.
void AfterDestroyingEnemySquadTriggerHandleSystemSignalsOnly::OnSquadDead(Frame& frame, EntityRef, EntityRef killer) {
  if (const auto* const squad = ValidSquadOf(frame, killer))
    for (const auto unit : frame.Resolve(squad->units))
      FireForTarget<AfterDestroyingEnemySquadTriggerComponent>(frame, unit);
}

void AfterResourcePointCapturedTriggerHandleSystemSignalsOnly::OnCapturePointStatusChanged(Frame& frame,
                                                                                           EntityRef entityRef) {
  // The signal comes for other changes of status too; those, like strategic points, give 0 and
  // fire nothing.
  if (const auto team = CapturedBy(frame, entityRef, false))
    FireForTeam<AfterResourcePointCapturedTriggerComponent>(frame, team);
}

void AfterSpawnTriggerHandleSystemSignalsOnly::OnUnitCreated(Frame& frame, EntityRef e, bool) {
  // Fires only the links that exist by now, and this is the one time that the condition fires for
  // the unit, so its TriggerSource has to be added before the signal.
  if (ValidSquadOf(frame, e) && frame.Has<MetaInfo>(frame.Get<Unit>(e)->squad))
    FireForTarget<AfterSpawnTriggerComponent>(frame, e);
}

void AfterStrategicPointCapturedTriggerHandleSystemSignalsOnly::OnCapturePointStatusChanged(Frame& frame,
                                                                                            EntityRef entityRef) {
  if (const auto team = CapturedBy(frame, entityRef, true))
    FireForTeam<AfterStrategicPointCapturedTriggerComponent>(frame, team);
}

void AlwaysTriggerHandleSystemMainThread::Update(Frame& frame) {
  // Fires anew on each update, because a conditional buff counts only for the tick in which it was
  // given.
  Fire<AlwaysTriggerComponent>(frame, true, [](EntityRef, const AlwaysTriggerComponent&) { return true; });
}

void WhileCapturingStrategicPointTriggerHandleSystemMainThread::Update(Frame& frame) {
  using Trigger = WhileCapturingStrategicPointTriggerComponent;
  // The squad, not the unit, holds the Conqueror, so all its units share the result. The state
  // must be Capturing: once the point is Captured, the buff is no longer renewed.
  Fire<Trigger>(frame, true, [&](EntityRef target, const Trigger&) {
    const auto* const conqueror =
        ValidSquadOf(frame, target) ? frame.Get<Conqueror>(frame.Get<Unit>(target)->squad) : nullptr;
    if (!conqueror || !frame.IsValid(conqueror->capturePoint)) return false;
    const auto* const point = frame.Get<CapturePoint>(conqueror->capturePoint);
    return point && point->state == CaptureState::Capturing && frame.Has<StrategyPoint>(conqueror->capturePoint);
  });
}

void WhileHpLessThenPercentTriggerHandleSystemMainThread::Update(Frame& frame) {
  using Trigger = WhileHpLessThanPercentTriggerComponent;
  Fire<Trigger>(frame, true, [&](EntityRef target, const Trigger& trigger) {
    const auto* const squad = ValidSquadOf(frame, target);
    // Health is that of the whole squad, so a hurt unit in a healthy squad gets nothing. The check
    // of maxHealth comes first to avoid dividing by zero.
    return squad && squad->maxHealth > 0 && squad->health / squad->maxHealth <= trigger.Value;
  });
}

void WhileRetreatingTriggerHandleSystemMainThread::Update(Frame& frame) {
  using Trigger = WhileRetreatingTriggerComponent;
  // The leader's state decides for the whole squad; without a valid leader the squad doesn't count
  // as retreating.
  Fire<Trigger>(frame, true, [&](EntityRef target, const Trigger&) {
    const auto* const squad = ValidSquadOf(frame, target);
    const auto* const leader = squad && frame.IsValid(squad->leader) ? frame.Get<Unit>(squad->leader) : nullptr;
    return leader && leader->state == UnitState::Retreat;
  });
}

void TriggerBuffApplySystem::OnTriggerFire(Frame& frame, EntityRef targetRef, EntityRef triggerRef, bool conditional) {
  const auto* const data = frame.Get<TriggerDynamicBuffData>(triggerRef);
  const auto* const receiver = frame.Get<BuffList>(targetRef);
  if (!data || !receiver || !frame.Has<TriggerBuffTarget>(targetRef)) return;
  // Conditional buffs go to the list that is cleared, timed ones to the list that keeps them until
  // their time is up.
  const auto buffs = conditional ? receiver->conditionalBuffs : receiver->timedBuffs;
  if (!frame.Resolve(buffs)) return frame.Log(Severity::Error, "Can't resolve conditional buffs or effects.");

  // A copy, since the filter blanks effects that this receiver can't use, while the skill has to
  // keep them for its other units.
  auto content = data->Content;
  FilterHealEffects(frame, targetRef, content.Effects);
  Buff buff{.IsSkill = true};
  // A conditional buff gets no times: it ends when its condition stops renewing it, and the
  // skill's Duration is ignored.
  if (!conditional) {
    buff.timeLeft = content.Duration;
    buff.timeStart = frame.GameTime();
  }
  AddNewBuff(frame, buffs, content.Effects, buff);
}

}  // namespace game::simulation
