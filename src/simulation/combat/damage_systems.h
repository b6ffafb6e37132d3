// Hits and healing: a hit is an entity of its own until it is applied.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Gives new entities their health.
class DamageableSystemAddRemove : public System, public IOnAdded<Damageable> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Damageable& damageable) override;
};

// Heals.
class DamageableSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Applies each hit once. What a squad is hit by, all its units share; a squad in a cover is hit through the cover.
class CustomHitApplySystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Destroys the hits that were applied.
class CustomHitCleanupSystem : public System {
 public:
  void Update(Frame& frame) override;
};

inline bool IsAlive(const Damageable& damageable) { return damageable.health > 0; }
inline FP MaxHealth(const Damageable& damageable) { return damageable.maxHealthBase * (1 + damageable.healthBuff); }
inline FP HealthRatio(const Damageable& damageable) { return Abs(damageable.health / MaxHealth(damageable)); }
inline bool IsDamaged(const Damageable& damageable) {
  return MaxHealth(damageable) - damageable.health > FP::FromRaw(65);
}

// None of what can't be damaged.
const DamageableData* GetDamageableData(const Frame& frame, EntityRef entity);

// Brings the maximum up to date with all that changes it. The health keeps its share of it, or becomes full.
void PostInitialize(Frame& frame, EntityRef entity, Damageable& damageable, bool saveHealthRatio);

// The share that ranks and buffs add to the maximum, and what of it comes from skills.
FP CalculateAllHealthBuffs(const Frame& frame, EntityRef entity);
FP CalculateSkillHealthBuff(const Frame& frame, EntityRef entity);

// Up to the maximum.
void AddHealth(Frame& frame, EntityRef entity, Damageable& damageable, FP value);

}  // namespace game::simulation
