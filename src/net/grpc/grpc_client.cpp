/*
 * Keeps a logged-in stream to the backend and carries calls over it. Connect starts Run, a loop
 * that does the current state's work in PassState and enters the state that this returns: from the
 * status check through the login to Ready, and after a failure through a cooldown back to the
 * start. Beside it ExchangeFrames works once a frame while the connection lives, moving calls from
 * _pending to the stream and keeping them in _waiting until they are answered or overdue.
 * Cancelling _connection ends both the stream and the Ready state.
 */
#include "net/grpc/grpc_client.h"

#include <algorithm>
#include <set>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::grpc::FrameType;
using protomodel::rpc::PingMessage;
using protomodel::rpc::RpcError;
using Code = ClientException::Code;
using Result = LoginResponse::LoginResult;

// The pause after each ended connection, without which a backend that is down would be asked again
// at once.
constexpr auto kCooldownDuration = 2s;

const LoggerOf<GrpcClient> s_log;

// Cuts a type URL after its last slash: "a/b.C" gives "b.C". Without a slash rfind returns npos,
// npos + 1 is 0, and the whole text is kept. The result points into the message, which must
// outlive it.
std::string_view TypeOf(const protomodel::Any& message) {
  const std::string_view url = message.type_url;
  return url.substr(url.rfind('/') + 1);
}

}  // namespace

// Nothing is opened yet; that waits for Connect. settings isn't moved from, because the base and
// the channel both read it.
GrpcClient::GrpcClient(std::shared_ptr<Authenticator> authenticator, std::shared_ptr<MasterServerCaller> masterServer,
                       std::shared_ptr<ServerSettings> settings)
    : RpcTransport(s_log, *settings, settings->ServerGrpcUrl().value_or("")),
      _authenticator(std::move(authenticator)),
      _masterServer(std::move(masterServer)),
      _channel(settings->ServerGrpcUrl().value_or("")) {}

// Callers who come while a login is under way share one task. A login that is complete on a live
// connection is answered from _login.
Task<LoginResult> GrpcClient::Connect() {
  if (IsAuthenticated() && _isLoginComplete && !_connection.IsCancelled()) return FromResult(_login);
  s_log.Information("Connecting to server...");
  if (!_connect) _connect.emplace();
  // Taken before Run starts, since whoever settles _connect also empties it.
  const auto answer = _connect->Task();
  _isEnabled = true;
  _isReconnectDisabled = false;
  if (!_isRunning) Run().Forget();
  return answer;
}

// In Ready the client still waits while the configuration is incomplete or a written call has no
// answer. Calls in _pending don't count, nor does a cooldown.
bool GrpcClient::IsAwaitingBackend() const {
  switch (_state.load()) {
    case ClientState::StatusCheck:
    case ClientState::Connecting:
    case ClientState::Authenticating: return true;
    case ClientState::Ready: return !_isLoginComplete || !_waiting.empty();
    default: return false;
  }
}

// Doesn't change the state itself: the machine sees the cancelled connection. The flag is stored
// even when no connection is live, and decides whether a cooldown leads to WaitingReconnect or to
// a new attempt.
void GrpcClient::Close(bool disableReconnect) {
  _isReconnectDisabled = disableReconnect;
  if (auto connect = std::exchange(_connect, std::nullopt)) connect->TrySetCancelled();
  if (_connection.IsCancelled()) return;
  s_log.Information("The connection is closed");
  // Set before the cancellation, because AbortWaitingCalls fails the lost calls with it.
  _lastError = std::make_exception_ptr(ClientException(Code::Close, "The connection was closed"));
  _connection.Cancel();
}

void GrpcClient::Disconnect() {
  // Ends the loop in Run, while Close alone only leaves it waiting for the next Connect.
  _isEnabled = false;
  Close(true);
}

// Emptied before it is settled, so a continuation that calls Connect gets a new task. Does nothing
// when nobody waits.
void GrpcClient::AnswerConnect(const LoginResult& login) {
  if (auto connect = std::exchange(_connect, std::nullopt)) connect->TrySetResult(login);
}

// The machine

Task<> GrpcClient::Run() {
  _isRunning = true;
  while (_isEnabled) {
    const auto pass = PassState();
    // Waits for the end without raising the error, which is then looked at below.
    co_await pass.Ended();
    if (const auto error = pass.Error()) {
      co_await NextFrame();  // raises an error itself when the program ends
      s_log.Error(error, "The connection failed in state {0}", _state.load());
      // An error in ConnectionFailed itself leads on to Cooldown; entering the same state again
      // would repeat it without a pause.
      Enter(_state == ClientState::ConnectionFailed ? ClientState::Cooldown : ClientState::ConnectionFailed);
    } else {
      Enter(pass.Result());
    }
  }
  // Closed is entered before another Run may start, so that one begins with a fresh connection.
  Enter(ClientState::Closed);
  _isRunning = false;
}

void GrpcClient::Enter(ClientState state) {
  if (state != _state) LogTransition(ToString(_state.load()), ToString(state));
  _state = state;
}

Task<GrpcClient::ClientState> GrpcClient::PassState() {
  switch (_state.load()) {
    case ClientState::Closed:
      // Otherwise the old exchange could cancel the new stream when it settles its calls.
      if (_exchange) co_await _exchange.Ended();  // the last connection's calls are settled
      if (!HasNetwork()) co_await WaitUntil([this] { return _network.IsNetworkReachable() || !_isEnabled; });
      // A cancelled source stays cancelled, so each attempt needs its own.
      _connection = CancellationTokenSource();
      co_return ClientState::StatusCheck;
    case ClientState::StatusCheck: co_return co_await CheckStatus();
    case ClientState::Connecting:
      // Close may have come during the status check, before there was a stream to end.
      if (_connection.IsCancelled()) co_return ClientState::ConnectionFailed;
      _stream = _channel.Open("/protomodel.grpc.FrameService/Do");
      _exchange = ExchangeFrames(_connection.Token());
      co_return ClientState::Authenticating;
    case ClientState::Authenticating: co_return co_await LogIn();
    case ClientState::Ready:
      _isLoginComplete = false;
      // Not awaited, so that calls go out in Ready meanwhile and a break is noticed at once.
      CompleteLogin(_connection.Token()).Forget();
      co_await WaitUntil([this] { return _connection.IsCancelled(); });
      co_return ClientState::ConnectionFailed;
    case ClientState::ConnectionFailed: co_return EndConnection(false);
    case ClientState::AuthenticationFailed: co_return EndConnection(true);
    case ClientState::Cooldown:
      co_await Delay(kCooldownDuration);
      co_return _isReconnectDisabled ? ClientState::WaitingReconnect : ClientState::Closed;
    case ClientState::WaitingReconnect:
      // Connect clears the flag; Disconnect ends the wait through _isEnabled.
      co_await WaitUntil([this] { return !_isReconnectDisabled || !_isEnabled; });
      co_return ClientState::Closed;
  }
  co_return ClientState::Closed;
}

Task<GrpcClient::ClientState> GrpcClient::CheckStatus() {
  const auto status = co_await _masterServer->GetStatus();
  co_return status->mode == ServerStatus::Mode::Maintenance ? GiveWayToMaintenance(*status) : ClientState::Connecting;
}

// Nothing is tried until the next Connect.
GrpcClient::ClientState GrpcClient::GiveWayToMaintenance(const ServerStatus& status) {
  // Cleared first, so a handler below that calls Connect can set it again, and Run then goes on
  // from Closed.
  _isEnabled = false;
  if (!_connection.IsCancelled()) BreakConnection(Code::Close, "The backend is in maintenance", "");
  AnswerConnect(LoginResult::Failure(ServerException::Maintenance(status.maintenanceEnds)));
  OnMaintenance.Raise(status);
  return ClientState::Closed;
}

Task<GrpcClient::ClientState> GrpcClient::LogIn() {
  _login = co_await _authenticator->Authenticate(SharedOf(this));
  // The calls of the earlier player mustn't go out under the new login. The list is emptied before
  // they fail, since their handlers may send.
  if (_authenticator->IsOtherPlayer())
    for (const auto& call : std::exchange(_pending, {}))
      call->Fail(std::make_exception_ptr(ClientException(Code::Close, "Another player has logged in")));
  const auto& error = _login.stats.Exception;
  if (error && error->ErrorType() == protomodel::rpc::RpcErrorType::Maintenance)
    co_return GiveWayToMaintenance({ServerStatus::Mode::Maintenance, error->MaintenanceEnds()});
  // Without a response the attempt is simply repeated later, and Connect's task stays open. A
  // response that declines the login goes to AuthenticationFailed, which answers Connect.
  if (!_login.response || _connection.IsCancelled()) co_return ClientState::ConnectionFailed;
  if (_login.response->result != Result::Success) co_return ClientState::AuthenticationFailed;
  // Raised before Ready, so before ExchangeFrames writes the pending calls.
  CallSafely([&] { OnLoginAccepted.Raise(); });
  co_return ClientState::Ready;
}

// A connection that is already broken keeps its first error. AuthenticationFailed follows only a
// login with a response, so that may be read here.
GrpcClient::ClientState GrpcClient::EndConnection(bool isDeclined) {
  if (!_connection.IsCancelled()) BreakConnection(Code::Close, "The login has failed", "");
  if (isDeclined) {
    const auto result = _login.response->result;
    // Another attempt with the same version would fare no better, so the loop ends. Other refusals
    // are tried again after the cooldown.
    if (result == Result::UnsupportedVersion || result == Result::VersionDowngrade) _isEnabled = false;
    AnswerConnect(_login);
  }
  OnDisconnect.Raise();
  return ClientState::Cooldown;
}

// Calls are sent meanwhile: completing the configuration may need some.
Task<> GrpcClient::CompleteLogin(CancellationToken connection) {
  // A copy, since a later login may overwrite _login during the wait.
  const auto login = _login;
  const auto config = _authenticator->CompleteConfig(login.response);
  co_await config.Ended();
  // The token is this connection's own, so a late result can't mark a newer login complete.
  if (connection.IsCancelled()) co_return;
  if (const auto error = config.Error()) {
    if (!IsCausedByCancellation(error))  // as it is when the client ends meanwhile
      s_log.Error(error, "The login's configuration can't be completed");
    // The cancelled connection takes Ready to ConnectionFailed, and the login is tried again.
    BreakConnection(Code::Close, "There is no configuration", MessageOf(error));
    co_return;
  }
  // Set before the event, so its handlers find the login complete. Connect's callers are answered
  // after them.
  _isLoginComplete = true;
  CallSafely([&] { OnAuthenticationSuccess.Raise(login.response); });
  AnswerConnect(login);
}

// The stream

Task<> GrpcClient::ExchangeFrames(CancellationToken connection) {
  while (!connection.IsCancelled()) {
    const auto progress = _stream->TakeProgress();
    // Received frames come first: an answer that arrives together with the end of the stream, or
    // just at its deadline, still counts.
    for (const auto& frame : progress.received) Receive(frame);
    EndOverdueCalls();
    if (progress.hasEnded && !connection.IsCancelled())
      BreakConnection(Code::ReceiveFailed, "Read job cancelled", progress.reason);
    // Handlers above may have closed the connection. Before Ready calls stay in _pending; the
    // login doesn't pass through it.
    if (_state == ClientState::Ready && !connection.IsCancelled()) {
      std::ranges::sort(_pending, {}, &PendingCall::Sequence);  // repeated ones were made first
      Write(std::exchange(_pending, {}));
    }
    co_await NextFrame();
  }
  AbortWaitingCalls();
}

void GrpcClient::Receive(const CallFrame& frame) {
  const auto& payload = frame.payload.OrEmpty();
  if (_settings.logTracingEnabled)
    s_log.Information("Received: type = {0}, method = {1}, sequence = {2}, length = {3}", frame.type, frame.method,
                      frame.sequence, payload.value.size());
  // An error in one frame is logged here, so the frames after it are still handled.
  try {
    if (frame.type == FrameType::Event) {
      _events.Handle(frame.method, TypeOf(payload), payload.value);
    } else if (const auto call = TakeCall(frame)) {
      ReceiveAnswer(*call, frame);
    } else if (_settings.logTracingEnabled) {
      s_log.Warning("ReceiveFrame: unexpected RPC response");
    }
  } catch (const std::exception&) {
    s_log.Error(std::current_exception(), "An exception occurred during ReceiveMessage");
  }
}

// The call that the frame answers. While a login is under way, that is the login.
std::shared_ptr<PendingCall> GrpcClient::TakeCall(const CallFrame& answer) {
  // The first frame that isn't an event answers the login, whatever its sequence and method: with
  // a login of sequence 7, an answer of sequence 0 still finds 7. Otherwise both must match, or
  // the call goes on waiting.
  const auto login = std::exchange(_loginCall, nullptr);
  const auto found = _waiting.find(login ? login->Sequence() : answer.sequence);
  if (found == _waiting.end() || (!login && found->second.call->Method() != answer.method)) return nullptr;
  // Taken out of _waiting, so a second answer to the same call finds nothing.
  return _waiting.extract(found).mapped().call;
}

void GrpcClient::ReceiveAnswer(PendingCall& call, const CallFrame& frame) {
  const auto& payload = frame.payload.OrEmpty();
  call.MarkAnswered(payload.value.size());
  const auto type = frame.type == FrameType::Error ? RpcError::kType.name : call.ResponseType();
  std::shared_ptr<void> response;
  try {
    // Handled below like an unreadable message: the call is answered with a null response and
    // doesn't stay open.
    if (TypeOf(payload) != type) throw FormatException(Format("The answer is a {0}", TypeOf(payload)));
    if (frame.type == FrameType::Error) return call.Refuse(protomodel::Parse<RpcError>(payload.value));
    response = call.Read(payload.value);
  } catch (const FormatException& error) {
    s_log.Information("Failed to unpack {0} [{1}]: {2}", type, call.Method(), error.Message());
  }
  call.Answer(response);
}

void GrpcClient::Write(const std::vector<std::shared_ptr<PendingCall>>& calls) {
  std::vector<CallFrame> frames;
  for (const auto& call : calls) {
    if (call->IsDone()) continue;  // its caller gave up
    auto& frame = frames.emplace_back();
    frame.payload = call->Message();
    frame.method = call->Method();
    frame.sequence = call->Sequence();
    call->MarkWritten(call->Message()->value.size());

    // The call's own timeout wins over the setting. With 0 and a setting of 10 the deadline is 10
    // seconds from now; when neither is above 0, the call waits without one.
    const float seconds = call->Timeout() > 0 ? call->Timeout() : static_cast<float>(_settings.callTimeoutInSeconds);
    auto deadline = std::chrono::nanoseconds::max();
    if (seconds > 0)
      deadline = GameTime::SinceStart() +
                 std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::duration<double>(seconds));
    _nextDeadline = std::min(_nextDeadline, deadline);
    // Sequences mostly rise, so the end is a good hint; a wrong one costs time but not the order.
    _waiting.emplace_hint(_waiting.end(), call->Sequence(), WaitingCall{call, deadline});
  }
  if (!frames.empty()) _stream->Write(std::move(frames));
}

void GrpcClient::EndOverdueCalls() {
  const auto now = GameTime::SinceStart();
  // Spares the walk through _waiting in most frames. _nextDeadline may be too early after an
  // answer, which costs one walk, but never too late.
  if (now < _nextDeadline) return;
  _nextDeadline = std::chrono::nanoseconds::max();
  // Gathered first, since handlers of a failure may change _waiting during the walk.
  std::vector<std::shared_ptr<PendingCall>> overdue;
  for (auto i = _waiting.begin(); i != _waiting.end();) {
    if (i->second.deadline <= now) {
      overdue.push_back(i->second.call);
      i = _waiting.erase(i);
    } else {
      // With 25, 40 and 55 waiting at time 30, the first is overdue and 40 becomes the next
      // deadline.
      _nextDeadline = std::min(_nextDeadline, i++->second.deadline);
    }
  }
  for (const auto& call : overdue) {
    if (call->IsRepeatable()) {
      s_log.Warning("Server \"<color=red>{0}</color>\" call timed out. Retrying...", call->Method());
      // Keeps its sequence and goes out with the next write in Ready.
      _pending.push_back(call);
      continue;
    }
    // Otherwise the next answer would be looked up under the login's sequence.
    if (call == _loginCall) _loginCall = nullptr;
    call->Fail(std::make_exception_ptr(ClientException(Code::Timeout, "No answer")));
    // A network may fall silent without a word.
    if (call->Method() == RpcMethod::Ping) BreakConnection(Code::ReceiveFailed, "Read job cancelled", "No answer");
  }
}

// Leaves the state to Run. The error must be stored before the cancellation, and has an inner one
// only when a cause is given.
void GrpcClient::BreakConnection(Code code, const std::string& details, const std::string& cause) {
  const auto inner = cause.empty() ? nullptr : std::make_exception_ptr(Exception(cause));
  _lastError = std::make_exception_ptr(ClientException(code, details, inner));
  s_log.Warning("{0}", _lastError);
  _connection.Cancel();
}

// What never left the client, and what may be repeated, is written after the next login. Handlers of the failures may
// send or close again, so the lists are settled first.
void GrpcClient::AbortWaitingCalls() {
  std::set<int> unsent;
  // Clearing _stream also makes BeginLogin refuse until a new one is open.
  for (const auto& frame : std::exchange(_stream, nullptr)->Cancel()) unsent.insert(frame.sequence);
  std::vector<std::shared_ptr<PendingCall>> kept;
  std::vector<std::shared_ptr<PendingCall>> lost;
  for (const auto& [sequence, one] : std::exchange(_waiting, {})) {
    // If 4 was sent, 5 wasn't and 6 is repeatable, then 5 and 6 are kept and 4 fails. The login is
    // always lost, since the next connection makes its own.
    const bool isKept = one.call != _loginCall && (unsent.contains(sequence) || one.call->IsRepeatable());
    (isKept ? kept : lost).push_back(one.call);
  }
  _pending.insert(_pending.begin(), kept.begin(), kept.end());  // they were made first
  _nextDeadline = std::chrono::nanoseconds::max();
  _loginCall = nullptr;
  for (const auto& call : lost) call->Fail(_lastError);
}

// Calls

Task<RpcResult<void>> GrpcClient::Finish(std::shared_ptr<PendingCall> call) {
  // Waits through all repetitions, since a kept call is the same object.
  auto result = co_await call->Result();
  const auto failure = result.stats.Exception ? result.stats.Exception->Inner() : nullptr;
  if (failure) {
    s_log.Warning("Server \"<color=red>{0}</color>\" call failed: {1}", call->Method(), failure);
    if (call->Method() == RpcMethod::Ping) s_log.Warning("Ping sequence: {0}", call->Sequence());
  }
  // Cancelled calls aren't reported as finished.
  if (!IsCancellation(failure)) OnRequestFinished.Raise(result.stats);
  co_return result;
}

// Writes past _pending, which is held back until Ready. _loginCall is set first, so the answer is
// recognized by it.
void GrpcClient::BeginLogin(const std::shared_ptr<PendingCall>& login) {
  if (_stream && !_connection.IsCancelled()) {
    _loginCall = login;
    Write({login});
  } else {
    login->Fail(std::make_exception_ptr(
        ClientException(Code::SendFailed, Format("Failed to send frame [{0}]", login->Method()), _lastError)));
  }
}

void GrpcClient::Ping() {
  // The weak pointer keeps a posted ping from prolonging the client's life, and the login is
  // checked when the ping runs, not when it is asked for.
  PostToMainThread([weak = std::weak_ptr(SharedOf(this))] {
    const auto self = weak.lock();
    if (self && self->IsAuthenticated()) self->SendPing().Forget();
  });
}

Task<> GrpcClient::SendPing() {
  PingMessage message;
  // A count of the client's own, not a time of the clock.
  message.timestamp = _sequence;
  const auto result =
      co_await Send({RpcMethod::Ping, protomodel::Any::Pack(message), MessageReader::Of<PingMessage>()});
  if (result.stats.Exception) OnPingFailed.Raise(*result.stats.Exception);
}

}  // namespace game
