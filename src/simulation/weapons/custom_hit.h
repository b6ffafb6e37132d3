// A hit on its way to its victim: an entity that lives until the end of the tick in which it was applied.
#pragma once

#include "simulation/buffs/effect.h"
#include "simulation/model/values.h"

namespace game::simulation {

enum class DamageType : std::int32_t { Bullet, Explosion, Fire };
enum class HitSide : std::int32_t { Front, Back, Top, Side };

struct CustomHit {
  EntityRef shooterRef;
  EntityRef victimRef;
  FP initialDamage;
  FP finalDamage;  // known when it has been applied
  FP penetration;
  FP damageRadius;
  FPVector3 damageSourcePosition;
  FPVector3 hitPoint;
  DamageType damageType = DamageType::Bullet;
  HitSide hitSide = HitSide::Front;
  Bool32 isCriticalHit;
  Bool32 isOneShotHit;  // kills whatever it hits
  Padded<EffectType> effectType = EffectType::None;
  Padded<PlayerRef> player;  // whose it is where there is no shooter

  bool IsFlammable() const { return damageType == DamageType::Fire; }
  void Visit(Fields& fields);
};

struct CustomHitApplied {};

}  // namespace game::simulation
