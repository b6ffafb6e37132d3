/*
 * Plays a looping tone through OpenAL's wave driver and then takes its file away, as a lost device
 * would go. At first the path is a link to /dev/full, where writes fail for want of room; once the
 * link is removed, a plain file can be made there. Frames run until that file holds sound, for at
 * most 20 seconds.
 */
#include "platform/speakers/speakers.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>

#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using namespace std::chrono_literals;

bool IsHeard(const std::filesystem::path& recording) {
  // Skips the header, whose bytes aren't all zero and would count as sound.
  constexpr int kHeader = 100;
  std::ifstream file(recording, std::ios::binary);
  file.ignore(kHeader);
  return std::any_of(std::istreambuf_iterator(file), {}, [](char byte) { return byte != 0; });
}

// OpenAL writes a file here. One that can't be written any more is lost to it like headphones that are pulled out.
TEST(SpeakersTest, TheSoundGoesOnWhenItsDeviceIsLost) {
  const TemporaryFolder folder;
  const auto recording = folder.Path() / "recording.wav";
  std::ofstream(folder.Path() / "OpenAL.conf") << "[wave]\nfile = " << recording.native() << "\n";
  setenv("ALSOFT_CONF", (folder.Path() / "OpenAL.conf").c_str(), /*replace=*/1);
  setenv("ALSOFT_DRIVERS", "wave", /*replace=*/1);
  create_symlink("/dev/full", recording);
  Mixer::LoadBank("Test", R"({"events": {"event:/Tone": {"loops": true,
      "tracks": [{"peakDb": -6, "parts": [{"layers": [{"wave": "Sine", "hz": [440], "hold": 1}]}]}]}}})");
  const Sound tone("event:/Tone");
  tone.Play();

  Speakers::KeepOpen().Forget();
  // Has to come before the first IsHeard: /dev/full gives zeros without end, so reading through
  // the link would never return.
  remove(recording);
  const auto latest = std::chrono::steady_clock::now() + 20s;
  for (; !IsHeard(recording) && std::chrono::steady_clock::now() < latest; std::this_thread::sleep_for(5ms))
    FrameLoop::RunFrame(100ms);
  EXPECT_TRUE(IsHeard(recording));
  Mixer::UnloadBank("Test");
  FrameLoop::Shutdown();
}

}  // namespace
}  // namespace game
