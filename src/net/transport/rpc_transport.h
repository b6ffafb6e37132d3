// The base of both transports: numbers for calls, those that wait to be written, and listeners to events.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "net/settings/server_settings.h"
#include "net/transport/network_reachability.h"
#include "net/transport/pending_call.h"
#include "net/transport/rpc_client.h"
#include "net/transport/server_events.h"
#include "platform/logging/logger.h"

namespace game {

class RpcTransport : public Implements<IRpcClient, IAuthenticationClient> {
 public:
  Task<RpcResult<void>> Send(RpcRequest request) final;
  Task<LoginResult> SendAuthentication(RpcMethod method, protomodel::Any request) final;
  void RegisterEvent(RpcMethod method, MessageReader reader, std::function<void(std::shared_ptr<void>)> onEvent) final;

  virtual bool IsAwaitingBackend() const = 0;  // whether a login or a call that was sent is under way

 protected:
  RpcTransport(const LoggerBase& log, const ServerSettings& settings, std::string_view address);

  // Has the login written ahead of all calls. Without a connection it fails at once.
  virtual void BeginLogin(const std::shared_ptr<PendingCall>& login) = 0;

  // Waits for the end of a call or login, and tells of it.
  virtual Task<RpcResult<void>> Finish(std::shared_ptr<PendingCall> call) = 0;

  // Returns whether there is a network, and tells when there is none.
  bool HasNetwork();

  void LogTransition(std::string_view oldState, std::string_view newState);

  const ConnectionSettings _settings;
  NetworkReachabilityChecker _network;
  ServerEvents _events;
  int _sequence = 0;                                   // of the last call
  std::vector<std::shared_ptr<PendingCall>> _pending;  // to be written after the next login

 private:
  const LoggerBase& _log;  // the transport's own
  std::chrono::steady_clock::time_point _stateStart = std::chrono::steady_clock::now();
};

}  // namespace game
