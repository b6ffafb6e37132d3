// The accounts of the stand-in backend, and what players own.
#pragma once

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"

namespace game {

using protomodel::config::Config;
using protomodel::player::Profile;

// What every new player has: the configuration's default cards and generals, in decks, and its initial items.
Profile NewProfile(const Config& config, const std::string& id);

// What other players see.
protomodel::player::ProfilePreview Preview(const Profile& profile);

// Adds items, as rewards and purchases name them, and what is drawn from lootboxes and lists. Returns all that the
// player has gained, one text each.
std::vector<protomodel::String> Grant(std::string_view items, const Config& config, Profile& profile);

// Nothing happens when the player has less.
bool Pay(protomodel::common::CurrencyId currency, std::int64_t price, Profile& profile);

// Whether the value wasn't in the list yet.
template <class T>
bool AddOnce(const std::type_identity_t<T>& value, std::vector<T>& list) {
  if (std::ranges::count(list, value) > 0) return false;
  list.push_back(value);
  return true;
}

std::int64_t Now();  // Unix milliseconds

int Draw(int end);  // a random number from 0 on; `end` is never drawn

struct Player {
  std::string id;
  std::string secret;
  Profile profile;

  // For as long as the backend runs.
  protomodel::player::PlayerStatus status = protomodel::player::PlayerStatus::Offline;
  std::set<std::string> invitations;                  // to friendship, by the ids of those who sent them
  std::shared_ptr<protomodel::lobby::Lobby> lobby;    // the same for all its members
  protomodel::requests::BattleMode searchedBattle{};  // while the player looks for an opponent, alone
  std::int64_t searchedSince = 0;
};

// One file an account, which people can read and edit while nobody uses it.
class Players {
 public:
  explicit Players(std::filesystem::path folder);

  Player& Create(const Config& config);
  Player* Find(const std::string& id);  // none when there is no such account
  std::map<std::string, Player>& All() { return _players; }
  void Save(const Player& player) const;
  void Delete(Player& player) const;  // nobody can log in any more

 private:
  const std::filesystem::path _folder;
  std::map<std::string, Player> _players;
};

}  // namespace game
