/*
 * Measures two costs of the task system: a frame that wakes ten thousand coroutines which then
 * wait again, and the await of a task that is already complete when its caller gets it.
 */
#include <benchmark/benchmark.h>

#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

Task<> WaitForEver(CancellationToken token) {
  while (!token.IsCancelled()) co_await NextFrame();
}

void TenThousandWaitingTasks(benchmark::State& state) {
  CancellationTokenSource source;
  for (int i = 0; i < 10'000; ++i) WaitForEver(source.Token()).Forget();
  for (auto _ : state) FrameLoop::RunFrame(std::chrono::milliseconds(16));
  // The coroutines loop until the token is cancelled, and need one more frame to see it and end.
  source.Cancel();
  FrameLoop::RunFrame({});
}
BENCHMARK(TenThousandWaitingTasks)->Unit(benchmark::kMicrosecond);

[[gnu::noinline]] Task<int> Ready(int value) { co_return value; }

Task<> AwaitReady(benchmark::State* state) {
  for (auto _ : *state) benchmark::DoNotOptimize(co_await Ready(1));
}

void CallAwaitedAtOnce(benchmark::State& state) { AwaitReady(&state).Forget(); }
BENCHMARK(CallAwaitedAtOnce);

}  // namespace
}  // namespace game
