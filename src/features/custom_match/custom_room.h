// The room of a custom match, in which its members agree on their battle. All of it lives in the properties of the room
// and its members, so every member's screen follows from the same data. A change shows when the relay has sent it back.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "net/relay/relay_client.h"
#include "protomodel/lobbymember/lobbymember.proto.h"
#include "protomodel/requests/requests.proto.h"

namespace game::custom_match {

using BattleMode = protomodel::requests::BattleMode;

int CapacityOf(BattleMode mode);

// Team 1 owns the first half of the slots, and team 2 the second.
std::uint8_t GetTeamIndex(const relay::RoomPlayer& member);
protomodel::lobbymember::LobbyMemberStatus GetLobbyMemberStatus(const relay::RoomPlayer& member);
bool HasEditedDeck(const RelayProperties& changes);  // the member may bring other cards now
bool IsPlayerMarkedToDelete(const relay::RoomPlayer& member);

// A view of the room that a client is in.
class CustomRoom {
 public:
  explicit CustomRoom(relay::RelayClient& client) : _client(client), _room(*client.CurrentRoom()) {}

  std::optional<BattleMode> GetMode() const;  // nullopt unless it is a custom one
  void SetMode(BattleMode mode);
  std::optional<std::string> GetSelectedMap() const;  // The empty text stands for a random map.
  void SetSelectedMap(const std::string& map);
  bool IsReadinessViewActive() const;

  std::map<int, relay::RoomPlayer> PlayersByIndex() const;  // the active members who have a slot

  // Actions of the host.
  void SeatNewcomers();  // also who shares a slot, because two changes have crossed on their way
  void SwapPlayerTeam(int playerIndex, int placeInTeam);  // The player who sits there takes the mover's slot.
  void RemovePlayer(int playerIndex);
  void BeginReadiness();

  // Actions of every member.
  void AbandonReadiness();
  void SetReady();
  void SetEditingDeck(bool isEditing);

 private:
  int TeamSize() const { return CapacityOf(GetMode().value_or(BattleMode::None)) / 2; }
  void Seat(const relay::RoomPlayer& member, int playerIndex);
  void NoteTeams(RelayProperties changes);

  relay::RelayClient& _client;
  const relay::Room& _room;
};

}  // namespace game::custom_match
