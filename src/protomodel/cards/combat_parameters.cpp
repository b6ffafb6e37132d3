#include "protomodel/cards/combat_parameters.h"

namespace protomodel::cards {

double CombatValues::GetValue(mastery::UnitParameter parameter) const {
  using Parameter = mastery::UnitParameter;
  switch (parameter) {
    case Parameter::FireRange: return FireRange;
    case Parameter::Armor: return Armor;
    case Parameter::RotationSpeed: return RotationSpeed;
    case Parameter::MovementSpeed: return MovementSpeed;
    case Parameter::SquadCooldown: return SquadCooldown;
    case Parameter::FireRate: return FireRate;
    case Parameter::CriticalChance: return CriticalChance;
    case Parameter::ArmorPierce: return ArmorPierce;
    case Parameter::FireReloadTime: return FireReloadTime;
    case Parameter::CriticalDamage: return CriticalDamage;
    case Parameter::ViewRange: return ViewRange;
    case Parameter::RepairValue: return RepairValue;
    case Parameter::RepairRange: return RepairRange;
    case Parameter::DamageRadius: return DamageRadius;
    default: return 0;
  }
}

}  // namespace protomodel::cards
