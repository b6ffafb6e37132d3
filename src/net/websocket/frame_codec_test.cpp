/*
 * Checks the codec against messages spelled out byte by byte: what is read from them, which of
 * them are written back unchanged, and that a cut within the header raises an exception.
 */
#include "net/websocket/frame_codec.h"

#include <gtest/gtest.h>

#include "platform/core/errors.h"
#include "protomodel/rpc/rpcBase.proto.h"

namespace game {
namespace {

using namespace std::string_literals;
using protomodel::grpc::FrameType;
using protomodel::rpc::RpcMethod;

TEST(FrameCodecTest, WritesAndReadsBytes) {
  // The suffix keeps the zero bytes, at which a plain literal would end.
  const auto seven = "\x07\0\0\0\0\0\0\0"s;
  const auto lobby = "\xE3\0\0\0"s;  // GetLobbyStatus
  const auto flags = [](char value) { return value + "\0\0\0\0\0\0\0"s; };
  const struct {
    std::string message;
    std::optional<FrameType> type;
    // False where reading loses a flag: 3 is read as an event, which is written as 2.
    bool isWritten;  // as it stands
  } cases[] = {
      {flags(1) + seven + lobby + "body", FrameType::Rpc, true},
      {flags(4) + seven + lobby + "body", FrameType::Error, true},
      {flags(2) + lobby + "body", FrameType::Event, true},
      {flags(3) + lobby + "body", FrameType::Event, false},
      {flags(5) + seven + lobby + "body", FrameType::Rpc, false},
      {flags(8) + seven + lobby + "body", std::nullopt, false},
  };
  for (const auto& [message, type, isWritten] : cases) {
    const auto frame = FromWebMessage(message);
    ASSERT_EQ(frame.has_value(), type.has_value());
    // Without a known flag, reading ends after 8 bytes, so longer cuts of such a message would not
    // raise.
    if (!frame) continue;
    EXPECT_EQ(frame->type, *type);
    EXPECT_EQ(frame->method, RpcMethod::GetLobbyStatus);
    EXPECT_EQ(frame->sequence, *type == FrameType::Event ? 0 : 7);
    EXPECT_EQ(frame->payload->value, "body");
    if (isWritten) EXPECT_EQ(ToWebMessage(*frame), message);
    // The body has 4 bytes, so each cut falls within the header: 0 to 19 bytes are left, or 0 to
    // 11 of an event.
    for (std::size_t size = 0; size < message.size() - 4; ++size)
      EXPECT_THROW(FromWebMessage(message.substr(0, size)), FormatException);
  }
}

}  // namespace
}  // namespace game
