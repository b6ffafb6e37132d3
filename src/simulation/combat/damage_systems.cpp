#include "simulation/combat/damage_systems.h"

#include "simulation/combat/custom_hit.h"
#include "simulation/combat/weapon_data.h"

namespace game::simulation {

void PostInitialize(Frame&, EntityRef, Damageable&, bool) {}

// Nobody has any yet.
FP CalculateAllHealthBuffs(const Frame&, EntityRef) { return 0; }

// The data as it stands, for now.
FP DamageableData::GetArmor(const Frame&, EntityRef, HitSide hitSide) const {
  return hitSide == HitSide::Front ? armorFront : hitSide == HitSide::Top ? armorTop : armorBack;
}

std::pair<FP, FP> WeaponData::GetDamageAndArmorPenetration(const Frame&, EntityRef) const {
  return {Damage, DamageArmorPierce};
}

}  // namespace game::simulation
