/*
 * Applies hit entities to health, once each, and destroys them afterwards. ProcessHit drops hits
 * within a team and then chooses a path: a unit's hit is spread over its squad, a cover's hit goes
 * on to the squads inside, and anything else takes it alone. On each path CalculateDamage works
 * out the damage, OnDamage takes it from the health and deals with death, and TellHit informs the
 * listeners. The hit is passed by value where a path rewrites its victim or damage, so the
 * caller's hit stays as it was.
 */
#include "simulation/combat/damage_systems.h"

#include "platform/lockstep/frame.h"
#include "platform/lockstep/physics/physics_system.h"
#include "simulation/bot/bot.h"
#include "simulation/bot/bot_helper.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damage_statistics.h"
#include "simulation/combat/events.h"
#include "simulation/combat/signals.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_systems.h"
#include "simulation/flow/players.h"
#include "simulation/flow/statistics.h"
#include "simulation/model/markers.h"
#include "simulation/scenario/tags.h"
#include "simulation/skills/skill_lookup.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_life.h"
#include "simulation/squads/unit.h"
#include "simulation/weapons/custom_hit.h"
#include "simulation/weapons/hits.h"

namespace game::simulation {
namespace {

constexpr FP kEffectiveArmorUpperBound = 100;  // armour that is so much greater than the penetration stops all

// The bonus that a general's skill gives the shooter's player.
FP SkillBonus(const Frame& frame, EntityRef shooter, PlayerRef player) {
  const auto* const skill = TryGetActiveSkill(frame, player, SkillType::IncreaseSpeedAndPower);
  if (!skill) return 0;
  // A multiplier of 0.2 and a modifier of 1.5 give 0.3, which the caller turns into a factor of
  // 1.3.
  return GetSkillMultiplier(frame, player, SkillType::IncreaseSpeedAndPower).multiplier *
         GetSkillModifier(frame, shooter, skill->idHashcode);
}

FP BotScale(const Frame& frame, PlayerRef player) {
  const auto* const bot = frame.Get<Bot>(TryGetBotRef(frame, player));
  return bot ? bot->damageScale : 1;
}

FP CalculateModifiedDamage(Frame& frame, const CustomHit& hit, const Damageable& victim) {
  const auto* const data = frame.Find(victim.assetRef);
  const auto armor = data ? data->GetArmor(frame, hit.victimRef, hit.hitSide) : 0;
  // Armour 60 against penetration 20 blocks 0.4, so 50 damage becomes 30. Penetration above the
  // armour is clamped to 0 and adds no damage.
  const auto blocked = Clamp01((armor - hit.penetration) / kEffectiveArmorUpperBound);
  auto damage = (1 - blocked) * hit.initialDamage;
  ProcessBlockedDamageStatistics(frame, hit.victimRef, hit.initialDamage - damage);
  FP skillBonus = 0;
  FP botScale = 1;
  // The shooter may be gone by now, or there may never have been one. His bonuses are then left
  // out, but the victim's armour and effects still count.
  if (frame.IsValid(hit.shooterRef)) {
    if (const auto* const owner = frame.Get<PlayerComponent>(hit.shooterRef)) {
      skillBonus = SkillBonus(frame, hit.shooterRef, owner->value);
      botScale = BotScale(frame, owner->value);
    }
    // DamageIncrease is a share on top and is 0 without effects; IncomingDamage below is a whole
    // factor and so is 1 without them.
    damage *= 1 + GetEffectValue(frame, hit.shooterRef, EffectType::DamageIncrease, 0);
  }
  return damage * GetEffectValue(frame, hit.victimRef, EffectType::IncomingDamage, 1) * (1 + skillBonus) * botScale;
}

FP CalculateDamageOnImmortal(const Frame& frame, EntityRef entity, const Damageable& damageable, FP damage) {
  const auto immortality = GetEffectValue(frame, entity, EffectType::Immortality, 0);
  if (immortality <= 0) return damage;
  // An immortal keeps at least this much, and never less than 1 point. With a maximum of 100 and
  // immortality 0.2 the floor is 20: at health 50, 40 damage is cut to 30. Someone already below
  // the floor takes 0, not a negative damage that would heal.
  const auto floor = Max(immortality * MaxHealth(damageable), 1);
  return damageable.health - damage < floor ? Max(damageable.health - floor, 0) : damage;
}

// What the hit does, which can be more than there is health.
FP CalculateDamage(Frame& frame, const CustomHit& hit, const Damageable& victim) {
  if (!IsAlive(victim)) return 0;
  // A one-shot hit does at least one point more than the full health, whatever the armour or the
  // buffs; only immortality, on the next step, can lessen it.
  const auto full =
      hit.isOneShotHit ? Max(hit.initialDamage, MaxHealth(victim) + 1) : CalculateModifiedDamage(frame, hit, victim);
  const auto damage = CalculateDamageOnImmortal(frame, hit.victimRef, victim, full);
  // These calls write statistics, so this function must run once for a hit, not once for each unit
  // that shares it.
  ProcessDamageReceived(frame, hit.victimRef, damage);
  ProcessSquadEfficiencyCalculation(frame, hit.shooterRef, hit.victimRef, damage);
  return damage;
}

bool CanBeDamagedBy(const Frame& frame, const Damageable& victim, EntityRef shooter) {
  // Once a tag is set, a shooter that isn't a unit of a squad with this tag does nothing, and
  // neither does a hit without a shooter.
  if (victim.canBeDamagedBy == std::string_view()) return true;
  const auto* const unit = frame.Get<Unit>(shooter);
  const auto* const tag = unit && frame.IsValid(unit->squad) ? frame.Get<TutorialStringTag>(unit->squad) : nullptr;
  return tag && tag->tag == victim.canBeDamagedBy;
}

FP HealthAfter(const Damageable& damageable, FP damage) {
  const auto health = damageable.health - damage;
  // With a threshold of 0.3 and a maximum of 100, 30 damage at health 50 stops at 30 and not at
  // 20. Health that is already lower, say 25, stays there, as Min keeps the threshold from
  // healing.
  const auto threshold = damageable.hpThresholdWhenBecomeInvulnerable;
  return threshold > 0 && health / MaxHealth(damageable) < threshold
             ? Min(damageable.health, threshold * MaxHealth(damageable))
             : health;
}

// Takes the final damage from one entity, which may die of it.
void OnDamage(Frame& frame, EntityRef victim, Damageable& damageable, const CustomHit& hit) {
  if (!IsAlive(damageable) || !CanBeDamagedBy(frame, damageable, hit.shooterRef)) return;
  damageable.health = HealthAfter(damageable, hit.finalDamage);
  damageable.lastDamageTime = frame.GameTime();
  WriteStatistic(frame, hit);
  if (IsAlive(damageable)) return;
  // The collider goes before the signal, so listeners find the dead without one. The calls after
  // the signal still read the components of the hit's victim and the cover.
  frame.Remove<Collider3D>(victim);
  frame.Signal(&ISignalOnDead::OnDead, victim);
  WriteDeadStatistic(frame, hit);
  if (frame.Has<Cover>(victim)) SendCoverDestroyedNeedEvent(frame, hit, victim);
}

void TellHit(Frame& frame, const CustomHit& hit) {
  frame.Raise<EventOnDamage>(hit);
  frame.Signal(&ISignalOnHit::OnHit, hit);
}

// The damage is that to the unit which was hit; each unit takes the share that it has in the squad's health.
void ProcessSquadHit(Frame& frame, CustomHit hit) {
  const auto* const unit = frame.Get<Unit>(hit.victimRef);
  const auto* const victim = frame.Get<Damageable>(hit.victimRef);
  const auto* const squad = unit && frame.IsValid(unit->squad) ? frame.Get<Squad>(unit->squad) : nullptr;
  if (!squad || !victim || !IsAlive(*victim)) return;
  // Armour and bonuses are worked out once, for the unit that was struck. The others take shares
  // of the result, without their own armour.
  const auto damage = CalculateDamage(frame, hit, *victim);

  const auto units = frame.Resolve(squad->units);
  for (std::int32_t i = 0; i < units.Count(); ++i) {  // by number, as deaths may change the list
    const auto member = units[i];
    auto* const damageable = frame.IsValid(member) && frame.Has<Unit>(member) ? frame.Get<Damageable>(member) : nullptr;
    if (!damageable || !IsAlive(*damageable)) continue;
    // With 40 damage and a squad maximum of 400, a unit with a maximum of 100 takes 10. Shares of
    // dead units are not passed on to the living.
    const auto share = damage * (squad->maxHealth > 0 ? MaxHealth(*damageable) / squad->maxHealth : 1);
    // Immortality is checked again, since each unit has its own health and effects.
    hit.finalDamage = CalculateDamageOnImmortal(frame, member, *damageable, share);
    OnDamage(frame, member, *damageable, hit);
    ProcessPostDamageAction(frame, member, hit, *damageable);
    TellHit(frame, hit);
  }
  // The loop has left the last share in the hit; the dealer is told once, with the whole damage.
  hit.finalDamage = damage;
  OnDealingDamage(frame, hit);
}

// Applies a hit on something that isn't a unit, and returns the damage.
FP ProcessSingleHit(Frame& frame, CustomHit hit) {
  auto* const damageable = frame.Get<Damageable>(hit.victimRef);
  if (!damageable) return 0;
  // Gives 0 for the dead: OnDamage then changes nothing, but listeners still hear of the hit.
  hit.finalDamage = CalculateDamage(frame, hit, *damageable);
  OnDamage(frame, hit.victimRef, *damageable, hit);
  TellHit(frame, hit);
  OnDealingDamage(frame, hit);
  return hit.finalDamage;
}

void ProcessCoverHit(Frame& frame, const Cover& cover, CustomHit hit) {
  // The cover and its squads both take what isn't absorbed: with 100 damage and an absorption of
  // 0.25, the cover is hit by 75, and two squads inside by 37.5 each.
  hit.initialDamage *= 1 - GetDamageAbsorption(frame, cover, hit);
  ProcessSingleHit(frame, hit);
  const auto squads = frame.Resolve(cover.squad);
  // Also guards the division by the count below.
  if (squads.Count() == 0) return;
  hit.initialDamage = hit.initialDamage / squads.Count();
  for (std::int32_t i = 0; i < squads.Count(); ++i) {
    const auto* const squad = frame.IsValid(squads[i]) ? frame.Get<Squad>(squads[i]) : nullptr;
    if (!squad || !frame.IsValid(squad->leader)) continue;
    // The leader stands for the squad, so his armour counts and the damage is spread from him.
    hit.victimRef = squad->leader;
    ProcessSquadHit(frame, hit);
  }
}

void ProcessHit(Frame& frame, const CustomHit& hit) {
  if (!frame.IsValid(hit.victimRef)) return;
  // Between a valid shooter and his victim both teams must be known and differ. Without a valid
  // shooter the check is skipped, so gas and damage areas can hurt anyone.
  if (frame.IsValid(hit.shooterRef) &&
      (!frame.Has<TeamComponent>(hit.shooterRef) || !frame.Has<TeamComponent>(hit.victimRef) ||
       IsInSameTeam(frame, hit.shooterRef, hit.victimRef)))
    return;
  if (const auto* const unit = frame.Get<Unit>(hit.victimRef)) {
    const auto* const coverable = frame.Get<Coverable>(unit->squad);
    // Squads in cover are hit by ProcessCoverHit alone; a direct hit on one of their units is
    // dropped.
    if (!coverable || !coverable->isInCover) ProcessSquadHit(frame, hit);
  } else if (const auto* const cover = frame.Get<Cover>(hit.victimRef)) {
    ProcessCoverHit(frame, *cover, hit);
  } else if (const auto damage = ProcessSingleHit(frame, hit); damage > 0) {
    frame.Signal(&ISignalOnDamage::OnDamage, hit.victimRef, damage);
    if (frame.Has<Headquarters>(hit.victimRef)) frame.Raise<EventOnHeadquartersDamage>();
  }
}

}  // namespace

void CustomHitApplySystem::Update(Frame& frame) {
  for (auto [entity, hit] : frame.Filter<CustomHit>(Without<CustomHitApplied>())) {
    // Marked before it is processed, so that the filter passes it over from then on. ProcessHit
    // gets a copy, which stays the same whatever listeners do to the hit's entity.
    frame.Set(entity, CustomHitApplied());
    ProcessHit(frame, CustomHit(hit));
  }
}

void CustomHitCleanupSystem::Update(Frame& frame) {
  for (auto [entity, applied] : frame.Filter<CustomHitApplied>()) frame.Destroy(entity);
}

}  // namespace game::simulation
