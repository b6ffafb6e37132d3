// The backend over a websocket: for networks that let nothing else through.
#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <string>

#include "net/auth/authenticator.h"
#include "net/transport/master_server_caller.h"
#include "net/transport/rpc_transport.h"
#include "net/websocket/frame_codec.h"
#include "net/websocket/web_socket.h"

namespace game {

// Connects when Connect asks for it, and by itself while calls wait. A call without an answer is sent again, under its
// number, after its time-out and after each login, as often as its options allow.
class WebSocketClient final : public RpcTransport {
 public:
  WebSocketClient(std::shared_ptr<Authenticator> authenticator, std::shared_ptr<MasterServerCaller> masterServer,
                  std::shared_ptr<ServerSettings> settings);

  bool IsAuthenticated() const override { return _state == State::ConnectedAuthenticated; }
  bool IsAwaitingBackend() const override;
  Task<LoginResult> Connect() override;
  Task<> ConnectToSocketInAdvance() override;
  void Close(bool disableReconnect) override;
  void Disconnect() override;
  void ResetAuth() override { SetState(State::Opened); }
  void Update(float seconds) override;
  void Ping() override;

 private:
  enum class State : std::uint8_t {
    Closed,
    Opened,  // the login is to be repeated
    Connecting,
    ConnectedAuthenticating,               // the login is to be written
    ConnectedWaitingAuthenticationResult,  // and has been
    ConnectedAuthenticated,
    ConnectionFailed,
    AuthenticationFailed,
    Close
  };
  struct WaitingCall {
    std::shared_ptr<PendingCall> call;
    float seconds = 0;  // since it was written, while logged in
  };

  void SetState(State state);
  void Act(float seconds);
  void Reconnect();
  void WriteLogin();
  void WaitForLogin(float seconds);
  void ExchangeCalls(float seconds);

  Task<LoginResult> Authenticate();
  std::exception_ptr Error(ClientException::Code code, std::exception_ptr inner = nullptr) const;

  void CloseSocket(ClientException::Code code = ClientException::Code::Close);  // of a login under way
  void Fail(ClientException::Code code = ClientException::Code::Close);
  void SetUpCooldown();

  void Handle(const WebSocket::Event& event);
  void Receive(const std::string& message);
  void ReceiveAnswer(PendingCall& call, const protomodel::grpc::Frame& frame, std::size_t size);
  void Write(PendingCall& call);
  void ResendWaitingCalls(bool all);
  void AbortCalls();
  void BeginLogin(const std::shared_ptr<PendingCall>& login) override;
  Task<RpcResult<void>> Finish(std::shared_ptr<PendingCall> call) override;

  const std::shared_ptr<Authenticator> _authenticator;
  const std::shared_ptr<MasterServerCaller> _masterServer;
  WebSocket _socket;

  std::atomic<State> _state = State::Closed;
  float _connectionTimer = 0;
  float _cooldownTimer = 0;
  bool _isReconnectDisabled = false;
  bool _requestClose = false;
  bool _checkingStatus = false;
  bool _connecting = false;
  bool _authenticating = false;
  bool _isLoginComplete = false;  // its configuration too
  CancellationTokenSource _line;  // cancelled when it is closed
  int _attempts = 0;
  std::string _descriptionOfError;  // what was found wrong last
  std::string _lastOnErrorMessage;  // and by the socket

  std::shared_ptr<PendingCall> _loginCall;
  float _loginTimer = 0;
  std::map<int, WaitingCall> _waiting;  // written, by sequence
};

}  // namespace game
