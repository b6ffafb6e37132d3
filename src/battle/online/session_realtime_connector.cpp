#include "battle/online/session_realtime_connector.h"

#include "battle/online/relay_access.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "platform/tasks/frame_loop.h"

namespace game::online {
namespace {

using relay::DisconnectCause;
using relay::JoinCode;

const LoggerOf<SessionRealtimeConnector> s_log;

constexpr std::chrono::milliseconds kReconnectDelay{2000};
constexpr int kReconnectIterationsMax = 10;

bool CanRecoverFromDisconnect(DisconnectCause cause) {
  return cause >= DisconnectCause::Exception && cause <= DisconnectCause::ByServerReasonUnknown;
}

bool CanReconnectImmediately(DisconnectCause cause) {
  return cause == DisconnectCause::ByServerLogic || cause == DisconnectCause::ByServerReasonUnknown;
}

}  // namespace

std::shared_ptr<relay::RelayClient> MakeRelayClient(const RoomProfileConfig& config) {
  // A lost line is made again to the same relay, whatever has been listed meanwhile.
  const auto openLine = [access = GlobalServices::Get<IRelayAccess>(), code = config.Region(),
                         region = std::optional<relay::Region>()]() mutable {
    if (!region) region = FindRegion(code);
    return access->OpenLine(*region);
  };
  const auto prove = [authenticator = MetaServer::Instance()->Services()->GetAuthenticator()](
                         std::string_view challenge) { return authenticator->Prove(challenge); };
  return std::make_shared<relay::RelayClient>(openLine,
                                              relay::RelayClient::Identity{config.PlayerId, config.AppVersion, prove});
}

void SessionRealtimeConnector::Disconnect() {
  if (_client) _client->Disconnect();
}

void SessionRealtimeConnector::Reconnect() {
  if (!TryReconnectInternal()) ReconnectFailed(ErrorCode::NetworkDisabled);
}

void SessionRealtimeConnector::ForgetRoomInfo() {
  if (const auto* const room = Room()) {
    auto options = room->options;
    options.isOpen = false;
    _client->SetRoomOptions(options);
  }
  RoomProfileConfig::Reset();
}

void SessionRealtimeConnector::ChangeState(ConnectionState state) {
  if (std::exchange(_state, state) == state) return;
  s_log.Information("Change connection state to {0}", state);
  ConnectionStateChanged.Raise(state);
}

void SessionRealtimeConnector::BeginIn(ConnectionState state) {
  _state = state;
  s_log.Information("The connection's state is {0}", state);
}

bool SessionRealtimeConnector::TryReconnectInternal() {
  if (!_client || !_client->ReconnectAndRejoin()) {
    s_log.Information("TryReconnectInternal failed");
    return false;
  }
  s_log.Information("TryFastReconnect - ReconnectAndRejoin, iteration {0}", ++_attempts);
  ChangeState(ConnectionState::Reconnecting);
  return true;
}

void SessionRealtimeConnector::ReconnectFailed(ErrorCode code) {
  s_log.Information("OnReconnectFailed {0}", code);
  Error.Raise(code);
}

Task<> SessionRealtimeConnector::ServicePoll() {
  while (_client) {
    try {
      _client->Service(GameTime::SinceStart());
    } catch (...) {
      s_log.Error(std::current_exception(), "Error during service poll");
    }
    co_await NextFrame();
  }
}

RegularSessionRealtimeConnector::RegularSessionRealtimeConnector(RoomProfileConfig config, bool tryRejoinAsMaster)
    : SessionRealtimeConnector(std::move(config)),
      _tryRejoinAsMaster(tryRejoinAsMaster),
      _relay(GlobalServices::Get<IRelayAccess>()) {}

void RegularSessionRealtimeConnector::InitConnector() { Adopt(MakeRelayClient(_config)); }

void RegularSessionRealtimeConnector::Adopt(std::shared_ptr<relay::RelayClient> client) {
  using Self = RegularSessionRealtimeConnector;
  _initialized = CancellationTokenSource();
  _client = std::move(client);
  _client->ConnectedToMaster.Subscribe(this, &Self::OnConnected);
  _client->Disconnected.Subscribe(this, &Self::OnDisconnected);
  _client->JoinedRoom.Subscribe(this, &Self::OnJoinedRoom);
  _client->JoinRoomFailed.Subscribe(this, &Self::OnJoinedRoomFailed);
  _battleEnd = BattleServices::GetBattleCancellationToken().Register([this] { DeinitConnector(); });
  NoteRoomEvents();
}

// The stages of the launch look at the room by themselves.
void RegularSessionRealtimeConnector::NoteRoomEvents() {
  using relay::RoomPlayer;
  _notes.clear();
  _notes.push_back(_client->LeftRoom.Subscribe([] { s_log.Trace("OnLeftRoom"); }));
  _notes.push_back(_client->PlayerEntered.Subscribe([this](const RoomPlayer& player) {
    s_log.Trace("OnPlayerEnteredRoom - Player: {0} entered the room {1}", player.userId, _config.Room);
  }));
  _notes.push_back(_client->PlayerLeft.Subscribe([this](const RoomPlayer& player) {
    s_log.Trace("OnPlayerLeftRoom - Player: {0} left the room {1}", player.userId, _config.Room);
  }));
  _notes.push_back(_client->RoomPropertiesUpdated.Subscribe([](const RelayProperties& changes) {
    s_log.Trace("OnRoomPropertiesUpdate - Room properties updated: {0}", ToText(changes));
  }));
  _notes.push_back(
      _client->PlayerPropertiesUpdated.Subscribe([](const RoomPlayer& player, const RelayProperties& changes) {
        s_log.Trace("OnPlayerPropertiesUpdate - Player: {0} properties updated: {1}", player.userId, ToText(changes));
      }));
  _notes.push_back(_client->MasterSwitched.Subscribe([](const RoomPlayer& master) {
    s_log.Trace("OnMasterClientSwitched - Master client switched to Player: {0}", master.userId);
  }));
}

void RegularSessionRealtimeConnector::DeinitConnector() {
  const auto client = std::exchange(_client, nullptr);
  if (!client) return;
  if (client->IsMaster()) client->SetRoomOptions({client->CurrentRoom()->options.maxPlayers, false, false});
  client->LeaveRoom(false);
  client->Disconnect();
  _initialized.Cancel();
}

void RegularSessionRealtimeConnector::Connect() {
  s_log.Information("Connecting to the region {0} from {1}", _config.Region(), _config.Country);
  ConnectToRegion().Forget();
}

Task<> RegularSessionRealtimeConnector::ConnectToRegion() {
  co_await LearnRegions();
  if (!_client) co_return;
  _client->Connect();
  co_await ServicePoll();
}

void RegularSessionRealtimeConnector::OnConnected() {
  _attempts = 0;
  ChangeState(ConnectionState::Connected);
  if (!_client) return;
  s_log.Trace("OnConnected client state-{0}", _client->State());
  RejoinOrJoinRoom();
}

void RegularSessionRealtimeConnector::RejoinOrJoinRoom() {
  if (_tryRejoinAsMaster || _canTryRejoinRoom) {
    const bool isAsked = _client->RejoinRoom(_config.Room);
    s_log.Trace("RejoinOrJoinRoom rejoin-{0}", isAsked);
    if (isAsked) return;
  }
  _canTryRejoinRoom = false;
  const bool isAsked = _client->JoinRoom(_config.Room);
  s_log.Trace("RejoinOrJoinRoom join-{0}", isAsked);
  if (!isAsked) Disconnect();
}

void RegularSessionRealtimeConnector::OnJoinedRoom() {
  _attempts = 0;
  _canTryRejoinRoom = true;
  s_log.Information("OnJoinedRoom - Connected to room '{0}' (isMasterClient = {1})", _config.Room, _client->IsMaster());
  ChangeState(ConnectionState::InRoom);
}

void RegularSessionRealtimeConnector::OnJoinedRoomFailed(JoinCode code) {
  s_log.Information("OnJoinedRoomFailed - ReturnCode={0}, Message={1}", static_cast<int>(code), code);
  if (code != JoinCode::AlreadyActive) _canTryRejoinRoom = false;
  switch (code) {
    case JoinCode::AlreadyActive: return _attempts < kReconnectIterationsMax ? JoinAfterPause().Forget() : Disconnect();
    case JoinCode::NotAmongInactive: return RejoinOrJoinRoom();
    case JoinCode::OtherVersion:
    case JoinCode::NoSuchRoom: return ReconnectFailed(ErrorCode::Unknown);
    default: return Disconnect();
  }
}

Task<> RegularSessionRealtimeConnector::JoinAfterPause() {
  ++_attempts;
  co_await Delay(kReconnectDelay, _initialized.Token());
  RejoinOrJoinRoom();
}

void RegularSessionRealtimeConnector::OnDisconnected(DisconnectCause cause) {
  s_log.Information("OnDisconnected - disconnected: {0}", cause);
  if (cause == DisconnectCause::ByServerLogic || cause == DisconnectCause::ByDisconnectMessage)
    s_log.Information("Plugin disconnect reason: {0}", _client->GoodbyeReason());
  if (State() == ConnectionState::Disconnected) return;
  const bool pauses =
      State() == ConnectionState::Reconnecting || !CanReconnectImmediately(cause) || !_relay->IsNetworkEnabled();
  ChangeState(ConnectionState::Disconnected);

  if (_attempts >= kReconnectIterationsMax)
    ReconnectFailed(ErrorCode::ReconnectLimitReached);
  else if (CanRecoverFromDisconnect(cause))
    Recover(pauses).Forget();
  else
    ReconnectFailed(cause == DisconnectCause::ExceptionOnConnect ? ErrorCode::NetworkDisabled : ErrorCode::Unknown);
}

Task<> RegularSessionRealtimeConnector::Recover(bool pauses) {
  if (pauses) co_await Delay(kReconnectDelay, _initialized.Token());
  if (!_client) co_return;
  if (!_relay->IsNetworkEnabled())
    ReconnectFailed(ErrorCode::NetworkDisabled);
  else if (!TryReconnectInternal())
    ReconnectFailed(ErrorCode::Unknown);
}

void CustomMatchesSessionRealtimeConnector::InitConnector() {
  Adopt(std::move(_hubsClient));
  if (const auto* const room = Room()) _config.Room = room->name;
  switch (_client->State()) {
    case relay::ClientState::ConnectedToMasterServer:
    case relay::ClientState::Joining: return BeginIn(ConnectionState::Connected);
    case relay::ClientState::Joined: return BeginIn(ConnectionState::InRoom);
    default: return BeginIn(ConnectionState::Disconnected);
  }
}

}  // namespace game::online
