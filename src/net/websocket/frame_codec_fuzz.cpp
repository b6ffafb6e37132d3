// Reads any bytes as a message of the websocket. What becomes a frame is written so that it reads the same again.
#include <cstdlib>

#include "net/websocket/frame_codec.h"
#include "platform/core/errors.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace game;
  try {
    const auto frame = FromWebMessage({reinterpret_cast<const char*>(data), size});
    if (frame && !(FromWebMessage(ToWebMessage(*frame)) == frame)) std::abort();
  } catch (const FormatException&) {  // cut short
  }
  return 0;
}
