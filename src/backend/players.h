// The accounts of the stand-in backend.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "meta/rules/messages.h"
#include "meta/rules/profile_preview.h"
#include "net/relay/relay_value.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/lobby/lobby.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/player/profile_preview.h"
#include "protomodel/requests/requests.proto.h"
#include "protomodel/rpc/rpcBase.proto.h"
#include "protomodel/runtime/well_known.h"
#include "protomodel/social/social.proto.h"

namespace game {

std::int64_t Now();  // Unix milliseconds

// Of what clients name themselves, such as calls, orders, rooms and maps. It is kept, or passed on to other players.
constexpr std::size_t kLongestName = 64;

// Allows so many in a minute.
class Rate {
 public:
  bool Allows(int most) {
    const auto now = std::chrono::steady_clock::now();
    if (now - _start >= std::chrono::minutes(1)) {
      _start = now;
      _count = 0;
    }
    return _count++ < most;
  }

 private:
  std::chrono::steady_clock::time_point _start;
  int _count = 0;
};

// The seasons of the pass come back under the same ids, so that a pass also needs to know when its own one ends.
struct SeasonOfPass {
  std::string id;
  std::int64_t end = 0;
  bool operator==(const SeasonOfPass&) const = default;
};

// The last pass with which the player has bought a season that is over, as he left it.
struct EndedPass {
  SeasonOfPass season;
  protomodel::battlepass::BattlePass pass;
};

// What a call was told, for its repetitions.
struct AnsweredCall {
  std::string key;
  std::string response;  // its bytes, without the profile
  bool isNoted = false;  // in the account's file, with the change that the call has made
};

// The match that a player has begun last, and what is known of whether he is still in it.
struct BegunMatch {
  protomodel::requests::MatchState state;             // until its result is known; or no id
  std::optional<protomodel::rpc::ClientInfo> device;  // on which he has begun it

  // For as long as the backend runs.
  std::string room;            // on the relay
  bool isSeated = false;       // there, in a battle that hasn't failed
  std::int64_t leftSince = 0;  // when he closed the game in it, or may have; 0 if he didn't
  protomodel::requests::MatchState
      failure;  // its state, if it was over for everybody at once; some may come back to it

  bool IsOn() const { return !state.matchId.empty() && !state.surrender; }
  // Only a result can still show that he has fought on, on another device for example.
  bool IsLeft() const { return state.surrender; }
  void Leave() { state.surrender = !state.matchId.empty(); }
};

struct Player {
  std::string id;
  std::string secret;
  Profile profile;
  protomodel::social::SocialNetwork boundNetwork;  // without an id there is none
  std::vector<std::string> invitations;  // to friendship, by the ids of those who sent them; the latest comes last
  std::int64_t lastSeen = 0;
  SeasonOfPass season;                                  // without an id in accounts of earlier versions
  EndedPass endedPass;                                  // without an id there is none
  protomodel::battlepass::BattlePassConfig lastSeason;  // his, as the configuration had it last
  std::map<std::string, std::int64_t> eventPasses;  // which he has bought: when their events end, by the events' ids
  std::map<std::string, std::int64_t> eventStarts;  // the first ones of running events that a clock has made begin anew
  std::int64_t lostSince = 0;                       // when his line broke; 0 while he is there
  BegunMatch match;
  std::string ticket;                // which that one has cost, as an item; or none
  std::deque<AnsweredCall> answers;  // the last ones
  std::string foreignFields;  // what another version has written into the file and this one doesn't know, as JSON

  // For as long as the backend runs.
  bool hasNewCredentials = false;                     // with which his client hasn't signed in yet, as far as it knows
  bool hasSignedIn = false;                           // with them, and may not have heard the answer
  std::optional<protomodel::rpc::ClientInfo> device;  // of his last login
  std::int64_t lastKnownSeason = 0;                   // the end of the last one that his client knows
  protomodel::player::PlayerStatus status = protomodel::player::PlayerStatus::Offline;
  std::string foundRoom;                              // on the relay, of the match that was found for him last
  std::shared_ptr<protomodel::lobby::Lobby> lobby;    // the same for all its members
  std::int64_t teamSearchedSince = 0;                 // while that searches
  protomodel::requests::BattleMode searchedBattle{};  // while the player looks for an opponent, alone
  std::string searchedMap;
  std::int64_t searchedSince = 0;
  RelayValue battleProfile;  // with which he searches, alone or in a team
  struct {
    std::int64_t time = 0;
    protomodel::rpc::RpcMethod method{};
    protomodel::Any event;
    bool isOfTeam = false;
  } searchResult;  // of a search, alone or in a team, for as long as the player may not have heard of it
  std::map<std::string, std::int64_t> teamInvitations;  // their times, by the ids of those who have invited the player
  struct {
    std::int64_t since = 0;
    int count = 0;
  } wrongCodes;  // that he has tried to sign in with
  Rate sentInvitations;
  Rate teamChanges;  // of which the other member is told
  bool isDeleted = false;
};

// What other players see.
protomodel::player::ProfilePreview Preview(const Player& player);

// One file an account, which people can read and edit while no player uses it. A damaged file is named in the log and
// left as it is.
class Players {
 public:
  explicit Players(std::filesystem::path folder);  // reads them

  // Takes them from the backend that has them, on another computer with the same home folder for example, and reads
  // them as it has left them. So nobody may hold one.
  void Claim();
  bool AreClaimed() const { return _isClaimed && !AreOpenElsewhere(); }
  bool AreOpenElsewhere() const;  // Another backend has claimed them since. What this one saves is dropped.

  Player& Create(Profile profile);
  Player* Find(const std::string& id);                               // null when there is no such account
  std::optional<std::string> SecretOf(const std::string& id) const;  // from any thread, which waits for no call
  Player* FindByNetwork(const protomodel::social::SocialNetwork& network);
  bool IsDamaged(const std::string& id) const { return _damaged.contains(id); }
  bool IsDamaged(const protomodel::social::SocialNetwork& network) const;  // an account that was bound to it
  std::map<std::string, Player>& All() { return _players; }
  void Keep(Player& player) const;  // saves a profile that has changed
  void Save(const Player& player) const;
  void SaveInvitations() const;  // of all
  void Delete(Player& player);   // from then on its logins fail

 private:
  void Read();
  void ForgetLostFriends();
  void SettleFriendships();
  void ReadInvitations();

  const std::filesystem::path _folder;
  std::string _opening;  // the name of the last claim, as far as this backend knows
  bool _isClaimed = false;
  std::map<std::string, Player> _players;
  std::set<std::string> _damaged;
  mutable std::mutex _mutexOfSecrets;
  std::map<std::string, std::string> _secrets;  // by account
};

}  // namespace game
