#include "client/local_backend.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "backend/backend.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

// Has the port, and answers nobody.
class OtherProgram {
 public:
  OtherProgram(int kind, int port, bool listens) : _socket(socket(AF_INET, kind | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(port))};
    EXPECT_EQ(bind(_socket, reinterpret_cast<sockaddr*>(&address), sizeof(address)), 0);
    if (listens) EXPECT_EQ(listen(_socket, 1), 0);
  }
  OtherProgram(const OtherProgram&) = delete;
  ~OtherProgram() { close(_socket); }

 private:
  const int _socket;
};

TEST(LocalBackendTest, LeavesPortsThatAnotherProgramHas) {
  const TemporaryFolder folder;
  const auto choosePort = [&](int usual) {
    LocalBackend backend{.port = usual, .folder = folder.Path()};
    backend.LeavePortsOfOthers();
    return backend.port;
  };
  int port = 12'000 + getpid() % 1'000 * 10;
  for (int attempt = 0; choosePort(port) != port; port += 1'000) ASSERT_LT(++attempt, 10);

  const struct {
    int kind, port;
    bool listens;
  } taken[] = {
      {SOCK_STREAM, port, true},
      {SOCK_STREAM, port, false},
      {SOCK_STREAM, port + 1, true},
      {SOCK_DGRAM, port + 2, false},
  };
  for (const auto& [kind, number, listens] : taken) {
    const OtherProgram other(kind, number, listens);
    EXPECT_NE(choosePort(port), port) << number << listens;
  }
  const Backend backend(
      {.players = folder.Path() / "players", .grpcPort = port, .webPort = port + 1, .relayPort = port + 2});
  EXPECT_EQ(choosePort(port), port) << "It is the player's own, who has started it by hand.";
}

}  // namespace
}  // namespace game
