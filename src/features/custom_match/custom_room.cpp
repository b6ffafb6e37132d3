/*
 * Reads and writes the room's agreement as relay properties: each setter only sends a change, and
 * the getters go on giving the old value until the relay has sent it back. The slot, kPlayerIndex,
 * decides where a member sits, and Seat derives the team from it and writes both together. Slot
 * arithmetic rests on TeamSize(), so a mode has to be in the room before anybody is seated. Once
 * readiness has begun, the teams are also kept in the room's own properties, for the battle.
 */
#include "features/custom_match/custom_room.h"

#include <algorithm>

#include "net/relay/match_room.h"
#include "platform/core/enum_names.h"

namespace game::custom_match {
namespace {

using protomodel::lobbymember::LobbyMemberStatus;
using relay::RoomPlayer;

// The first five are kept on members, the last three on the room. Every client has to spell them
// alike to see the same room.
constexpr const char* kTeamIndex = "TeamIndex";
constexpr const char* kPlayerIndex = "PlayerIndex";
constexpr const char* kReady = "Ready";
constexpr const char* kEditingDeck = "EditingDeck";
constexpr const char* kDeleteThisPlayer = "DeleteThisPlayer";
constexpr const char* kMode = "Mode";
constexpr const char* kSelectedMap = "SelectedMap";
constexpr const char* kReadinessView = "ReadinessView";

bool IsSet(const RelayProperties& properties, const char* key) {
  return relay::ValueOf(properties, key).AsBool() == true;
}

}  // namespace

// Modes other than the two for four players give 2, even None, so TeamSize() is at least 1 and
// safe to divide by.
int CapacityOf(BattleMode mode) {
  return mode == BattleMode::CustomPvpMode2X2 || mode == BattleMode::PvpMode2X2 ? 4 : 2;
}

std::uint8_t GetTeamIndex(const RoomPlayer& member) {
  return relay::ValueOf(member.properties, kTeamIndex).AsByte().value_or(1);
}

// Ready wins over an EditingDeck flag that is still set.
LobbyMemberStatus GetLobbyMemberStatus(const RoomPlayer& member) {
  if (IsSet(member.properties, kReady)) return LobbyMemberStatus::Ready;
  return IsSet(member.properties, kEditingDeck) ? LobbyMemberStatus::EditsDeck : LobbyMemberStatus::NotReady;
}

// Only an explicit false counts. A change that doesn't mention the key gives no value, which isn't
// equal to false.
bool HasEditedDeck(const RelayProperties& changes) { return relay::ValueOf(changes, kEditingDeck).AsBool() == false; }

bool IsPlayerMarkedToDelete(const RoomPlayer& member) { return IsSet(member.properties, kDeleteThisPlayer); }

// A known mode that isn't custom gives nullopt too, just as a missing or unreadable one does.
std::optional<BattleMode> CustomRoom::GetMode() const {
  const auto mode = ParseEnum<BattleMode>(relay::ValueOf(_room.properties, kMode).AsText().value_or(""));
  return mode == BattleMode::CustomPvpMode1X1 || mode == BattleMode::CustomPvpMode2X2 ? mode : std::nullopt;
}

void CustomRoom::SetMode(BattleMode mode) { _client.SetRoomProperties({{kMode, ToString(mode)}}); }

std::optional<std::string> CustomRoom::GetSelectedMap() const {
  return relay::ValueOf(_room.properties, kSelectedMap).AsText();
}

void CustomRoom::SetSelectedMap(const std::string& map) { _client.SetRoomProperties({{kSelectedMap, map}}); }

bool CustomRoom::IsReadinessViewActive() const { return IsSet(_room.properties, kReadinessView); }

std::map<int, RoomPlayer> CustomRoom::PlayersByIndex() const {
  std::map<int, RoomPlayer> members;
  for (const auto& [actor, member] : _room.players) {
    const auto index = relay::ValueOf(member.properties, kPlayerIndex).AsInt();
    // Of two members with one slot, emplace keeps the first it meets. The other is left out, and
    // SeatNewcomers then gives him a slot of his own.
    if (index && *index >= 0 && *index < 2 * TeamSize() && !member.isInactive) members.emplace(*index, member);
  }
  return members;
}

// Until the relay has answered, a second call does the same.
void CustomRoom::SeatNewcomers() {
  if (!GetMode()) return;
  const auto seated = PlayersByIndex();
  int index = 0;
  for (const auto& [actor, member] : _room.players) {
    const auto isHe = [actor](const auto& seat) { return seat.second.actor == actor; };
    if (member.isInactive || std::ranges::any_of(seated, isHe)) continue;
    while (seated.contains(index)) ++index;
    // With slots 0 and 2 of four taken, two newcomers get 1 and 3. Whoever finds no free slot
    // stays unseated.
    if (index < 2 * TeamSize()) Seat(member, index++);
  }
  if (IsReadinessViewActive()) NoteTeams({});
}

void CustomRoom::Seat(const RoomPlayer& member, int playerIndex) {
  // In teams of two, slots 0 and 1 give team 1, and 2 and 3 give team 2. The cast matters because
  // GetTeamIndex reads a byte.
  const auto team = static_cast<std::uint8_t>(playerIndex / TeamSize() + 1);
  _client.SetPlayerProperties(member.actor, {{kTeamIndex, team}, {kPlayerIndex, playerIndex}});
}

void CustomRoom::SwapPlayerTeam(int playerIndex, int placeInTeam) {
  const auto members = PlayersByIndex();
  if (!members.contains(playerIndex)) return;
  // For teams of two, a move from slot 1 to place 0 goes to slot 2, and whoever sits there gets
  // slot 1.
  const int target = (playerIndex < TeamSize() ? TeamSize() : 0) + placeInTeam;
  if (members.contains(target)) Seat(members.at(target), playerIndex);
  Seat(members.at(playerIndex), target);
}

void CustomRoom::RemovePlayer(int playerIndex) {
  if (const auto members = PlayersByIndex(); members.contains(playerIndex))
    _client.SetPlayerProperties(members.at(playerIndex).actor, {{kDeleteThisPlayer, true}});
}

// The battle waits for everybody who has a team in the room, so those of former members are removed.
void CustomRoom::BeginReadiness() {
  RelayProperties changes{{kReadinessView, true}};
  for (const auto& [key, value] : _room.properties)
    if (key.starts_with(relay::kTeamIndexKey)) changes[key] = {};
  // NoteTeams takes the removal of a present member's key out again or puts his team in its place,
  // so only former members lose theirs, in the same update that opens readiness.
  NoteTeams(std::move(changes));
}

// For the battle. A move that the relay hadn't confirmed yet when the host went on is noted later.
void CustomRoom::NoteTeams(RelayProperties changes) {
  for (const auto& [actor, member] : _room.players) {
    const auto key = relay::kTeamIndexKey + member.userId;
    const auto team = GetTeamIndex(member);
    if (relay::ValueOf(_room.properties, key).AsByte() == team)
      changes.erase(key);
    else
      changes[key] = team;
  }
  if (!changes.empty()) _client.SetRoomProperties(std::move(changes));
}

// Ready flags are cleared for everybody, so that the next readiness doesn't start with old
// consents.
void CustomRoom::AbandonReadiness() {
  if (!IsReadinessViewActive()) return;
  _client.SetRoomProperties({{kReadinessView, false}});
  for (const auto& [actor, member] : _room.players) _client.SetPlayerProperties(actor, {{kReady, false}});
}

void CustomRoom::SetReady() { _client.SetPlayerProperties(_client.LocalPlayer()->actor, {{kReady, true}}); }

void CustomRoom::SetEditingDeck(bool isEditing) {
  _client.SetPlayerProperties(_client.LocalPlayer()->actor, {{kEditingDeck, isEditing}});
}

}  // namespace game::custom_match
