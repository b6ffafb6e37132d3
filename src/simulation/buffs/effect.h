// What buffs do.
#pragma once

#include <array>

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
  void Visit(Fields& fields);
};

}  // namespace game::simulation
