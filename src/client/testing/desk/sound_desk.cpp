/*
 * Runs the real client against PulseAudio and records the monitor of a device to tell whether the
 * game is heard from it. One test changes the default device, removes it, restarts the server,
 * freezes it while the game ends, and then starts a second game without any server. The steps
 * build on each other, so their order matters.
 */
#include <gtest/gtest.h>
#include <sys/types.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <string>

#include "client/testing/program.h"
#include "platform/core/format.h"

namespace game {
namespace {

using namespace std::chrono_literals;

constexpr auto kStartServer = "pulseaudio --daemonize --exit-idle-time=-1";
constexpr auto kEndServer = "pulseaudio --kill && sleep 1";

bool Succeeds(const std::string& command) { return std::system(command.c_str()) == 0; }

// What the device plays is recorded until something isn't silent.
bool IsHeardFrom(const std::string& device) {
  // Silence is zero bytes, which tr deletes, so grep finds something only where there was sound.
  // The pipe's result is that of grep, and the timeout that ends parec doesn't count as a failure.
  constexpr auto kRecording =
      "timeout 1 parec --latency-msec=20 --device={0}.monitor 2>/dev/null | tr -d '\\0' | grep -qa .";
  return Eventually([&] { return Succeeds(Format(kRecording, device)); });
}

TEST(SoundDesk, TheGameIsHeardWhateverBecomesOfItsDevice) {
  if (!Succeeds("command -v pulseaudio >/dev/null")) GTEST_SKIP() << "This desktop has no sound server";
  const SharedBackend backend("veteran");
  Program game("DBUS_SESSION_BUS_ADDRESS=disabled:", backend.Option());
  EXPECT_TRUE(IsHeardFrom("speakers"));
  EXPECT_TRUE(Succeeds("pactl set-default-sink headphones"));
  EXPECT_TRUE(IsHeardFrom("headphones"));
  EXPECT_TRUE(Succeeds("pactl unload-module $(pactl list short modules | grep headphones | cut -f1)"));
  EXPECT_TRUE(IsHeardFrom("speakers"));
  EXPECT_TRUE(Succeeds(kEndServer) && Succeeds(kStartServer));
  EXPECT_TRUE(IsHeardFrom("speakers"));

  // A sound server that hangs doesn't hold up the end of the game.
  EXPECT_TRUE(Succeeds("kill -STOP $(cat $XDG_RUNTIME_DIR/pulse/pid)"));
  const auto begin = std::chrono::steady_clock::now();
  kill(game.Id(), SIGTERM);
  EXPECT_EQ(game.ExitCode(), 0);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 15s);
  // A stopped server can't act on the request to end that comes next, so it has to run again
  // first.
  EXPECT_TRUE(Succeeds("kill -CONT $(cat $XDG_RUNTIME_DIR/pulse/pid)"));

  EXPECT_TRUE(Succeeds(kEndServer));
  Program early("DBUS_SESSION_BUS_ADDRESS=disabled:", backend.Option());
  EXPECT_TRUE(early.Logs("There is no sound device"));
  EXPECT_TRUE(Succeeds(kStartServer));
  EXPECT_TRUE(IsHeardFrom("speakers"));
}

}  // namespace
}  // namespace game
