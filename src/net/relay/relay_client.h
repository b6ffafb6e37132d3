// A player's connection to the relay, which keeps a room for each match and decides the inputs of its battle.
//
//   RelayClient client(openLine, {playerId, version, prove});
//   client.ConnectedToMaster.Subscribe(...);      // then: client.JoinRoom(name)
//   client.Connect();
//   client.Service(now);                          // once a frame
//
// A request returns whether it was sent; one that doesn't fit the state is refused and does no harm. Its outcome comes
// as an event. All events are raised inside Service, and a listener that fails leaves the client usable.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/relay/relay_input_source.h"
#include "net/relay/relay_line.h"
#include "platform/core/event.h"

namespace game::relay {

enum class ClientState : std::uint8_t {
  Disconnected,
  ConnectingToMasterServer,
  ConnectedToMasterServer,
  JoiningLobby,
  JoinedLobby,
  Joining,
  Joined,
  Leaving,
  Disconnecting,
};

enum class DisconnectCause : std::uint8_t {
  ExceptionOnConnect = 1,
  Exception = 4,  // The relay has sent what can't be read.
  ServerTimeout = 5,
  ClientTimeout = 6,  // The line is dead.
  ByServerLogic = 7,  // The relay has ended the connection, and takes the client back.
  ByServerReasonUnknown = 8,
  ByClientLogic = 15,
  ByDisconnectMessage = 16,  // The relay has sent the client away for good.
};

struct RoomPlayer {
  std::int32_t actor = 0;
  std::string userId;
  bool isInactive = false;
  RelayProperties properties;
};

struct Room {
  std::string name;
  RoomOptions options;
  std::int32_t master = 0;                     // The actor who has been active longest.
  std::map<std::int32_t, RoomPlayer> players;  // By actor, the inactive ones included.
  RelayProperties properties;
};

class RelayClient {
 public:
  struct Identity {
    std::string userId;
    std::string version;  // Only clients of one version meet in a room.
    std::function<std::string(std::string_view challenge)> prove;
  };

  RelayClient(OpenLine openLine, Identity identity);
  RelayClient(const RelayClient&) = delete;
  ~RelayClient();

  Event<ClientState> StateChanged;
  Event<> ConnectedToMaster;  // It is also raised after a room was left.
  Event<DisconnectCause> Disconnected;
  Event<const std::vector<std::string>&> RoomListUpdated;  // It always carries the whole list.
  Event<> CreatedRoom;                                     // JoinedRoom follows.
  Event<> JoinedRoom;
  Event<JoinCode> CreateRoomFailed;
  Event<JoinCode> JoinRoomFailed;
  Event<> LeftRoom;
  Event<const RoomPlayer&> PlayerEntered;
  Event<const RoomPlayer&> PlayerLeft;  // One who keeps his place is still in the room, and inactive.
  Event<const RoomPlayer&> MasterSwitched;
  Event<const RelayProperties&> RoomPropertiesUpdated;
  Event<const RoomPlayer&, const RelayProperties&> PlayerPropertiesUpdated;
  Event<const RoomEvent&> EventReceived;

  // Sends what waits and raises the events of what has come. `now` is the time of any steady clock.
  void Service(std::chrono::nanoseconds now);

  ClientState State() const { return _state; }
  bool IsConnected() const { return _line != nullptr; }
  const std::string& UserId() const { return _identity.userId; }
  const std::string& GoodbyeReason() const { return _goodbyeReason; }  // Why the relay last sent the client away.

  // Both are null outside a room.
  const Room* CurrentRoom() const { return _state == ClientState::Joined ? &_room : nullptr; }
  const RoomPlayer* LocalPlayer() const;
  bool IsMaster() const { return CurrentRoom() && _room.master == _actor; }

  bool Connect();
  bool ReconnectAndRejoin();  // It is refused when the client has never been in a room.
  // Reaches the relay without another call of Service. A place in a battle is kept.
  void Disconnect();

  bool JoinLobby();
  bool CreateRoom(std::string name, RoomOptions options = {});
  bool JoinRoom(std::string name);
  bool JoinOrCreateRoom(std::string name, RoomOptions options = {});
  bool RejoinRoom(std::string name);
  bool LeaveRoom(bool keepsPlace);

  // The client's own copy changes when the relay sends the change back, so that all members see one order.
  bool SetRoomProperties(RelayProperties changes);
  bool SetPlayerProperties(std::int32_t actor, RelayProperties changes);
  bool SetRoomOptions(RoomOptions options);
  bool RaiseEvent(std::uint8_t code, RelayValue content);

  // Asks for the player's seat in the room's battle; the master gets those of the bots as well. After a rejoin the
  // seats are those of before, all inputs come again, and orders that the break has swallowed are sent again unless the
  // player was away for long. Returns null outside a room.
  std::shared_ptr<RelayInputSource> JoinBattle(const lockstep::BattleStart& start);

 private:
  bool IsOutsideRooms() const;
  bool RequestRoom(EnterMode mode, std::string name, RoomOptions options);
  bool SendInRoom(const Message& message);
  void Send(const Message& message, Delivery delivery = Delivery::Reliable);
  void Hang(DisconnectCause cause);
  void DetachBattle();

  void On(const Challenge& challenge);
  void On(const Welcome& welcome);
  void On(const RoomList& list);
  void On(const Entered& entered);
  void On(const Arrived& arrived);
  void On(const EnterFailed& failure);
  void On(const Left& left);
  void On(const MemberChanged& member);
  void On(const MasterChanged& master);
  void On(const SetProperties& properties);
  void On(const SetOptions& options);
  void On(const RoomEvent& event);
  void On(const Started& started);
  void On(const Inputs& inputs);
  void On(const Goodbye& goodbye);

  const OpenLine _openLine;
  const Identity _identity;
  std::shared_ptr<IRelayLine> _line;
  std::int32_t _lineNumber = 0;  // It changes with the line, which any listener may end.
  ClientState _state = ClientState::Disconnected;
  ClientState _toldState = ClientState::Disconnected;
  std::optional<DisconnectCause> _untoldCause;
  std::string _goodbyeReason;

  Room _room;  // The last one stays known for a rejoin.
  std::int32_t _actor = 0;
  EnterMode _enterMode{};
  bool _isRoomCreated = false;
  bool _rejoinsAtOnce = false;
  std::shared_ptr<RelayInputSource> _battle;
  std::shared_ptr<RelayInputSource> _lostBattle;               // whose line broke, until the client is back in it
  const std::shared_ptr<int> _life = std::make_shared<int>();  // Tells Service that a listener has ended the client.
};

}  // namespace game::relay
