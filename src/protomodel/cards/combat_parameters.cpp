/*
 * Gives access to a unit's computed values, which are allocated on the first call through a
 * non-const object. A const object without values reads shared defaults instead.
 */
#include "protomodel/cards/combat_parameters.h"

namespace protomodel::cards {

CombatValues& WithCombatValues::Values() {
  // Overload choice depends on constness, not on use: merely reading through a non-const object
  // takes room too.
  if (!_values) _values.reset(new CombatValues());
  return *_values;
}

const CombatValues& WithCombatValues::Values() const {
  static constexpr CombatValues kNone;
  return _values ? *_values : kNone;
}

double WithCombatValues::GetValue(mastery::UnitParameter parameter) const {
  using Parameter = mastery::UnitParameter;
  // This method is const, so asking never allocates. TotalDamage, Health and PauseShare have no
  // case here and must be read through Values().
  switch (parameter) {
    case Parameter::FireRange: return Values().FireRange;
    case Parameter::Armor: return Values().Armor;
    case Parameter::RotationSpeed: return Values().RotationSpeed;
    case Parameter::MovementSpeed: return Values().MovementSpeed;
    case Parameter::SquadCooldown: return Values().SquadCooldown;
    case Parameter::FireRate: return Values().FireRate;
    case Parameter::CriticalChance: return Values().CriticalChance;
    case Parameter::ArmorPierce: return Values().ArmorPierce;
    case Parameter::FireReloadTime: return Values().FireReloadTime;
    case Parameter::CriticalDamage: return Values().CriticalDamage;
    case Parameter::ViewRange: return Values().ViewRange;
    case Parameter::RepairValue: return Values().RepairValue;
    case Parameter::RepairRange: return Values().RepairRange;
    case Parameter::DamageRadius: return Values().DamageRadius;
    default: return 0;
  }
}

}  // namespace protomodel::cards
