// The cards and generals that the backend knows, and made-up players who own them.
#pragma once

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "simulation/model/runtime_player.h"

namespace protomodel::config {
struct Config;
}

namespace game::simulation {

// How far the owner of the cards has come.
struct Career {
  std::int32_t generalLevel = 3;  // the first at which all passive skills act
  std::int32_t mastery = 0;
  std::string unitSkill;  // of all cards that can have it; otherwise the cards take turns among the skills
  std::int32_t cardLevel = 1;
};

// "usa" or "germany", with which the ids of cards and generals begin.
std::string NationOf(std::string_view id);

class Collection {
 public:
  explicit Collection(const std::filesystem::path& content);

  const protomodel::config::Config& Config() const { return *_config; }

  // In lower case, as the ids of their cards begin, and in alphabetical order like the generals.
  std::vector<std::string> Nations() const;
  std::vector<std::string> GeneralsOf(std::string_view nation) const;
  // A player who has all cards of the general's nation, with a skill each, or only those that a bot with a small deck
  // of its own has. Raises an error for an unknown general.
  RuntimePlayer MakePlayer(const AssetDatabase& assets, const std::string& general, std::uint8_t team, bool isBot,
                           AssetRef<EntityPrototype> ownerOfDeck = {}, const Career& career = {}) const;

 private:
  std::shared_ptr<const protomodel::config::Config> _config;
};

}  // namespace game::simulation
