// Whatever runs every frame must not ask the system for memory.
#include "platform/core/event.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/test_allocations.h"

namespace game {
namespace {

class Unit : public Object {
 public:
  Task<int> Move(TaskCompletionSource<int>* arrival) {
    co_await NextFrame();
    arrival->TrySetResult(2);
    co_return 1;
  }
  Task<> Live(Event<int>* moved) {
    for (;;) {
      // Lives in the frame of this coroutine. The pointer that Move holds stays valid, as both
      // waits end before the round does.
      TaskCompletionSource<int> arrival;
      const auto steps = Move(&arrival);
      // Raises 2 + 1 = 3 in each round, in whichever order the two are awaited.
      moved->Raise(co_await arrival.Task() + co_await steps);
    }
  }
  void OnMoved(int steps) { _steps += steps; }
  int Steps() const { return _steps; }

 private:
  int _steps = 0;
};

TEST_F(AllocationTest, WarmTasksAndEventsNeedNoMemory) {
  const auto unit = New<Unit>();
  Event<int> moved;
  moved.Subscribe(unit.get(), &Unit::OnMoved);
  const auto life = unit->Live(&moved);
  EXPECT_EQ(AllocationsOnceWarm([] { FrameLoop::RunFrame(std::chrono::milliseconds(16)); }), 0);
  // Shows that the tasks did run, or a count of 0 would mean nothing: 300 steps are 100 rounds.
  EXPECT_GE(unit->Steps(), 300);
  FrameLoop::Shutdown();
}

}  // namespace
}  // namespace game
