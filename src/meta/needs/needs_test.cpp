/*
 * Tests the event bus and the checking of need lists against collected events. The fixture sets up
 * a meta server and a bus, and its handlers append their name and the event's value to one shared
 * string, so a single comparison shows who heard what and in which order. The last test feeds a
 * storage of its own and needs no events from the bus.
 */
#include <gmock/gmock.h>

#include "meta/needs/need_checker.h"
#include "meta/needs/need_event_sender.h"
#include "meta/testing/test_meta.h"
#include "platform/core/json.h"

namespace game {
namespace {

using ::testing::HasSubstr;

// Writes "a1 " when handler a hears value 1, and 0 for an event without a parameter.
class Handler final : public Implements<INeedEventHandler> {
 public:
  Handler(std::string name, std::string* heard) : _name(std::move(name)), _heard(heard) {}

  std::function<void()> once;

  void CheckNeedEvent(simulation::NeedType, const NeedParam* param) override {
    *_heard += Format("{0}{1} ", _name, param ? param->value : 0);
    // The action is cleared before it runs, so an event that it sends itself does not start it
    // again.
    if (const auto action = std::exchange(once, nullptr)) action();
  }

 private:
  const std::string _name;
  std::string* const _heard;
};

class NeedsTest : public ::testing::Test {
 protected:
  NeedsTest() {
    _meta.meta->Initialize();
    _bus->Initialize();
  }

  static void Send(int value) { NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked, NeedParam{value}); }
  // Subscribes by plain pointer, so the test owns the handler and can end it by dropping the
  // result.
  std::shared_ptr<Handler> Listen(std::string name) {
    auto handler = New<Handler>(std::move(name), &_heard);
    NeedEventSender::Subscribe(handler.get());
    return handler;
  }

  TestMeta _meta;
  const std::shared_ptr<NeedEventSender> _bus = New<NeedEventSender>();
  std::string _heard;
};

TEST_F(NeedsTest, EarlyEventsWaitForTheTutorial) {
  const auto a = Listen("a");
  Send(1);
  // Checks a relayed event as well: the new rating, 2, arrives as the parameter's value.
  MetaServer::Raise<RatingChangedEvent>(2);
  EXPECT_EQ(_heard, "");
  // The result has to be kept in a variable, since the bus closes when the subscription ends.
  const auto open = _bus->Open();
  _bus->ApplyAllFalseStartedEvents();
  // The second call must add nothing, because the first one emptied the buffer.
  _bus->ApplyAllFalseStartedEvents();
  EXPECT_EQ(_heard, "a1 a2 ");
}

TEST_F(NeedsTest, HandlersComeAndGoWithoutOthersMissingAnEvent) {
  const auto open = _bus->Open();
  const auto a = Listen("a");
  auto b = Listen("b");
  const auto c = Listen("c");
  // While handling event 1, a leaves and sends event 2. The inner dispatch reaches a, b and c,
  // since a is only marked as leaving, and then the outer one goes on with b and c. Once the outer
  // one ends, a is removed.
  a->once = [&] {
    NeedEventSender::Unsubscribe(a.get());
    Send(2);
  };
  Send(1);
  EXPECT_EQ(std::exchange(_heard, {}), "a1 a2 b2 c2 b1 c1 ");

  // Dropping b ends it without an Unsubscribe. Leaving and returning before the next dispatch
  // leaves c with one entry, so it hears 3 and 4 once each.
  b = nullptr;
  NeedEventSender::Unsubscribe(c.get());
  NeedEventSender::Subscribe(c.get());
  Send(3);
  Send(4);
  EXPECT_EQ(_heard, "c3 c4 ");
}

TEST_F(NeedsTest, ListsAreCheckedAgainstWhatWasCollected) {
  NeedEventsStorage storage;
  // Afterwards the clicks hold both 5 and 7, SpendSupply holds the sum 12, and BattleCount holds
  // the latest value, 7. The calls with null must change none of this.
  for (const int value : {5, 7}) {
    const NeedParam param{value};
    for (const auto type :
         {simulation::NeedType::ButtonClicked, simulation::NeedType::SpendSupply, simulation::NeedType::BattleCount}) {
      storage.Add(type, &param);
      storage.Add(type, nullptr);
    }
  }
  const std::string clicked = R"({"needType": "ButtonClicked", "elementId": 7})";
  const std::string notClicked = R"({"needType": "ButtonClicked", "elementId": 6})";
  const std::string unknown = R"({"needType": "SquadDisbanded"})";
  // The empty text becomes an empty list, which holds either way. MakeDamage was not collected, so
  // it must fail in spite of its comparison. The unknown type counts as not holding: it spoils
  // "all" but leaves "any" to the click.
  const struct {
    std::string needs;
    bool all, any;
  } cases[] = {
      {"", true, true},
      {clicked + R"(, {"needType": "ButtonClicked", "elementId": 5})", true, true},
      {clicked + "," + notClicked, false, true},
      {R"({"needType": "SpendSupply", "value": 12})", true, true},
      {R"({"needType": "BattleCount", "count": 7})", true, true},
      {R"({"needType": "MakeDamage", "comparison": "LessOrEqual"})", false, false},
      {unknown + "," + clicked, false, true},
  };
  for (const auto& [text, all, any] : cases) {
    const auto needs = game::FromJson<std::vector<simulation::Need>>("[" + text + "]");
    EXPECT_EQ(EngineNeedChecker::CheckNeedProgression(needs, &storage.GetCollection(), true), all) << text;
    EXPECT_EQ(EngineNeedChecker::CheckNeedProgression(needs, &storage.GetCollection(), false), any) << text;
  }
  EXPECT_THAT(TestLog::Install().Text(), HasSubstr("Failed to find need checker of type: SquadDisbanded"));
}

}  // namespace
}  // namespace game
