// Combat parameters of units.
#pragma once

#include <memory>

#include "protomodel/cards/card.proto.h"
#include "protomodel/mastery/mastery.proto.h"

namespace protomodel::cards {

// Values that the client computes for its screens and battles. Neither sent nor copied with the message.
struct CombatValues {
  double TotalDamage = 0;
  double Health = 0;
  double Armor = 0;
  double ArmorPierce = 0;
  double FireRange = 0;
  double FireRate = 0;
  double FireReloadTime = 0;
  double MovementSpeed = 0;
  double RotationSpeed = 0;
  double SquadCooldown = 0;
  double CriticalChance = 0;
  double CriticalDamage = 0;
  double ViewRange = 0;
  double RepairValue = 0;
  double RepairRange = 0;
  double DamageRadius = 0;
  double PauseShare = 1;  // of the time that shots take: the part that a higher rate of fire shortens
};

// Takes room for the values only when they are written: the records of the configuration never get them.
class WithCombatValues {
 public:
  CombatValues& Values();
  const CombatValues& Values() const;

  // 0 for a parameter without a value here.
  double GetValue(mastery::UnitParameter parameter) const;

 private:
  NotCopied<std::unique_ptr<CombatValues>> _values;
};

// In this order the bases leave no gap.
struct CombatParameters final : WithCombatValues, CombatParametersFields {};

}  // namespace protomodel::cards
