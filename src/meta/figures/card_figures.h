// The numbers that a card shows: those of its unit's or building's battle data, with what its level and mastery add.
#pragma once

#include <string>

#include "platform/lockstep/asset.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/combat_parameters.h"
#include "protomodel/mastery/mastery.proto.h"

namespace protomodel::config {
struct Config;
}

namespace game::lockstep {
class EntityPrototype;
}

namespace game::simulation {
struct BuffZoneData;
struct BuildingData;
struct DamageableData;
struct ViewRangeData;
struct WeaponData;
}  // namespace game::simulation

namespace game {

class CardFigures {
 public:
  using CombatValues = protomodel::cards::CombatValues;
  using UnitParameter = protomodel::mastery::UnitParameter;

  explicit CardFigures(const lockstep::AssetDatabase& assets) : _assets(assets) {}

  struct Subject {
    const lockstep::EntityPrototype* unit = nullptr;  // the first one of a squad
    const simulation::BuildingData* building = nullptr;
  };
  Subject Find(const std::string& cardId) const;

  CombatValues Of(const lockstep::EntityPrototype& unit) const;
  CombatValues Of(const simulation::BuildingData& building) const;

  void Fill(lockstep::AssetRef<simulation::DamageableData> asset, CombatValues& values) const;
  void Fill(lockstep::AssetRef<simulation::ViewRangeData> asset, CombatValues& values) const;
  void Fill(lockstep::AssetRef<simulation::WeaponData> asset, CombatValues& values) const;
  void Fill(lockstep::AssetRef<simulation::BuffZoneData> asset, CombatValues& values) const;

  // The level counts for damage and health, the mastery for all others.
  static CombatValues WithLevels(CombatValues values, const protomodel::config::Config& config,
                                 const std::string& cardId, int level, int subLevel, int masteryLevel);
  static CombatValues WithMastery(CombatValues values, const protomodel::cards::CardConfig& card, int masteryLevel);
  static double WithMastery(double value, UnitParameter type, const protomodel::cards::CardConfig& card,
                            int masteryLevel);
  static double BonusOf(const protomodel::mastery::UnitMasteryLevelParameterBonusesConfig& bonuses, UnitParameter type,
                        double value);
  static double ValueOf(const CombatValues& values, UnitParameter type);  // 0 for a parameter that isn't among them

 private:
  const lockstep::AssetDatabase& _assets;
};

}  // namespace game
