/*
 * Numbers calls and logins from one counter and leaves the writing to the derived transport. Send
 * queues its call in _pending, whereas a login is handed to BeginLogin; both then wait in Finish,
 * which the derived class supplies. The network check and the log of state changes serve those
 * classes as well.
 */
#include "net/transport/rpc_transport.h"

#include <utility>

#include "protomodel/rpc/rpc.proto.h"

namespace game {

RpcTransport::RpcTransport(const LoggerBase& log, const ServerSettings& settings, std::string_view address)
    : _settings(settings.Connection()), _network(address), _log(log) {}

Task<RpcResult<void>> RpcTransport::Send(RpcRequest request) {
  const auto call = PendingCall::Make(std::move(request), ++_sequence);
  // Queued before Finish is entered, so whatever Finish sets off already finds the call here.
  _pending.push_back(call);
  if (_settings.logTracingEnabled)
    _log.Information("Enqueuing call {0} (sequence={1})", call->Method(), call->Sequence());
  return Finish(call);
}

Task<LoginResult> RpcTransport::SendAuthentication(RpcMethod method, protomodel::Any request) {
  const auto login = PendingCall::Make({method, std::move(request), MessageReader::Of<LoginResponse>()}, ++_sequence);
  // The login stays out of _pending, since what is in there waits for a login itself.
  BeginLogin(login);
  const auto result = co_await Finish(login);
  co_return {std::static_pointer_cast<LoginResponse>(result.response), result.stats};
}

void RpcTransport::RegisterEvent(RpcMethod method, MessageReader reader,
                                 std::function<void(std::shared_ptr<void>)> onEvent) {
  _events.Register(method, reader, std::move(onEvent));
}

bool RpcTransport::HasNetwork() {
  if (_network.IsNetworkReachable()) return true;
  const ClientException error(ClientException::Code::ConnectionFailed, "There is no network");
  OnNoNetwork.Raise(ServerException(std::make_exception_ptr(error)));
  return false;
}

void RpcTransport::LogTransition(std::string_view oldState, std::string_view newState) {
  const auto now = std::chrono::steady_clock::now();
  // The exchange yields the old start while it sets the new one: a state entered at 1000 ms and
  // left at 1250 ms is logged with 250.
  const auto elapsed =
      std::chrono::duration_cast<std::chrono::milliseconds>(now - std::exchange(_stateStart, now)).count();
  _log.Information("State {0} was for {1} ms. Transition to {2}", oldState, elapsed, newState);
}

}  // namespace game
