/*
 * Runs lockstep sessions against one shared hub of inputs and checks that they agree tick by tick.
 * The fixture's Join builds a session on the hub itself, on a delayed line to it or on a
 * recording, and all of these sessions report to one dispatcher, whose callbacks see whatever any
 * of them simulates. Time moves as the tests call Update, so the order of those calls decides who
 * is ahead and who has to catch up. Commands and player data go in through a session and come back
 * to every session by way of the hub.
 */
#include "platform/lockstep/session.h"

#include <gmock/gmock.h>

#include <map>

#include "platform/core/unobserved_errors.h"
#include "platform/lockstep/dump.h"
#include "platform/testing/distant_input_source.h"
#include "platform/testing/test_game.h"

namespace game::lockstep {
namespace {

using test::DistantInputSource;

// The tests count on one Update with this step bringing a session on the hub forward by one tick:
// 60 updates lead to the checksum of tick 60.
constexpr TimeSpan kTick{500'030};

class SessionTest : public ::testing::Test {
 protected:
  // An empty snapshot starts the battle from its beginning. Whatever the session logs fails the
  // running test, so errors that the simulation catches and only reports can't go unnoticed.
  std::unique_ptr<Session> Join(std::shared_ptr<IInputSource> source, int player,
                                std::vector<std::uint8_t> snapshot = {}, GameMode mode = GameMode::Local) {
    SessionOptions options{{PlayerRef(player)}, std::move(snapshot), mode, {}};
    options.log = [](Severity, const std::string& text) { ADD_FAILURE() << text; };
    return std::make_unique<Session>(_rules, std::move(source), _dispatcher, std::move(options));
  }

  // Picks its targets from the sender's own verified frame, at most the first 20 walkers in filter
  // order. The min keeps resize from growing the list with blank entities.
  static void Poke(Session& session, int strength) {
    test::PokeCommand poke;
    for (auto [entity, walker] : session.VerifiedFrame().Filter<test::Walker>()) poke.walkers.push_back(entity);
    poke.walkers.resize(std::min<std::size_t>(poke.walkers.size(), 20));
    poke.strength = strength;
    session.SendCommand(poke);
  }

  const std::shared_ptr<test::TestRules> _rules = std::make_shared<test::TestRules>();
  const std::shared_ptr<EventDispatcher> _dispatcher = New<EventDispatcher>();
  const std::shared_ptr<LocalInputSource> _hub = std::make_shared<LocalInputSource>(test::StartWith(3));
};

// Several clients of one battle, near and far, one that comes later with a snapshot, and the recording: at each tick
// all of them have the same frame.
TEST_F(SessionTest, AllClientsSeeTheSameBattle) {
  struct Seen {
    std::uint64_t checksum;
    std::string dump;
  };
  std::map<std::int32_t, Seen> frames;
  int compared = 0;
  // The first session to reach a tick leaves its checksum and dump; each later one is held against
  // them. A failed ASSERT leaves just this callback, and the loop below goes on.
  const auto watch = _dispatcher->simulated.Subscribe([&](Session& session) {
    const auto& frame = session.VerifiedFrame();
    auto& seen = frames[frame.Number()];
    if (seen.dump.empty())
      seen = {frame.CalculateChecksum(), DumpFrame(frame)};
    else
      ++compared;
    ASSERT_EQ(seen.checksum, frame.CalculateChecksum()) << CompareDumps(seen.dump, DumpFrame(frame));
  });

  std::vector<std::unique_ptr<Session>> clients;
  clients.push_back(Join(_hub, 0));
  clients.push_back(Join(std::make_shared<DistantInputSource>(_hub, 3), 1));
  clients.push_back(Join(std::make_shared<DistantInputSource>(_hub, 11), 1));
  test::Profile profile;
  profile.name = "Ann";
  clients[1]->SendPlayerData(PlayerRef(1), ToBytes(profile));
  for (int time = 0; time < 120; ++time) {
    // The sender changes every ten rounds: clients 0, 1, 2, 0, 1, 2 up to time 50, then, with four
    // clients, 6 % 4 = 2 at time 60 and 3 at time 70. At time 50 the poke comes before the join,
    // so the size is still three.
    if (time % 10 == 0) Poke(*clients[static_cast<std::size_t>(time / 10) % clients.size()], time);
    // The snapshot comes from a client on the most delayed line, so the newcomer starts from that
    // client's state and gets the rest through its own line.
    if (time == 50) clients.push_back(Join(std::make_shared<DistantInputSource>(_hub, 1), 0, clients[2]->Snapshot()));
    if (time == 60) _hub->Send({.player = PlayerRef(1), .kind = InputKind::Disconnected});
    // The second client is given time in 18 of the 120 rounds (0, 7, ... 119), yet has to pass
    // tick 100 below. Its own clock can't bring it there; it has to follow the inputs that have
    // arrived.
    for (const auto& client : clients) client->Update(client == clients[1] && time % 7 ? TimeSpan() : kTick);
  }
  for (const auto& client : clients) EXPECT_GT(client->VerifiedFrame().Number(), 100);

  Recording recording;
  // The recording goes through bytes and back, so that what the replay runs on has also survived
  // being saved.
  FromBytes(ToBytes(_hub->Record()), recording);
  const auto replay = Join(std::make_shared<ReplayInputSource>(recording), 0);
  // More updates than the recording has ticks: the replay has to stop at the last one and stall.
  // The subscription is still alive, so its frames are compared with those of the clients too.
  for (int time = 0; time < 130; ++time) replay->Update(kTick);
  EXPECT_EQ(replay->VerifiedFrame().Number(), _hub->LastTick());
  EXPECT_TRUE(replay->IsStalling());
  EXPECT_EQ(replay->ChecksumAt(60), clients[0]->ChecksumAt(60));
  // Without this the test would pass even if no two sessions ever reached the same tick.
  EXPECT_GT(compared, 400);
}

TEST_F(SessionTest, AShortGapIsMadeUpForWithoutAJump) {
  using std::chrono::milliseconds;
  // Each case gives how many ticks the other session is ahead, how long the one update lasts, and
  // how many ticks that update must run. Only the hitch closes its whole gap at once, 10 of 10;
  // the long gap gets 20 of its 400.
  const struct {
    const char* name;
    std::int32_t gap;
    milliseconds frame;
    std::int32_t ticks;
  } cases[] = {{"a short gap", 40, milliseconds(16), 2},
               {"a short gap on a slow machine", 40, milliseconds(110), 7},
               {"a hitch of the machine itself", 10, milliseconds(510), 10},
               {"a long gap", 400, milliseconds(16), 20}};
  const auto ahead = Join(_hub, 0);
  for (const auto& [name, gap, frame, ticks] : cases) {
    SCOPED_TRACE(name);
    // Both begin at the same tick. The newcomer then gets no update while the other opens the gap,
    // so all its progress below comes from a single call.
    const auto behind = Join(_hub, 1, ahead->Snapshot());
    const auto start = ahead->VerifiedFrame().Number();
    while (ahead->VerifiedFrame().Number() < start + gap) ahead->Update(kTick);
    behind->Update(frame);
    EXPECT_EQ(behind->VerifiedFrame().Number() - start, ticks);
  }
}

// What views see meanwhile is a guess, which leaves no trace in the battle.
TEST_F(SessionTest, AnOnlineBattleIsShownGoingOnWhileInputsAreLate) {
  const auto line = std::make_shared<DistantInputSource>(_hub, 0);
  const auto there = Join(_hub, 0);
  const auto here = Join(line, 1, {}, GameMode::Multiplayer);
  int told = 0;
  // Both sessions share the dispatcher, so events of the other one have to be passed over.
  const auto events = _dispatcher->Subscribe<test::EventOnGone>([&](const test::EventOnGone& event) {
    if (event.session != here.get()) return;
    ++told;
    EXPECT_EQ(event.tick, here->PredictedFrame().Number());
  });
  const auto run = [&](int ticks) {
    for (int i = 0; i < ticks; ++i) {
      there->Update(kTick);
      here->Update(kTick);
    }
  };
  run(20);
  // While inputs are in time there is no guess: the predicted frame is the same object as the
  // verified one, not an equal copy.
  EXPECT_EQ(&here->PredictedFrame(), &here->VerifiedFrame());
  // Reads the count and sets it back to zero, for the check further down that no such event is
  // told during the guess.
  EXPECT_GT(std::exchange(told, 0), 0);

  line->SetDelay(1000);
  Poke(*there, 5);
  constexpr FPVector2 kSeen{30, 20};
  constexpr FP kRadius = 20;
  // Walkers in this circle are predicted and the others stay where the verified frame has them. A
  // seen walker rises by one for each tick ahead, so after two predicted ticks by 2, an unseen one
  // by 0.
  CullingSystem::Of(here->VerifiedFrame()).SetPredictionArea(kSeen, kRadius);
  run(2);
  const auto ahead = here->PredictedFrame().Number() - here->VerifiedFrame().Number();
  EXPECT_GT(ahead, 0);
  int stood = 0, rose = 0;
  for (const auto [entity, walker, now] : here->PredictedFrame().Filter<test::Walker, Transform3D>()) {
    const auto* const before = here->VerifiedFrame().Get<Transform3D>(entity);
    // An entity that exists only in the guess has nothing to be compared with.
    if (!before) continue;
    const bool isSeen = Distance(now.position.XZ(), kSeen) <= kRadius;
    EXPECT_EQ(now.position.y - before->position.y, FP(isSeen ? ahead : 0));
    ++(isSeen ? rose : stood);
  }
  // Both groups must be there, or the loop would have checked only one side of the rule.
  EXPECT_TRUE(stood > 5 && rose > 5) << stood << " and " << rose;
  // After 25 late updates the guess still goes on; after 40 it has stopped at tick 50, which is 30
  // ahead of the verified 20.
  run(23);
  EXPECT_FALSE(here->IsStalling());
  run(15);
  EXPECT_TRUE(here->IsStalling());
  EXPECT_EQ(here->VerifiedFrame().Number(), 20);
  EXPECT_EQ(here->PredictedFrame().Number(), 50);
  EXPECT_EQ(told, 0);

  // All that has happened meanwhile is made up for at once, and not in one heap.
  line->SetDelay(0);
  const auto steps = here->StepCount();
  // The other session is at tick 65 by now, but five updates bring this one from 20 to 40. What is
  // shown must not fall back below 50 meanwhile.
  run(5);
  EXPECT_EQ(here->VerifiedFrame().Number(), 40);
  EXPECT_GE(here->PredictedFrame().Number(), 50);
  run(25);
  // The verified frame goes from 20 to 90 in these 30 updates, while the step count may rise by no
  // more than one for each update.
  EXPECT_LE(here->StepCount(), steps + 30);
  EXPECT_EQ(here->VerifiedFrame().Number(), there->VerifiedFrame().Number());
  EXPECT_EQ(&here->PredictedFrame(), &here->VerifiedFrame());
  EXPECT_EQ(here->ChecksumAt(60), there->ChecksumAt(60));
  // Two missing checksums would be equal as well.
  EXPECT_NE(here->ChecksumAt(60), std::nullopt);
}

TEST_F(SessionTest, RecordingsHoldWhatWasSentAndNothingElse) {
  const auto session = Join(_hub, 0);
  const auto run = [&](int ticks) {
    for (int i = 0; i < ticks; ++i) session->Update(kTick);
  };
  session->SendPlayerData(PlayerRef(0), ToBytes(test::Profile()));
  run(10);
  for (const int strength : {1, 2}) Poke(*session, strength);
  run(10);
  const auto size = ToBytes(_hub->Record()).size();
  run(50);

  EXPECT_EQ(ToBytes(_hub->Record()).size(), size) << "ticks in which nobody sends anything take no room";
  EXPECT_EQ(_hub->Record().start.setup, test::StartWith(3).setup);
  std::vector<std::pair<std::int32_t, InputKind>> recorded;
  for (const auto& input : _hub->Record().inputs) recorded.emplace_back(input.tick, input.kind);
  using enum InputKind;
  // Both pokes were sent between the same two updates. A player has one command in a tick, so the
  // second moves on from tick 11 to 12.
  EXPECT_THAT(recorded,
              ::testing::ElementsAre(std::pair(1, PlayerData), std::pair(11, Command), std::pair(12, Command)));
}

// A checksum of another tick would look like a device that has come apart.
TEST_F(SessionTest, KnowsChecksumsOfTheTicksThatItRan) {
  const auto session = Join(_hub, 0);
  for (int i = 0; i < 60; ++i) session->Update(kTick);
  const auto checksum = session->VerifiedFrame().CalculateChecksum();
  EXPECT_EQ(session->ChecksumAt(60), checksum);

  const auto ahead = Join(_hub, 1);
  while (ahead->VerifiedFrame().Number() < 1980) ahead->Update(kTick);
  session->Restore(ahead->Snapshot());
  // After the restore neither the ticks run before it, nor the restored tick 1980, nor one still
  // to come has a checksum.
  for (const auto tick : {INT32_MIN, 0, 59, 120, 1980, 2040}) EXPECT_EQ(session->ChecksumAt(tick), std::nullopt);
}

TEST_F(SessionTest, EventsReachListenersOfTheirClassAndItsBases) {
  std::vector<std::string> heard;
  const auto base = _dispatcher->Subscribe<test::WalkerEvent>([&](const test::WalkerEvent& event) {
    heard.push_back("base " + std::to_string(event.session->VerifiedFrame().Number() - event.tick));
  });
  // Subscribed second but heard first: listeners of the event's own class come before those of its
  // base. The error goes to the handler of unobserved errors and doesn't keep the base listener
  // from hearing the event.
  const auto own = _dispatcher->Subscribe<test::EventOnGone>([&](const test::EventOnGone&) {
    heard.push_back("own");
    throw InvalidOperationException("A view's mistake.");
  });
  const auto handler = UnobservedErrors::SetHandler([&](const auto&) { heard.push_back("error"); });
  const auto session = Join(_hub, 0);
  while (heard.empty()) session->Update(kTick);
  // The test's handler refers to a local list, so the former one has to be back before the test
  // ends.
  UnobservedErrors::SetHandler(handler);
  // One update may tell of several walkers; the first three entries belong to the first event.
  heard.resize(3);
  EXPECT_THAT(heard, ::testing::ElementsAre("own", "error", "base 0"));
}

}  // namespace
}  // namespace game::lockstep
