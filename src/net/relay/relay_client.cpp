/*
 * Runs a player's connection as a state machine. Requests check the state, send a message and may
 * move the state on; Service decodes what has come, hands it to the matching On overload and
 * raises the events. Hang drops the line at once but only notes the cause, which Service tells
 * later. As listeners may call requests or destroy the client, code that goes on after an event
 * first looks again at _life, _lineNumber or _state. The battle is shared with the caller and
 * calls back through _send, which is cleared before the line or the client goes.
 */
#include "net/relay/relay_client.h"

#include <utility>

#include "platform/core/call_safely.h"

namespace game::relay {
namespace {

// The listeners may end the client, so a handler tells them last and touches nothing afterwards.
template <class... Parameters, class... Values>
void Tell(const Event<Parameters...>& event, const Values&... values) {
  CallSafely([&] { event.Raise(values...); });
}

}  // namespace

RelayClient::RelayClient(OpenLine openLine, Identity identity)
    : _openLine(std::move(openLine)), _identity(std::move(identity)) {}

RelayClient::~RelayClient() { DetachBattle(); }

const RoomPlayer* RelayClient::LocalPlayer() const {
  const auto player = _room.players.find(_actor);
  return CurrentRoom() && player != _room.players.end() ? &player->second : nullptr;
}

void RelayClient::Service(std::chrono::nanoseconds now) {
  const std::weak_ptr life = _life;
  // Tells the newest state once: changes made between two calls melt into one event. It looks at
  // life before any member and passes a copy of the state, since the listener may destroy the
  // client. False means that it has.
  const auto tellState = [&] {
    if (!life.expired() && std::exchange(_toldState, _state) != _state) Tell(StateChanged, ClientState(_state));
    return !life.expired();
  };
  if (!tellState()) return;

  if (_line) {
    const auto lineNumber = _lineNumber;
    const bool isDead = _line->IsDead();  // What came before the end still counts.
    for (const auto& bytes : _line->TakeReceived()) {
      try {
        std::visit(
            [this](const auto& message) {
              if constexpr (requires { On(message); }) On(message);
            },
            Decode(bytes));
      } catch (const FormatException&) {
        // Bytes that can't be decoded end up here, and so do inputs that the battle's Take
        // refuses.
        Hang(DisconnectCause::Exception);
      }
      if (!tellState()) return;
      // The line these bytes came on is gone, so the rest is dropped. A break rather than a return
      // still lets the cause be told below.
      if (_lineNumber != lineNumber) break;
    }
    // A line that a message has already ended keeps that cause: a Goodbye followed by a dead line
    // isn't told as ClientTimeout.
    if (isDead && _lineNumber == lineNumber) Hang(DisconnectCause::ClientTimeout);
  }
  if (_battle) _battle->RepeatOrders(now);

  // Only here does Disconnecting become Disconnected, so after a Hang Connect is refused until
  // Service gets this far. A listener of Disconnected can then connect again at once.
  if (const auto cause = std::exchange(_untoldCause, std::nullopt)) {
    _state = ClientState::Disconnected;
    if (tellState()) Tell(Disconnected, *cause);
  }
}

// Requests

bool RelayClient::Connect() {
  if (_state != ClientState::Disconnected) return false;
  _line = _openLine();
  ++_lineNumber;
  _rejoinsAtOnce = false;
  _state = ClientState::ConnectingToMasterServer;
  return true;
}

bool RelayClient::ReconnectAndRejoin() {
  if (_room.name.empty() || !Connect()) return false;
  // Set after Connect, which clears it.
  _rejoinsAtOnce = true;
  return true;
}

void RelayClient::Disconnect() {
  if (_line) Hang(DisconnectCause::ByClientLogic);
}

bool RelayClient::JoinLobby() {
  if (_state != ClientState::ConnectedToMasterServer) return false;
  Send(relay::JoinLobby());
  _state = ClientState::JoiningLobby;
  return true;
}

bool RelayClient::CreateRoom(std::string name, RoomOptions options) {
  return RequestRoom(EnterMode::Create, std::move(name), options);
}

bool RelayClient::JoinRoom(std::string name) { return RequestRoom(EnterMode::Join, std::move(name), {}); }

bool RelayClient::JoinOrCreateRoom(std::string name, RoomOptions options) {
  return RequestRoom(EnterMode::JoinOrCreate, std::move(name), options);
}

bool RelayClient::RejoinRoom(std::string name) { return RequestRoom(EnterMode::Rejoin, std::move(name), {}); }

bool RelayClient::LeaveRoom(bool keepsPlace) {
  if (!SendInRoom(Leave{keepsPlace})) return false;
  DetachBattle();
  // Orders left from an earlier break must not follow into a later battle.
  _lostBattle = nullptr;
  _state = ClientState::Leaving;
  return true;
}

bool RelayClient::SetRoomProperties(RelayProperties changes) {
  // Actor 0 addresses the room itself, as On(SetProperties) reads it.
  return SendInRoom(SetProperties{0, std::move(changes)});
}

bool RelayClient::SetPlayerProperties(std::int32_t actor, RelayProperties changes) {
  return _room.players.contains(actor) && SendInRoom(SetProperties{actor, std::move(changes)});
}

// Unlike properties these change at once, so that two calls in a row don't undo each other.
bool RelayClient::SetRoomOptions(RoomOptions options) {
  if (!SendInRoom(SetOptions{options})) return false;
  _room.options = options;
  return true;
}

bool RelayClient::RaiseEvent(std::uint8_t code, RelayValue content) {
  return SendInRoom(RoomEvent{code, 0, std::move(content)});
}

std::shared_ptr<RelayInputSource> RelayClient::JoinBattle(const lockstep::BattleStart& start) {
  if (_battle) return _battle;
  if (!SendInRoom(AskSeats{start.playerCount, {start.setup.begin(), start.setup.end()}})) return nullptr;
  _battle = std::make_shared<RelayInputSource>();
  if (const auto lost = std::exchange(_lostBattle, nullptr)) _battle->GoOnFrom(*lost);
  _battle->_send = [this](const Message& message, Delivery delivery) { Send(message, delivery); };
  return _battle;
}

bool RelayClient::IsOutsideRooms() const {
  return _state == ClientState::ConnectedToMasterServer || _state == ClientState::JoiningLobby ||
         _state == ClientState::JoinedLobby;
}

bool RelayClient::RequestRoom(EnterMode mode, std::string name, RoomOptions options) {
  if (!IsOutsideRooms() || name.empty()) return false;
  _enterMode = mode;
  Send(Enter{mode, std::move(name), options});
  _state = ClientState::Joining;
  return true;
}

bool RelayClient::SendInRoom(const Message& message) {
  if (_state != ClientState::Joined) return false;
  Send(message);
  return true;
}

// _line isn't checked: requests get here only in states that have one, handlers only while its
// messages are read, and DetachBattle cuts the battle off before it is reset.
void RelayClient::Send(const Message& message, Delivery delivery) { _line->Send(Encode(message), delivery); }

void RelayClient::Hang(DisconnectCause cause) {
  const bool isLineAtFault = cause == DisconnectCause::ClientTimeout || cause == DisconnectCause::ByServerLogic;
  // Must come before DetachBattle, which empties _battle. Without a battle an older _lostBattle
  // stays, so a second break on the way back still keeps those orders.
  if (_battle && isLineAtFault) _lostBattle = _battle;
  DetachBattle();
  _line.reset();
  ++_lineNumber;
  _untoldCause = cause;
  _state = ClientState::Disconnecting;
}

void RelayClient::DetachBattle() {
  if (const auto battle = std::exchange(_battle, nullptr)) battle->_send = nullptr;
}

// What the relay says

void RelayClient::On(const Challenge& challenge) {
  Send(Hello{_identity.userId, _identity.version, _identity.prove(challenge.bytes)});
}

void RelayClient::On(const Welcome&) {
  // Set first, since RejoinRoom is refused unless the state is one outside rooms. An automatic
  // rejoin doesn't raise ConnectedToMaster.
  _state = ClientState::ConnectedToMasterServer;
  if (std::exchange(_rejoinsAtOnce, false))
    RejoinRoom(_room.name);
  else
    Tell(ConnectedToMaster);
}

void RelayClient::On(const RoomList& list) {
  if (_state == ClientState::JoiningLobby) _state = ClientState::JoinedLobby;
  if (_state == ClientState::JoinedLobby) Tell(RoomListUpdated, list.names);
}

void RelayClient::On(const Entered& entered) {
  // Compared before _room is overwritten. The state stays Joining until Arrived, so members and
  // properties that come in between fill the room without events.
  if (_room.name != entered.room) _lostBattle = nullptr;
  _room = {entered.room, entered.options, entered.master, {}, {}};
  _actor = entered.actor;
  _isRoomCreated = entered.isCreated;
}

void RelayClient::On(const Arrived&) {
  const std::weak_ptr life = _life;
  _state = ClientState::Joined;
  if (_isRoomCreated) Tell(CreatedRoom);
  if (!life.expired() && CurrentRoom()) Tell(JoinedRoom);
}

void RelayClient::On(const EnterFailed& failure) {
  _state = ClientState::ConnectedToMasterServer;
  Tell(_enterMode == EnterMode::Create ? CreateRoomFailed : JoinRoomFailed, failure.code);
}

void RelayClient::On(const Left&) {
  const std::weak_ptr life = _life;
  _state = ClientState::ConnectedToMasterServer;
  Tell(LeftRoom);
  // A listener of LeftRoom that has asked for another room has moved the state to Joining, and
  // then isn't told that it may ask.
  if (!life.expired() && _state == ClientState::ConnectedToMasterServer) Tell(ConnectedToMaster);
}

void RelayClient::On(const MemberChanged& member) {
  auto& known = _room.players[member.actor];
  known.actor = member.actor;
  known.userId = member.userId;
  known.isInactive = member.presence == Presence::Inactive;
  // A copy, because the erase below ends the reference. An inactive member stays in the map with
  // his properties, but is told as PlayerLeft like one who is gone.
  const auto player = known;
  if (member.presence == Presence::Gone) _room.players.erase(member.actor);
  if (CurrentRoom()) Tell(member.presence == Presence::Active ? PlayerEntered : PlayerLeft, player);
}

void RelayClient::On(const MasterChanged& master) {
  _room.master = master.actor;
  const auto player = _room.players.find(master.actor);
  if (CurrentRoom() && player != _room.players.end()) Tell(MasterSwitched, RoomPlayer(player->second));
}

void RelayClient::On(const SetProperties& properties) {
  if (properties.actor == 0) {
    Apply(properties.changes, _room.properties);
    if (CurrentRoom()) Tell(RoomPropertiesUpdated, properties.changes);
  } else if (const auto player = _room.players.find(properties.actor); player != _room.players.end()) {
    Apply(properties.changes, player->second.properties);
    if (CurrentRoom()) Tell(PlayerPropertiesUpdated, RoomPlayer(player->second), properties.changes);
  }
}

void RelayClient::On(const SetOptions& options) { _room.options = options.options; }

void RelayClient::On(const RoomEvent& event) {
  if (CurrentRoom()) Tell(EventReceived, event);
}

void RelayClient::On(const Started& started) {
  // _battle is null before JoinBattle and after a detach; what comes then is dropped.
  if (_battle) _battle->Take(started);
}

void RelayClient::On(const Inputs& inputs) {
  if (_battle) _battle->Take(inputs);
}

void RelayClient::On(const Goodbye& goodbye) {
  _goodbyeReason = goodbye.reason;
  // Of these two causes only ByServerLogic makes Hang keep the battle, and with it the unheard
  // orders, for a return.
  Hang(goodbye.mayReturn ? DisconnectCause::ByServerLogic : DisconnectCause::ByDisconnectMessage);
}

}  // namespace game::relay
