/*
 * Checks how loading time is divided among stages, and how a start that takes long is reported.
 * The first test drives the funnel by hand with real sleeps and reads the resulting event back as
 * JSON. The second runs the overtime reporter on simulated one-second frames against a stream that
 * records what it is sent, then cancels it and looks for further reports.
 */
#include "telemetry/metrics/loading_funnel.h"

#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include <thread>

#include "platform/core/json.h"
#include "platform/core/json_document.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Keeps the JSON of each event in the order of sending, so that a test can count and parse it.
class Metrics final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  std::vector<std::string> sent;

 private:
  void SendEvent(MetricEvent metric) override { sent.push_back(ToJson(metric.record.get(), *metric.type)); }
};

TEST(LoadingFunnelTest, EachStageEndsTheOneBefore) {
  using enum LoadingFunnelStage;
  LoadingFunnelCollectingData funnel(Awake);
  const auto stage = New<LoadingStage>();
  funnel.SetLoadingStage(stage);
  std::this_thread::sleep_for(3ms);
  funnel.StartStage(UIServiceInit);
  std::this_thread::sleep_for(2ms);
  // Starting the same stage again measures it anew: its first 2 ms give way to the almost zero
  // time until the next stage.
  funnel.StartStage(UIServiceInit);
  funnel.ManuallyAddTime(UserChooseLoginOption, 1234);
  funnel.StartStage(AfterRootControllerRun);
  EXPECT_EQ(stage->CurrentLoadingStage, AfterRootControllerRun);

  const auto sent = ParseJson(ToJson(funnel.ToEvent(true)));
  EXPECT_GE(sent["totalTimeInMilliSec"], 5);
  EXPECT_GE(sent["awake"], 3);
  EXPECT_EQ(sent["uiServiceInit"], 0);  // the last one counts
  EXPECT_EQ(sent["userChooseLoginOption"], 1234);
  EXPECT_EQ(sent["loadScene"], 0);
  EXPECT_EQ(sent["targetScene"], "Hangar");
  EXPECT_EQ(sent["name"], "clientAppLoadingTime");
  EXPECT_FALSE(sent.contains("pcSocialAuthentication") || sent.contains("afterRootControllerRun"));
}

TEST(LoadingFunnelTest, LongStartsAreReportedUntilTheyEnd) {
  const auto metrics = New<Metrics>();
  const auto stage = New<LoadingStage>();
  CancellationTokenSource finished;
  SendLoadingOvertime(metrics, stage, finished.Token()).Forget();
  std::vector<int> seconds;  // since the start of the program
  for (int i = 1; i <= 40; ++i) {
    const auto before = metrics->sent.size();
    FrameLoop::RunFrame(1s);
    if (metrics->sent.size() > before)
      seconds.push_back(static_cast<int>(std::chrono::round<std::chrono::seconds>(GameTime::SinceStart()).count()));
  }
  finished.Cancel();
  // Twenty more seconds span the ten-second interval twice, so a reporter that outlived the
  // cancellation would raise the count compared below.
  Frames(20, 1s);
  ASSERT_GE(seconds.size(), 3U);
  EXPECT_GE(seconds[0], 15);
  EXPECT_EQ(seconds[1], seconds[0] + 10);
  EXPECT_EQ(seconds[2], seconds[0] + 20);
  EXPECT_EQ(metrics->sent.size(), seconds.size());
  EXPECT_EQ(ParseJson(metrics->sent.front())["currentStage"], "Awake");
}

}  // namespace
}  // namespace game
