/*
 * Translates frames to and from one byte layout: 8 bytes of flags, 8 of sequence, 4 of method,
 * then the payload. An event has no sequence, so its header takes 12 bytes instead of 20.
 * ToWebMessage appends the fields in the order in which FromWebMessage takes them, so the two must
 * change together.
 */
#include "net/websocket/frame_codec.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "platform/core/errors.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {
namespace {

using protomodel::grpc::Frame;
using protomodel::grpc::FrameType;
using protomodel::rpc::RpcFlag;
using protomodel::rpc::RpcMethod;

// Append and Take copy numbers as they lie in memory, which gives the format's byte order on such
// machines only.
static_assert(std::endian::native == std::endian::little);

template <class T>
void Append(std::string& message, T number) {
  message.append(reinterpret_cast<const char*>(&number), sizeof(number));
}

// Moves the view past the number, so calls in a row read fields in a row, and what is left after
// the last one is the payload.
template <class T>
T Take(std::string_view& message) {
  T number;
  if (message.size() < sizeof(number)) throw FormatException("The message ends within its header.");
  std::copy_n(message.begin(), sizeof(number), reinterpret_cast<char*>(&number));
  message.remove_prefix(sizeof(number));
  return number;
}

RpcFlag FlagOf(FrameType type) {
  switch (type) {
    case FrameType::Event: return RpcFlag::ServerEvent;
    case FrameType::Error: return RpcFlag::Err;
    default: return RpcFlag::RequestResponse;
  }
}

}  // namespace

std::string ToWebMessage(const Frame& frame) {
  const auto& body = frame.payload.OrEmpty().value;
  std::string message;
  message.reserve(20 + body.size());
  Append(message, static_cast<std::uint64_t>(FlagOf(frame.type)));
  if (frame.type != FrameType::Event) Append(message, std::int64_t{frame.sequence});
  Append(message, static_cast<std::int32_t>(frame.method));
  return message += body;
}

std::optional<Frame> FromWebMessage(std::string_view message) {
  const auto flags = Take<std::uint64_t>(message);
  const auto has = [flags](RpcFlag flag) { return (flags & static_cast<std::uint64_t>(flag)) != 0; };
  Frame frame;
  // Several flags may be set at once, so the order of these tests decides: 3 (1 and 2) is an
  // event, 5 (1 and 4) an answer.
  if (has(RpcFlag::ServerEvent))
    frame.type = FrameType::Event;
  else if (has(RpcFlag::RequestResponse))
    frame.type = FrameType::Rpc;
  else if (has(RpcFlag::Err))
    frame.type = FrameType::Error;
  else
    return std::nullopt;
  if (frame.type != FrameType::Event) {
    const auto sequence = Take<std::int64_t>(message);
    frame.sequence = static_cast<std::int32_t>(sequence);
    // 4294967303 would shrink to 7 and pass for the answer to call 7.
    if (frame.sequence != sequence) frame.sequence = 0;  // of no call
  }
  frame.method = static_cast<RpcMethod>(Take<std::int32_t>(message));
  frame.payload.Set().value = message;
  return frame;
}

}  // namespace game
