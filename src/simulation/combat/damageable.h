// Health and armour.
#pragma once

#include "simulation/model/values.h"

namespace game::simulation {

struct DamageableData;
struct DeathData;
struct ParamModifier;

enum class EffectType : std::uint8_t;
enum class HitSide : std::int32_t;
enum class ColliderTag : std::int32_t { Terrain, Building, Human, Vehicle };

struct Damageable {
  AssetRef<DamageableData> assetRef;
  FP health;
  FP maxHealthBase;
  FP healthBuff;                         // the share that is added to it
  FP skillHealthBuff;                    // what of this comes from skills
  FP lastDamageTime;                     // battle time
  FP hpThresholdWhenBecomeInvulnerable;  // a share of the maximum; 0 for none
  QString30 canBeDamagedBy;              // only squads with this tag; empty for all
  void Visit(Fields& fields);
};

struct DamageableData : Asset {
  FP maxHealth;
  FP armorFront;
  FP armorBack;  // and on the sides
  FP armorTop;
  FP evasion;
  bool criticalDamageImmune = false;
  ColliderTag colliderTag = ColliderTag::Terrain;
  AssetRef<DeathData> deathDataRef;

  // The plain values, without the card's upgrades.
  FP GetBaseArmorFront() const { return armorFront; }
  FP GetBaseArmorBack() const { return armorBack; }
  FP GetBaseArmorTop() const { return armorTop; }
  static ParamModifier GetArmorModifier(const Frame& frame, EntityRef entity);

  // With all upgrades, ranks and buffs.
  FP GetMaxHealth(const Frame& frame, EntityRef entity) const;
  FP GetArmor(const Frame& frame, EntityRef entity, HitSide hitSide) const;
  void Visit(Fields& fields);
};

inline bool IsAlive(const Damageable& damageable) { return damageable.health > 0; }
inline FP MaxHealth(const Damageable& damageable) { return damageable.maxHealthBase * (1 + damageable.healthBuff); }
inline FP HealthRatio(const Damageable& damageable) { return Abs(damageable.health / MaxHealth(damageable)); }
inline bool IsDamaged(const Damageable& damageable) {
  return MaxHealth(damageable) - damageable.health > FP::FromRaw(65);  // 0.001
}

// Null if the entity can't be damaged.
const DamageableData* GetDamageableData(const Frame& frame, EntityRef entity);

// Brings the maximum up to date with all that changes it. The health keeps its share of it, or becomes full.
void PostInitialize(Frame& frame, EntityRef entity, Damageable& damageable, bool saveHealthRatio);

// The share that ranks and buffs add to the maximum, and what of it comes from skills.
FP CalculateAllHealthBuffs(const Frame& frame, EntityRef entity);
FP CalculateSkillHealthBuff(const Frame& frame, EntityRef entity);

// Soldiers are healed, everything else is repaired: false for that of the two effects which does nothing here.
bool IsAffected(const Frame& frame, const Damageable& damageable, EffectType type);

// Up to the maximum.
void AddHealth(Frame& frame, EntityRef entity, Damageable& damageable, FP value);

}  // namespace game::simulation
