// Whatever runs every frame must not ask the system for memory.
#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "platform/core/event.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"

#if !__has_feature(address_sanitizer)  // which keeps no used frames, and counts for itself

namespace {
thread_local int s_allocations = 0;
}

void* operator new(std::size_t size) {
  ++s_allocations;
  if (void* const memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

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
      TaskCompletionSource<int> arrival;
      const auto steps = Move(&arrival);
      moved->Raise(co_await arrival.Task() + co_await steps);
    }
  }
  void OnMoved(int steps) { _steps += steps; }
  int Steps() const { return _steps; }

 private:
  int _steps = 0;
};

TEST(AllocationTest, WarmTasksAndEventsNeedNoMemory) {
  const auto unit = New<Unit>();
  Event<int> moved;
  moved.Subscribe(unit.get(), &Unit::OnMoved);
  const auto life = unit->Live(&moved);
  const auto frames = [](int count) {
    while (count-- > 0) FrameLoop::RunFrame(std::chrono::milliseconds(16));
  };
  frames(3);
  const auto before = s_allocations;
  const auto steps = unit->Steps();
  frames(100);
  EXPECT_EQ(s_allocations, before);
  EXPECT_EQ(unit->Steps(), steps + 300);
  FrameLoop::Shutdown();
}

}  // namespace
}  // namespace game

#endif
