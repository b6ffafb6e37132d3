// The relay's clients, and the rooms in which they meet. Only for RelayServer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "backend/relay/allowance.h"
#include "backend/relay/relay_battle.h"
#include "backend/relay/relay_server.h"

namespace game::relay {

// Properties that know their size, so that a change costs no more than what it changes.
class SizedProperties {
 public:
  struct Size {
    std::size_t count = 0;
    std::size_t bytes = 0;
  };

  SizedProperties() = default;
  explicit SizedProperties(RelayProperties values) : _values(std::move(values)), _bytes(SizeOf(_values)) {}

  const RelayProperties& Values() const { return _values; }
  std::size_t Bytes() const { return _bytes; }

  Size SizeAfter(const RelayProperties& changes) const;
  void Change(const RelayProperties& changes);

 private:
  RelayProperties _values;
  std::size_t _bytes = 0;
};

struct RelayServer::Client {
  static constexpr Time kListPeriod = std::chrono::seconds(1);  // At most so often he gets the list of rooms.

  Line line;
  std::string challenge;
  std::string userId;  // Empty until it is proven.
  std::string version;
  Time connected{}, heard{}, spoken{};
  bool isInLobby = false;
  bool knowsRooms = false;  // The latest list was sent to him.
  Time listed = -kListPeriod;
  bool isSilent = false;
  std::optional<std::string> goodbye;  // Once it is set, the client is only waiting to be removed.

  Room* room = nullptr;
  std::int32_t actor = 0;
  std::optional<AskSeats> seatRequest;  // It waits until the battle has started.
  Time asked{};                         // when it came
  bool isPlaying = false;
  std::int32_t nextOrder = 0;

  Allowance traffic{64 << 10, 1 << 20};

  void Send(const Message& message, Delivery delivery = Delivery::Reliable) const {
    if (!goodbye) line.send(Encode(message), delivery);
  }
};

struct RelayServer::Member {
  std::string userId;
  SizedProperties properties;
  Client* client = nullptr;                 // Null while the member is inactive.
  std::int64_t activeSince = 0;             // The members' order of arrival.
  Time left{};                              // When he was last heard.
  bool isLost = false;                      // His line fell silent.
  std::vector<std::int32_t> seats;          // His own, and then those of his bots.
  bool isMissed = false;                    // The battle knows that he has left.
  Allowance orderBytes{5 << 10, 16 << 10};  // Fast fingers send a large army fifteen times a second.
  Allowance returns{0.2, 5};                // To the battle: each time he gets its whole history.
};

struct RelayServer::Room {
  // What one player has the relay send to the others, whose lines may be slow. The room keeps it when he leaves, so
  // that nobody gains by coming back.
  struct Quota {
    Allowance bytes{4 << 10, 64 << 10};
    Allowance events{10, 10};
  };

  std::string name;
  RoomOptions options;
  SizedProperties properties;
  std::string version;
  std::map<std::int32_t, Member> members;  // By actor.
  std::int32_t lastActor = 0;
  std::int64_t arrivals = 0;
  std::int32_t master = 0;
  std::map<std::string, Quota> quotas;         // By user id.
  std::map<std::string, std::string> writers;  // User ids, by the room's properties that they have set.
  Time lastHeard{};                            // From those who have left.

  // Only the rooms of the backend have these.
  std::vector<std::string> invited;
  std::set<std::string> awaited;  // Who is invited and hasn't come yet.
  std::set<std::string> fixedKeys;
  Time opened{};

  std::optional<RelayBattle> battle;
  Time sinceTick{};
  std::size_t nextBeat = 0;  // Of this tick.

  bool IsMatchmade() const { return !invited.empty(); }
  // Where the backend says nothing of a player, nobody else may speak for it. The teams of other rooms are their
  // master's.
  bool IsBackends(const std::string& key) const;
  std::map<std::int32_t, Member>::iterator Find(const std::string& userId);
  // Whether whoever was to send the seat's record has gone.
  bool IsForsaken(std::int32_t seat) const;
  std::optional<JoinCode> RefusalOf(const Client& client, EnterMode mode);

  void Broadcast(const Message& message, const Client* except = nullptr) const;
  void SendToPlayers(const Inputs& inputs, Delivery delivery) const;

  // With these changes of his. It takes nothing from what others may add.
  SizedProperties::Size SizeAddedBy(const std::string& userId, const RelayProperties& changes) const;
  void NoteWriter(const std::string& userId, const RelayProperties& changes);
  std::size_t PropertyBytes() const;
};

}  // namespace game::relay
