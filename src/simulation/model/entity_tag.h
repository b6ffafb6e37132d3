// Tags of entities, by which players look for cards and bots choose them.
#pragma once

#include <cstdint>

#include "simulation/model/flags.h"

namespace game::simulation {

// One bit a tag, so an entity's tags fit in one number, joined and tested with the operators of
// flags.h. Bits 0 to 63 are all taken, so another tag needs a wider type or a freed bit.
enum class EntityTag : std::int64_t {
  // Not zero but a bit of its own: HasAny finds it like any other tag, and a value of 0 is not
  // equal to it.
  None = 1,  // alone: has no tags
  Medic = 1LL << 1,
  Conqueror = 1LL << 2,
  Fast = 1LL << 3,
  Cheap = 1LL << 4,
  FieldGun = 1LL << 5,
  Support = 1LL << 6,
  Repairer = 1LL << 7,
  Survivability = 1LL << 8,
  Universal = 1LL << 9,
  Damager = 1LL << 10,
  HighFireRate = 1LL << 11,
  Rush = 1LL << 12,
  HighDamage = 1LL << 13,
  Slow = 1LL << 14,
  Piercing = 1LL << 15,
  LockHealAndRepair = 1LL << 16,
  LargeAOE = 1LL << 17,
  LongRecharge = 1LL << 18,
  InfantryCarrier = 1LL << 19,
  DecreasedViewDebuff = 1LL << 20,
  NoWeapons = 1LL << 21,
  Lasting = 1LL << 22,
  Armored = 1LL << 23,
  Siege = 1LL << 24,
  Assault = 1LL << 25,
  Accurate = 1LL << 26,
  Lockdown = 1LL << 27,
  SwitchAmmo = 1LL << 28,
  LowSurvivability = 1LL << 29,
  Fighter = 1LL << 30,
  // From here on the LL is essential, as a plain int has no room for these bits.
  Specialist = 1LL << 31,
  Skirmisher = 1LL << 32,
  Breacher = 1LL << 33,
  NotMortar = 1LL << 34,
  CriticalShot = 1LL << 35,
  SlowAim = 1LL << 36,
  IncreasedVewRange = 1LL << 37,
  TopAttack = 1LL << 38,
  LowCooldowns = 1LL << 39,
  ClassInfantry = 1LL << 40,
  ClassLightVehicle = 1LL << 41,
  ClassMediumVehicle = 1LL << 42,
  ClassHeavyVehicle = 1LL << 43,
  ClassAntiVehicleInfantry = 1LL << 44,
  ClassAntiPersonnelInfantry = 1LL << 45,
  ClassArmoredCar = 1LL << 46,
  ClassArtilleryVehicle = 1LL << 47,
  ClassAntiVehicleArtillery = 1LL << 48,
  ClassUltraHeavyVehicle = 1LL << 49,
  Ops = 1LL << 50,
  Fodder = 1LL << 51,
  Incendiary = 1LL << 52,
  Explosive = 1LL << 53,
  Landing = 1LL << 54,
  HullFlamethrower = 1LL << 55,
  Smoke = 1LL << 56,
  Sniper = 1LL << 57,
  CircleAttack = 1LL << 58,
  Unlegendary = 1LL << 59,
  Acceptable = 1LL << 60,
  SelfDetonation = 1LL << 61,
  ClassSelfPropelled = 1LL << 62,
  // Bit 63, the sign bit. A set that holds it is negative, so test sets against zero with != as
  // HasAny does, never with >.
  Weakening = INT64_MIN,
};
// Its presence alone makes the operators accept this enumeration; the result isn't read.
constexpr bool IsFlags(EntityTag) { return true; }

}  // namespace game::simulation
