// The accounts of the stand-in backend.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>

#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {

using protomodel::config::Config;
using protomodel::player::Profile;

// What every new player has: the configuration's default cards and generals, in decks, and its initial items.
Profile NewProfile(const Config& config, const std::string& id);

// Adds currencies, shards, generals and maps, as rewards and purchases name them.
void Grant(std::string_view items, const Config& config, Profile& profile);

struct Player {
  std::string id;
  std::string secret;
  Profile profile;
};

// One file an account, which people can read and edit while nobody uses it.
class Players {
 public:
  explicit Players(std::filesystem::path folder);

  Player& Create(const Config& config);
  Player* Find(const std::string& id);  // none when there is no such account
  void Save(const Player& player) const;

 private:
  const std::filesystem::path _folder;
  std::map<std::string, Player> _players;
};

}  // namespace game
