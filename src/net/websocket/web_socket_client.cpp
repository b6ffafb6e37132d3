/*
 * Drives the login and the RPC calls over one websocket as a state machine that advances once per
 * frame. Update first turns socket events into states and answers, then lets Act take the next
 * step, unless a cooldown is running. Calls wait in _pending until a login is accepted, move to
 * _waiting when they are written, and leave it with their answer or go back to _pending to be sent
 * again. Connect and Authenticate are coroutines that change the same state, so they look at it
 * again after waiting. CloseSocket ends a line: it fails the login call and cancels what hangs on
 * the line.
 */
#include "net/websocket/web_socket_client.h"

#include <utility>
#include <vector>

#include "framework/logging/log_manager.h"
#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/core/random.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using protomodel::grpc::Frame;
using protomodel::grpc::FrameType;
using protomodel::rpc::RpcError;
using Code = ClientException::Code;
using Result = LoginResponse::LoginResult;

const LoggerOf<WebSocketClient> s_log;

// A limit of 0 or less means no limit: with 0, even 100 seconds aren't over. Exactly the limit
// isn't over either.
bool IsOver(float seconds, float limit) { return limit > 0 && seconds > limit; }

// At the level of other news: the log leaves out finer ones.
template <class... T>
void Trace(const ConnectionSettings& settings, std::string_view text, const T&... arguments) {
  if (settings.logTracingEnabled) s_log.Information(text, arguments...);
}
void TraceWarning(const ConnectionSettings& settings, std::string_view text) {
  if (settings.logTracingEnabled) s_log.Warning(text);
}

}  // namespace

WebSocketClient::WebSocketClient(std::shared_ptr<Authenticator> authenticator,
                                 std::shared_ptr<MasterServerCaller> masterServer,
                                 std::shared_ptr<ServerSettings> settings)
    : RpcTransport(s_log, *settings, settings->ServerUrl().value_or("")),
      _authenticator(std::move(authenticator)),
      _masterServer(std::move(masterServer)),
      _socket(settings->ServerUrl().value_or(""), settings->CustomProxyUrl) {
  s_log.Information("Was initialized with host {0}", settings->ServerUrl().value_or(""));
}

void WebSocketClient::SetState(State state) {
  LogTransition(ToString(_state.load()), ToString(state));
  _state = state;
}

// Events come before the cooldown check, so answers and closings are handled even while Act
// pauses. A cooldown of 3 with frames of 0.5 seconds skips Act six times, and the seventh frame
// acts.
void WebSocketClient::Update(float seconds) {
  for (const auto& event : _socket.TakeEvents()) Handle(event);
  if (_cooldownTimer > 0)
    _cooldownTimer -= seconds;
  else
    Act(seconds);
}

void WebSocketClient::Act(float seconds) {
  switch (_state.load()) {
    case State::Closed: return Reconnect();
    case State::Opened:
      // Two logins at once would share _loginCall, so the repeated one waits here until the
      // earlier one has ended.
      if (_authenticating) return;
      Authenticate().Forget();
      // Authenticate has just set Connecting, but the socket is open already and no Opened event
      // will follow, so the state is moved on here.
      SetState(State::ConnectedAuthenticating);
      return WriteLogin();
    case State::Connecting:
      _connectionTimer += seconds;
      if (!IsOver(_connectionTimer, static_cast<float>(_settings.connectionTimeoutInSeconds))) return;
      _descriptionOfError = Format("Connection timed out. _connectionTimeoutInSeconds: {0} _connectionTimer: {1}",
                                   _settings.connectionTimeoutInSeconds, _connectionTimer);
      Trace(_settings, _descriptionOfError);
      return CloseSocket(Code::Timeout);
    case State::ConnectedAuthenticating: return WriteLogin();
    case State::ConnectedWaitingAuthenticationResult: return WaitForLogin(seconds);
    case State::ConnectedAuthenticated: return ExchangeCalls(seconds);
    case State::ConnectionFailed:
    case State::AuthenticationFailed: return Fail();
    case State::Close: return CloseSocket();
  }
}

void WebSocketClient::Reconnect() {
  // A line is made again only for a call that is pending or unanswered. _connecting and
  // _checkingStatus keep later frames from starting a second Connect while one is under way.
  if (_isReconnectDisabled || _connecting || _checkingStatus || (_pending.empty() && _waiting.empty())) return;
  if (_network.IsNetworkReachable()) Connect().Forget();  // without a network it would fail in every frame
}

void WebSocketClient::WriteLogin() {
  if (_requestClose) {
    // Fail replaces this state by Closed at once, so it shows up only in the log.
    SetState(State::AuthenticationFailed);
    Fail();
  } else if (_loginCall) {  // otherwise it is still being made
    Write(*_loginCall);
    _loginTimer = 0;
    SetState(State::ConnectedWaitingAuthenticationResult);
  }
}

void WebSocketClient::WaitForLogin(float seconds) {
  _loginTimer += seconds;
  if (_requestClose) {
    _descriptionOfError = Format("Connection close requested during {0}", _state.load());
    Trace(_settings, _descriptionOfError);
    CloseSocket();
  } else if (IsOver(_loginTimer, 2 * static_cast<float>(_settings.callTimeoutInSeconds))) {
    // The login gets twice the time of a call: with 10 seconds configured it fails once more than
    // 20 have passed, with 0 it waits without limit.
    Fail(Code::AuthenticationTimeout);
  }
}

void WebSocketClient::ExchangeCalls(float seconds) {
  if (!_network.IsNetworkReachable()) {
    _descriptionOfError = "Network is not reachable";
    SetState(State::ConnectionFailed);
    return Fail();
  }
  if (_requestClose) {
    _descriptionOfError = Format("Connection close requested during {0}", _state.load());
    Trace(_settings, _descriptionOfError);
    // Failing the calls first empties both lists, so CloseSocket sets no cooldown unless a handler
    // has sent something new.
    AbortCalls();
    return CloseSocket();
  }
  // Done before the new calls are written, so that a call starts at 0 and isn't charged with the
  // frame in which it goes out.
  for (auto& [sequence, waiting] : _waiting) waiting.seconds += seconds;
  if (!_pending.empty()) Trace(_settings, "Pending count: {0}", _pending.size());
  // The whole list is taken out first. What enters _pending from here on, also through
  // ResendWaitingCalls below, goes out in a later frame.
  for (const auto& call : std::exchange(_pending, {})) {
    if (call->IsDone()) continue;  // its caller gave up
    Trace(_settings, "Scheduling call {0} (sequence={1})", call->Method(), call->Sequence());
    Write(*call);
    _waiting[call->Sequence()] = {call};
  }
  ResendWaitingCalls(false);
}

// Connecting

bool WebSocketClient::IsAwaitingBackend() const {
  switch (_state.load()) {
    case State::Connecting:
    case State::ConnectedAuthenticating:
    case State::ConnectedWaitingAuthenticationResult: return true;
    case State::ConnectedAuthenticated: return !_waiting.empty();
    default: return _checkingStatus;
  }
}

Task<LoginResult> WebSocketClient::Connect() {
  if (!HasNetwork()) co_return LoginResult();
  _isReconnectDisabled = false;
  _checkingStatus = true;  // and stays so during a maintenance: only another Connect tries again
  const auto status = co_await _masterServer->GetStatus();
  if (status->mode == ServerStatus::Mode::Maintenance) {
    OnMaintenance.Raise(*status);
    co_return LoginResult::Failure(ServerException::Maintenance(status->maintenanceEnds));
  }
  _checkingStatus = false;
  // A line with a requested close or an incomplete configuration doesn't count as connected, but
  // it isn't Closed either, so it is turned away by the next check.
  if (IsAuthenticated() && _isLoginComplete && !_requestClose)
    co_return LoginResult::Failure(ServerException(Error(Code::AlreadyConnected)));
  // The login of a line that was closed may still be in the making, and would take the place of the next one.
  if (_state != State::Closed || _authenticating)
    co_return LoginResult::Failure(ServerException(Error(Code::TooManyConnectionRequests)));
  _connecting = true;
  // Runs up to its first wait at once and thereby sets Connecting. If the login has failed by
  // then, the state differs and no socket is opened.
  const auto login = Authenticate();
  if (_state == State::Connecting) {
    _socket.Connect();
    // A socket opened in advance may have had its Opened event ignored in state Closed, so no
    // event would move the state on.
    if (_socket.IsOpen()) SetState(State::ConnectedAuthenticating);
  }
  co_await login.Ended();
  // Cleared before Result is read, so that a failed login clears it too. Left set, it would block
  // Reconnect.
  _connecting = false;
  co_return login.Result();
}

// Opens the socket alone. The state stays Closed, so no login starts before Connect.
Task<> WebSocketClient::ConnectToSocketInAdvance() {
  if (!_network.IsNetworkReachable()) co_return;
  const auto status = co_await _masterServer->GetStatus();
  if (status->mode != ServerStatus::Mode::Maintenance) _socket.Connect();
}

Task<LoginResult> WebSocketClient::Authenticate() {
  SetState(State::Connecting);
  const int attempt = ++_attempts;
  _connectionTimer = 0;
  _requestClose = false;
  _isLoginComplete = false;
  _authenticating = true;
  const auto authentication = _authenticator->Authenticate(SharedOf(this));
  co_await authentication.Ended();
  _authenticating = false;
  if (const auto error = authentication.Error()) {
    if (!IsCausedByCancellation(error)) s_log.Error(error, "The login has failed");  // as it is when the client ends
    // Closed means that CloseSocket has already cleaned up. Otherwise AuthenticationFailed makes
    // Act call Fail, which closes the socket and starts the cooldown.
    if (_state != State::Closed) SetState(State::AuthenticationFailed);
    co_return LoginResult::Failure(ServerException(Error(Code::AuthenticationFailed, error)));
  }
  const auto login = authentication.Result();
  if (!login.response || login.response->result != Result::Success) {
    if (_state != State::Closed) SetState(State::AuthenticationFailed);
    // Waiting calls would have it tried again and again, though only another version will be let in.
    const auto result = login.response ? login.response->result : Result::Success;
    // A missing response stands as Success here, which only says that it is neither of these two
    // results, so reconnecting stays allowed.
    if (result == Result::UnsupportedVersion || result == Result::VersionDowngrade) _isReconnectDisabled = true;
    const auto& error = login.stats.Exception;
    if (error && error->ErrorType() == protomodel::rpc::RpcErrorType::Maintenance) {
      // Stays set as it does in Connect, so Reconnect keeps still after the line is closed, even
      // with calls waiting.
      _checkingStatus = true;
      OnMaintenance.Raise({ServerStatus::Mode::Maintenance, error->MaintenanceEnds()});
    }
    co_return login;
  }
  // Has to happen before the waiting calls are queued again, or those of the previous player would
  // go out under the new login.
  if (_authenticator->IsOtherPlayer()) AbortCalls();
  SetState(State::ConnectedAuthenticated);
  CallSafely([&] { OnLoginAccepted.Raise(); });
  ResendWaitingCalls(true);

  // It may wait for a call that only the next login sends again.
  const auto config = WithCancellation(_authenticator->CompleteConfig(login.response), _line.Token());
  // CloseSocket cancels the token, which ends this wait when the line is lost.
  co_await config.Ended();
  // Logged in isn't enough: if login 1 waits here while its line closes and login 2 succeeds, 1
  // differs from _attempts, and login 1 must neither close the new line nor report success.
  const bool isCurrent = IsAuthenticated() && attempt == _attempts;
  if (const auto error = config.Error()) {
    if (!IsCausedByCancellation(error))  // as it is when the client ends meanwhile
      s_log.Error(error, "The login's configuration can't be completed");
    if (isCurrent) Fail();
  }
  if (config.Error() || !isCurrent) co_return LoginResult::Failure(ServerException(Error(Code::Close, config.Error())));
  _isLoginComplete = true;
  CallSafely([&] { OnAuthenticationSuccess.Raise(login.response); });
  co_return login;
}

void WebSocketClient::BeginLogin(const std::shared_ptr<PendingCall>& login) {
  if (_state == State::Closed) return login->Fail(Error(Code::Close));  // while the login was being made
  Trace(_settings, "Enqueuing authentication call {0} (sequence={1})", login->Method(), login->Sequence());
  // Only kept here. WriteLogin sends it once the socket is open, and CloseSocket fails it if it is
  // still unanswered.
  _loginCall = login;
}

// Leaves a request that a later Update carries out. When logged in, that also aborts the calls,
// while Disconnect closes at once and leaves them in their lists.
void WebSocketClient::Close(bool disableReconnect) {
  _isReconnectDisabled = disableReconnect;
  _requestClose = true;
}

void WebSocketClient::Disconnect() {
  _isReconnectDisabled = true;
  CloseSocket();
}

// Pauses even when no call waits. A Connect made right afterwards has its login written only when
// the pause is over, since that is done by Act.
void WebSocketClient::Fail(Code code) {
  CloseSocket(code);
  SetUpCooldown();
}

void WebSocketClient::CloseSocket(Code code) {
  // Closed comes first, because Authenticate looks at the state when the failing login call
  // resumes it, and must not turn it into AuthenticationFailed.
  SetState(State::Closed);
  _requestClose = false;
  _socket.Close();
  if (!_pending.empty() || !_waiting.empty()) SetUpCooldown();
  // Taken out before it fails, so that code resumed by the failure can't find the ended call here.
  if (const auto login = std::exchange(_loginCall, nullptr)) login->Fail(Error(code));
  // A new source is in place before the old one is cancelled, so a login started in response gets
  // a token that is still valid.
  std::exchange(_line, {}).Cancel();
  OnDisconnect.Raise();
}

void WebSocketClient::SetUpCooldown() {
  // The random length spreads the return of clients that lost the server together.
  _cooldownTimer = static_cast<float>(Random::Between(2, 4));
  Trace(_settings, "Cooldown for {0} seconds", _cooldownTimer);
}

// Both texts keep their last value, so the context may stem from an earlier event than the code.
std::exception_ptr WebSocketClient::Error(Code code, std::exception_ptr inner) const {
  const auto context = Format("{0} Error:{1}", _descriptionOfError, _lastOnErrorMessage);
  return std::make_exception_ptr(ClientException(code, context, std::move(inner)));
}

// Messages

void WebSocketClient::Handle(const WebSocket::Event& event) {
  switch (event.kind) {
    case WebSocket::Event::Kind::Opened:
      s_log.Information("OnOpen (State={0})", _state.load());
      if (_state == State::Connecting) SetState(State::ConnectedAuthenticating);  // otherwise the login has failed
      break;
    case WebSocket::Event::Kind::Closed:
      _descriptionOfError = Format("OnClose: state={0} {1}", _state.load(), event.text);
      s_log.Information(_descriptionOfError);
      // Only the state changes here; Act does the closing, in the same Update if no cooldown runs.
      // A line lost before the login was accepted ends in Fail and pauses in any case, one lost
      // later pauses only when calls wait.
      if (_state == State::Connecting)
        SetState(State::ConnectionFailed);
      else if (_state == State::ConnectedAuthenticating || _state == State::ConnectedWaitingAuthenticationResult)
        SetState(State::AuthenticationFailed);
      else
        SetState(State::Close);
      break;
    case WebSocket::Event::Kind::UnexpectedMessage:
      _lastOnErrorMessage = "Unexpected WebSocket frame received";
      s_log.Error(_lastOnErrorMessage);
      break;
    // Caught for each message, so that an unreadable one doesn't keep the events after it from
    // being handled.
    case WebSocket::Event::Kind::Message: try { Receive(event.text);
      } catch (const std::exception&) {
        s_log.Error(std::current_exception(), "An exception occurred during ReceiveMessage");
      }
      break;
  }
}

void WebSocketClient::Receive(const std::string& message) {
  const auto frame = FromWebMessage(message);
  if (!frame) return TraceWarning(_settings, "ReceiveFrame(): unknown frame");
  if (frame->type == FrameType::Event) {
    Trace(_settings, "ReceiveFrame: flags = {0}, length = {1} bytes", frame->type, message.size());
    return _events.Handle(frame->method, "", frame->payload->value);
  }
  Trace(_settings, "ReceiveFrame: flags = {0}, sequence = {1}, length = {2} bytes", frame->type, frame->sequence,
        message.size());
  if (frame->method == RpcMethod::Ping) return;
  Trace(_settings, "ReceiveFrame: RPC method = {0}, success = {1}", frame->method, frame->type != FrameType::Error);
  // The login is matched by method alone, not by sequence. The exchange empties _loginCall before
  // the answer resumes anyone, and its temporary keeps the call alive until ReceiveAnswer returns.
  if (_loginCall && (frame->method == RpcMethod::SignIn || frame->method == RpcMethod::SignUp))
    return ReceiveAnswer(*std::exchange(_loginCall, nullptr), *frame, message.size());
  // Number and method must both fit. If call 7 was sent twice and is answered twice, the first
  // answer takes it out and the second is only reported.
  const auto found = _waiting.find(frame->sequence);
  if (found != _waiting.end() && found->second.call->Method() == frame->method) {
    const auto call = _waiting.extract(found).mapped().call;
    ReceiveAnswer(*call, *frame, message.size());
  } else {
    TraceWarning(_settings, "ReceiveFrame: unexpected RPC response");
  }
}

void WebSocketClient::ReceiveAnswer(PendingCall& call, const Frame& frame, std::size_t size) {
  const auto& body = frame.payload->value;
  // Comes before reading, so that refused and unreadable answers are marked too.
  call.MarkAnswered(size);
  std::shared_ptr<void> response;
  try {
    if (frame.type == FrameType::Error) return call.Refuse(protomodel::Parse<RpcError>(body));
    response = call.Read(body);
  } catch (const FormatException& failure) {
    s_log.Information("Failed to read {0} [{1}]:\n{2}\n", call.ResponseType(), call.Method(), failure.what());
    const ClientException error(Code::ReceiveFailed, "", std::current_exception());
    return call.Fail(std::make_exception_ptr(error));
  }
  // Outside the try block, so that a FormatException from whatever the answer sets off isn't taken
  // for an unreadable answer.
  call.Answer(response);
}

void WebSocketClient::Write(PendingCall& call) {
  Frame frame;
  frame.payload = call.Message();
  frame.method = call.Method();
  frame.sequence = call.Sequence();
  auto message = ToWebMessage(frame);
  // The size has to be read before the message is moved into Send.
  call.MarkWritten(message.size());
  _socket.Send(std::move(message));
}

// Sends the calls again whose answer hasn't come in time, or all calls after a new connection was made.
void WebSocketClient::ResendWaitingCalls(bool all) {
  std::vector<std::shared_ptr<PendingCall>> repeated;
  std::vector<std::shared_ptr<PendingCall>> lost;
  for (auto i = _waiting.begin(); i != _waiting.end();) {
    const auto& [call, seconds] = i->second;
    // A negative time-out takes the configured one: -1 with 10 configured is over after more than
    // 10 seconds. With 0 a call is never overdue and is sent again only after a login.
    const float timeout = call->Timeout() < 0 ? static_cast<float>(_settings.callTimeoutInSeconds) : call->Timeout();
    if (!all && !IsOver(seconds, timeout)) {
      ++i;
      continue;
    }
    const bool isLost = call->WasRepeatedOften();
    if (!all && !isLost) s_log.Warning("Server \"<color=red>{0}</color>\" call timed out. Retrying...", call->Method());
    if (!isLost)
      Trace(_settings, "Retrying waiting call {0} (sequence={1}, retry={2})", call->Method(), call->Sequence(),
            call->Repetitions());
    (isLost ? lost : repeated).push_back(call);
    // Ends the references call and seconds, so the call is copied into its list before.
    i = _waiting.erase(i);
  }
  // The map yields them by sequence: with 3 and 5 repeated and 8 pending, the list becomes 3, 5,
  // 8.
  _pending.insert(_pending.begin(), repeated.begin(), repeated.end());  // they were made first
  // Comes last, because a caller that is told may send again, and by now neither list is being
  // walked.
  for (const auto& call : lost) call->Fail(Error(Code::Timeout));
}

// Handlers of the failures may send again, so the lists are settled first.
void WebSocketClient::AbortCalls() {
  const auto error = Error(Code::Close);
  const auto waiting = std::exchange(_waiting, {});
  const auto pending = std::exchange(_pending, {});
  if (!waiting.empty()) Trace(_settings, "Aborting {0} waiting calls (for response)", waiting.size());
  if (!pending.empty()) Trace(_settings, "Aborting {0} scheduled calls (to sent)", pending.size());
  for (const auto& [sequence, one] : waiting) one.call->Fail(error);
  for (const auto& call : pending) call->Fail(error);
}

Task<RpcResult<void>> WebSocketClient::Finish(std::shared_ptr<PendingCall> call) {
  // A failed call arrives here as a result too, with the exception in its stats, so
  // OnRequestFinished reports failures as well.
  auto result = co_await call->Result();
  if (const auto& exception = result.stats.Exception; exception && exception->Inner())
    s_log.Warning("Server(client side issue) \"<color=red>{0}</color>\" call failed: {1}", call->Method(),
                  exception->Inner());
  OnRequestFinished.Raise(result.stats);
  co_return result;
}

void WebSocketClient::Ping() {
  if (IsAuthenticated()) _socket.Ping();
}

}  // namespace game
