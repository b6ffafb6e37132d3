/*
 * Finds what share of a hit a cover keeps off, from the cover's data and the shooter's main
 * weapon.
 */
#include "platform/lockstep/frame.h"
#include "simulation/combat/custom_hit.h"
#include "simulation/combat/damager.h"
#include "simulation/combat/weapon.h"
#include "simulation/covers/cover.h"
#include "simulation/covers/cover_data.h"
#include "simulation/covers/cover_systems.h"

namespace game::simulation {

FP GetDamageAbsorption(const Frame& frame, const Cover& cover, const CustomHit& hit) {
  const auto* const data = frame.Find(cover.coverData);
  // A cover without data keeps off nothing.
  if (!data) return 0;
  const auto* const damager = frame.Get<Damager>(hit.shooterRef);
  // The first entry for the weapon wins; without a damager, a weapon or an entry the default
  // applies.
  if (const auto* const weapon = damager ? frame.Get<Weapon>(damager->mainWeaponEntity) : nullptr)
    for (const auto& [key, value] : data->damageAbsorption)
      if (key == weapon->assetConfId) return value;
  return data->defaultDamageAbsorption;
}

}  // namespace game::simulation
