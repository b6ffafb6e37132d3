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

class Collection {
 public:
  explicit Collection(const std::filesystem::path& content);

  // In lower case, as the ids of their cards begin, and in alphabetical order like the generals.
  std::vector<std::string> Nations() const;
  std::vector<std::string> GeneralsOf(std::string_view nation) const;
  // A player who has all cards of the general's nation, at their first level and with a skill each, or only those that
  // a bot with a small deck of its own has. Raises an error for an unknown general.
  RuntimePlayer MakePlayer(const AssetDatabase& assets, const std::string& general, std::uint8_t team, bool isBot,
                           AssetRef<EntityPrototype> ownerOfDeck = {}) const;

 private:
  std::shared_ptr<const protomodel::config::Config> _config;
};

}  // namespace game::simulation
