// Owns the connection to the relay for one online battle. It is a battle service.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "battle/online/room_profile_config.h"
#include "framework/locators/battle_services.h"
#include "net/relay/relay_client.h"
#include "platform/tasks/task.h"

namespace game::online {

class IRelayAccess;

enum class ConnectionState : std::int32_t { Disconnected, Reconnecting, Connected, InRoom };
enum class ErrorCode : std::int32_t { Unknown, NetworkDisabled, ReconnectLimitReached };

// A client, not yet connected, that speaks for the player who is logged in.
std::shared_ptr<relay::RelayClient> MakeRelayClient(const RoomProfileConfig& config);

class SessionRealtimeConnector : public Implements<IBattleService> {
 public:
  Event<ConnectionState> ConnectionStateChanged;
  Event<ErrorCode> Error;  // It has given up reconnecting.

  virtual void InitConnector() = 0;
  virtual void DeinitConnector() = 0;  // It leaves the room for good and raises no event.
  virtual void Connect() = 0;

  ConnectionState State() const { return _state; }
  bool IsInitialized() const { return _client != nullptr; }
  relay::RelayClient* RelayClient() const { return _client.get(); }  // null unless it is initialised
  const relay::Room* Room() const { return _client ? _client->CurrentRoom() : nullptr; }

  void Disconnect();
  void Reconnect();
  void SaveRoom() { _config.Save(); }
  void ForgetRoomInfo();  // It closes the room for newcomers, and clears the saved record.

 protected:
  explicit SessionRealtimeConnector(RoomProfileConfig config) : _config(std::move(config)) {}

  void ChangeState(ConnectionState state);
  void BeginIn(ConnectionState state);  // raises no event
  bool TryReconnectInternal();
  void ReconnectFailed(ErrorCode code);
  Task<> ServicePoll();

  RoomProfileConfig _config;
  std::shared_ptr<relay::RelayClient> _client;
  int _attempts = 0;

 private:
  ConnectionState _state = ConnectionState::Disconnected;
};

// Joins the room that matchmaking has named, and reconnects by itself. The end of the battle's services ends it.
class RegularSessionRealtimeConnector : public SessionRealtimeConnector {
 public:
  RegularSessionRealtimeConnector(RoomProfileConfig config, bool tryRejoinAsMaster);

  void InitConnector() override;
  void DeinitConnector() override;
  void Connect() override;

 protected:
  void Adopt(std::shared_ptr<relay::RelayClient> client);

 private:
  void OnConnected();
  void OnJoinedRoom();
  void OnJoinedRoomFailed(relay::JoinCode code);
  void OnDisconnected(relay::DisconnectCause cause);

  void NoteRoomEvents();
  void RejoinOrJoinRoom();
  Task<> ConnectToRegion();
  Task<> JoinAfterPause();
  Task<> Recover(bool pauses);

  const bool _tryRejoinAsMaster;
  const std::shared_ptr<IRelayAccess> _relay;
  bool _canTryRejoinRoom = false;
  CancellationTokenSource _initialized;
  Subscription _battleEnd;
  std::vector<Subscription> _notes;
};

// Takes over the connection with which the player has entered a custom room.
class CustomMatchesSessionRealtimeConnector final : public RegularSessionRealtimeConnector {
 public:
  CustomMatchesSessionRealtimeConnector(std::shared_ptr<relay::RelayClient> client, RoomProfileConfig config)
      : RegularSessionRealtimeConnector(std::move(config), false), _hubsClient(std::move(client)) {}

  void InitConnector() override;
  void Connect() override { ServicePoll().Forget(); }

 private:
  std::shared_ptr<relay::RelayClient> _hubsClient;
};

}  // namespace game::online
