// Modifiers, by which a game mode changes the rules of its battles. Read them from the setup where they are used.
#pragma once

#include <string>
#include <vector>

#include "simulation/model/engine.h"

namespace game::simulation {

enum class NumericModifierKey : std::uint32_t {
  None,
  CapturePointSpeed,
  InitialVictoryPoints,
  GlobalSpreadModifier,
  GlobalSightingModifier,
  MoveMaxSpeedModifier,
  AccelerationModifier,
  DecelerationModifier,
  RotationSpeedModifier,
  GeneralSkillCooldownModifier,
  SquadRecruitmentCooldownModifier,
  SupplyIncomeModifier,
  TeampointsMaxModifier,
  ResourcePackCooldownModifier,
};

enum class FlagModifierKey : std::uint32_t { None, DisableVictoryPoints, DestroyStrategyPoints };

struct NumericModifier {
  NumericModifierKey Key = NumericModifierKey::None;
  FP Addend;
  FP Multiplier;

  FP ApplyModifier(FP value) const { return (value + Addend) * Multiplier; }
  std::string ToString() const;
  void Visit(Fields& fields);
};

struct FlagModifier {
  FlagModifierKey Key = FlagModifierKey::None;
  bool Enabled = false;

  std::string ToString() const;
  void Visit(Fields& fields);
};

struct GlobalBattleModifiers {
  std::vector<NumericModifier> NumericModifiers;  // one a key, as the flags
  std::vector<FlagModifier> FlagModifiers;

  const NumericModifier* TryFind(NumericModifierKey key) const;
  FP ApplyModifier(NumericModifierKey key, FP value) const;  // without such a modifier, the value
  bool IsFlagEnabled(FlagModifierKey key) const;

  // What the mode says replaces what is there.
  void Merge(const GlobalBattleModifiers& mode);
  std::string Print() const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
