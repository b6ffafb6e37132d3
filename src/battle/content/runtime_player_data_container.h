// Turns a participant's battle profile into the record that the simulation takes. One device computes the record and
// sends it to all. The others compare it with their own, which may differ in the last digits: its steps are in floating
// point.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "battle/content/room_player_profile.h"
#include "battle/content/tutorial_battles.h"

namespace game::battle {

struct BattleModeConfig;

// All that a record depends on beside the profile.
struct RuntimePlayerContext {
  const lockstep::AssetDatabase& assets;
  const protomodel::config::Config& config;
  const BattleModeConfig& battleModeConfig;
  TutorialBattles completed;
  bool hasUnitSkills = false;
  bool hasBuildingCards = false;  // with levels of their own; otherwise the nation's level counts for all buildings
};

class RuntimePlayerDataContainer : public lockstep::Asset {
 public:
  static const RuntimePlayerDataContainer& Of(const lockstep::AssetDatabase& assets);

  // What the configuration lacks is logged as an error and replaced by a neutral value.
  simulation::RuntimePlayer CreateRuntimePlayer(const IBattleProfileData& profile, bool isBot,
                                                const RuntimePlayerContext& context) const;

  // For each card of the deck: its levels first, then its skin's health, then its mastery.
  static std::vector<simulation::MetaModifiers> GetDeckModifiers(const IBattleProfileData& profile,
                                                                 const protomodel::config::Config& config);
  // Logs the deck's modifiers before and after mastery, for debugging.
  static void PrintMasteryModifiers(const IBattleProfileData& profile, const protomodel::config::Config& config);

  void Visit(Fields& fields);

 private:
  lockstep::AssetRef<simulation::BattlePointsData> softTutorialBattlePointsData;
};

// The cards of the squads that the general's skills bring in, in the order of his skills.
std::vector<std::string> GetLabelsFromSkillSpawnSquad(std::string_view generalId,
                                                      const protomodel::config::Config& config,
                                                      const lockstep::AssetDatabase& assets);

}  // namespace game::battle
