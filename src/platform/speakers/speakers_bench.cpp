/*
 * Times one frame with as many looping sounds as the mixer has voices, all moving, on speakers
 * that play into memory. Loading and starting stay outside the timed loop.
 */
#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "platform/audio/sound.h"
#include "platform/speakers/speakers.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// One frame of 64 moving voices: what the main thread pays, and with the argument 1 also the device's mixing.
void MovingVoices(benchmark::State& state) {
  const auto speakers = Speakers::OpenLoopback();
  Mixer::LoadBank("Bench", R"({"events": {"event:/Engine": {"loops": true, "most": 64, "vary": 0.1, "range": [10, 200],
      "tracks": [{"peakDb": -30, "parts": [{"layers": [{"wave": "Saw", "hz": [80], "hold": 1}]}]}]}}})");
  // Preparation is a task that goes on in frames, so they must run while this waits.
  for (; speakers->IsPreparing(); std::this_thread::sleep_for(1ms)) FrameLoop::RunFrame(1ms);
  std::vector<Sound> sounds;
  for (std::size_t i = 0; i < Mixer::kMostVoices; ++i) sounds.emplace_back("event:/Engine").Play();
  int step = 0;
  for (auto _ : state) {
    // The step counts sounds, not frames: the first sound is at -49, then at 15 a frame later.
    for (const auto& sound : sounds) sound.SetPosition({static_cast<float>(++step % 101) - 50, -20, 30});
    FrameLoop::RunFrame(16667us);
    if (state.range(0) == 1) benchmark::DoNotOptimize(speakers->Render(Speakers::kLoopbackRate / 60));
  }
  Mixer::UnloadBank("Bench");
}
BENCHMARK(MovingVoices)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace game
