// The relay: rooms in which players meet, and the clock of their battles. It has no sockets and no thread, and knows
// nothing of the game. A client that breaks one of its rules or limits is sent away, and the others play on.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "backend/relay/allowance.h"
#include "net/relay/relay_messages.h"

namespace game::relay {

class RelayServer {
 public:
  using Time = std::chrono::nanoseconds;  // Of any steady clock.
  using ClientId = std::uint64_t;
  using FindSecret = std::function<std::optional<std::string>(const std::string& userId)>;
  static constexpr std::chrono::seconds kPlaceIsKept{300};  // In a battle, for a player whose line has broken.

  // The way to one client. Neither function may call back into the server.
  struct Line {
    std::function<void(const std::string& message, Delivery delivery)> send;
    std::function<void()> close;  // What was sent before is still delivered.
  };

  explicit RelayServer(FindSecret findSecret);
  RelayServer(const RelayServer&) = delete;
  ~RelayServer();

  ClientId Connect(Line line);
  // Both ignore a client that has been sent away.
  void Receive(ClientId id, std::string_view bytes);
  void Disconnect(ClientId id);

  // Runs the battles' clocks and ends what has waited too long. It should be called every few milliseconds.
  void Update(Time now);
  // Before the relay ends: sends everybody away, so that nobody waits for it in vain.
  void SendAllAway();

  // Makes the room of a match that the backend has found. It admits only these players, and no client can change these
  // properties or the room's options. In other rooms only the master changes the options, and the properties of others.
  void OpenRoom(const std::string& name, std::vector<std::string> userIds, RelayProperties properties);
  std::size_t RoomCount() const { return _rooms.size(); }
  // Tells of the players of matches: true when one takes his seat in the battle, and false when the battle is over
  // because everybody in it fell silent at once, which is no player's fault. He may have begun another one meanwhile.
  using TellBattle = std::function<void(const std::string& userId, const std::string& room, bool isOn)>;
  void TellBattles(TellBattle tell) { _tellBattle = std::move(tell); }
  // The relays of the world, as clients hear of them; at first this one alone.
  void SetRegions(std::vector<Region> regions) { _regions = std::move(regions); }

 private:
  struct Client;
  struct Member;
  struct Room;

  void On(Client& client, Hello hello);
  void On(Client& client, Ping ping);
  void On(Client& client, JoinLobby request);
  void On(Client& client, ListRegions request);
  void On(Client& client, Enter request);
  void On(Client& client, Leave request);
  void On(Client& client, SetProperties request);
  void On(Client& client, SetOptions request);
  void On(Client& client, RoomEvent event);
  void On(Client& client, AskSeats request);
  void On(Client& client, Orders orders);

  void MakeWayFor(const std::string& userId);
  void GiveUpOtherPlaces(const Client& client, const std::string& room);
  void Charge(const Client& client, Room& room, std::size_t bytes);  // for what the others get from him
  void Admit(Client& client, Room& room, bool isCreated);
  void Depart(Client& client, bool keepsPlace);
  void ChooseMaster(Room& room);
  void TellOfFailure(const Room& room) const;
  void BeginBattle(Room& room);
  void SeatMembers(Room& room);
  void Advance(Room& room, Time elapsed);
  void SendAway(Client& client, std::string reason, bool mayReturn = false);
  void ListRooms(Client& client) const;
  void SweepClients();
  void SweepRooms();

  const FindSecret _findSecret;
  TellBattle _tellBattle;
  std::map<ClientId, std::unique_ptr<Client>> _clients;
  std::map<std::string, std::unique_ptr<Room>> _rooms;
  std::vector<std::string> _listedRooms;
  std::vector<Region> _regions{{.code = "eu"}};
  ClientId _lastClient = 0;
  std::optional<Time> _lastUpdate;
  Time _now{};                              // It counts from the first update.
  std::map<std::string, Allowance> _tries;  // To enter rooms, by user id.
};

}  // namespace game::relay
