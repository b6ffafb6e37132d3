/*
 * Drives controllers through the runner that ControllerChildren creates and checks what the layers
 * around a controller add: log lines, a way to decline, sub controllers, cancellation and the
 * choice of a result. Probe controllers note their phases in s_log, while a log manager made for
 * these tests gathers formatted lines in s_lines. Runner puts a Main and its subs together; a test
 * then either goes through to the end with RunToDispose or starts game::Run and steps the frames
 * by hand.
 */
#include "framework/runners/controller_runner_decorators.h"

#include <gmock/gmock.h>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Both lists outlive a single test, so the fixture's constructor empties them; otherwise
// ElementsAre would meet entries of an earlier test.
std::vector<std::string> s_log;
std::vector<std::string> s_lines;

// Manager and logger in one: GetLogger hands out this same object whatever the name, so all lines
// land in one list in the order of writing.
class LinesManager : public Implements<ILogManager, ILogger> {
 public:
  std::shared_ptr<ILogger> GetLogger(const std::string&) override { return SharedOf<ILogger>(this); }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }

  bool IsEnabled(LogLevel) const override { return true; }
  void Log(LogLevel level, const std::string& message, const std::exception_ptr& exception) override {
    s_lines.push_back(Format("{0}: {1}{2}", level, message, exception ? " " + MessageOf(exception) : ""));
  }
};

// How a controller behaves: it gives its result after so many frames, unless it fails in a phase.
struct Conduct {
  int result = 0;
  int frames = 0;
  std::string failsAt;
};

template <class Contract>
class ProbeOf : public Implements<Contract> {
 public:
  ProbeOf(std::string name, Conduct plan) : _name(std::move(name)), _plan(std::move(plan)) {}

  Task<> OnInitialize(ResourcesPtr, CancellationToken) override { return Note("initialize"); }
  Task<> OnStart(int, ResourcesPtr, ChildrenPtr, CancellationToken) override { return Note("start"); }
  Task<int> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    // The wait comes before the note, so "execute" appears in s_log, and a planned failure
    // happens, only once the frames have passed.
    if (_plan.frames > 0) co_await DelayFrames(_plan.frames, token);
    co_await Note("execute");
    co_return _plan.result;
  }
  Task<> OnStop(CancellationToken) override { return Note("stop"); }
  Task<> OnDispose(CancellationToken) override { return Note("dispose"); }

 private:
  // Being a coroutine, it passes a planned failure on through the task it returns, to whoever
  // awaits the phase. The entry is written before the throw, so a failing phase is in s_log too.
  Task<> Note(std::string phase) {
    s_log.push_back(_name + " " + phase);
    if (phase == _plan.failsAt) throw InvalidOperationException(_name + " failed");
    co_return;
  }

  std::string _name;
  Conduct _plan;
};

class Main : public ProbeOf<IControllerWithPayloadAndReturn<int, int>> {
  using ProbeOf::ProbeOf;
};
class Sub : public ProbeOf<ISubController<Main, int, int>> {
  using ProbeOf::ProbeOf;
};
class Lazy : public Main, public IOnDemandController<int> {
 public:
  // {7} sets only the result of the plan: a run that goes ahead gives 7, one that declines gives
  // the -1 of GetDefaultResult.
  explicit Lazy(bool hasWork) : Main("lazy", {7}), _hasWork(hasWork) {}
  bool ShouldControllerRun() override { return _hasWork; }
  int GetDefaultResult() override { return -1; }

 private:
  bool _hasWork;
};

class DecoratorsTest : public ::testing::Test {
 protected:
  DecoratorsTest() {
    s_log.clear();
    s_lines.clear();
    LogManager::SetImplementation(New<LinesManager>());
  }
  ~DecoratorsTest() override { LogManager::SetImplementation(nullptr); }

  // The runner of a controller of the class Main, in the whole chain.
  static RunnerOf<Main> Runner(std::shared_ptr<Main> controller, const std::vector<Conduct>& subControllers = {}) {
    ContainerBuilder builder;
    // Each plan becomes a registration of its own, so two plans give two subs. All bear the name
    // "sub" and can't be told apart in s_log.
    for (const auto& plan : subControllers)
      builder.Register<Sub>(Lifetime::Transient, std::string("sub"), plan).AsImplementedInterfaces();
    const auto settings = New<CustomControllerSettings>(builder.Build());
    // The factory returns the instance that the test made, so the test can still look into it
    // after the run, as the one with Careless does.
    return New<ControllerChildren>(nullptr, settings)->Create<Main>([controller] { return controller; });
  }
};

TEST_F(DecoratorsTest, EachPhaseIsLoggedAndEachFailureOnce) {
  RunToDispose(Runner(New<Main>("main", Conduct())), 1, {}).Result();
  EXPECT_THAT(s_lines, ElementsAre("Information: [/Main] Start Initialize", "Information: [/Main] Finish Initialize",
                                   "Information: [/Main] Start Start", "Information: [/Main] Finish Start",
                                   "Information: [/Main] Start Execute", "Information: [/Main] Finish Execute",
                                   "Information: [/Main] Start Stop", "Information: [/Main] Finish Stop",
                                   "Information: [/Main] Start Dispose", "Information: [/Main] Finish Dispose"));
  s_lines.clear();
  // The failure begins in a child and passes through this Execute on its way up. The single error
  // line expected below, with the path /Parent/Main, shows that it isn't logged again for Parent.
  class Parent : public Main {
   public:
    Parent() : Main("parent", {}) {}
    Task<int> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
      co_return co_await RunToDispose(
          children->Create<Main>([] { return New<Main>("child", Conduct{.frames = 1, .failsAt = "execute"}); }), 1,
          token);
    }
  };
  class Quitter : public Main {
   public:
    Quitter() : Main("quitter", {}) {}
    // Not a coroutine, so the exception leaves the call itself instead of coming out of an awaited
    // task.
    Task<int> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override { throw OperationCancelledException(); }
  };
  CancellationTokenSource source;
  const auto failed = game::Run(Runner(New<Parent>()), 1, {});
  const auto cancelled = game::Run(Runner(New<Main>("main", Conduct{.frames = 9})), 1, source.Token());
  source.Cancel();
  Frames(1);
  // Nothing cancels this token, so the exception alone has to make the run count as cancelled.
  const auto hasQuit = game::Run(Runner(New<Quitter>()), 1, CancellationTokenSource().Token());
  EXPECT_THAT(MessageOf(failed.Error()), HasSubstr("Parent during state Executing"));
  EXPECT_TRUE(IsCausedByCancellation(cancelled.Error()));
  EXPECT_TRUE(IsCausedByCancellation(hasQuit.Error()));
  // Leaves only errors and warnings of the three runs. The child's error is expected ahead of the
  // warning for /Main, although Cancel was called before the frame ran.
  std::erase_if(s_lines, [](const auto& line) { return line.starts_with("Information"); });
  EXPECT_THAT(s_lines, ElementsAre("Error: Exception in controller /Parent/Main during state Execute child failed",
                                   "Warning: OperationCanceledException in controller /Main during state Execute",
                                   "Warning: OperationCanceledException in controller /Quitter during state Execute"));
}

TEST_F(DecoratorsTest, AControllerMayDeclineToRun) {
  EXPECT_EQ(RunToDispose(Runner(New<Lazy>(true)), 1, {}).Result(), 7);
  s_log.clear();
  // A controller that declines is still initialized and disposed, but start, execute and stop
  // never reach it.
  EXPECT_EQ(RunToDispose(Runner(New<Lazy>(false)), 1, {}).Result(), -1);
  EXPECT_THAT(s_log, ElementsAre("lazy initialize", "lazy dispose"));
}

TEST_F(DecoratorsTest, SubControllersRunAheadInEachPhase) {
  RunToDispose(Runner(New<Main>("main", Conduct{7}), {{}}), 1, {}).Result();
  EXPECT_THAT(s_log, ElementsAre("sub initialize", "main initialize", "sub start", "main start", "sub execute",
                                 "main execute", "sub stop", "main stop", "sub dispose", "main dispose"));
}

TEST_F(DecoratorsTest, WhatAnExecutionLeavesRunningIsCancelled) {
  class Careless : public Main {
   public:
    Careless() : Main("careless", {}) {}
    Task<int> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
      executeToken = token;
      co_await NextFrame();
      co_return 1;
    }
    CancellationToken executeToken;
  };
  const auto controller = New<Careless>();
  // Run is given an empty token, so the cancellation seen at the end must come from the runners
  // themselves, once Execute is over.
  const auto run = game::Run(Runner(controller), 1, {});
  EXPECT_FALSE(controller->executeToken.IsCancelled());
  Frames(1);
  EXPECT_EQ(run.Result(), 1);
  EXPECT_TRUE(controller->executeToken.IsCancelled());
}

// Whatever the others do, all have ended when the result is there, and the main controller can be stopped.
TEST_F(DecoratorsTest, TheFirstResultWins) {
  // Here frames is the frame in which the run must end. A sub's 0 doesn't count as a result: in
  // the second case it is there at once, yet the run waits for main's 7. A sub's 5 ends the run
  // before main is ready, while main's own 0 does count. Failing subs are passed over, but a
  // failure of main ends the run. Where main ends while a sub still waits, one more frame is
  // expected, such as 3 for a delay of 2.
  const struct {
    Conduct main;
    std::vector<Conduct> subs;
    int frames;
    std::string result;
  } cases[] = {
      {{.result = 0, .frames = 1}, {}, 1, "0"},
      {{.result = 7, .frames = 2}, {{.result = 0}}, 2, "7"},
      {{.result = 7, .frames = 9}, {{.result = 0}, {.result = 5, .frames = 1}, {.result = 6, .frames = 9}}, 1, "5"},
      {{.result = 0, .frames = 2}, {{.result = 5, .frames = 9}}, 3, "0"},
      {{.result = 7, .frames = 2}, {{.result = 5, .failsAt = "initialize"}}, 2, "7"},
      {{.result = 7, .frames = 2}, {{.failsAt = "execute"}, {.failsAt = "execute"}}, 2, "7"},
      {{.frames = 9}, {{.failsAt = "execute"}, {.result = 5, .frames = 1}}, 1, "5"},
      {{.frames = 1, .failsAt = "execute"}, {{.result = 5, .frames = 9}}, 2, "main failed"},
  };
  for (const auto& [main, subs, frames, result] : cases) {
    const auto runner = Runner(New<Main>("main", main), subs);
    const auto run = game::Run(runner, 1, {});
    // Checks the exact frame: still running after frames - 1, done after one more. For a case with
    // 1 that means running before any frame has passed.
    Frames(frames - 1);
    EXPECT_FALSE(run.IsDone()) << result;
    Frames(1);
    ASSERT_TRUE(run.IsDone()) << result;
    const auto error = run.Error();
    EXPECT_THAT(error ? Describe(error) : std::to_string(run.Result()), HasSubstr(result));
    // Run, unlike RunToDispose, leaves stopping and disposing to the caller.
    runner->Stop({}).Result();
    runner->Dispose({}).Result();
    // A sub that failed at initialize keeps that status even after Dispose; the others must have
    // been disposed along with the main controller.
    for (const auto& sub : runner->GetControllerChildren()->GetChildrenRunners())
      EXPECT_THAT(sub->Status(), ::testing::AnyOf(ControllerStatus::Disposed, ControllerStatus::FailedAtInitialize));
  }
}

}  // namespace
}  // namespace game
