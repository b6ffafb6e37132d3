#include "backend/matchmaker.h"

#include <algorithm>
#include <array>

#include "battle/content/room_player_profile.h"
#include "framework/feature_flags/feature_flags.h"
#include "net/relay/match_room.h"
#include "platform/core/guid.h"
#include "platform/core/random.h"
#include "protomodel/clock.h"
#include "protomodel/events/contest_config.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/maps/map.proto.h"
#include "protomodel/matchmaking/matchmaking.proto.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using protomodel::Any;
using protomodel::lobby::LobbyStatus;
using protomodel::requests::BattleMode;

// A team, or a player who searches alone. Its leader comes first.
struct Party {
  std::vector<Player*> members;
  BattleMode mode{};
  std::string map;
  std::int64_t since = 0;
};

using Teams = std::array<std::vector<Player*>, 2>;

std::size_t TeamSizeOf(BattleMode mode) { return mode == BattleMode::PvpMode2X2 ? 2 : 1; }

bool IsTeamSearching(const Player& player) { return player.lobby && player.lobby->status == LobbyStatus::Searching; }

// Those who have searched longest come first. A party waits while the line of one of its members is broken: he wouldn't
// hear of the match. Who searches alone goes on when a friend joins his team meanwhile, and the friend waits for him.
std::vector<Party> FindParties(Players& players) {
  std::vector<Party> parties;
  for (auto& [id, player] : players.All()) {
    const auto& lobby = player.lobby;
    if (!IsTeamSearching(player) && player.searchedBattle != BattleMode::None)
      parties.push_back({{&player}, player.searchedBattle, player.searchedMap, player.searchedSince});
    if (!IsTeamSearching(player) || lobby->masterId != id) continue;
    auto& party = parties.emplace_back(Party{{&player}, lobby->battleMode, lobby->mapId, player.teamSearchedSince});
    for (const auto& member : lobby->members)
      if (member->id != id) party.members.push_back(players.Find(member->id));
  }
  std::erase_if(parties, [](const Party& party) {
    return std::ranges::any_of(party.members, [](const Player* member) { return member->lostSince != 0; });
  });
  std::ranges::sort(parties, {}, &Party::since);
  return parties;
}

bool IsSearching(const Party& party) {
  const auto& leader = *party.members.front();
  return IsTeamSearching(leader) || leader.searchedBattle != BattleMode::None;
}

// The rules that the party has seen before it began to search. They change while others search.
std::string RulesOf(const Party& party, const Config& config) {
  if (party.mode != BattleMode::WhatIf) return {};
  const protomodel::StoppedClock clock(party.since);
  for (const auto& [id, contest] : config.contests)
    if (contest->mode == protomodel::events::ContestMode::WhatIf && contest->IsReadyToPlay()) return contest->presetId;
  return {};
}

Teams FillTeams(const Party& first, const std::vector<Party>& parties, const Config& config) {
  Teams teams{first.members, {}};
  for (const auto& party : parties) {
    if (&party == &first || !IsSearching(party) || party.mode != first.mode ||
        RulesOf(party, config) != RulesOf(first, config) ||
        party.members.front()->profile.SimVersion() != first.members.front()->profile.SimVersion())
      continue;
    const auto team = std::ranges::find_if(
        teams, [&](const auto& members) { return members.size() + party.members.size() <= TeamSizeOf(party.mode); });
    if (team != teams.end()) team->insert(team->end(), party.members.begin(), party.members.end());
  }
  return teams;
}

class ConfiguredFlags final : public Implements<IFeatureFlags> {
 public:
  explicit ConfiguredFlags(const Config& config) : _config(config) {}
  bool IsActive(const std::string& id) override { return _config.featureFlags.Get(id).OrEmpty().isEnabled; }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }

 private:
  const Config& _config;
};

// The scene of the map that the party has asked for. Without a wish one is drawn from those of its leader that have its
// size, or from all of them if he has none.
std::string ChooseMap(const Party& party, const Config& config) {
  const auto owned = party.members.front()->profile.inventory.OrEmpty().maps;
  std::vector<std::string> scenes;
  std::vector<std::string> ownedScenes;
  for (const auto& [id, map] : config.maps) {
    if (TeamSizeOf(map->battleMode) != TeamSizeOf(party.mode)) continue;
    if (id == party.map || map->sceneName == party.map) return map->sceneName;
    scenes.push_back(map->sceneName);
    if (std::ranges::count(owned, id) > 0) ownedScenes.push_back(map->sceneName);
  }
  if (scenes.empty()) return {};
  return GetRandom(ownedScenes.empty() ? scenes : ownedScenes);
}

// A team isn't told of its lobby's new status before the battle is over, since a change would cancel its search.
void EndSearch(Player& player) {
  player.searchedBattle = BattleMode::None;
  if (!IsTeamSearching(player)) return;
  player.lobby->status = LobbyStatus::Battle;
  player.lobby->modified = std::max(Now(), player.lobby->modified + 1);
}

}  // namespace

RelayValue BattleProfileOf(const Profile& profile, const Config& config) {
  ConfiguredFlags flags(config);
  battle::RoomPlayerProfile made;
  try {
    made.Fill(profile, config, &flags);
  } catch (const Exception&) {
    return {};
  }
  return made.cards.empty() ? RelayValue() : RelayValue::OfRecord(0, made);
}

void Matchmaker::StartBattles(Players& players) const {
  const auto tell = [this](Player& player, RpcMethod method, const Any& event) {
    player.searchResult = {Now(), method, event, player.lobby && player.lobby->status == LobbyStatus::Battle};
    push(player, method, event);
  };
  EndOverdueSearches(config, players, push);
  const auto parties = FindParties(players);
  for (const auto& party : parties) {
    if (!IsSearching(party)) continue;
    const auto teams = FillTeams(party, parties, config);
    const auto count = teams[0].size() + teams[1].size();
    const auto searchTime = count == 2 * TeamSizeOf(party.mode) ? shortestSearch : longestSearch;
    if (Now() - party.since < searchTime.count()) continue;

    auto& leader = *party.members.front();
    if (count == 1) {
      EndSearch(leader);
      tell(leader, RpcMethod::MatchSearchTimedOut, Any::Pack(protomodel::rpc::MatchSearchTimedOutEvent()));
      continue;
    }

    protomodel::rpc::MatchFoundEvent event;
    event.roomName = NewGuid();
    event.roomMasterId = leader.id;
    event.roomRegion = protomodel::matchmaking::MatchmakingRegion::EU;
    std::vector<std::string> ids;
    RelayProperties properties{{relay::kRoomMapNameKey, ChooseMap(party, config)}};
    for (std::uint8_t index = 1; const auto& team : teams) {
      for (auto* const player : team) {
        ids.push_back(player->id);
        properties[relay::kTeamIndexKey + player->id] = index;
        properties[relay::kProfileKey + player->id] = player->battleProfile;
        player->foundRoom = event.roomName;
        EndSearch(*player);
      }
      ++index;
    }
    openRoom(event.roomName, ids, std::move(properties));
    for (const auto& id : ids) tell(*players.Find(id), RpcMethod::MatchFound, Any::Pack(event));
  }
}

}  // namespace game
