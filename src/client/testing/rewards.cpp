/*
 * Plays through a reveal with taps and clicks until the window below it is back, or, where reveals
 * are only counted, waits for their number and checks it.
 */
#include "client/testing/rewards.h"

#include "client/testing/seen_objects.h"
#include "platform/input/mouse.h"

namespace game {

using namespace std::chrono_literals;

void TakeRewards(Journey& journey, const std::string& window) {
  journey.Until(
      [&] {
        return journey.Find("FinalButton") || journey.Find("SkipButton") || journey.Find("RewardReceiveUIWindow");
      },
      "the reveal");
  // Between two reveals the window may be seen for a moment.
  for (int i = 0, seen = 0; i < 60 && seen < 3; ++i) {
    // Three sightings in a row are needed, each followed by 300 ms. Anything else on top sets the
    // count back to 0.
    if (journey.TopWindow() == window) {
      ++seen;
      journey.Wait(300ms);
      continue;
    }
    seen = 0;
    Mouse::Move({300, 200});
    Mouse::Press();
    Mouse::Release();
    journey.Wait(500ms);
    PressFirst({"FinalButton", "ContinueButton"});  // It may be closing already.
  }
  journey.Expect(window);
}

void CountedReveals::Expect(Journey& journey, int count) {
  journey.Until([&] { return s_count >= count; }, "the reveal");
  // Another second gives a surplus reveal time to be counted, which the wait alone would let pass.
  journey.Wait(1s);
  EXPECT_EQ(s_count, count);
}

}  // namespace game
