/*
 * Runs the antispam service on simulated frames with a local signalization service, and listens to
 * its events. The first test fixes which signals lock it, and on which ticks it locks and frees.
 * The second checks that the length of the cooldown doesn't depend on the frame rate.
 */
#include <gmock/gmock.h>

#include "battle/signals/team_communications_antispam_service.h"
#include "battle/signals/team_signalization_service.h"
#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

namespace game::signals {
namespace {

using namespace std::chrono_literals;

TEST(AntispamTest, TooManySignalsInOneWindowStartTheCooldown) {
  const struct {
    int allowed;
    std::vector<int> sentAtTicks;
    std::string heard;
  } cases[] = {{3, {1, 20, 40}, "locked at 40, 29 updates, free at 70"},
               {3, {30, 45, 55}, ""},  // the second window begins at tick 50
               {3, {1, 2}, ""},
               {0, {1, 2, 3, 4}, ""}};
  // A count of 0 turns the protection off, so the four quick signals of the last case go unheard.
  for (const auto& [allowed, sentAtTicks, expected] : cases) {
    const auto signals = New<LocalTeamSignalizationService>();
    // A window of 5 s and a cooldown of 3 s are 50 and 30 ticks. In the first case the third
    // signal locks at tick 40, ticks 41 to 69 report the time left, and tick 70 frees.
    const auto antispam = New<TeamCommunicationsAntispamService>(*signals, battle::AntispamSettings{allowed, 5, 3});
    std::string heard;
    int tick = 0;
    int updates = 0;
    const Subscription subscriptions[] = {
        antispam->ProtectionActivated.Subscribe([&](float) { heard += Format("locked at {0}", tick); }),
        antispam->CooldownUpdated.Subscribe([&](float) { ++updates; }), antispam->ProtectionDeactivated.Subscribe([&] {
          heard += Format(", {0} updates, free at {1}", updates, tick);
        })};
    while (++tick <= 120) {
      // Sent before the frame, so the tick of the same number already counts it.
      if (std::ranges::count(sentAtTicks, tick)) signals->SendSignal(SignalType::Attack, {}, {});
      FrameLoop::RunFrame(100ms);
    }
    EXPECT_EQ(heard, expected);
    antispam->Dispose();
  }
  FrameLoop::RunFrame(100ms);
}

TEST(AntispamTest, TheCooldownLastsAsLongAtAnyFrameRate) {
  // With one tick per wait, frames of 67 ms would stretch each tick to 134 ms, and the 6 s to
  // about 8.
  for (const auto frame : {4ms, 16ms, 67ms, 150ms}) {
    const auto signals = New<LocalTeamSignalizationService>();
    const auto antispam = New<TeamCommunicationsAntispamService>(*signals, battle::AntispamSettings{1, 5, 6});
    bool isLocked = false;
    const Subscription subscriptions[] = {antispam->ProtectionActivated.Subscribe([&](float) { isLocked = true; }),
                                          antispam->ProtectionDeactivated.Subscribe([&] { isLocked = false; })};
    signals->SendSignal(SignalType::Attack, {}, {});
    while (!isLocked) FrameLoop::RunFrame(frame);
    const auto begin = GameTime::Now();
    while (isLocked) FrameLoop::RunFrame(frame);
    // The tolerance leaves room for the longest frame, 150 ms.
    EXPECT_NEAR(GameTime::Now() - begin, 6, 0.2) << frame.count();
    antispam->Dispose();
  }
  FrameLoop::RunFrame(100ms);
}

}  // namespace
}  // namespace game::signals
