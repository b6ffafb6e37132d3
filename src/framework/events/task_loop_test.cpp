/*
 * Steps AsyncLoop through single frames to pin down when it calls, waits and ends.
 */
#include "framework/events/task_loop.h"

#include <gtest/gtest.h>

#include "platform/tasks/completion_source.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

TEST(TaskLoopTest, CallsOnceAFrameUntilStopped) {
  int calls = 0;
  const auto count = [&]() -> Task<> {
    ++calls;
    co_return;
  };
  CancellationTokenSource source;
  const TaskCompletionSource<int> open;
  // `open` is never completed, so only the token can stop this loop.
  const auto loop = AsyncLoop(count, source.Token(), open.Task());
  EXPECT_EQ(calls, 1);
  Frames(2);
  EXPECT_EQ(calls, 3);
  source.Cancel();
  // The loop is suspended in Yield and asks its stop condition only when the next frame resumes
  // it.
  EXPECT_FALSE(loop.IsDone());
  Frames(1);
  EXPECT_EQ(calls, 3);
  EXPECT_EQ(loop.Status(), TaskStatus::Succeeded);
  // With the token already cancelled, the condition is met before the first call, so the loop ends
  // at once and `calls` stays 3.
  EXPECT_EQ(AsyncLoop(count, source.Token()).Status(), TaskStatus::Succeeded);
  EXPECT_EQ(calls, 3);
}

TEST(TaskLoopTest, LetsALongCallFinish) {
  TaskCompletionSource<> work;
  TaskCompletionSource<> until;
  int calls = 0;
  const auto loop = AsyncLoop(
      [&] {
        ++calls;
        return work.Task();
      },
      {}, until.Task());
  Frames(2);
  // Ending `until` does not interrupt the call that is still waiting for `work`.
  until.TrySetResult();
  Frames(1);
  EXPECT_FALSE(loop.IsDone());
  work.TrySetResult();
  // The call is over, but the loop still yields once before it asks whether to stop.
  EXPECT_FALSE(loop.IsDone());
  Frames(1);
  EXPECT_TRUE(loop.IsDone());
  EXPECT_EQ(calls, 1);
}

}  // namespace
}  // namespace game
