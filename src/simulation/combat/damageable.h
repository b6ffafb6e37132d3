// Health and armour.
#pragma once

#include "simulation/model/values.h"

namespace game::simulation {

struct DamageableData;
struct DeathData;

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

  // With all that changes them.
  FP GetMaxHealth(const Frame& frame, EntityRef entity) const;
  FP GetArmor(const Frame& frame, EntityRef entity, HitSide hitSide) const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
