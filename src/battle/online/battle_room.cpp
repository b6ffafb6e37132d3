/*
 * Reads and writes what a battle's devices share through the relay room: profiles, loading states,
 * teams, the bot pool and the map. Values are read by key and type, and a missing or unreadable
 * one becomes an empty result or a default. Profiles stored in the room's own properties take
 * precedence over those that players publish themselves. BattleRoom adds team signals on top,
 * sending them as relay events and raising Arrivals for those that come in.
 */
#include "battle/online/battle_room.h"

#include <algorithm>
#include <map>
#include <ranges>

#include "battle/content/bot_strength.h"
#include "battle/content/engine_db.h"
#include "battle/contracts/battle_mode_provider.h"
#include "battle/online/session_realtime_connector.h"
#include "framework/locators/battle_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/relay/match_room.h"

namespace game::online {
namespace {

using battle::RoomPlayerProfile;
using relay::ValueOf;

const LoggerOf<PlayerExtensions> s_log;

constexpr const char* kProfileKey = "profile";
constexpr const char* kLoadingStateKey = "loading_state";
constexpr const char* kBotProfilesKey = "botProfiles";
constexpr const char* kBotProfilesSetKey = "botProfilesSet";
constexpr auto kProfileTypeCode = PlayerExtensions::kProfileTypeCode;

void SetLocalProperty(relay::RelayClient& client, const char* key, RelayValue value) {
  // Without a local player there is nobody to attach the property to, and the call does nothing.
  if (const auto* const player = client.LocalPlayer())
    client.SetPlayerProperties(player->actor, {{key, std::move(value)}});
}

// Only the backend says anything under this key, and only of the players of its matches.
bool IsOfMatch(const RelayProperties::value_type& property) { return property.first.starts_with(relay::kProfileKey); }

// Also those who have left.
std::vector<RoomPlayerProfile> ProfilesOf(const relay::Room& room) {
  std::vector<RoomPlayerProfile> profiles;
  const auto add = [&profiles](std::optional<RoomPlayerProfile> profile) {
    if (profile) profiles.push_back(std::move(*profile));
  };
  for (const auto& property : room.properties)
    if (IsOfMatch(property)) add(property.second.AsRecord<RoomPlayerProfile>(kProfileTypeCode));
  // The players' own profiles count only when the room's properties yielded none, so the two
  // sources are never mixed.
  if (profiles.empty())
    for (const auto& [actor, player] : room.players) add(PlayerExtensions::TryGetRoomPlayerProfile(room, player));
  return profiles;
}

std::string InfoOf(const relay::Room& room, int playersPerTeam) {
  auto text = Format("\nRoom info:\nBattle mode: {0}\nMaxPlayersPerTeam: {1}",
                     BattleServices::Get<battle::IBattleModeProvider>()->BattleMode, playersPerTeam);
  for (const auto& [actor, player] : room.players)
    text += Format("\nPlayer {0}. Team {1}, ", player.userId, PlayerExtensions::GetPlayerTeam(room, player.userId));
  return text;
}

}  // namespace

bool PlayerExtensions::IsLoaded(const relay::RoomPlayer& player) {
  // A state that is absent or isn't a boolean counts as not loaded.
  return ValueOf(player.properties, kLoadingStateKey).AsBool().value_or(false);
}

void PlayerExtensions::SetLocalPlayerAsLoaded(relay::RelayClient& client) {
  SetLocalProperty(client, kLoadingStateKey, true);
  s_log.Information("Player {0} set is loaded", client.UserId());
}

std::optional<RoomPlayerProfile> PlayerExtensions::TryGetRoomPlayerProfile(const relay::Room& room,
                                                                           const relay::RoomPlayer& player) {
  auto profile = ValueOf(player.properties, kProfileKey).AsRecord<RoomPlayerProfile>(kProfileTypeCode);
  // The published profile must carry its publisher's own id; otherwise one player could appear
  // under the id of another.
  if (!profile || profile->id != player.userId) return std::nullopt;
  // One backend profile is enough to make the room a match. A player for whom the backend has none
  // then gets nullopt, without falling back on what he published.
  if (std::ranges::any_of(room.properties, IsOfMatch))
    return ValueOf(room.properties, relay::kProfileKey + player.userId).AsRecord<RoomPlayerProfile>(kProfileTypeCode);
  // Reached only in rooms without backend profiles, where the config is the one check on the
  // content of what a player claims.
  if (!profile->IsPossible(*MetaServer::Config())) profile.reset();
  return profile;
}

void PlayerExtensions::UpdateLocalPlayerRoomProfile(relay::RelayClient& client, const RoomPlayerProfile& profile) {
  SetLocalProperty(client, kProfileKey, RelayValue::OfRecord(kProfileTypeCode, profile));
  s_log.Information("Player {0} custom properties updated", client.UserId());
}

std::uint8_t PlayerExtensions::GetPlayerTeam(const relay::Room& room, const std::string& userId) {
  const auto team = ValueOf(room.properties, relay::kTeamIndexKey + userId).AsByte();
  if (team)
    s_log.Trace("Team index {0} for player {1} updated.", *team, userId);
  else
    s_log.Error("Can't get team index from room for player {0}", userId);
  // The fallback also counts towards team 1 when ValidateRoom adds up the team sizes.
  return team.value_or(1);
}

std::size_t PlayerExtensions::CalculatePlayerToWaitCount(const relay::Room& room) {
  // Counts the assigned teams, not the players present: with four team entries and two players in
  // the room so far, the result is 4.
  return static_cast<std::size_t>(std::ranges::count_if(room.properties, [](const auto& property) {
    return property.first.find(relay::kTeamIndexKey) != std::string::npos;
  }));
}

void SetRoomBotProfiles(relay::RelayClient& client, const std::vector<RoomPlayerProfile>& pool) {
  // The pool and its flag go out in one call. The flag tells an empty pool from one that hasn't
  // been published yet.
  client.SetRoomProperties(
      {{kBotProfilesKey, RelayValue::OfRecords(kProfileTypeCode, pool)}, {kBotProfilesSetKey, true}});
}

// The presence of the key decides, not its value.
bool IsRoomBotProfilesSet(const relay::Room& room) { return room.properties.contains(kBotProfilesSetKey); }

std::vector<RoomPlayerProfile> ReadBotRoomProfiles(const relay::Room& room) {
  // A missing or unreadable pool is treated as an empty one.
  auto pool = ValueOf(room.properties, kBotProfilesKey)
                  .AsRecords<RoomPlayerProfile>(kProfileTypeCode)
                  .value_or(std::vector<RoomPlayerProfile>());
  const auto players = ProfilesOf(room);
  // A bot with a player's id would take that player's place among the profiles.
  std::erase_if(pool, [&](const auto& bot) {
    // The pool comes from another device, so each bot is checked again here against the players'
    // profiles, the config and the assets. The second condition also covers a player whose profile
    // can't be read, because his team entry alone reserves his id.
    return !battle::IsPossibleBot(bot, players, *MetaServer::Config(), battle::EngineDB::Assets()) ||
           room.properties.contains(relay::kTeamIndexKey + bot.id);
  });
  return pool;
}

void SetRoomMap(relay::RelayClient& client, const std::string& scene) {
  client.SetRoomProperties({{relay::kRoomMapNameKey, scene}});
}

std::string MapOf(const relay::Room& room) {
  return ValueOf(room.properties, relay::kRoomMapNameKey).AsText().value_or("");
}

bool ValidateRoom(const relay::Room& room, int playersPerTeam) {
  // Built once up front, because each outcome below logs it.
  const auto info = InfoOf(room, playersPerTeam);
  std::map<int, int> teamSizes;
  for (const auto& [actor, player] : room.players) {
    const int team = PlayerExtensions::GetPlayerTeam(room, player.userId);
    if (team == 0) {
      s_log.Error("Team index for player {0} is 0. {1}", player.userId, info);
      return false;
    }
    // The count includes the current player: with two per team, the third one makes it 3 > 2 and
    // the room fails. A team that is short of players passes.
    if (++teamSizes[team] > playersPerTeam) {
      s_log.Error("Team {0} has more players that it can have {1}", team, info);
      return false;
    }
  }
  s_log.Information("Room is valid. {0}", info);
  return true;
}

BattleRoom::BattleRoom(std::shared_ptr<SessionRealtimeConnector> connector) : _connector(std::move(connector)) {
  // The relay client must exist by now, as it is used here without a check; Broadcast, by
  // contrast, allows for its absence later on.
  _connector->RelayClient()->EventReceived.Subscribe(this, &BattleRoom::OnEvent);
}

bool BattleRoom::HasSeat(const std::string& userId) const { return std::ranges::count(_players, userId) > 0; }

void BattleRoom::Broadcast(const battle::SignalEventData& signal) {
  if (auto* const client = _connector->RelayClient())
    client->RaiseEvent(kEventCode, RelayValue::OfRecord(kTypeCode, signal));
}

void BattleRoom::OnEvent(const relay::RoomEvent& event) {
  // The room's events share one stream, so other codes are skipped. Content that doesn't read as a
  // signal is dropped without a word.
  if (event.code != kEventCode) return;
  if (const auto signal = event.content.AsRecord<battle::SignalEventData>(kTypeCode))
    Arrivals.Raise(event.sender, *signal);
}

}  // namespace game::online
