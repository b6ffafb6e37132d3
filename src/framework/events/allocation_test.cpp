// Whatever may run every frame must not ask the system for memory.
#include "framework/events/dispatcher.h"
#include "framework/events/reactive_property.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/test_allocations.h"

namespace game {
namespace {

class Moved final : public IDispatchableEvent {
 public:
  void Reset() override {}
};

class Watcher final : public Object {
 public:
  void OnMoved(const Moved&) { ++calls; }
  // Its task lasts into the next frame, so the bus has to keep the event and the list of tasks
  // until then.
  Task<> OnMovedLater(const Moved*) {
    co_await NextFrame();
    ++calls;
  }
  int calls = 0;
};

TEST_F(AllocationTest, WarmBusesAndPropertiesNeedNoMemory) {
  const auto watcher = New<Watcher>();
  const auto bus = New<Dispatcher<Moved>>(std::vector{std::make_shared<Moved>()});
  bus->Subscribe<Moved>(watcher.get(), &Watcher::OnMoved);
  bus->Subscribe<Moved>(watcher.get(), &Watcher::OnMovedLater);
  ReactiveProperty<int> health;
  health.Subscribe(watcher.get(), [&](int) { ++watcher->calls; });

  const auto frame = [&] {
    bus->Invoke(bus->Get<Moved>()).Forget();
    health.SetValue(1);
    // Lets OnMovedLater end, which gives the event back to the bus. Without this each round would
    // need a new event, and so memory.
    FrameLoop::RunFrame({});
  };
  EXPECT_EQ(AllocationsOnceWarm(frame), 0);
  // Shows that the handlers did run: a round adds at most three calls, so 300 take at least 100
  // rounds.
  EXPECT_GE(watcher->calls, 300);
}

}  // namespace
}  // namespace game
