// The numbers that screens show of a unit: those of its battle data, with what its card adds.
#pragma once

#include <string>

#include "platform/lockstep/asset.h"
#include "platform/tasks/task.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/mastery/mastery.proto.h"

namespace game::simulation {
struct BuffZoneData;
struct BuildingData;
struct DamageableData;
struct ViewRangeData;
struct WeaponData;
}  // namespace game::simulation

namespace game {

class UnitStatsUtils {
 public:
  using CombatValues = protomodel::cards::CombatValues;
  using UnitParameter = protomodel::mastery::UnitParameter;

  // Reads a building, or the first unit of a squad. A card that has neither logs an error and gives zeros.
  static Task<CombatValues> GetBaseParameters(std::string unitId);
  // With the card's level, which counts for damage and health, and its mastery, which counts for all others.
  static CombatValues CalculateParameters(const CombatValues& origin, const std::string& id, int level, int subLevel,
                                          int masteryLevel);
  static double GetValue(const CombatValues& values, UnitParameter type);  // 0 for a parameter that isn't among them

  static CombatValues ValuesOf(const simulation::BuildingData& building);

  static void FillDamageableData(lockstep::AssetRef<simulation::DamageableData> asset, CombatValues& values);
  static void FillViewRangeData(lockstep::AssetRef<simulation::ViewRangeData> asset, CombatValues& values);
  static void FillWeaponData(lockstep::AssetRef<simulation::WeaponData> asset, CombatValues& values);
  static void FillBuffZoneData(lockstep::AssetRef<simulation::BuffZoneData> asset, CombatValues& values);

  // With the bonus of that mastery level, if the card has one.
  static double CalculateMasteryParameter(double baseValue, UnitParameter type,
                                          const protomodel::cards::CardConfig& cardConfig, int cardMasteryLevel);
  static double CalculateMasteryParameterBonus(
      double baseValue, UnitParameter type, const protomodel::mastery::UnitMasteryLevelParameterBonusesConfig& bonuses);
};

}  // namespace game
