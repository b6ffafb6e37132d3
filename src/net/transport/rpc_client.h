// The road to the backend, whichever transport it takes.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "net/transport/call_failures.h"
#include "net/transport/server_status.h"
#include "platform/core/cancellation.h"
#include "platform/core/event.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/runtime/well_known.h"

namespace protomodel::rpc {
struct LoginResponse;
}

namespace game {

using protomodel::rpc::LoginResponse;
using protomodel::rpc::RpcMethod;

// The cost of one request. The code that makes the record leaves out what it can't know.
struct RpcStats {
  std::string Path;  // the method's name, or the address of a web request
  std::int64_t SendSize = 0;
  std::int64_t ReceiveSize = 0;
  int Attempts = 0;                                  // how often the request was written
  std::shared_ptr<const ServerException> Exception;  // null when the request succeeded
  std::chrono::nanoseconds Duration{};               // from the call to its end
  std::chrono::nanoseconds DeserializationDuration{};
  std::chrono::nanoseconds NetworkTransportDuration{};  // from the last write to the answer
  int CountPassedFramesFromSending = 0;
};

// A response, or null and the reason in the statistics. A failed call is no failed task.
template <class T>
struct RpcResult {
  std::shared_ptr<T> response;
  RpcStats stats;

  // Whether it is unknown if the backend has carried out the request. What it says about a repetition can be about its
  // own trouble only.
  bool IsUnknown() const {
    if (response || stats.Attempts == 0) return false;
    const auto& error = stats.Exception;
    return !error || error->ClientError() ||
           (stats.Attempts > 1 && error->ErrorType() != protomodel::rpc::RpcErrorType::InvalidRequest);
  }

  static RpcResult Failure(const ServerException& error) {
    return {nullptr, {.Exception = std::make_shared<ServerException>(error)}};
  }
};
using LoginResult = RpcResult<LoginResponse>;

// Reads messages of one class for transports, which know none.
struct MessageReader {
  std::string_view type;                                  // as the schema names it
  std::shared_ptr<void> (*read)(std::string_view bytes);  // raises a FormatException

  template <protomodel::IsMessage T>
  static MessageReader Of() {
    return {T::kType.name, [](std::string_view bytes) -> std::shared_ptr<void> {
              auto message = std::make_shared<T>();
              protomodel::Merge(bytes, *message);
              return message;
            }};
  }
};

constexpr int kUntilAnswered = std::numeric_limits<int>::max();
constexpr int kWrittenOnce = -1;

// Options that a caller may add to a request.
struct CallOptions {
  // Told when the call fails on this side. What the backend refuses stands in the statistics only.
  std::function<void(const ServerException&)> onError = nullptr;
  float timeout = -1;  // seconds; the configured ones when negative
  CancellationToken token = {};
  // How often the transport writes the request again, under its number, while there is no answer. That is only safe for
  // requests with an idempotence key, by which the backend knows a repetition. With 0 the request has none, and the
  // websocket writes it again all the same, without end. With kWrittenOnce nobody does.
  int repeats = 0;
  bool isRefusalFinal = false;  // retries end when the backend refuses the request itself
};

struct RpcRequest {
  RpcMethod method;
  protomodel::Any message;
  MessageReader response;
  CallOptions options = {};
};

// Takes logins, ahead of all other calls.
class IAuthenticationClient : public virtual Object {
 public:
  virtual Task<LoginResult> SendAuthentication(RpcMethod method, protomodel::Any request) = 0;
};

// A connection that keeps itself alive. Main thread only, but for what says otherwise.
class IRpcClient : public virtual Object {
 public:
  Event<> OnDisconnect;
  Event<const RpcStats&> OnRequestFinished;
  Event<const ServerException&> OnNoNetwork;  // nothing is tried until there is one
  Event<const ServerStatus&> OnMaintenance;   // met on the way to a connection
  Event<> OnLoginAccepted;  // From here on calls are answered, while the login's configuration is being completed.
  Event<std::shared_ptr<LoginResponse>> OnAuthenticationSuccess;  // its configuration is complete
  Event<const ServerException&> OnPingFailed;                     // also when the backend has refused it

  virtual bool IsAuthenticated() const = 0;  // from any thread

  // Waits for a login when there is none.
  virtual Task<RpcResult<void>> Send(RpcRequest request) = 0;

  // One handler a method. It is called with every message that the backend pushes under the method.
  virtual void RegisterEvent(RpcMethod method, MessageReader reader,
                             std::function<void(std::shared_ptr<void>)> onEvent) = 0;

  // Connects and logs in. There may be a response that declines the login.
  virtual Task<LoginResult> Connect() = 0;
  virtual Task<> ConnectToSocketInAdvance() = 0;

  // Gives up the connection. The client connects again when it is needed or, with `disableReconnect`, at the next call
  // of Connect.
  virtual void Close(bool disableReconnect) = 0;
  virtual void Disconnect() = 0;  // at once and for good
  virtual void ResetAuth() = 0;   // the next login may use the open connection

  virtual void Update(float seconds) = 0;  // once a frame
  virtual void Ping() = 0;                 // from any thread
};

}  // namespace game
