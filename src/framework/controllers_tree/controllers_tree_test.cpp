#include "framework/controllers_tree/controllers_tree.h"

#include <gmock/gmock.h>

#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using enum ControllerStatus;

std::vector<std::string> s_calls;

struct Plan {
  std::string failsAt;
  Task<> executes = CompletedTask();
};

class Probe : public Implements<IControllerWithPayloadAndReturn<int, int>> {
 public:
  Probe(std::string name, Plan plan) : _name(std::move(name)), _plan(std::move(plan)) {}

  Task<> OnInitialize(ResourcesPtr resources, CancellationToken) override {
    resources->Attach([this] { Note("release"); });
    Note("initialize");
    co_return;
  }
  Task<> OnStart(int payload, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    _payload = payload;
    Note("start");
    co_return;
  }
  Task<int> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    Note("execute");
    co_await _plan.executes;
    co_return _payload * 2;
  }
  Task<> OnStop(CancellationToken) override {
    co_await NextFrame();
    Note("stop");
  }
  Task<> OnDispose(CancellationToken) override {
    Note("dispose");
    co_return;
  }

 private:
  void Note(const std::string& phase) {
    s_calls.push_back(_name + " " + phase);
    if (phase == _plan.failsAt) throw InvalidOperationException(_name + " failed");
  }

  std::string _name;
  Plan _plan;
  int _payload = 0;
};

void Frames(int count) {
  while (count-- > 0) FrameLoop::RunFrame(std::chrono::milliseconds(16));
}

std::string ErrorOf(const Task<>& task) {
  try {
    task.Result();
    return "";
  } catch (...) {
    return Describe(std::current_exception());
  }
}

class ControllersTreeTest : public ::testing::Test {
 protected:
  ControllersTreeTest() { s_calls.clear(); }

  static auto Root(Plan plan = {}) {
    return ControllersTreeBootstrap::Create<int, int>(New<Probe>("root", std::move(plan)));
  }
  template <class Parent>
  static auto Child(const Parent& parent, std::string name, Plan plan = {}) {
    return parent->GetControllerChildren()->template Create<Probe>([=] { return New<Probe>(name, plan); });
  }
};

TEST_F(ControllersTreeTest, RunsFromBeginningToEnd) {
  const auto root = Root();
  EXPECT_EQ(root->PathInTree(), "/RootController`2");
  const auto result = RunToDispose(root, 21, {});
  Frames(1);
  EXPECT_EQ(result.Result(), 42);
  EXPECT_EQ(root->Status(), Disposed);
  EXPECT_THAT(s_calls, ElementsAre("root initialize", "root start", "root execute", "root stop", "root dispose",
                                   "root release"));
}

Task<> Call(TypedRunner<int, int> runner, char phase) {
  switch (phase) {
    case 'I': co_return co_await runner->Initialize({});
    case 'S': co_return co_await runner.Start(1, {});
    case 'E': co_await runner.Execute({}); co_return;
    case 'T': co_return co_await runner->Stop({});
    default: co_return co_await runner->Dispose({});
  }
}

// Every phase at every status: what isn't allowed is refused and changes nothing.
TEST_F(ControllersTreeTest, RefusesPhasesOutOfOrder) {
  const struct {
    ControllerStatus status;
    std::string allowed;
    std::string failsAt;
  } cases[] = {{Created, "I"},
               {FailedAtInitialize, "", "initialize"},
               {Initialized, "SD"},
               {Executing, ""},
               {FailedAtStart, "D", "start"},
               {Started, "ETD"},
               {Executed, "TD"},
               {FailedAtExecution, "TD", "execute"},
               {Stopped, "D"},
               {Disposed, ""},
               {FailedAtStop, "D", "stop"}};
  for (const auto& [status, allowed, failsAt] : cases) {
    for (const char phase : std::string("ISETD")) {
      const TaskCompletionSource<> open;
      const auto runner = Root({failsAt, status == Executing ? open.Task() : CompletedTask()});
      for (const char earlier : std::string("ISETD")) {
        if (runner->Status() == status) break;
        const auto call = Call(runner, earlier);
        Frames(1);
        ErrorOf(call);
      }
      ASSERT_EQ(runner->Status(), status);

      const auto attempt = Call(runner, phase);
      Frames(1);
      const bool isRefused = ErrorOf(attempt).find("lifecycle violation") != std::string::npos;
      EXPECT_EQ(isRefused, allowed.find(phase) == std::string::npos) << ToString(status) << " " << phase;
      if (isRefused) EXPECT_EQ(runner->Status(), status);
    }
  }
}

TEST_F(ControllersTreeTest, TakesItsChildrenAlongAndGathersFailures) {
  const auto root = Root({"dispose"});
  const auto running = game::Run(root, 1, {});
  const auto a = Child(root, "a", {"stop"});
  const auto b = Child(root, "b");
  const auto unused = Child(root, "unused");
  EXPECT_EQ(a->PathInTree(), "/RootController`2/Probe");
  const auto runningA = game::Run(a, 1, {});
  const auto runningB = game::Run(b, 1, {});
  s_calls.clear();

  const auto disposed = root->Dispose({});
  const auto elsewhere = b->AwaitControllerStatus(Disposed, {});
  Frames(1);
  EXPECT_THAT(s_calls, ElementsAre("a stop", "b stop", "a dispose", "a release", "b dispose", "b release",
                                   "root dispose", "root release"));
  EXPECT_TRUE(elsewhere.IsDone());
  EXPECT_EQ(unused->Status(), Created);
  EXPECT_EQ(root->Status(), Disposed);
  const auto error = ErrorOf(disposed);
  EXPECT_THAT(error, ::testing::HasSubstr("RootController`2 during state Disposing"));
  EXPECT_LT(error.find("during state Stopping"), error.find("root failed"));
}

TEST_F(ControllersTreeTest, ResourcesAttachedDuringTheReleaseAreReleasedToo) {
  const auto resources = New<ControllerResources>();
  resources->Attach([&] { resources->Attach([] { s_calls.push_back("late"); }); });
  resources->Dispose();
  EXPECT_THAT(s_calls, ElementsAre("late"));
}

// A parent that waits for a child which another party is stopping goes on also when that fails.
TEST_F(ControllersTreeTest, AFailedStopLeavesNobodyWaiting) {
  const auto root = Root();
  const auto running = game::Run(root, 1, {});
  const auto child = Child(root, "child", {"stop"});
  const auto runningChild = game::Run(child, 1, {});
  const auto stoppedByOther = child->Stop({});
  const auto stopped = root->Stop({});
  Frames(2);
  EXPECT_THAT(ErrorOf(stoppedByOther), ::testing::HasSubstr("child failed"));
  EXPECT_EQ(stopped.Status(), TaskStatus::Succeeded);
}

}  // namespace
}  // namespace game
