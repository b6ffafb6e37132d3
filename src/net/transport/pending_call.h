// One call between its making and its end, as the transports keep it.
#pragma once

#include <chrono>
#include <cstdint>
#include <exception>
#include <memory>
#include <string_view>

#include "net/transport/rpc_client.h"
#include "platform/core/subscription.h"
#include "platform/tasks/completion_source.h"

namespace game {

// Ends once: with what comes first of an answer, a failure and the caller's cancellation. Main thread only.
class PendingCall final {
 public:
  static std::shared_ptr<PendingCall> Make(RpcRequest request, int sequence);

  RpcMethod Method() const { return _request.method; }
  int Sequence() const { return _sequence; }
  const std::shared_ptr<protomodel::Any>& Message() const { return _message; }
  std::string_view ResponseType() const { return _request.response.type; }
  float Timeout() const { return _request.options.timeout; }

  // Whether it may be written again when there is no answer.
  bool IsRepeatable() const { return _stats.Attempts <= _request.options.repeats; }
  int Repetitions() const { return _stats.Attempts - 1; }
  bool WasRepeatedOften() const { return _request.options.repeats != 0 && !IsRepeatable(); }

  bool IsDone() const { return _source.Status() != TaskStatus::Pending; }
  Task<RpcResult<void>> Result() const { return _source.Task(); }

  // Each time that it is written, and when an answer has come, a refusal too.
  void MarkWritten(std::size_t size);
  void MarkAnswered(std::size_t size);

  // Reads a response. Raises a FormatException when it is none.
  std::shared_ptr<void> Read(std::string_view body);

  void Answer(std::shared_ptr<void> response);  // null for one that can't be read
  void Refuse(const protomodel::rpc::RpcError& error);
  void Fail(const std::exception_ptr& error);  // on this side; the caller's handler is told

 private:
  using Clock = std::chrono::steady_clock;

  PendingCall(RpcRequest request, int sequence);
  bool End(std::shared_ptr<void> response, std::shared_ptr<const ServerException> error);

  RpcRequest _request;
  std::shared_ptr<protomodel::Any> _message;
  int _sequence;
  TaskCompletionSource<RpcResult<void>> _source;
  Subscription _cancellation;

  RpcStats _stats;
  Clock::time_point _made = Clock::now();
  Clock::time_point _written;
  std::int64_t _writtenInFrame = 0;
};

}  // namespace game
