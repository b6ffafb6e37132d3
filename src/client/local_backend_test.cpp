/*
 * Runs LocalBackend against sockets, shell scripts and a log file in a temporary folder, so the
 * outcome depends on what the system reports for a port or a process. A test first looks for a
 * free port with FindPort, which relies on LeavePortsOfOthers, the very search that the first test
 * examines. The other two replace the backend's program with a script and follow the start through
 * EnsureLocalBackend, then shut the frame loop down because the watch over the backend has no end
 * of its own.
 */
#include "client/local_backend.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "backend/backend.h"
#include "client/testing/program.h"
#include "framework/testing/test_log.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "startup/startup_sequence.h"

namespace game {
namespace {

using ::testing::ElementsAre;

// Has the port, and answers nobody.
class OtherProgram {
 public:
  OtherProgram(int kind, int port, bool listens) : _socket(socket(AF_INET, kind | SOCK_CLOEXEC, 0)) {
    // The address stays zero, which means all interfaces, so the port clashes with the loopback
    // address that LocalBackend probes.
    sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(static_cast<std::uint16_t>(port))};
    EXPECT_EQ(bind(_socket, reinterpret_cast<sockaddr*>(&address), sizeof(address)), 0);
    if (listens) EXPECT_EQ(listen(_socket, 1), 0);
  }
  // A copy would close the same socket twice.
  OtherProgram(const OtherProgram&) = delete;
  ~OtherProgram() { close(_socket); }

 private:
  const int _socket;
};

int PortAfter(int usual, const std::filesystem::path& folder) {
  LocalBackend backend{.port = usual, .folder = folder};
  backend.LeavePortsOfOthers();
  return backend.port;
}

int FindPort(const std::filesystem::path& folder) {
  // Spreads test processes that run at once: process 4321 gets 12000 + 321 * 10 = 15210. Steps of
  // ten leave room for a backend's three ports.
  int port = 12'000 + getpid() % 1'000 * 10;
  for (int attempt = 0; attempt < 10 && PortAfter(port, folder) != port; ++attempt) port += 1'000;
  return port;
}

TEST(LocalBackendTest, LeavesPortsThatAnotherProgramHas) {
  const TemporaryFolder folder;
  const auto choosePort = [&](int usual) { return PortAfter(usual, folder.Path()); };
  const int port = FindPort(folder.Path());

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
    // Closed at the end of each round, so that only one port is taken at a time. The listener on
    // port + 1 lets the probe connect but sends nothing, so the probe gives up after its
    // one-second limit.
    const OtherProgram other(kind, number, listens);
    EXPECT_NE(choosePort(port), port) << number << listens;
  }
  // No client locks the log here, so the port is kept only because the web port answers the
  // question for /identity.
  const Backend backend(
      {.players = folder.Path() / "players", .grpcPort = port, .webPort = port + 1, .relayPort = port + 2});
  EXPECT_EQ(choosePort(port), port) << "It is the player's own, who has started it by hand.";
}

TEST(LocalBackendTest, TellsOnceWhyNoneCanRun) {
  const auto& log = TestLog::Install();
  const TemporaryFolder folder;
  const LocalBackend backend{
      .port = FindPort(folder.Path()), .folder = folder.Path(), .program = folder.Path() / "program"};
  std::ofstream(backend.program) << "#!/bin/sh\necho Line 3 lacks a comma\nexit 1\n";
  permissions(backend.program, std::filesystem::perms::owner_all);
  // These 25 bytes are there before the start, so Trouble must begin behind them.
  std::ofstream(backend.LogFile()) << "the last start's mistake\n";

  const auto start = EnsureLocalBackend(backend);
  Finish(start->End);
  EXPECT_EQ(start->Trouble, "Line 3 lacks a comma");
  const auto tryAgain = [](std::filesystem::path file) -> Task<> {
    // The old line and the first start make two; four lines need two more attempts, after pauses
    // of 2 and 4 seconds.
    co_await WaitUntil([=] { return std::ranges::count(ReadFile(file), '\n') > 3; });
  };
  Finish(tryAgain(backend.LogFile()), std::chrono::milliseconds(100));
  EXPECT_THAT(log.Errors(), ElementsAre("Line 3 lacks a comma"));
  FrameLoop::Shutdown();
}

// Where its log can't be locked. The shell between the two has ended before the backend looks for its starter.
TEST(LocalBackendTest, EndsWhenItsStarterHasGoneBeforeIt) {
  const TemporaryFolder folder;
  const LocalBackend backend{.port = FindPort(folder.Path()),
                             .options = {"--data", folder.Path() / "accounts"},
                             .folder = folder.Path(),
                             .program = folder.Path() / "program"};
  const auto real = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "client/game_backend";
  // Drops the first two arguments, the lock option and its file, and passes on the rest, the port
  // and starter among them.
  std::ofstream(backend.program) << Format(
      "#!/bin/sh\nshift 2\n'{0}' --while-locked /nowhere/log \"$@\" &\necho $! >'{1}/id'\n", real.string(),
      folder.Path().string());
  permissions(backend.program, std::filesystem::perms::owner_all);
  Finish(EnsureLocalBackend(backend)->End);
  FrameLoop::Shutdown();
  const auto hasEnded = [&] {
    const auto id = TextOf(folder.Path() / "id");
    // The id may not be written yet. A process that has ended has no command line, even before it
    // is reaped.
    return !id.empty() && TextOf(Format("/proc/{0}/cmdline", Trimmed(id))).empty();
  };
  EXPECT_TRUE(Eventually(hasEnded));
}

}  // namespace
}  // namespace game
