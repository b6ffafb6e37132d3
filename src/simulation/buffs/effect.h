// Effects of buffs.
#pragma once

#include <array>
#include <string>

#include "simulation/model/engine.h"

namespace game::simulation {

enum class EffectType : std::uint8_t {
  None,  // an empty slot
  MaxSpeed,
  IncomingDamage,
  RotationMaxSpeed,
  RelativeHealPerSec,
  RelativeRepairPerSec,
  Spread,
  ViewRange,
  FireRange,
  HpIncrease,
  DamageIncrease,
  Immortality,
  IncreasedSupplyIncome,
  ReducedRecruitCooldown,
  Invisibility,
  DecreaseGreaterViewRange,
  InvisibilityDetection,
  FireRate,
  FireReloadTime,
  InsideCarrier,
  InstantHeal,
  Lockdown,
  AOERadiusIncrease,
  ArmorIncrease,
  PenetrationIncrease,
  Uncapturable,
  ResetToNeutralCapturePoint,
  ImmediatelyDestroyInfrastructure,
  LockHealAndRepair,
  BlackMark,
  ThermiteMixture,
  VictoryHighway,
  SwitchDeployment,
};

// Whom an effect reaches, seen from the owner of what lends it.
enum class TargetType : std::uint8_t { All, Enemy, Team, Player };

struct Effect {
  FP value;
  FP timeInOutInSec;
  EffectType type = EffectType::None;
  TargetType targetType = TargetType::All;
  std::array<std::uint8_t, 6> reserved{};

  // False when either player is missing.
  bool IsSuitableTarget(PlayerRef owner, PlayerRef target, bool isSameTeam) const;
  bool IsHealEffect() const;
  bool IsAbsolute() const;        // the value itself is the bonus; of other effects it is what the value has over 1
  bool IsEffectPositive() const;  // for its bearer; raises an error for types that have no value
  std::string ToString() const;
  void Visit(Fields& fields);
};

// How the effects of one type become one value.
enum class Combination : std::uint8_t {
  Refused,           // never; asking for it is an error
  Presence,          // only whether there is one counts: the value is 0
  Product,           // 1 without any
  Sum,               // 0 without any
  Greatest,          // of the timed buffs; -1 without any
  Smallest,          // likewise
  SmallestOfEither,  // likewise, and where those have none, of the buffs of this tick
};
Combination CombinationOf(EffectType type);

}  // namespace game::simulation
