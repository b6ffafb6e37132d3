#include <gmock/gmock.h>

#include "platform/lockstep/dump.h"
#include "platform/lockstep/test_game.h"

namespace game::lockstep {
namespace {

using test::Globals;

const Simulation::Log s_log = [](Severity, const std::string& text) { ADD_FAILURE() << text; };

// Every tick runs three times: on the frame itself, on a copy at another address, and in another simulation that goes on
// from the frame's bytes.
TEST(SimulationTest, RandomSystemsComeToTheSameBytes) {
  const auto rules = std::make_shared<test::TestRules>();
  for (int seed = 0; seed < 10; ++seed) {
    Simulation simulation(rules, test::StartWith(seed), s_log);
    Frame frame(simulation);
    Frame copy(simulation);
    Simulation other(rules, test::StartWith(seed), s_log);
    Frame restored(other);
    simulation.Advance(frame);
    while (frame.Number() < 200) {
      copy.CopyFrom(frame);
      other.Load(restored, simulation.Save(frame));
      simulation.Advance(frame);
      simulation.Advance(copy);
      other.Advance(restored);
      ASSERT_EQ(frame.Checksum(), copy.Checksum()) << CompareDumps(DumpFrame(frame), DumpFrame(copy));
      ASSERT_EQ(frame.Checksum(), restored.Checksum()) << CompareDumps(DumpFrame(frame), DumpFrame(restored));
      ASSERT_EQ(frame.Globals<Globals>().faults, 0) << "tick " << frame.Number();
    }
    EXPECT_GT(frame.Globals<Globals>().removals, 1000);
  }
}

}  // namespace
}  // namespace game::lockstep
