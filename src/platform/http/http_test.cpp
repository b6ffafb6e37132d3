#include "platform/http/http.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

TEST(HttpTest, GivesUpOnAServerThatSaysNothing) {
  const int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof(address);
  ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
  listen(listener, 8);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);

  const auto url = Format("http://127.0.0.1:{0}", ntohs(address.sin_port));
  const auto answer = SendHttp({.url = url, .longestSilence = std::chrono::seconds(1)});
  while (!answer.IsDone()) {
    FrameLoop::RunFrame(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_TRUE(IsError<ConnectionToServerException>(answer.Error()));
  close(listener);
}

}  // namespace
}  // namespace game
