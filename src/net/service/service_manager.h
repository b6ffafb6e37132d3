// The one object through which the client reaches its backend.
//
//   const auto answer = co_await _services->Send<SetNationResponse>(RpcMethod::SetNation, request);
//   if (answer) ... // null when the call failed
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <thread>
#include <utility>

#include "net/auth/authenticator.h"
#include "net/settings/server_settings.h"
#include "net/transport/rpc_client.h"

namespace game {

class ServiceManager final : public Implements<IDisposable> {
 public:
  ServiceManager(std::shared_ptr<IRpcClient> client, std::shared_ptr<Authenticator> authenticator,
                 std::shared_ptr<ServerSettings> settings);
  ~ServiceManager() override;

  // Logins
  Event<> OnLoginAccepted;  // Of every login, reconnections included. Later answers are newer than it.
  Event<std::shared_ptr<LoginResponse>> OnAuthenticatedSuccess;    // the same, with a complete configuration
  Event<std::shared_ptr<LoginResponse>> OnAuthenticationDeclined;  // of a sign-in
  Event<std::shared_ptr<LoginResponse>> OnRegisterDeclined;        // of a sign-up
  Event<const ServerException&> OnAuthenticatedFail;               // no answer
  Event<const ClientException&> OnConnectionFail;                  // no answer, for want of a connection
  // Calls
  Event<const RpcStats&> OnRequestFinished;
  Event<protomodel::rpc::RpcErrorType> OnErrorReceived;
  // The connection
  Event<std::int64_t> OnServerMaintenance;  // when it ends, in Unix milliseconds
  Event<> OnDisconnected;                   // once after each login

  bool IsAuthenticated() const { return _authenticated; }  // the last login succeeded
  bool IsDisconnected() const { return _isDisconnected; }
  const std::shared_ptr<Authenticator>& GetAuthenticator() const { return _authenticator; }

  // Opens the connection early, where that is possible without a login.
  Task<> ConnectToSocketInAdvance() { return _client->ConnectToSocketInAdvance(); }

  struct ConnectOutcome {
    bool isConnected;  // also when the client's version was declined: the response says so
    std::shared_ptr<LoginResponse> response;
    RpcStats stats;
  };
  Task<ConnectOutcome> ConnectImmediate();

  // The transport connects again by itself, unless that is forbidden until the next ConnectImmediate.
  void Disconnect(bool disableReconnect = false) { _client->Close(disableReconnect); }

  // One attempt. Null when the call failed, which has been logged and raised as an event.
  template <protomodel::IsMessage Response, protomodel::IsMessage Request>
  Task<std::shared_ptr<Response>> Send(RpcMethod method, const Request& request, CallOptions options = {}) {
    return SendWithRetry<Response>(method, request, 0, std::move(options));
  }

  // Sends the same request, with the same key, up to `retries` times more while there is no response. When the player
  // has signed in elsewhere, only what is sent kUntilAnswered waits for his return.
  template <protomodel::IsMessage Response, protomodel::IsMessage Request>
  Task<std::shared_ptr<Response>> SendWithRetry(RpcMethod method, const Request& request, int retries = 5,
                                                CallOptions options = {}) {
    return Typed<Response>(SendRequest(
        {method, protomodel::Any::Pack(request), MessageReader::Of<Response>(), std::move(options)}, retries));
  }

  // The same for a request whose classes the caller knows. One with a key has been repeated by the transport when it
  // ends without an answer, and isn't sent again unless it is sent kUntilAnswered.
  Task<RpcResult<void>> SendRequest(RpcRequest request, int retries);

  // Calls the handler with every message that the backend pushes under the method. One handler a method.
  template <protomodel::IsMessage T>
  void RegisterServerEvent(RpcMethod eventType, std::function<void(std::shared_ptr<T>)> onEvent) {
    _client->RegisterEvent(eventType, MessageReader::Of<T>(),
                           [onEvent = std::move(onEvent)](const std::shared_ptr<void>& message) {
                             onEvent(std::static_pointer_cast<T>(message));
                           });
  }

  void Dispose() override;

 private:
  template <class T>
  static Task<std::shared_ptr<T>> Typed(Task<RpcResult<void>> sending) {
    co_return std::static_pointer_cast<T>((co_await std::move(sending)).response);
  }
  Task<RpcResult<void>> SendOnce(RpcRequest request);

  void OnLogin() { OnLoginAccepted.Raise(); }
  void OnAuthenticate(std::shared_ptr<LoginResponse> response);
  void OnAuthenticationDecline(std::shared_ptr<LoginResponse> response);
  void OnRegistrationDecline(std::shared_ptr<LoginResponse> response) { OnRegisterDeclined.Raise(response); }
  void OnNotAuthenticate(const ServerException& error);
  void OnPingFail(const ServerException& error);
  void OnMaintenance(const ServerStatus& status) { OnServerMaintenance.Raise(status.maintenanceEnds); }
  void OnDisconnect();
  void OnReceiveError(RpcMethod method, const ServerException& error);

  std::shared_ptr<IRpcClient> _client;
  std::shared_ptr<Authenticator> _authenticator;
  std::shared_ptr<ServerSettings> _settings;
  Subscription _updates;
  std::jthread _pings;
  bool _authenticated = false;
  bool _isDisconnected = true;
};

}  // namespace game
