/*
 * Tests the simulation and its frames without sessions or inputs. The first tests drive the random
 * systems of the test game and compare checksums, or fill a frame until it refuses more. The next
 * ones use probes that write each call they get into a shared list, so that order and on-off state
 * can be read from it. The last one checks the text that the other tests print when two frames
 * differ.
 */
#include <gmock/gmock.h>

#include "platform/lockstep/dump.h"
#include "platform/testing/test_game.h"

namespace game::lockstep {
namespace {

using test::Globals;
using ::testing::ElementsAre;

// For tests in which no system may fail: the simulation catches errors and goes on, so without
// this they would pass unseen.
const Simulation::Log s_log = [](Severity, const std::string& text) { ADD_FAILURE() << text; };

// Every tick runs three times: on the frame itself, on a copy at another address, and in another simulation that goes
// on from the frame's bytes.
TEST(SimulationTest, RandomSystemsComeToTheSameBytes) {
  const auto rules = std::make_shared<test::TestRules>();
  for (int seed = 0; seed < 4; ++seed) {
    Simulation simulation(rules, test::StartWith(seed), s_log);
    Frame frame(simulation);
    Frame copy(simulation);
    Simulation other(rules, test::StartWith(seed), s_log);
    Frame restored(other);
    // The first tick is run alone, so that each snapshot comes from a battle already begun. The
    // restored frame has a number above 0 and doesn't start the systems again.
    simulation.Advance(frame);
    while (frame.Number() < 150) {
      // Both the copy and the snapshot are taken before the frame moves on; all three then run the
      // same tick from the same state.
      copy.CopyFrom(frame);
      other.Load(restored, simulation.Save(frame));
      simulation.Advance(frame);
      simulation.Advance(copy);
      other.Advance(restored);
      ASSERT_EQ(frame.CalculateChecksum(), copy.CalculateChecksum()) << CompareDumps(DumpFrame(frame), DumpFrame(copy));
      ASSERT_EQ(frame.CalculateChecksum(), restored.CalculateChecksum())
          << CompareDumps(DumpFrame(frame), DumpFrame(restored));
      ASSERT_EQ(frame.Globals<Globals>().faults, 0) << "tick " << frame.Number();
    }
    // Read the two bounds together: with over 1000 removals behind it, the frame can stay this
    // small only if freed room is taken again.
    EXPECT_GT(frame.Globals<Globals>().removals, 1000);
    EXPECT_LT(simulation.Save(frame).size(), 400'000u) << "what was removed isn't used again";
  }
}

// A rule that adds without end gets an error each time, and the battle goes on.
TEST(SimulationTest, AFullFrameStaysWhole) {
  Simulation simulation(std::make_shared<test::TestRules>(), test::StartWith(1), s_log);
  Frame frame(simulation);
  ListRef<test::Heavy> endless;
  const auto all = frame.Allocate(endless);
  // The limit is out of reach: the frame runs out of room first, and the error from Add ends the
  // loop.
  const auto fill = [&] {
    while (all.Count() < 100'000) all.Add({});
  };
  // The second round starts with a full list, so its first Add fails. The count must stay equal to
  // the capacity and not run past it.
  for (int time = 0; time < 2; ++time) {
    EXPECT_THROW(fill(), InvalidOperationException);
    EXPECT_EQ(all.Count(), all.Capacity());
  }

  Frame crowded(simulation);
  const auto crowd = [&] {
    // Has no end of its own; the error from Create or Set is the way out.
    for (;;) crowded.Set(crowded.Create(), test::Walker{.value = 7});
  };
  for (int time = 0; time < 3; ++time) EXPECT_THROW(crowd(), InvalidOperationException);
  // Nothing here adds a mark, so one that turns up would be a trace of a change that broke off
  // halfway. For the same reason each walker must have its 7.
  for (const auto [entity, mark] : crowded.Filter<test::Mark>()) ADD_FAILURE() << ToString(entity);
  for (const auto [entity, walker] : crowded.Filter<test::Walker>()) ASSERT_EQ(walker.value, 7) << ToString(entity);
}

// Global because the rules make the probes, where a test can't hand them a list of its own.
std::vector<std::string> s_calls;

struct ISignalOnPing : ISignal {
  virtual void OnPing(Frame& frame, std::string text) = 0;
};

struct EventOnPing : FrameEvent {
  std::int64_t number = 0;
};
struct EventOnVerifiedPing : EventOnPing {
  static constexpr bool kVerifiedOnly = true;
};

// Says what happens to it.
class Probe : public System, public ISignalOnPing {
 public:
  explicit Probe(std::string name) : _name(std::move(name)) {}
  void OnInit(Frame&) override { s_calls.push_back(_name + " starts"); }
  void Update(Frame&) override { s_calls.push_back(_name); }
  void OnEnabled(Frame&) override { s_calls.push_back(_name + " on"); }
  void OnDisabled(Frame&) override { s_calls.push_back(_name + " off"); }
  // Overwrites its own parameter. The second probe hears the word only if each handler is given a
  // copy.
  void OnPing(Frame&, std::string text) override { s_calls.push_back(_name + " hears " + std::exchange(text, "")); }

 private:
  const std::string _name;
};

// Stands first in the order, so that everything heard from the other systems shows that its error
// didn't stop the tick.
class Failing : public System {
  void Update(Frame&) override { throw InvalidOperationException("No."); }
};

class SleepyGroup : public SystemGroup {
 public:
  using SystemGroup::SystemGroup;
  bool StartsEnabled() const override { return false; }
};

class ProbeRules : public test::TestRules {
 public:
  ProbeRules() { events = EventTypes::Of<EventOnPing, EventOnVerifiedPing>(); }
  // Laid out in one list these are Failing 0, first 1, the group 2, inner 3 and second 4, which is
  // the index that the tests use.
  Systems CreateSystems(const BattleSetup&) const override {
    Systems members;
    members.push_back(std::make_unique<Probe>("inner"));
    Systems systems = MakeSystems<Failing>();
    systems.push_back(std::make_unique<Probe>("first"));
    systems.push_back(std::make_unique<SleepyGroup>("group", std::move(members)));
    systems.push_back(std::make_unique<Probe>("second"));
    return systems;
  }
};

class SystemTest : public ::testing::Test {
 protected:
  // What the systems said while the function ran.
  template <class Function>
  std::vector<std::string> During(Function function) {
    s_calls.clear();
    function();
    return s_calls;
  }

  // Declared before the simulation, whose callback writes to it, so that it is made earlier and
  // destroyed later.
  std::vector<std::string> _log;
  Simulation _simulation{std::make_shared<ProbeRules>(), test::StartWith(1),
                         [this](Severity, const std::string& text) { _log.push_back(text); }};
  Frame _frame{_simulation};
};

TEST_F(SystemTest, RunAndHearInTheirOrderWhileTheyAreOn) {
  // All probes are started, inner among them, but inner isn't updated while its group is asleep.
  EXPECT_THAT(During([&] { _simulation.Advance(_frame); }),
              ElementsAre("first starts", "inner starts", "second starts", "first", "second"));
  EXPECT_THAT(_log, ElementsAre("Error in Failing: game::InvalidOperationException: No."));
  const auto ping = [&] { _frame.Signal(&ISignalOnPing::OnPing, "ping"); };
  EXPECT_THAT(During(ping), ElementsAre("first hears ping", "second hears ping"));

  auto& inner = *_frame.Systems()[3];
  // By type the first probe in the list is found, so the second call meets one that is already off
  // and tells nothing. Switching inner changes nothing in effect while its group is off, and so
  // isn't told either.
  EXPECT_THAT(During([&] {
                _frame.Disable<Probe>();
                _frame.Disable<Probe>();  // the first one again
                _frame.Disable(inner);
                _frame.Enable(inner);  // its group is off
              }),
              ElementsAre("first off"));
  // Inner was left on, so waking the group is enough for it to hear. The first probe is still off.
  _frame.Enable<SleepyGroup>();
  EXPECT_THAT(During(ping), ElementsAre("inner hears ping", "second hears ping"));

  // A system that isn't there is logged and not thrown.
  _frame.Enable<test::BagSystem>();
  EXPECT_EQ(_log.back(), "System 'BagSystem' not found, did you forget to add it to SystemSetup.CreateSystems ?");
}

// The second event with number 1 is dropped as a repeat, but both with number 3 are kept, as they
// are of the verified-only class. Number 4 is raised after the frame has stopped being verified,
// and is not told.
TEST_F(SystemTest, EqualEventsAreToldOnce) {
  _simulation.Advance(_frame);
  _frame.Raise<EventOnPing>(1);
  _frame.Raise<EventOnPing>(1);
  _frame.Raise<EventOnPing>(2);
  _frame.Raise<EventOnVerifiedPing>(3);
  _frame.Raise<EventOnVerifiedPing>(3);
  _frame.SetVerified(false);
  _frame.Raise<EventOnVerifiedPing>(4);
  std::vector<std::int64_t> told;
  // The cast holds because the two classes raised here are EventOnPing and one derived from it.
  _simulation.ForEachEvent([&](FrameEvent& event) { told.push_back(static_cast<EventOnPing&>(event).number); });
  EXPECT_THAT(told, ElementsAre(1, 2, 3, 3));
}

TEST(DumpTest, TellsWhichRecordsDiffer) {
  Simulation simulation(std::make_shared<test::TestRules>(), test::StartWith(1), s_log);
  Frame frame(simulation);
  Frame other(simulation);
  const auto first = frame.Create();
  const auto second = frame.Create();
  frame.Set(first, test::Bag{});
  frame.Set(second, test::Mark{});
  other.CopyFrom(frame);
  // Changes a bag that both frames have, while the next line adds a record that one of them lacks:
  // the two kinds of difference to be shown.
  other.Allocate(other.Get<test::Bag>(first)->prices).Set(5, 1.5_fp);
  other.Set(second, test::Walker{.value = 7});
  const auto differences = CompareDumps(DumpFrame(frame), DumpFrame(other));
  EXPECT_THAT(differences, ::testing::HasSubstr("- 0.1 Bag {\"items\":[],\"prices\":{},"));
  EXPECT_THAT(differences, ::testing::HasSubstr("+ 0.1 Bag {\"items\":[],\"prices\":{\"5\":\"1.5\"},"));
  EXPECT_THAT(differences, ::testing::HasSubstr("+ 1.1 Walker {\"value\":7,"));
  // The exact number of lines makes sure that records equal in both frames don't add lines of
  // their own.
  EXPECT_EQ(std::count(differences.begin(), differences.end(), '\n'), 5) << differences;
}

}  // namespace
}  // namespace game::lockstep
