/*
 * Checks coroutine tasks by the order in which they write to a shared log and by the status,
 * result or error they end with. A test starts coroutines, which run at once up to their first
 * open wait. Then it runs frames, completes a source or shuts the loop down, and looks at what has
 * happened. Delays count the time of the frames, 16 ms each unless a test says otherwise, and not
 * that of the clock.
 */
#include "platform/tasks/task.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>

#include "platform/tasks/async_lock.h"
#include "platform/tasks/background.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

// The threads that the tests start don't write to it, so it needs no lock.
std::vector<std::string> s_log;

class TaskTest : public ::testing::Test {
 protected:
  // The test framework makes a new fixture for each test, so none sees the entries of the one
  // before.
  TaskTest() { s_log.clear(); }
};

Task<int> Add(int a, int b) {
  s_log.push_back("begin");
  co_await NextFrame();
  s_log.push_back("end");
  co_return a + b;
}

TEST_F(TaskTest, StartsInTheCallAndGoesOnInTheFrame) {
  const auto sum = Add(1, 2);
  EXPECT_THAT(s_log, ElementsAre("begin"));
  Frames(1);
  EXPECT_EQ(sum.Result(), 3);
}

TEST_F(TaskTest, SeveralMayAwaitOneTaskAndGoOnInTheirOrder) {
  TaskCompletionSource<std::string> source;
  // Name and task are parameters by value, which the coroutine keeps in its own frame. A capture
  // would stay in the lambda object, which would then have to outlive the wait.
  const auto wait = [](std::string name, Task<std::string> task) -> Task<> { s_log.push_back(name + co_await task); };
  const auto a = wait("a", source.Task());
  const auto b = wait("b", source.Task());
  EXPECT_TRUE(source.TrySetResult("1"));
  // The first result stands: the waiters log "a1" and "b1", not "a2".
  EXPECT_FALSE(source.TrySetResult("2"));
  EXPECT_THAT(s_log, ElementsAre("a1", "b1"));  // before the completing call returned
}

// A completion runs everything that follows from it, like nested calls would.
TEST_F(TaskTest, WaitersOfWaitersComeBeforeTheNextWaiter) {
  TaskCompletionSource<> source;
  const auto inner = [](Task<> task, std::string name) -> Task<> {
    co_await task;
    s_log.push_back(name);
  };
  const auto first = inner(source.Task(), "first");
  const auto behindFirst = inner(first, "behind first");
  const auto second = inner(source.Task(), "second");
  source.TrySetResult();
  EXPECT_THAT(s_log, ElementsAre("first", "behind first", "second"));
}

TEST_F(TaskTest, AnAbandonedSourceCancelsThoseWhoWait) {
  auto source = std::make_unique<TaskCompletionSource<>>();
  const auto task = source->Task();
  source.reset();
  Frames(1);
  EXPECT_EQ(task.Status(), TaskStatus::Cancelled);

  // Also when another thread has completed it and the main thread is the last to let go.
  auto shared = std::make_shared<TaskCompletionSource<int>>();
  const auto completed = shared->Task();
  // The thread's copy of the pointer is gone once join returns, so the reset below destroys the
  // source on the main thread, before any frame has run. The result must win over the cancellation
  // that an abandoned source brings.
  std::thread([shared] { shared->TrySetResult(1); }).join();
  shared.reset();
  Frames(1);
  EXPECT_EQ(completed.Result(), 1);
}

TEST_F(TaskTest, LongChainsDontGrowTheStack) {
  constexpr int kLength = 100'000;
  TaskCompletionSource<int> innermost;
  const auto next = [](Task<int> inner) -> Task<int> { co_return 1 + co_await inner; };
  auto outermost = innermost.Task();
  // Each coroutine waits for the one made before it and adds 1, so a 0 at the inside arrives as
  // 100,000 at the outside. Resuming each waiter from within the one it waited for would need as
  // many nested calls.
  for (int i = 0; i < kLength; ++i) outermost = next(std::move(outermost));
  innermost.TrySetResult(0);
  EXPECT_EQ(outermost.Result(), kLength);
  // Letting go of the chain must not recurse through all its frames either.
  outermost = {};  // each frame holds the one within
}

TEST_F(TaskTest, SourcesThatCompleteOneAnotherDontGrowTheStack) {
  constexpr int kLength = 100'000;
  // The coroutines keep pointers to the elements, so the vector has its full size from the start
  // and must not grow.
  std::vector<TaskCompletionSource<>> sources(kLength);
  const auto pass = [](Task<> before, TaskCompletionSource<>* next) -> Task<> {
    co_await before;
    next->TrySetResult();
  };
  for (int i = 0; i + 1 < kLength; ++i) pass(sources[i].Task(), &sources[i + 1]).Forget();
  // Here the chain runs through the coroutines' own calls: each completes the next source while it
  // is itself being resumed. Still, the last source has succeeded by the time this outermost call
  // returns.
  sources.front().TrySetResult();
  EXPECT_EQ(sources.back().Status(), TaskStatus::Succeeded);
}

// Nobody outside keeps a reference to it in the test, while both its coroutines use its members
// after a wait. So the tasks themselves have to keep it alive.
class LoadingScreen : public Object {
 public:
  explicit LoadingScreen(std::string name) : _name(std::move(name)) { Load().Forget(); }
  ~LoadingScreen() override { s_log.push_back("~" + _name); }

  Task<> Load() {
    co_await NextFrame();
    s_log.push_back(_name + " loaded");
  }
  void Click() {
    // The coroutine is a lambda, whose only tie to the object is a captured pointer. Start is
    // given the object as well, so that it lives as long as the task.
    Start(this, [this]() -> Task<> {
      co_await DelayFrames(2);
      s_log.push_back(_name + " clicked");
    }).Forget();
  }

 private:
  std::string _name;
};

TEST_F(TaskTest, AnObjectLivesUntilItsTasksHaveEnded) {
  New<LoadingScreen>("a screen from its constructor");
  // Both waits of "b" begin before the first frame: it is loaded in frame 1 and clicked in frame
  // 2, and is destroyed only after the later of them.
  New<LoadingScreen>("b")->Click();
  Frames(1);
  EXPECT_THAT(s_log, ElementsAre("a screen from its constructor loaded", "~a screen from its constructor", "b loaded"));
  Frames(1);
  EXPECT_EQ(s_log.back(), "~b");
}

Task<> Fail(std::string message) {
  co_await NextFrame();
  throw InvalidOperationException(message);
}

TEST_F(TaskTest, OnlyUnobservedFailuresAreReported) {
  // The handler is shared by the whole program, so the earlier one is put back at the end.
  auto earlier = UnobservedErrors::SetHandler([](const auto& error) { s_log.push_back(MessageOf(error)); });
  const auto catches = []() -> Task<> {
    try {
      co_await Fail("caught");
    } catch (const InvalidOperationException&) {
    }
  };
  catches().Forget();
  Fail("dropped").Forget();
  {
    // An error is reported when nobody can ask for it any more. "dropped" has no holder and is
    // reported in the frame where it fails; "kept" waits until this variable goes out of scope.
    // Reading its status doesn't count as observing the error.
    const auto kept = Fail("kept");
    Frames(1);
    EXPECT_THAT(s_log, ElementsAre("dropped"));
    EXPECT_EQ(kept.Status(), TaskStatus::Failed);
  }
  EXPECT_THAT(s_log, ElementsAre("dropped", "kept"));
  UnobservedErrors::SetHandler(std::move(earlier));
}

TEST_F(TaskTest, WhenAllWaitsForAllAndRaisesTheFirstInOrder) {
  const auto failAfter = [](int frames, std::string message) -> Task<> {
    co_await DelayFrames(frames);
    s_log.push_back(message);
    throw InvalidOperationException(message);
  };
  auto earlier = UnobservedErrors::SetHandler([](const auto& error) { s_log.push_back("also " + MessageOf(error)); });
  // "early" fails in frame 1, but the whole stays open until "late" fails in frame 2. Result then
  // raises "late", since it comes first among the arguments.
  auto all = WhenAll(failAfter(2, "late"), failAfter(1, "early"), CompletedTask());
  Frames(1);
  EXPECT_FALSE(all.IsDone());
  Frames(1);
  try {
    all.Result();
    FAIL();
  } catch (const InvalidOperationException& error) {
    EXPECT_EQ(error.Message(), "late");
  }
  // The error that wasn't raised is reported once the combined task is let go, hence "also early"
  // at the end of the log.
  all = {};
  EXPECT_THAT(s_log, ElementsAre("early", "late", "also early"));
  UnobservedErrors::SetHandler(std::move(earlier));
  const auto results = WhenAll(Add(1, 1), FromResult<std::string>("text"));
  Frames(1);
  EXPECT_EQ(results.Result(), std::tuple(2, "text"));
}

TEST_F(TaskTest, WaitsEndByTimeTokenAndLimit) {
  CancellationTokenSource source;
  const auto delay = [](GameTime::Duration time, CancellationToken token) -> Task<> { co_await Delay(time, token); };
  // Two frames make 32 ms. That is past the delays of 20 ms and the limits of 20 and 30 ms, but
  // short of the delay of 40 ms, which is still open when the token is cancelled.
  const auto ended = delay(20ms, {});
  const auto cancelled = delay(1h, source.Token());
  const auto abandoned = WithCancellation(delay(40ms, {}), source.Token());
  const auto late = WithTimeout(delay(1h, {}), 30ms);
  const auto inTime = WithTimeout(delay(20ms, {}), 1h);
  const auto until = [](std::function<bool()> isSo, GameTime::Duration limit) -> Task<bool> {
    co_return co_await WaitUntil(std::move(isSo), limit);
  };
  const auto inVain = until([] { return false; }, 20ms);
  const auto soon = until([&] { return ended.IsDone(); }, 1h);
  // With a limit of zero the answer is there without a frame.
  EXPECT_FALSE(until([] { return false; }, {}).Result());
  EXPECT_EQ(ended.Status(), TaskStatus::Pending);
  Frames(2);
  EXPECT_EQ(ended.Status(), TaskStatus::Succeeded);
  EXPECT_EQ(inTime.Status(), TaskStatus::Succeeded);
  EXPECT_FALSE(inVain.Result());
  EXPECT_TRUE(soon.Result());
  EXPECT_TRUE(IsError<TimeoutException>([&] {
    try {
      late.Result();
    } catch (...) {
      return std::current_exception();
    }
    return std::exception_ptr();
  }()));
  source.Cancel();
  // WithCancellation ends within the call to Cancel, while the delay that was given the token
  // itself is checked after a further frame.
  EXPECT_EQ(abandoned.Status(), TaskStatus::Cancelled);
  Frames(1);
  EXPECT_EQ(cancelled.Status(), TaskStatus::Cancelled);
}

TEST_F(TaskTest, WaitsEndInTheOrderOfPhasesAndThenOfTheirBeginning) {
  const auto note = [](std::string name, auto wait) -> Task<> {
    try {
      co_await wait();
      s_log.push_back(name);
    } catch (const Exception& error) {
      s_log.push_back(name + ": " + error.Message());
    }
  };
  int asked = 0;
  // It is asked once when the wait begins and once in each frame, so the third call, which throws,
  // falls into frame 2.
  const auto failsLater = [&] { return ++asked < 3 ? false : throw FormatException("failed"); };
  // The longest duration must not overflow when it is added to the present time; the wait stays
  // open until the shutdown.
  note("never", [] { return Delay(GameTime::Duration::max()); }).Forget();
  note("last", [] { return Yield(FramePhase::Last); }).Forget();
  note("two frames", [] { return DelayFrames(2); }).Forget();
  note("predicate", [&] { return WaitUntil(failsLater); }).Forget();
  note("next frame", [] { return NextFrame(); }).Forget();
  note("20 ms", [] { return Delay(20ms); }).Forget();
  Frames(1);
  // "last" began before "next frame" but belongs to a later phase. The exchange empties the log,
  // so the next check sees frame 2 alone.
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("next frame", "last"));
  Frames(1);
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("two frames", "predicate: failed", "20 ms"));
  FrameLoop::Shutdown();
  EXPECT_THAT(s_log, ElementsAre("never: The operation was canceled."));
}

TEST_F(TaskTest, OtherThreadsPostTheirResults) {
  const auto id = RunInBackground([] { return std::this_thread::get_id(); });
  const auto failed = RunInBackground([] { throw FormatException("bad file"); });
  EXPECT_NE(Finish(id), std::this_thread::get_id());
  EXPECT_THROW(Finish(failed), FormatException);

  std::atomic<int> sum = 0;
  std::thread other([&] {
    // The call returns only after the main thread has run the function, so 3 is set first and the
    // increment makes it 4. The main thread has to run frames meanwhile; joining at once would
    // leave both waiting for each other.
    SendToMainThread([&] { sum = 3; });
    ++sum;
  });
  while (sum == 0) Frames(1);
  other.join();
  EXPECT_EQ(sum, 4);
}

TEST_F(TaskTest, BackgroundWorkIsDoneBeforeTheProgramEnds) {
  const auto end = [] {
    static std::atomic<int> s_done = 0;
    // FinishBackgroundWork has to wait out the sleep, and the work given after it must be done
    // before the count is read. Both together make the exit code 2.
    RunInBackground([] {
      std::this_thread::sleep_for(50ms);
      ++s_done;
    }).Forget();
    FinishBackgroundWork();
    RunInBackground([] { ++s_done; }).Forget();  // as a late destructor does
    std::_Exit(s_done);
  };
  // The child process starts the test program anew instead of going on from a fork, in which the
  // threads of earlier tests would be missing.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(end(), ::testing::ExitedWithCode(2), "");
}

TEST_F(TaskTest, TheLockGoesFromOneToTheNext) {
  AsyncLock lock;
  const auto work = [&](std::string name) -> Task<> {
    // The lock is held as long as this variable lives, over the wait and also when an exception
    // unwinds the coroutine. Without a name it would be released at the end of the statement.
    const auto held = co_await lock.Acquire();
    s_log.push_back(name);
    co_await NextFrame();
    if (name == "b") throw InvalidOperationException("released all the same");
  };
  const auto a = work("a");
  const auto b = work("b");
  const auto c = work("c");
  EXPECT_THAT(s_log, ElementsAre("a"));
  Frames(1);
  EXPECT_THAT(s_log, ElementsAre("a", "b"));
  Frames(1);
  EXPECT_THAT(s_log, ElementsAre("a", "b", "c"));
  Frames(1);
  EXPECT_THROW(b.Result(), InvalidOperationException);
}

TEST_F(TaskTest, ShutdownUnwindsEveryOpenWait) {
  TaskCompletionSource<> source;
  const auto waits = [](std::string name, Task<> task) -> Task<> {
    // It stands outside the try block, so it logs when the coroutine's frame is unwound and not
    // when the first cancellation is caught.
    struct Note {
      std::string name;
      ~Note() { s_log.push_back(name); }
    } note{name};
    try {
      co_await task;
    } catch (const OperationCancelledException&) {
    }
    co_await NextFrame();  // even a task that clings to life
  };
  const auto a = waits("source", source.Task());
  const auto b = waits("frame", Fail("never"));
  // The first wait is cancelled and the coroutine catches that; the wait for a frame it then
  // begins is cancelled too, so the task ends as cancelled instead of staying open.
  FrameLoop::Shutdown();
  EXPECT_THAT(s_log, ::testing::UnorderedElementsAre("source", "frame"));
  EXPECT_EQ(a.Status(), TaskStatus::Cancelled);
}

}  // namespace
}  // namespace game
