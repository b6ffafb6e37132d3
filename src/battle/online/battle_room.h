// Properties and events of a battle's room. All of it comes from other players.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "battle/content/room_player_profile.h"
#include "battle/session/rts_game.h"
#include "battle/signals/team_signalization_service.h"
#include "net/relay/relay_client.h"

namespace game::online {

class SessionRealtimeConnector;

struct PlayerExtensions {
  static constexpr std::uint8_t kProfileTypeCode = 0;  // of the profiles that players exchange

  static bool IsLoaded(const relay::RoomPlayer& player);
  static void SetLocalPlayerAsLoaded(relay::RelayClient& client);

  // Nullopt until the profile is published. In a match it is the one that the backend knows, whatever the player has
  // published. In other rooms it is his own, or nullopt for one that no player could have.
  static std::optional<battle::RoomPlayerProfile> TryGetRoomPlayerProfile(const relay::Room& room,
                                                                          const relay::RoomPlayer& player);
  static void UpdateLocalPlayerRoomProfile(relay::RelayClient& client, const battle::RoomPlayerProfile& profile);

  static std::uint8_t GetPlayerTeam(const relay::Room& room, const std::string& userId);  // 1 where none is stated
  static std::size_t CalculatePlayerToWaitCount(const relay::Room& room);
};

// The master publishes his pool of bots, so that all devices seat the same ones.
void SetRoomBotProfiles(relay::RelayClient& client, const std::vector<battle::RoomPlayerProfile>& pool);
bool IsRoomBotProfilesSet(const relay::Room& room);
std::vector<battle::RoomPlayerProfile> ReadBotRoomProfiles(const relay::Room& room);  // without the impossible ones

void SetRoomMap(relay::RelayClient& client, const std::string& scene);
std::string MapOf(const relay::Room& room);  // its scene's name; empty where none is stated
// Whether every player has a team, and no team has too many. It logs what is wrong.
bool ValidateRoom(const relay::Room& room, int playersPerTeam);

// The room as the running battle and its team signals see it.
class BattleRoom final : public Implements<session::IRoomPlayers, signals::ISignalRoom> {
 public:
  explicit BattleRoom(std::shared_ptr<SessionRealtimeConnector> connector);

  void SetSeats(std::vector<std::string> players) { _players = std::move(players); }  // as the relay names them
  bool HasSeat(const std::string& userId) const override;
  void Broadcast(const battle::SignalEventData& signal) override;

 private:
  void OnEvent(const relay::RoomEvent& event);

  const std::shared_ptr<SessionRealtimeConnector> _connector;
  std::vector<std::string> _players;
};

}  // namespace game::online
