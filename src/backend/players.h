// The accounts of the stand-in backend.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "meta/rules/messages.h"
#include "meta/rules/profile_preview.h"
#include "net/relay/relay_value.h"
#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"
#include "protomodel/social/social.proto.h"

namespace game {

std::int64_t Now();  // Unix milliseconds

// What other players see.
inline protomodel::player::ProfilePreview Preview(const Profile& profile) { return PreviewOf(profile, Now()); }

struct Player {
  std::string id;
  std::string secret;
  Profile profile;
  protomodel::social::SocialNetwork boundNetwork;  // without an id there is none
  std::set<std::string> invitations;               // to friendship, by the ids of those who sent them
  std::string foreignFields;  // what another version has written into the file and this one doesn't know, as JSON

  // For as long as the backend runs.
  protomodel::player::PlayerStatus status = protomodel::player::PlayerStatus::Offline;
  std::shared_ptr<protomodel::lobby::Lobby> lobby;    // the same for all its members
  protomodel::requests::BattleMode searchedBattle{};  // while the player looks for an opponent, alone
  std::string searchedMap;
  std::int64_t searchedSince = 0;
  RelayValue battleProfile;  // with which he searches, alone or in a team
  struct {
    std::int64_t day = 0;
    int count = 0;
  } matchesForAds;                                      // ranked ones, for which an ad was watched in place of a ticket
  std::map<std::string, std::int64_t> teamInvitations;  // their times, by the ids of those who have invited the player
  struct {
    std::int64_t since = 0;
    int count = 0;
  } wrongCodes;  // that he has tried to sign in with
  bool isDeleted = false;
};

// One file an account, which people can read and edit while no player uses it. A damaged file is named in the log and
// left as it is.
class Players {
 public:
  explicit Players(std::filesystem::path folder);

  Player& Create(Profile profile);
  Player* Find(const std::string& id);  // null when there is no such account
  Player* FindByNetwork(const protomodel::social::SocialNetwork& network);
  bool IsDamaged(const std::string& id) const { return _damaged.contains(id); }
  std::map<std::string, Player>& All() { return _players; }
  void Save(const Player& player) const;
  void SaveInvitations() const;       // of all
  void Delete(Player& player) const;  // from then on its logins fail

 private:
  void ReadInvitations();

  const std::filesystem::path _folder;
  std::map<std::string, Player> _players;
  std::set<std::string> _damaged;
};

}  // namespace game
