// The backend over gRPC: one duplex stream of frames.
#pragma once

#include <atomic>
#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/auth/authenticator.h"
#include "net/grpc/grpc_stream.h"
#include "net/transport/master_server_caller.h"
#include "net/transport/rpc_transport.h"
#include "platform/core/cancellation.h"

namespace game {

// From the first Connect on it keeps itself connected: it checks the backend's status, opens the stream, logs in, and
// begins again two seconds after a failure. After a maintenance and after a refusal of its version it waits for the
// next Connect. Calls wait for a login as long as it takes.
class GrpcClient final : public RpcTransport {
 public:
  GrpcClient(std::shared_ptr<Authenticator> authenticator, std::shared_ptr<MasterServerCaller> masterServer,
             std::shared_ptr<ServerSettings> settings);

  bool IsAuthenticated() const override { return _state == ClientState::Ready; }
  bool IsAwaitingBackend() const override;
  Task<LoginResult> Connect() override;
  Task<> ConnectToSocketInAdvance() override { return CompletedTask(); }
  void Close(bool disableReconnect) override;
  void Disconnect() override;
  void ResetAuth() override {}
  void Update(float) override {}
  void Ping() override;

 private:
  enum class ClientState : std::uint8_t {
    Closed,
    StatusCheck,
    Connecting,
    Authenticating,
    Ready,
    ConnectionFailed,
    AuthenticationFailed,
    Cooldown,
    WaitingReconnect
  };

  // The machine. Each state says which one follows.
  Task<> Run();
  Task<ClientState> PassState();
  void Enter(ClientState state);
  Task<ClientState> CheckStatus();
  Task<ClientState> LogIn();
  ClientState GiveWayToMaintenance(const ServerStatus& status);
  ClientState EndConnection(bool isDeclined);
  Task<> CompleteLogin(CancellationToken connection);
  void AnswerConnect(const LoginResult& login);

  // The stream
  Task<> ExchangeFrames(CancellationToken connection);
  void Receive(const CallFrame& frame);
  std::shared_ptr<PendingCall> TakeCall(const CallFrame& answer);
  void ReceiveAnswer(PendingCall& call, const CallFrame& frame);
  void Write(const std::vector<std::shared_ptr<PendingCall>>& calls);
  void EndOverdueCalls();
  void AbortWaitingCalls();
  void BreakConnection(ClientException::Code code, const std::string& details, const std::string& cause);
  void BeginLogin(const std::shared_ptr<PendingCall>& login) override;
  Task<RpcResult<void>> Finish(std::shared_ptr<PendingCall> call) override;
  Task<> SendPing();

  struct WaitingCall {
    std::shared_ptr<PendingCall> call;
    std::chrono::nanoseconds deadline;
  };

  const std::shared_ptr<Authenticator> _authenticator;
  const std::shared_ptr<MasterServerCaller> _masterServer;
  GrpcChannel _channel;

  std::atomic<ClientState> _state = ClientState::Closed;
  bool _isRunning = false;
  bool _isEnabled = false;
  bool _isReconnectDisabled = false;
  std::optional<TaskCompletionSource<LoginResult>> _connect;  // what Connect waits for
  LoginResult _login;
  bool _isLoginComplete = false;  // its configuration too

  CancellationTokenSource _connection;  // cancelled when it is given up or breaks
  std::unique_ptr<GrpcStream> _stream;
  Task<> _exchange;               // with the stream
  std::exception_ptr _lastError;  // why the connection has ended

  std::shared_ptr<PendingCall> _loginCall;
  std::map<int, WaitingCall> _waiting;  // written, by sequence
  std::chrono::nanoseconds _nextDeadline = std::chrono::nanoseconds::max();
};

}  // namespace game
