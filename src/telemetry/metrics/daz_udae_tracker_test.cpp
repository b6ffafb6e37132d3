#include "telemetry/metrics/daz_udae_tracker.h"

#include <gtest/gtest.h>

#include "meta/testing/test_meta.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using namespace std::chrono_literals;

TEST(DazUdaeTrackerTest, CountsMinutesUntilALoginReportsThem) {
  const TemporaryFolder folder;
  PlayerPrefs::Open(folder.Path() / "prefs");
  TestMeta test;
  test.meta->Initialize([] { return CompletedTask(); });
  test.SetLogin({}, {});
  const auto minutes = [] { return PlayerPrefs::GetInt("AppActiveMinutes"); };

  PlayerPrefs::SetInt("AppActiveMinutes", 10);  // left by the last run
  CancellationTokenSource end;
  Frames(1, 0s);  // the frame that the tracker begins in
  New<DazUdaeTracker>()->Run(end.Token());
  Frames(85, 700ms);
  EXPECT_EQ(minutes(), 10);
  Frames(1, 700ms);
  EXPECT_EQ(minutes(), 11);
  Frames(85, 700ms);  // what was above the minute doesn't count for the next one
  EXPECT_EQ(minutes(), 11);
  Frames(1, 700ms);
  EXPECT_EQ(minutes(), 12);

  for (const int reported : {12, 12}) {  // nothing is reported twice
    MetaServer::Connect().Forget();
    Frames(2, 1ms);
    EXPECT_EQ(MetaServer::Profile()->clientInfo->appActiveMinutes, reported);
    EXPECT_EQ(minutes(), 0);
  }
  end.Cancel();
  Frames(10, 1min);
  EXPECT_EQ(minutes(), 0);
}

}  // namespace
}  // namespace game
