// Sets up battles on the game's content: who fights where.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "battle/content/battle_content.h"
#include "battle/content/game_modes.h"
#include "tools/battle/collection.h"
#include "tools/battle/local_battle.h"

namespace game::simulation {

// Seats join the two teams in turn. What isn't said, the seed decides.
struct Matchup {
  std::string map = "Coastlane";
  std::string gameMode;                 // its modifiers; the default ones
  std::optional<std::int32_t> players;  // all that the map has room for
  std::optional<std::int32_t> bots;     // in the first seats; all of them
  std::vector<std::string> generals;    // of the first seats
  std::vector<std::int32_t> levels;     // of all cards of the first seats; 1
  std::vector<AssetRef<EntityPrototype>>
      ownersOfDecks;  // the bots whose cards the first seats have; the others have all
  std::int32_t seed = 1;
  bool isScripted = false;  // drills may do what missions of tutorials do
  PlayedBy others = PlayedBy::Drill;
};

// The setup of a matchmade battle on the map of that scene. Raises a KeyNotFoundException for an unknown one.
RuntimeConfig MakeConfig(const AssetDatabase& assets, std::string_view map, std::int32_t seed);

class Arena {
 public:
  explicit Arena(std::shared_ptr<const AssetDatabase> assets = LoadBattleContent());

  // Raises an error for a matchup that the content has no map, seats or generals for.
  LocalBattle Start(const Matchup& matchup, Simulation::Log log = {}) const;
  LocalBattle Start(const RuntimeConfig& config, const std::vector<Participant>& participants,
                    Simulation::Log log = {}) const;
  LocalBattle Repeat(const Recording& recording, Simulation::Log log = {}) const;
  const AssetDatabase& Assets() const { return *_assets; }
  const Collection& Cards() const { return _collection; }

 private:
  GlobalBattleModifiers FindModifiers(const std::string& gameMode) const;
  std::vector<Participant> MakeParticipants(const Matchup& matchup, Random& random) const;

  const std::shared_ptr<const AssetDatabase> _assets;
  const std::shared_ptr<const BattleRules> _rules;
  const Collection _collection{ContentFolder()};
  const battle::GameModes _gameModes;
};

}  // namespace game::simulation
