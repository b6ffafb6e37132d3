/*
 * Carries a request, its measurements and the source of its result from making to end. The
 * transport notes each writing and the arrival of an answer, then ends the call by Answer, Refuse
 * or Fail; cancellation goes through Fail. All of these meet in End, where the first one sets the
 * result and later ones change nothing in it. Failures don't raise in the awaiting caller: they
 * travel in the statistics, beside a null response.
 */
#include "net/transport/pending_call.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

const LoggerOf<PendingCall> s_log;

}  // namespace

// The message is moved out of the request, so from here on only _message holds it.
PendingCall::PendingCall(RpcRequest request, int sequence)
    : _request(std::move(request)),
      _message(std::make_shared<protomodel::Any>(std::move(_request.message))),
      _sequence(sequence) {
  _stats.Path = ToString(Method());
  // The payload's size stands in until MarkWritten puts the written size in its place.
  _stats.SendSize = static_cast<std::int64_t>(_message->value.size());
}

std::shared_ptr<PendingCall> PendingCall::Make(RpcRequest request, int sequence) {
  const std::shared_ptr<PendingCall> call(new PendingCall(std::move(request), sequence));
  const auto& token = call->_request.options.token;
  if (!token.CanBeCancelled()) return call;
  // Registered after construction because a weak pointer needs the shared one to exist. Being
  // weak, it doesn't let a long-lived token keep a finished call alive.
  call->_cancellation = token.Register([weak = std::weak_ptr(call)] {
    const auto cancel = [weak] {
      if (const auto call = weak.lock()) call->Fail(std::make_exception_ptr(OperationCancelledException()));
    };
    // A token may be cancelled on another thread, while the call may be ended only on the main
    // one.
    if (IsMainThread())
      cancel();
    else
      PostToMainThread(cancel);
  });
  return call;
}

void PendingCall::MarkWritten(std::size_t size) {
  _stats.SendSize = static_cast<std::int64_t>(size);
  // IsRepeatable compares this count with repeats: with 2 repeats it holds at 1 and 2 and fails at
  // 3, after the third writing.
  ++_stats.Attempts;
  // A repetition overwrites the time, so the transport duration counts from the last writing.
  _written = Clock::now();
  _writtenInFrame = GameTime::FrameCount();
}

void PendingCall::MarkAnswered(std::size_t size) {
  // Zero means that the call was never written, and then there is no time to measure from.
  if (_writtenInFrame > 0) _stats.NetworkTransportDuration = Clock::now() - _written;
  _stats.ReceiveSize = static_cast<std::int64_t>(size);
}

std::shared_ptr<void> PendingCall::Read(std::string_view body) {
  const auto start = Clock::now();
  auto response = _request.response.read(body);
  _stats.DeserializationDuration = Clock::now() - start;
  return response;
}

void PendingCall::Answer(std::shared_ptr<void> response) { End(std::move(response), nullptr); }

// A refusal reaches the caller through the result alone; onError is left to Fail.
void PendingCall::Refuse(const protomodel::rpc::RpcError& error) {
  End(nullptr, std::make_shared<ServerException>(error));
}

void PendingCall::Fail(const std::exception_ptr& error) {
  const auto exception = std::make_shared<ServerException>(error);
  // When the call had already ended, End returns false and the handler isn't told of the late
  // failure.
  if (!End(nullptr, exception) || !_request.options.onError) return;
  // The result is set by now, and an exception from the caller's handler must not reach the
  // transport.
  try {
    _request.options.onError(*exception);
  } catch (const std::exception&) {
    s_log.Information("Failed to invoke onError for {0} [{1}]: {2}", ResponseType(), Method(),
                      std::current_exception());
  }
}

bool PendingCall::End(std::shared_ptr<void> response, std::shared_ptr<const ServerException> error) {
  _stats.Exception = std::move(error);
  _stats.Duration = Clock::now() - _made;
  _stats.CountPassedFramesFromSending = static_cast<int>(GameTime::FrameCount() - _writtenInFrame);
  // The statistics go into the result, so they have to be complete before this.
  return _source.TrySetResult(RpcResult<void>{std::move(response), _stats});
}

}  // namespace game
