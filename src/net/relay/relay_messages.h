// Messages between a client and the relay. An empty message only shows that the line is alive.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "net/relay/relay_value.h"
#include "platform/core/enum_names.h"
#include "platform/lockstep/input.h"

namespace game::relay {

inline constexpr std::size_t kLargestMessage = 64 << 10;
// Both ends speak this often, and take the line for dead after this much silence.
inline constexpr std::chrono::milliseconds kKeepAlivePeriod{250};
inline constexpr std::chrono::milliseconds kLongestSilence{5000};

enum class Delivery : std::uint8_t {
  Reliable,
  Unreliable,
  History,  // It is reliable, and doesn't count against what a client may leave unread.
};

enum class EnterMode : std::uint8_t { Create, Join, JoinOrCreate, Rejoin };
enum class Presence : std::uint8_t { Active, Inactive, Gone };

enum class JoinCode : std::int16_t {
  AlreadyActive = 32746,
  NotAmongInactive = 32748,
  OtherVersion = 32757,  // The players there would compute another battle.
  NoSuchRoom = 32758,
  RoomClosed = 32764,
  RoomFull = 32765,
  RoomExists = 32766,
};
std::span<const Enumerator> EnumeratorsOf(JoinCode);  // for logs

struct RoomOptions {
  std::int32_t maxPlayers = 0;  // 0 stands for as many as the relay allows.
  bool isOpen = true;
  bool isVisible = true;
  void Visit(Fields& fields);
};

// What a player decides for a seat of his, or the record with which the seat begins the battle. Records of players who
// have gone without sending theirs come from the others.
struct Order {
  std::int32_t seat = 0;
  bool isPlayerData = false;
  std::string bytes;
  void Visit(Fields& fields);
};

struct TickInput {
  std::int32_t tick = 0;
  std::int32_t seat = 0;
  lockstep::InputKind kind{};
  std::int32_t actor = 0;
  std::string bytes;
  void Visit(Fields& fields);
};

// From the client

// Answers the challenge.
struct Hello {
  std::string userId;
  std::string version;
  std::string proof;
  void Visit(Fields& fields);
};

// Comes back as it is. It needs no hello.
struct Ping {
  std::int32_t number = 0;
  void Visit(Fields& fields);
};

// From now on, and until it enters a room, the client gets the list of rooms.
struct JoinLobby {
  void Visit(Fields&) {}
};

// Asks for the list of regions. It needs no hello.
struct ListRegions {
  void Visit(Fields&) {}
};

struct Enter {
  EnterMode mode{};
  std::string room;
  RoomOptions options;
  void Visit(Fields& fields);
};

struct Leave {
  bool keepsPlace = false;
  void Visit(Fields& fields);
};

// The relay sends the same message to all members, also to the writer.
struct SetProperties {
  std::int32_t actor = 0;  // 0 stands for the room itself.
  RelayProperties changes;
  void Visit(Fields& fields);
};

// The relay sends this one back to all as well.
struct SetOptions {
  RoomOptions options;
  void Visit(Fields& fields);
};

// It goes to all members, also to the sender. The relay fills in who that is.
struct RoomEvent {
  std::uint8_t code = 0;
  std::int32_t sender = 0;
  RelayValue content;
  void Visit(Fields& fields);
};

// Asks to play. The master's request starts the battle, and its setup counts for all.
struct AskSeats {
  std::int32_t playerCount = 0;
  std::string setup;
  void Visit(Fields& fields);
};

// Each order is sent once reliably, and repeated unreliably for a moment.
struct Orders {
  std::int32_t first = 0;  // The number of the first one, counted from the request for seats.
  std::vector<Order> orders;
  void Visit(Fields& fields);
};

// From the relay

struct Challenge {
  std::string bytes;
  void Visit(Fields& fields);
};

struct Welcome {
  void Visit(Fields&) {}
};

// A relay of one part of the world.
struct Region {
  std::string code;  // "eu"
  std::string host;  // Empty for the relay that lists it.
  std::int32_t port = 0;
  void Visit(Fields& fields);
};

struct RegionList {
  std::vector<Region> regions;
  void Visit(Fields& fields);
};

// The names of all visible rooms.
struct RoomList {
  std::vector<std::string> names;
  void Visit(Fields& fields);
};

// The room's properties and those of its members follow in messages of their own, and then Arrived.
struct Entered {
  std::string room;
  RoomOptions options;
  std::int32_t actor = 0;
  std::int32_t master = 0;
  bool isCreated = false;
  void Visit(Fields& fields);
};

struct Arrived {
  void Visit(Fields&) {}
};

struct EnterFailed {
  JoinCode code{};
  void Visit(Fields& fields);
};

struct Left {
  void Visit(Fields&) {}
};

struct MemberChanged {
  std::int32_t actor = 0;
  std::string userId;
  Presence presence{};
  void Visit(Fields& fields);
};

struct MasterChanged {
  std::int32_t actor = 0;
  void Visit(Fields& fields);
};

// The battle's start. All inputs so far follow.
struct Started {
  std::vector<std::string> players;  // By seat, the same for the whole battle. A bot's has no id.
  std::string setup;
  std::vector<std::int32_t> seats;  // The client's own, and then those of the bots whose records it sends.
  void Visit(Fields& fields);
};

// Each input is sent once reliably. Several unreliable beats a tick repeat those of the last ticks.
struct Inputs {
  std::int32_t lastTick = 0;  // It is decided for a client that holds `count` inputs.
  std::int32_t count = 0;
  std::int32_t first = 0;  // The number of the first input in this message.
  std::vector<TickInput> inputs;
  void Visit(Fields& fields);
};

struct Goodbye {
  std::string reason;
  bool mayReturn = false;  // Only the line was at fault.
  void Visit(Fields& fields);
};

// The place in this list is the number on the wire.
using Message = std::variant<Hello, Ping, JoinLobby, Enter, Leave, SetProperties, SetOptions, RoomEvent, AskSeats,
                             Orders, Challenge, Welcome, RoomList, Entered, Arrived, EnterFailed, Left, MemberChanged,
                             MasterChanged, Started, Inputs, Goodbye, ListRegions, RegionList>;

std::string Encode(const Message& message);
Message Decode(std::string_view bytes);  // Raises a FormatException for anything but a message.

// Shows that a client knows an account's secret without sending it. Ids are public and prove nothing.
std::string ProofOf(std::string_view secret, std::string_view challenge);

}  // namespace game::relay
