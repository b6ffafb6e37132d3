/*
 * Drives the stopwatch and the frame tracker through simulated frames, so minutes of play take no
 * real waiting, and takes the focus away midway to check that this time stays out of the results.
 */
#include <gtest/gtest.h>

#include "battle/session/fps_tracker.h"
#include "battle/session/gameplay_stopwatch.h"
#include "platform/device/application.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game::session {
namespace {

using namespace std::chrono_literals;

void Pass(std::chrono::seconds time) {
  for (; time > 0s; time -= 1s) FrameLoop::RunFrame(1s);
}

TEST(GameplayStopwatchTest, TimeWithoutTheFocusDoesNotCount) {
  const auto stopwatch = GameObject::Create("Stopwatch")->AddComponent<GameplayStopwatch>();
  stopwatch->Run();
  Pass(300s);
  Scenes::TellFocus(false);
  Pass(350s);
  Scenes::TellFocus(true);
  Pass(100s);
  // The first 300 s and the last 100 s count, the 350 s between them don't.
  EXPECT_NEAR(stopwatch->GetResult(false), 400, 0.1);
  Pass(200s);
  EXPECT_TRUE(stopwatch->IsEasyGame());
  Pass(200s);
  EXPECT_TRUE(stopwatch->IsEasyGame());
  Scenes::Clear();
}

TEST(FPSTrackerTest, SumsUpTheFramesAfterTheWarmUp) {
  const auto tracker = New<FPSTracker>();
  tracker->Run();
  EXPECT_EQ(tracker->GetAverageFPS(), 0);
  FrameLoop::RunFrame(10s);
  for (const auto time : {50ms, 20ms, 20ms, 20ms, 100ms, 20ms, 20ms, 20ms, 20ms, 20ms, 30ms}) {
    FrameLoop::RunFrame(1s - time);
    FrameLoop::RunFrame(time);  // a second after the last sample
  }
  Application::Focuses().Raise(false);
  FrameLoop::RunFrame(1s);
  Application::Focuses().Raise(true);
  Frames(5, 1s);

  // The eleven samples add up to 340 ms, so the mean is 30.9, rounded to 31. Sorted, the middle
  // one is 20 ms, which is 50 FPS.
  EXPECT_EQ(tracker->GetAverageMS(), 31);
  EXPECT_EQ(tracker->GetMedianFPS(), 50);
  // These are 30, 50 and 100 ms: their mean is 60, and the middle one gives 1000 / 50 = 20 FPS.
  EXPECT_EQ(tracker->GetAverageMinMS(), 60);  // of the slowest three
  EXPECT_EQ(tracker->GetMedianMinFPS(), 20);
  EXPECT_EQ(tracker->GetMinFPS(), 10);
  tracker->Dispose();
  FrameLoop::RunFrame(1s);
}

}  // namespace
}  // namespace game::session
