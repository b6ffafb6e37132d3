// Hits and healing: a hit is an entity of its own until it is applied.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/damageable.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

// Gives new entities their health.
class DamageableSystemAddRemove : public System {};

// Heals.
class DamageableSystem : public System, public IBattleStateSystem {};

class CustomHitApplySystem : public System {};

// Destroys the hits that were applied.
class CustomHitCleanupSystem : public System {};

inline bool IsAlive(const Damageable& damageable) { return damageable.health > 0; }
inline FP MaxHealth(const Damageable& damageable) { return damageable.maxHealthBase * (1 + damageable.healthBuff); }

// Brings the maximum up to date with all that changes it. The health keeps its share of it, or becomes full.
void PostInitialize(Frame& frame, EntityRef entity, Damageable& damageable, bool saveHealthRatio);

// The share that ranks and buffs add to the maximum.
FP CalculateAllHealthBuffs(const Frame& frame, EntityRef entity);

}  // namespace game::simulation
