#include "backend/relay/relay_server.h"

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include <algorithm>
#include <utility>

#include "backend/relay/relay_battle.h"
#include "backend/relay/relay_room.h"

namespace game::relay {
namespace {

using namespace std::chrono_literals;
using lockstep::InputKind;
using Time = RelayServer::Time;

constexpr Time kLongestHello = 10s;
constexpr Time kLongestCatchUp = 1s;  // After a longer pause of the relay itself, battles don't make up for the rest.
constexpr std::size_t kLargestCommand = 1 << 10;
constexpr std::size_t kLargestSetup = 8 << 10;
constexpr std::size_t kMostPropertyBytes = 512 << 10;  // of a room with all its members
// Of a member, and of what one player has added to the room.
constexpr std::size_t kMostProperties = 64;
constexpr std::size_t kMostBytesOfOne = 32 << 10;
constexpr std::size_t kCostOfAMessage = 64;            // besides its content
constexpr std::size_t kCostOfAnEntry = 1 << 10;        // The others also hear of the departure and of a new master.
constexpr Time kLongestGathering = 30s;                // Then a match's battle begins without those who haven't come.
constexpr Time kLongestSeating = 2 * kLongestSilence;  // of somebody who is there and doesn't ask for his seat
constexpr Time kLongestPause = 4 * kKeepAlivePeriod;   // After a longer one a client may be gone.
constexpr std::size_t kMostLines = 4;                  // of one player
constexpr std::size_t kLongestName = 64;
constexpr std::size_t kMostListedRooms = 900;  // Their names fit into one message.

// A client has done what no sound one does.
class Violation : public Exception {
  using Exception::Exception;
};

void Require(bool isSo, const char* reason) {
  if (!isSo) throw Violation(reason);
}

std::string NewChallenge() {
  std::string bytes(16, 0);
  if (RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), static_cast<int>(bytes.size())) != 1)
    throw InvalidOperationException("There are no random numbers for a challenge.");
  return bytes;
}

}  // namespace

RelayServer::RelayServer(FindSecret findSecret) : _findSecret(std::move(findSecret)) {}

RelayServer::~RelayServer() = default;

RelayServer::ClientId RelayServer::Connect(Line line) {
  auto& client = *(_clients[++_lastClient] =
                       std::make_unique<Client>(Client{.line = std::move(line), .challenge = NewChallenge()}));
  client.connected = client.heard = client.spoken = _now;
  client.Send(Challenge{client.challenge});
  return _lastClient;
}

void RelayServer::Receive(ClientId id, std::string_view bytes) {
  const auto found = _clients.find(id);
  if (found == _clients.end()) return;
  auto& client = *found->second;
  client.heard = _now;
  try {
    Require(client.traffic.Spend(kCostOfAMessage + bytes.size(), _now), "Too much was sent.");
    if (bytes.empty()) return;
    std::visit(
        [&]<class M>(M&& message) {
          if constexpr (requires { On(client, std::forward<M>(message)); }) {
            constexpr bool kIsForAll =
                std::is_same_v<M, Hello> || std::is_same_v<M, Ping> || std::is_same_v<M, ListRegions>;
            Require(kIsForAll || !client.userId.empty(), "The hello is missing.");
            On(client, std::forward<M>(message));
          } else {
            throw Violation("Only the relay sends this message.");
          }
        },
        Decode(bytes));
  } catch (const Violation& violation) {
    SendAway(client, violation.what());
  } catch (const FormatException& error) {
    SendAway(client, error.what());
  }
  SweepClients();
}

void RelayServer::Disconnect(ClientId id) {
  const auto found = _clients.find(id);
  if (found == _clients.end()) return;
  found->second->heard = _now;
  SendAway(*found->second, "The line has ended.");
  SweepClients();
}

void RelayServer::OpenRoom(const std::string& name, std::vector<std::string> userIds, RelayProperties properties) {
  if (_rooms.contains(name)) throw ArgumentException("The room exists already.", name);
  auto& room = *(_rooms[name] = std::make_unique<Room>());
  room.name = name;
  room.options.isVisible = false;
  room.awaited = {userIds.begin(), userIds.end()};
  room.invited = std::move(userIds);
  for (const auto& [key, value] : properties) room.fixedKeys.insert(key);
  room.properties = SizedProperties(std::move(properties));
  room.opened = _now;
}

void RelayServer::Update(Time now) {
  const auto elapsed = std::min(now - std::exchange(_lastUpdate, now).value_or(now), kLongestCatchUp);
  _now += elapsed;
  for (const auto& [id, client] : _clients) {
    if (_now - client->heard > kLongestSilence) {
      client->isSilent = true;
      SendAway(*client, "The line is silent.", true);
    }
    if (client->userId.empty() && _now - client->connected > kLongestHello) SendAway(*client, "The hello is missing.");
    if (client->goodbye || _now - client->spoken < kKeepAlivePeriod) continue;
    client->line.send("", Delivery::Unreliable);
    client->spoken = _now;
  }
  SweepClients();
  for (const auto& [name, room] : _rooms) Advance(*room, elapsed);
  SweepRooms();
}

// Clients

void RelayServer::On(Client& client, Hello hello) {
  Require(client.userId.empty(), "The hello came twice.");
  const auto secret = hello.userId.empty() ? std::nullopt : _findSecret(hello.userId);
  const auto proof = ProofOf(secret.value_or(""), client.challenge);
  const bool isProven = secret && proof.size() == hello.proof.size() &&
                        CRYPTO_memcmp(proof.data(), hello.proof.data(), proof.size()) == 0;
  Require(isProven, "The identity isn't proven.");
  MakeWayFor(hello.userId);
  client.userId = std::move(hello.userId);
  client.version = std::move(hello.version);
  client.Send(Welcome());
}

// The oldest line of a player goes when he has too many.
void RelayServer::MakeWayFor(const std::string& userId) {
  std::vector<Client*> lines;
  for (const auto& [id, client] : _clients)
    if (client->userId == userId && !client->goodbye) lines.push_back(client.get());
  if (lines.size() >= kMostLines) SendAway(*lines.front(), "The player has too many lines.");
}

void RelayServer::On(Client& client, Ping ping) { client.Send(ping); }

void RelayServer::On(Client& client, ListRegions) { client.Send(RegionList{_regions}); }

void RelayServer::On(Client& client, JoinLobby) {
  Require(!client.room, "The client is in a room.");
  if (!std::exchange(client.isInLobby, true)) client.knowsRooms = false;
  ListRooms(client);
}

// Later when he has had a list just now.
void RelayServer::ListRooms(Client& client) const {
  if (!client.isInLobby || client.knowsRooms || _now - client.listed < Client::kListPeriod) return;
  client.Send(RoomList{_listedRooms});
  client.knowsRooms = true;
  client.listed = _now;
}

// It only marks the client, because the caller may be walking over clients or members.
void RelayServer::SendAway(Client& client, std::string reason, bool mayReturn) {
  client.Send(Goodbye{reason, mayReturn});
  if (!client.goodbye) client.goodbye = std::move(reason);
}

void RelayServer::SendAllAway() {
  for (const auto& [id, client] : _clients) SendAway(*client, "The relay has ended.");
  SweepClients();
}

// A departure can make the room send another client away.
void RelayServer::SweepClients() {
  const auto isLeaving = [](const auto& client) { return client.second->goodbye.has_value(); };
  for (auto next = std::ranges::find_if(_clients, isLeaving); next != _clients.end();
       next = std::ranges::find_if(_clients, isLeaving)) {
    Depart(*next->second, true);
    next->second->line.close();
    _clients.erase(next);
  }
}

// Rooms

void RelayServer::On(Client& client, Enter request) {
  Require(!client.room, "The client is in a room.");
  Require(!request.room.empty() && request.room.size() <= kLongestName, "No room can have this name.");
  client.isInLobby = false;
  GiveUpOtherPlaces(client, request.room);
  const auto found = _rooms.find(request.room);
  const bool isKnown = found != _rooms.end() && (found->second->IsMatchmade() ||
                                                 found->second->Find(client.userId) != found->second->members.end());
  // The players' own have short numbers. Whoever knows one may enter, and nobody finds one by trying them all.
  Require(isKnown || _tries.try_emplace(client.userId, 0.2, 20).first->second.Spend(1, _now),
          "Too many rooms were tried.");
  if (found != _rooms.end()) {
    const auto refusal = found->second->RefusalOf(client, request.mode);
    return refusal ? client.Send(EnterFailed{*refusal}) : Admit(client, *found->second, false);
  }
  if (request.mode != EnterMode::Create && request.mode != EnterMode::JoinOrCreate)
    return client.Send(EnterFailed{JoinCode::NoSuchRoom});
  auto& room = *(_rooms[request.room] = std::make_unique<Room>());
  room.name = std::move(request.room);
  room.options = request.options;
  Admit(client, room, true);
}

// In battles of the players' own. Nobody can fill the relay with rooms that he has left.
void RelayServer::GiveUpOtherPlaces(const Client& client, const std::string& room) {
  for (const auto& [name, other] : _rooms) {
    const auto member = other->Find(client.userId);
    if (name == room || other->IsMatchmade() || member == other->members.end() || member->second.client) continue;
    other->Broadcast(MemberChanged{member->first, client.userId, Presence::Gone});
    other->members.erase(member);
  }
}

void RelayServer::Charge(const Client& client, Room& room, std::size_t bytes) {
  Require(room.quotas[client.userId].bytes.Spend(kCostOfAMessage + bytes, _now), "Too much was sent to the others.");
}

void RelayServer::Admit(Client& client, Room& room, bool isCreated) {
  Charge(client, room, kCostOfAnEntry);
  room.awaited.erase(client.userId);
  const auto known = room.Find(client.userId);
  client.actor = known == room.members.end() ? ++room.lastActor : known->first;
  client.room = &room;
  room.version = client.version;
  auto& member = room.members[client.actor];
  member.userId = client.userId;
  // A proven rejoin takes the place of a connection that the relay still takes for alive.
  if (auto* const replaced = std::exchange(member.client, &client)) {
    replaced->room = nullptr;
    SendAway(*replaced, "The player has connected again.");
  } else {
    member.activeSince = ++room.arrivals;
    room.Broadcast(MemberChanged{client.actor, client.userId, Presence::Active}, &client);
  }
  if (room.master == 0) room.master = client.actor;

  // All properties together may not fit into one message.
  const auto sendProperties = [&](std::int32_t actor, const RelayProperties& properties) {
    for (const auto& property : properties) client.Send(SetProperties{actor, {property}});
  };
  client.Send(Entered{room.name, room.options, client.actor, room.master, isCreated});
  sendProperties(0, room.properties.Values());
  for (const auto& [actor, other] : room.members) {
    client.Send(MemberChanged{actor, other.userId, other.client ? Presence::Active : Presence::Inactive});
    sendProperties(actor, other.properties.Values());
  }
  client.Send(Arrived());
}

void RelayServer::On(Client& client, Leave request) {
  Require(client.room, "The client is in no room.");
  Depart(client, request.keepsPlace);
  client.Send(Left());
}

void RelayServer::Depart(Client& client, bool keepsPlace) {
  auto* const room = std::exchange(client.room, nullptr);
  if (!room) return;
  client.seatRequest.reset();
  client.isPlaying = false;
  auto& member = room->members.at(client.actor);
  member.client = nullptr;
  member.left = client.heard;
  member.isLost = client.isSilent;
  room->lastHeard = std::max(room->lastHeard, client.heard);
  // By this the others know which records they have to send.
  for (const auto seat : member.seats)
    if (seat == member.seats.front() || room->battle->LacksRecord(seat))
      room->battle->Add(seat, InputKind::Disconnected);
  member.isMissed = !member.seats.empty();

  // In a room that the players have made themselves, a place is worth keeping only once the battle has started.
  const bool stays = keepsPlace && (room->IsMatchmade() || room->battle);
  if (!stays) room->members.erase(client.actor);
  room->Broadcast(MemberChanged{client.actor, client.userId, stays ? Presence::Inactive : Presence::Gone});
  if (room->master == client.actor) ChooseMaster(*room);
  if (room->master == 0 && room->IsMatchmade()) TellOfFailure(*room);
}

// A line that fell silent alone was the player's own, whatever the others did later.
void RelayServer::TellOfFailure(const Room& room) const {
  std::vector<std::string> lost;
  for (const auto& [actor, member] : room.members)
    if (member.isLost && !member.seats.empty() && room.lastHeard - member.left <= kLongestSilence)
      lost.push_back(member.userId);
  if (lost.size() < 2 || !_tellBattle) return;
  for (const auto& userId : lost) _tellBattle(userId, room.name, false);
}

void RelayServer::ChooseMaster(Room& room) {
  room.master = 0;
  for (const auto& [actor, member] : room.members)
    if (member.client && (room.master == 0 || member.activeSince < room.members.at(room.master).activeSince))
      room.master = actor;
  if (room.master == 0) return;
  room.Broadcast(MasterChanged{room.master});
  SeatMembers(room);
}

void RelayServer::On(Client& client, SetProperties request) {
  Require(client.room, "The client is in no room.");
  auto& room = *client.room;
  if (request.actor != 0 && !room.members.contains(request.actor)) return;  // He has left meanwhile.
  const bool isOthers = request.actor != 0 && request.actor != client.actor;
  Require(!room.IsMatchmade() || !isOthers, "These properties are another player's.");
  if (isOthers && room.master != client.actor) return;  // He may have been the master a moment ago.
  for (const auto& [key, value] : request.changes)
    Require(request.actor != 0 || !room.IsBackends(key), "This property is the backend's.");
  auto& properties = request.actor == 0 ? room.properties : room.members.at(request.actor).properties;
  // All players of a match have to read the same, whenever they read it. Two may each have been the master for a
  // moment.
  const auto isKnown = [&](const auto& change) { return properties.Values().contains(change.first); };
  if (request.actor == 0 && room.IsMatchmade() && std::ranges::any_of(request.changes, isKnown)) return;
  const auto size =
      request.actor == 0 ? room.SizeAddedBy(client.userId, request.changes) : properties.SizeAfter(request.changes);
  Require(size.count <= kMostProperties && size.bytes <= kMostBytesOfOne &&
              room.PropertyBytes() + SizeOf(request.changes) <= kMostPropertyBytes,
          "The room has too many properties.");
  Charge(client, room, SizeOf(request.changes));
  properties.Change(request.changes);
  if (request.actor == 0) room.NoteWriter(client.userId, request.changes);
  room.Broadcast(request);
}

void RelayServer::On(Client& client, SetOptions request) {
  Require(client.room, "The client is in no room.");
  auto& room = *client.room;
  if (room.IsMatchmade() || room.master != client.actor) return;
  Charge(client, room, 0);
  room.options = request.options;
  room.Broadcast(request);
}

void RelayServer::On(Client& client, RoomEvent event) {
  Require(client.room, "The client is in no room.");
  Require(client.room->quotas[client.userId].events.Spend(1, _now) && event.content.Size() <= kLargestSetup,
          "Too many events were sent.");
  Charge(client, *client.room, event.content.Size());
  event.sender = client.actor;
  client.room->Broadcast(event);
}

void RelayServer::SweepRooms() {
  std::vector<std::string> listed;
  std::erase_if(_rooms, [&](const auto& entry) {
    auto& room = *entry.second;
    std::erase_if(room.members, [&](const auto& member) {
      const bool isOver = !member.second.client && _now - member.second.left > kPlaceIsKept;
      if (isOver) room.Broadcast(MemberChanged{member.first, member.second.userId, Presence::Gone});
      return isOver;
    });
    const bool isAwaited = room.IsMatchmade() && !room.battle && _now - room.opened <= kPlaceIsKept;
    if (room.members.empty() && !isAwaited) return true;
    if (room.options.isVisible && !room.IsMatchmade() && listed.size() < kMostListedRooms) listed.push_back(room.name);
    return false;
  });
  const bool isNew = listed != _listedRooms;
  _listedRooms = std::move(listed);
  for (const auto& [id, client] : _clients) {
    if (isNew) client->knowsRooms = false;
    ListRooms(*client);
  }
}

// Battles

void RelayServer::On(Client& client, AskSeats request) {
  Require(client.room && !client.seatRequest && !client.isPlaying, "The client can't ask for seats now.");
  Require(request.playerCount >= 1 && request.playerCount <= RelayBattle::kMostPlayers &&
              request.setup.size() <= kLargestSetup,
          "No battle can begin like this.");
  Require(client.room->members.at(client.actor).returns.Spend(1, _now), "The player has come back too often.");
  client.seatRequest = std::move(request);
  client.asked = _now;
  SeatMembers(*client.room);
}

// Whoever is there has a seat of his own, whatever the master says. The others are bots', and the master sends their
// records.
void RelayServer::BeginBattle(Room& room) {
  auto& master = room.members.at(room.master);
  const auto& request = *master.client->seatRequest;
  std::vector<std::string> players;
  const auto seat = [&players](Member& member, std::string userId) {
    member.seats.push_back(static_cast<std::int32_t>(players.size()));
    players.push_back(std::move(userId));
  };
  const auto present =
      std::ranges::count_if(room.members, [](const auto& one) { return one.second.client != nullptr; });
  if (present > request.playerCount) return SendAway(*master.client, "There is no seat for everybody.");
  seat(master, master.userId);
  for (auto bots = request.playerCount - present; bots > 0; --bots) seat(master, "");
  for (auto& [actor, member] : room.members)
    if (member.client && actor != room.master) seat(member, member.userId);
  room.battle.emplace(std::move(players), request.setup);
}

// Whoever enters a match's room first and asks at once doesn't begin without the others. Those who are there are waited
// for, too, until they have asked or turn out to be gone: one whose line has just broken wouldn't hear of his seat.
void RelayServer::SeatMembers(Room& room) {
  const bool isGathered = room.awaited.empty() || _now - room.opened >= kLongestGathering;
  const auto isWaiting = [this](const Client& client) {
    return client.seatRequest && !client.goodbye && _now - client.heard <= kLongestPause;
  };
  const auto hasAsked = [&](const auto& one) { return !one.second.client || isWaiting(*one.second.client); };
  const auto& master = *room.members.at(room.master).client;
  if (!room.battle && isGathered && isWaiting(master) &&
      (std::ranges::all_of(room.members, hasAsked) || _now - master.asked > kLongestSeating))
    BeginBattle(room);
  if (!room.battle) return;
  for (auto& [actor, member] : room.members) {
    if (!member.client || !member.client->seatRequest) continue;
    auto& client = *member.client;
    client.seatRequest.reset();
    if (member.seats.empty()) {
      SendAway(client, "The battle has begun without this player.");
      continue;
    }
    if (std::exchange(member.isMissed, false)) room.battle->Add(member.seats.front(), InputKind::Connected);
    if (room.IsMatchmade() && _tellBattle) _tellBattle(member.userId, room.name, true);
    client.isPlaying = true;
    client.nextOrder = 0;
    client.Send(room.battle->StartFor(member.seats));
    for (const auto& part : room.battle->History()) client.Send(part, Delivery::History);
  }
}

void RelayServer::On(Client& client, Orders orders) {
  if (!client.isPlaying) return;  // An unreliable repeat may come after the client has left.
  auto& member = client.room->members.at(client.actor);
  for (std::int64_t number = orders.first; auto& order : orders.orders) {
    if (number++ != client.nextOrder) continue;  // It is known already, or one before it is still on its way.
    ++client.nextOrder;
    const bool isOwn = std::ranges::count(member.seats, order.seat) > 0;
    Require(isOwn || order.isPlayerData, "This seat is another player's.");
    Require(order.isPlayerData || order.seat == member.seats.front(), "Bots take no orders.");
    Require(order.bytes.size() <= (order.isPlayerData ? kLargestSetup : kLargestCommand), "The order is too large.");
    // All who are there send the record of a player who has gone without it, and the first one counts.
    if (!isOwn) {
      if (client.room->IsForsaken(order.seat)) client.room->battle->Add(0, std::move(order));
      continue;
    }
    // A master sends the records of all his seats at once.
    const auto size = client.room->battle->SizeToSend(order);
    const auto cost = order.isPlayerData ? size / member.seats.size() : size;
    Require(member.orderBytes.Spend(cost, _now) && client.room->battle->Add(client.actor, std::move(order)),
            "Too many orders were sent.");
  }
}

// The clock stands still while no member is active.
void RelayServer::Advance(Room& room, Time elapsed) {
  if (room.master == 0) return;
  if (!room.battle) SeatMembers(room);
  if (!room.battle) return;
  for (room.sinceTick += elapsed; room.sinceTick >= RelayBattle::kBeats[room.nextBeat];) {
    if (room.nextBeat == 0)
      if (const auto inputs = room.battle->Decide(); !inputs.inputs.empty())
        room.SendToPlayers(inputs, Delivery::Reliable);
    room.SendToPlayers(room.battle->Beat(), Delivery::Unreliable);
    if (++room.nextBeat < std::size(RelayBattle::kBeats)) continue;
    room.nextBeat = 0;
    room.sinceTick -= RelayBattle::kTick;
  }
}

}  // namespace game::relay
