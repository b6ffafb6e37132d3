// Duplex calls of frames. Nothing else knows the gRPC library.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "protomodel/grpc/service.proto.h"

namespace game {

using CallFrame = protomodel::grpc::Frame;

namespace detail {
class GrpcCall;
struct GrpcQueue;
}  // namespace detail

// One duplex call. Frames are written and read on a thread of their own; the owner exchanges whole batches with it.
class GrpcStream final {
 public:
  explicit GrpcStream(std::shared_ptr<detail::GrpcCall> call) : _call(std::move(call)) {}
  GrpcStream(const GrpcStream&) = delete;
  ~GrpcStream() { Cancel(); }

  void Write(std::vector<CallFrame> frames);  // one after the other, behind those of earlier calls

  struct Progress {
    std::vector<CallFrame> received;
    bool hasEnded = false;  // nothing more comes or goes
    std::string reason;     // why it has ended; empty when the server just said goodbye
  };
  Progress TakeProgress();  // since it was last asked

  // Ends the call. Gives back the frames that never began to leave.
  std::vector<CallFrame> Cancel();

 private:
  std::shared_ptr<detail::GrpcCall> _call;
};

// The way to one server. All its streams end before it does.
class GrpcChannel final {
 public:
  explicit GrpcChannel(const std::string& address);  // TLS for https:// and wss://, nothing for any other scheme
  GrpcChannel(const GrpcChannel&) = delete;
  ~GrpcChannel();

  // Tries to reach the server at once, however often that has failed before.
  std::unique_ptr<GrpcStream> Open(const std::string& method);

 private:
  std::unique_ptr<detail::GrpcQueue> _queue;
};

}  // namespace game
