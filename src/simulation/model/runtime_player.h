// A player's setup for a battle: his deck, and all that it has gained by its levels. Every player sends the record to
// all others, so its fields are listed in the order that all of them share.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/lockstep/rules.h"
#include "simulation/buffs/triggers.h"
#include "simulation/model/engine.h"
#include "simulation/skills/general.h"
#include "simulation/skills/modifiers.h"

namespace game::simulation {

struct BattlePointsData;
struct ConstructionData;
struct RecruiterConfig;
struct TierData;

struct RuntimePlayerCard {
  std::int32_t idHash = 0;
  std::int32_t skinIdHash = 0;
  std::int32_t idModifierHash = 0;
  std::int32_t level = 0;
  std::int32_t masteryLevel = 0;
  std::int32_t subLevel = 0;
  std::int32_t isSkill = 0;  // 0 or 1
  std::vector<CardSkillDto> skills;

  // The id of a general's own unit.
  static std::string GetGeneralUnitMetaId(std::string_view metaId) { return std::string(metaId) + "_gen"; }
  void Visit(Fields& fields);
};

struct RuntimePlayer : PlayerSetup {
  std::string id;
  std::string name;
  std::int32_t icon = 0;
  std::int32_t frame = 0;
  std::int32_t rating = 0;
  AssetRef<ConstructionData> constructionData;
  AssetRef<BattlePointsData> battlePointsData;
  std::vector<MetaModifiers> modifiers;  // of his cards; without any he gets no headquarters
  std::int32_t nation = 0;
  std::int32_t defaultSquadIdHash = 0;  // that he begins with
  General general;
  std::vector<RuntimePlayerCard> cards;
  std::vector<SkillModifiers> skillModifiers;
  BuildingsModifiers buildingsModifiers;
  std::int32_t buildingsLevel = 0;
  AssetRef<TierData> tierData;
  AssetRef<RecruiterConfig> recruiterConfig;
  std::uint8_t team = 0;     // from 1
  bool activateBot = false;  // a bot plays for him from the start
  std::int32_t winStreak = 0;
  std::int32_t nationLevel = 0;
  std::vector<RuntimePlayerCard> buildingCards;

  std::string ToString() const;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
