/*
 * Checks the event bus and ReactiveProperty: the order of calls, what happens to failures, when an
 * event is used again, and what becomes of listeners that end or change their subscriptions during
 * a call. The bus under test is built by a container from two registered events. Screens log what
 * they hear to s_log, and their tasks stay open until the test completes them, which lets it look
 * at the bus while an event is still in use.
 */
#include <gmock/gmock.h>

#include <future>
#include <set>

#include "framework/events/dispatcher.h"
#include "framework/events/reactive_property.h"
#include "platform/core/container.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

class IShopEvent : public Implements<IDispatchableEvent> {};

class Bought : public Implements<IShopEvent> {
 public:
  std::string item;
  // Returns the event itself, so that filling it and handing it to Invoke fit in one expression.
  Bought& Setup(std::string newItem) {
    item = std::move(newItem);
    return *this;
  }
  void Reset() override { item.clear(); }
};

// Derives from Bought, but is a class of its own to the bus: its handlers aren't called for a
// Bought.
class BoughtGift final : public Bought {};

std::vector<std::string> s_log;

class ShopScreen : public Object {
 public:
  explicit ShopScreen(std::string name) : _name(std::move(name)) {}

  void OnBought(const Bought& event) { s_log.push_back(_name + " " + event.item); }
  void OnBoughtFails(const Bought&) { throw InvalidOperationException("no"); }
  // Reads the event only after the wait, so the log shows whether the bus has kept it unchanged
  // until then.
  Task<> OnBoughtLater(const Bought* event) {
    co_await opened.Task();
    s_log.push_back(_name + " later " + event->item);
  }

  // Holds back OnBoughtLater until the test completes it, with a result or a failure.
  TaskCompletionSource<> opened;

 private:
  std::string _name;
};

class EventBusTest : public ::testing::Test {
 protected:
  EventBusTest() {
    s_log.clear();
    ContainerBuilder builder;
    // Registered by their interfaces, the two events reach the bus as the list of those it knows.
    builder.Register<Bought>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<BoughtGift>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<Dispatcher<IShopEvent>>(Lifetime::Singleton);
    _bus = builder.Build()->Resolve<Dispatcher<IShopEvent>>();
  }

  std::shared_ptr<Dispatcher<IShopEvent>> _bus;
  std::shared_ptr<ShopScreen> _a = New<ShopScreen>("a");
  std::shared_ptr<ShopScreen> _b = New<ShopScreen>("b");
};

TEST_F(EventBusTest, CallsTheLastSubscribedFirstAndWaitsForTasks) {
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBought);
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBoughtLater);
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBoughtFails);
  _bus->Subscribe<Bought>(_b.get(), &ShopScreen::OnBought);
  _bus->Subscribe<BoughtGift>(_b.get(), [](const BoughtGift&) { s_log.push_back("gift"); });

  auto& event = _bus->Get<Bought>();
  const auto raised = _bus->Invoke(event.Setup("tank"));
  // Called from the back: b, the one that throws, the task that waits, and a. The throw is logged
  // by the bus and doesn't keep a from being called.
  EXPECT_THAT(s_log, ElementsAre("b tank", "a tank"));
  EXPECT_NE(&_bus->Get<Bought>(), &event);  // still in use

  _a->opened.TrySetResult();
  // The plain handler's exception isn't passed on to the raiser, so the event counts as a success.
  EXPECT_EQ(raised.Status(), TaskStatus::Succeeded);
  EXPECT_EQ(s_log.back(), "a later tank");
  // The first event is free again and is handed out next, while the one taken in between is still
  // in use.
  EXPECT_EQ(&_bus->Get<Bought>(), &event);
  EXPECT_EQ(event.item, "");
}

TEST_F(EventBusTest, AFailedTaskReachesTheRaiserAndTheEventIsUsedAgain) {
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBoughtLater);
  _bus->Subscribe<Bought>(_b.get(), &ShopScreen::OnBoughtLater);
  auto& event = _bus->Get<Bought>();
  const auto raised = _bus->Invoke(event.Setup("tank"));
  _b->opened.TrySetException(std::make_exception_ptr(InvalidOperationException("no")));
  // One task has failed, but the other still reads the event, so the raiser hears of it only when
  // both have ended.
  EXPECT_FALSE(raised.IsDone());
  EXPECT_EQ(event.item, "tank");
  _a->opened.TrySetResult();
  EXPECT_THROW(raised.Result(), InvalidOperationException);
  EXPECT_EQ(&_bus->Get<Bought>(), &event);
}

TEST_F(EventBusTest, HandlersMaySubscribeAndUnsubscribeWhileTheyRun) {
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBought);
  _bus->Subscribe<Bought>(_b.get(), &ShopScreen::OnBought);
  _bus->Subscribe<Bought>(_a.get(), [this, name = std::string("closure that lives on the heap")](const Bought& event) {
    // Unsubscribes this very closure along with a's first handler. The closure must outlive its
    // own call, as it still uses its captured name below.
    _bus->UnsubscribeListener(_a.get());
    _bus->Subscribe<Bought>(_b.get(), &ShopScreen::OnBought);
    // Raised from within a handler. The condition keeps it to a single nested event, though the
    // closure is already unsubscribed by then.
    if (event.item == "tank") _bus->Invoke(_bus->Get<Bought>().Setup("shell")).Forget();
    s_log.push_back(name);
  });
  _bus->Invoke(_bus->Get<Bought>().Setup("tank")).Forget();
  // The nested "shell" reaches both subscriptions of b. Then the outer call goes on with the older
  // one, and the newer one misses "tank" because it was added after that call had begun.
  EXPECT_THAT(s_log, ElementsAre("b shell", "b shell", "closure that lives on the heap", "b tank"));
}

TEST_F(EventBusTest, AnEndedListenerIsNotCalled) {
  _bus->Subscribe<Bought>(_a.get(), &ShopScreen::OnBought);
  // A handler subscribed for a null listener is accepted, but is treated like one whose listener
  // has ended.
  _bus->Subscribe<Bought>(static_cast<ShopScreen*>(nullptr), &ShopScreen::OnBought);
  _a = nullptr;
  _bus->Invoke(_bus->Get<Bought>()).Forget();
  EXPECT_THAT(s_log, IsEmpty());
}

class Badge final : public Component {
 public:
  void OnBought(const Bought&) { s_log.push_back("badge"); }
  Task<> Wait(Task<> end) { co_await end; }
};

// Its memory lasts as long as its task.
TEST_F(EventBusTest, ADestroyedComponentIsNotCalled) {
  const auto badge = GameObject::Create("badge")->AddComponent<Badge>();
  _bus->Subscribe<Bought>(badge.Get(), &Badge::OnBought);
  TaskCompletionSource<> end;
  // The running task keeps the component's memory after the scene is cleared, so the bus has to
  // notice the destruction itself and not merely the end of the memory.
  const auto running = badge->Wait(end.Task());
  _bus->Invoke(_bus->Get<Bought>()).Forget();
  EXPECT_THAT(s_log, ElementsAre("badge"));
  Scenes::Clear();
  _bus->Invoke(_bus->Get<Bought>()).Forget();
  EXPECT_THAT(s_log, ElementsAre("badge"));
  // Makes sure that the task was still open during the second event, without which this would test
  // only an ended listener.
  ASSERT_FALSE(running.IsDone());
  end.TrySetResult();
}

TEST_F(EventBusTest, RefusesUnknownAndDoubleEvents) {
  // Being derived from a known event isn't enough; the class itself has to be registered.
  class Sold final : public Bought {};
  EXPECT_THROW(_bus->Get<Sold>(), KeyNotFoundException);
  EXPECT_THROW(_bus->Subscribe<Sold>(_a.get(), &ShopScreen::OnBought), KeyNotFoundException);
  const auto event = std::make_shared<Bought>();
  // The second entry has the same class as the first, which is what the bus refuses.
  EXPECT_THROW(New<Dispatcher<IShopEvent>>(std::vector<std::shared_ptr<IShopEvent>>{event, event}),
               DuplicateKeyException);
}

// Those that a bus hands out to other threads are all different ones.
TEST_F(EventBusTest, EventsCanBeTakenOnAnyThread) {
  const auto take = [this] {
    std::set<Bought*> taken;
    // None of these is given back, so the bus has to make a new one for each call.
    for (int i = 0; i < 10'000; ++i) taken.insert(&_bus->Get<Bought>());
    return taken;
  };
  auto elsewhere = std::async(std::launch::async, take);
  auto all = take();
  // merge leaves out addresses that are already in the set, so one handed out on both threads
  // would bring the count below 20,000.
  all.merge(elsewhere.get());
  EXPECT_EQ(all.size(), 20'000u);
}

TEST(ReactivePropertyTest, TellsThoseWhoStillListen) {
  std::vector<std::string> calls;
  ReactiveProperty<int> level(1);
  auto a = New<ShopScreen>("a");
  const auto b = New<ShopScreen>("b");
  level.Subscribe(a.get(), [&](int value) { calls.push_back("a" + std::to_string(value)); });
  level.Subscribe(b.get(), [&](int value) {
    calls.push_back("b" + std::to_string(value));
    // From the next round on, this one throws after "b" has been told.
    level.Subscribe(b.get(), [](int) { throw InvalidOperationException("ends the round"); });
  });
  level.Subscribe(a.get(), [&](int value) { calls.push_back("A" + std::to_string(value)); });

  level.SetValueWithoutNotify(2);
  EXPECT_THAT(calls, IsEmpty());
  // Listeners are told even though the value is 2 already.
  level.SetValue(2);
  // Both callbacks of a come before b's, though the second was subscribed last: they go listener
  // by listener.
  EXPECT_THAT(std::exchange(calls, {}), ElementsAre("a2", "A2", "b2"));
  const auto c = New<ShopScreen>("c");
  level.Subscribe(c.get(), [&](int value) { calls.push_back("c" + std::to_string(value)); });
  a = nullptr;
  level.SetValue(2);
  // The ended a is skipped, and the throw after b ends the round before c has its turn. The
  // exception doesn't leave SetValue.
  EXPECT_THAT(std::exchange(calls, {}), ElementsAre("b2"));
  level.Subscribe(b.get(), nullptr)->Dispose();  // and the others of this listener with it
  level.SetValue(4);
  // With b gone nothing throws any more, so c is reached at last.
  EXPECT_THAT(calls, ElementsAre("c4"));
  EXPECT_EQ(level.Value(), 4);
}

}  // namespace
}  // namespace game
