/*
 * Runs a probe controller through the phases of a runner's life and checks which phases each
 * status allows, how failures travel between children and parent, and when resources are released.
 * The probe writes its phases to s_log, and its plan makes it fail in one phase or execute until a
 * given task ends. Its stop waits for the next frame, so a test sees the status Stopping until it
 * runs frames. s_log is shared by the tests, and the fixture empties it before each one.
 */
#include "framework/controllers_tree/controllers_tree.h"

#include <gmock/gmock.h>

#include "platform/core/format.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using enum ControllerStatus;

std::vector<std::string> s_log;

struct Plan {
  // Name of the phase in which the probe throws, spelled as it is passed to Note, such as "stop".
  std::string failsAt;
  // Execute waits for this task, so one that stays open holds the runner at Executing.
  Task<> executes = CompletedTask();
};

class Probe : public Implements<IControllerWithPayloadAndReturn<int, int>> {
 public:
  Probe(std::string name, Plan plan) : _name(std::move(name)), _plan(std::move(plan)) {}

  Task<> OnInitialize(ResourcesPtr resources, CancellationToken) override {
    // Attached before the phase is noted, so that the resource is already held when initialize is
    // the phase that fails.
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
    // Logged before the throw, so a phase that fails shows up in the log as well.
    s_log.push_back(_name + " " + phase);
    if (phase == _plan.failsAt) throw InvalidOperationException(_name + " failed");
  }

  std::string _name;
  Plan _plan;
  int _payload = 0;
};

// Turns the outcome of a task into text: the description of its failure, or an empty string if it
// succeeded.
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
  ControllersTreeTest() { s_log.clear(); }
  ~ControllersTreeTest() override { FrameLoop::Shutdown(); }

  static auto Root(Plan plan = {}) {
    return ControllersTreeBootstrap::Create<int, int>(New<Probe>("root", std::move(plan)));
  }
  template <class Parent>
  static auto Child(const Parent& parent, std::string name, Plan plan = {}) {
    // The factory holds copies of the name and the plan, so it doesn't depend on the arguments of
    // this call.
    return parent->GetControllerChildren()->template Create<Probe>([=] { return New<Probe>(name, plan); });
  }
};

TEST_F(ControllersTreeTest, RunsFromBeginningToEnd) {
  const auto root = Root();
  EXPECT_EQ(root->PathInTree(), "/RootController`2");
  // The probe doubles its payload, so 21 gives 42. The single frame is the one that its stop waits
  // for.
  const auto result = RunToDispose(root, 21, {});
  Frames(1);
  EXPECT_EQ(result.Result(), 42);
  EXPECT_EQ(root->Status(), Disposed);
  EXPECT_THAT(
      s_log, ElementsAre("root initialize", "root start", "root execute", "root stop", "root dispose", "root release"));
}

// Runs the phase that a letter stands for: I, S, E, T for stop, and anything else for dispose. The
// runner is taken by value, so the coroutine has its own while it waits. Execute's result is
// dropped, which gives all phases the same type of task.
Task<> Call(TypedRunner<int, int> runner, char phase) {
  switch (phase) {
    case 'I': co_return co_await runner->Initialize({});
    case 'S': co_return co_await runner.Start(1, {});
    case 'E': co_await runner.Execute({}); co_return;
    case 'T': co_return co_await runner->Stop({});
    default: co_return co_await runner->Dispose({});
  }
}

// Walks the runner through its phases until it has the status.
void BringTo(const TypedRunner<int, int>& runner, ControllerStatus status) {
  for (const char phase : std::string("ISETD")) {
    if (runner->Status() == status) return;
    const auto call = Call(runner, phase);
    // No frame may pass once the status is reached: with Stopping as the goal, a frame would let
    // the stop end and leave the runner at Stopped. With Stopped as the goal, that same frame is
    // needed.
    if (runner->Status() != status) Frames(1);
    call.Error();
  }
}

// Every phase at every status: what isn't allowed is refused and changes nothing. Cleaning up goes as far as it can.
TEST_F(ControllersTreeTest, EachStatusAllowsItsPhases) {
  const struct {
    ControllerStatus status;
    // Letters of the phases that aren't refused. "SD" for Initialized means that I, E and T are.
    std::string allowed;
    // Status after TryRunThroughLifecycleToDispose and one frame. From Stopping it is Stopped: the
    // cleaning is refused, but the stop already under way still ends.
    ControllerStatus cleanedUp;
    std::string failsAt;
  } cases[] = {{Created, "I", Created},
               {FailedAtInitialize, "", FailedAtInitialize, "initialize"},
               {Initialized, "SD", Disposed},
               {FailedAtStart, "D", Disposed, "start"},
               {Started, "ETD", Disposed},
               {Executing, "", Executing},
               {FailedAtExecution, "TD", Disposed, "execute"},
               {Executed, "TD", Disposed},
               {Stopping, "", Stopped},
               {FailedAtStop, "D", Disposed, "stop"},
               {Stopped, "D", Disposed},
               {Disposed, "", Disposed}};
  for (const auto& [status, allowed, cleanedUp, failsAt] : cases) {
    SCOPED_TRACE(ToString(status));
    // Stays open for the whole case, so a runner brought to Executing can't leave that status by
    // itself.
    const TaskCompletionSource<> open;
    // Makes a fresh runner for each attempt, because a phase that is allowed moves the runner on
    // to another status.
    const auto make = [&] {
      const auto runner = Root({failsAt, status == Executing ? open.Task() : CompletedTask()});
      BringTo(runner, status);
      EXPECT_EQ(runner->Status(), status);
      return runner;
    };
    // Tells a refusal from a failure of the probe itself: the message of a refusal speaks of a
    // "lifecycle violation", while the probe's says "root failed".
    const auto isRefused = [](const Task<>& call) { return ErrorOf(call).find("violation") != std::string::npos; };
    for (const char phase : std::string("ISETD")) {
      const auto runner = make();
      const auto attempt = Call(runner, phase);
      EXPECT_EQ(isRefused(attempt), allowed.find(phase) == std::string::npos) << phase;
      if (isRefused(attempt)) EXPECT_EQ(runner->Status(), status);
      // Lets a stop that was allowed, or one that was already under way, come to its end.
      Frames(1);
      attempt.Error();
    }
    const auto runner = make();
    const auto cleaning = TryRunThroughLifecycleToDispose(runner, {});
    Frames(1);
    EXPECT_EQ(runner->Status(), cleanedUp);
    // Cleaning up is refused only in the midst of a phase. At Created, FailedAtInitialize and
    // Disposed it changes nothing, yet isn't a refusal.
    EXPECT_EQ(isRefused(cleaning), status == Executing || status == Stopping);
  }
}

TEST_F(ControllersTreeTest, AChildThatStillExecutesFailsItsParentsStop) {
  const auto root = Root();
  const TaskCompletionSource<> open;
  const auto busy = Child(root, "busy", {.executes = open.Task()});
  const auto done = Child(root, "done");
  // After this root and done are Executed, while busy hangs in Execute on the open task.
  for (const auto& runner : {root, busy, done}) game::Run(runner, 1, {}).Forget();
  const auto stopped = root->Stop({});
  Frames(2);
  // The failure of root's stop has the child's refusal at its base, so the message tells of
  // Executing, which is busy's status and not root's.
  EXPECT_EQ(MessageOf(BaseException(stopped.Error())),
            "Probe lifecycle violation. You should be at one of the next statuses Started, FailedAtExecution, "
            "Executed. Current is Executing");
  // The refusal of busy doesn't keep its sibling from being stopped.
  EXPECT_THAT((std::vector{root->Status(), busy->Status(), done->Status()}),
              ElementsAre(FailedAtStop, Executing, Stopped));
  // Executed can't be waited for, unlike Disposed, which a later test awaits.
  EXPECT_THROW(root->AwaitControllerStatus(Executed, {}).Forget(), NotSupportedException);
}

TEST_F(ControllersTreeTest, AFactoryThatGivesNothingMakesNoChild) {
  const auto children = Root()->GetControllerChildren();
  const auto name = Type::Of<Probe>().FullName();
  const std::pair<std::function<std::shared_ptr<Probe>()>, std::string> cases[] = {
      {nullptr, "Factory of " + name + " is null"}, {[] { return nullptr; }, name + " factory invoking returned null"}};
  for (const auto& [factory, message] : cases)
    EXPECT_THAT([&] { children->Create<Probe>(factory); }, ::testing::ThrowsMessage<ControllerException>(message));
  // Neither of the two failed calls has left a runner among the children.
  EXPECT_TRUE(children->GetChildrenRunners().empty());
}

TEST_F(ControllersTreeTest, TakesItsChildrenAlongAndGathersFailures) {
  // Two failures are planned: a throws in its stop and root in its dispose. Both must still be
  // released, and both failures must reach whoever disposes root.
  const auto root = Root({"dispose"});
  const auto running = game::Run(root, 1, {});
  const auto a = Child(root, "a", {"stop"});
  const auto b = Child(root, "b");
  const auto unused = Child(root, "unused");
  EXPECT_EQ(a->PathInTree(), "/RootController`2/Probe");
  const auto runningA = game::Run(a, 1, {});
  const auto runningB = game::Run(b, 1, {});
  // Drops what the runs have logged, so that the check below sees the disposal alone.
  s_log.clear();

  const auto disposed = root->Dispose({});
  const auto elsewhere = b->AwaitControllerStatus(Disposed, {});
  Frames(1);
  // Both children stop before either is disposed, and root comes last. Root's own stop isn't run,
  // since Dispose was called on it directly.
  EXPECT_THAT(s_log, ElementsAre("a stop", "b stop", "a dispose", "a release", "b dispose", "b release", "root dispose",
                                 "root release"));
  EXPECT_TRUE(elsewhere.IsDone());
  // A child that was never initialized is passed over, and has logged nothing.
  EXPECT_EQ(unused->Status(), Created);
  EXPECT_EQ(root->Status(), Disposed);
  const auto error = ErrorOf(disposed);
  EXPECT_THAT(error, ::testing::HasSubstr("RootController`2 during state Disposing"));
  // The child's failure, raised while stopping, is told before root's own.
  EXPECT_LT(error.find("during state Stopping"), error.find("root failed"));
}

TEST_F(ControllersTreeTest, ResourcesAreReleasedWhateverHappens) {
  auto resources = New<ControllerResources>();
  const auto note = [](std::string name) { return New<ActionDisposable>([name] { s_log.push_back(name); }); };
  const auto removed = note("removed");
  // This release attaches another resource while the scope is being disposed, which must be
  // released in the same call.
  resources->Attach([&] { resources->Attach(note("attached meanwhile")); });
  resources->Attach([] { throw InvalidOperationException("failed"); });
  resources->Attach(removed);
  resources->Attach(note("last"));
  EXPECT_TRUE(resources->Remove(removed));
  EXPECT_FALSE(resources->Remove(note("never held")));
  EXPECT_THROW(resources->Dispose(), AggregateException);
  // "removed" was released by Remove at once. "attached meanwhile" follows "last" because it was
  // added during the first round and waits for a second. The throwing one in between stops
  // neither.
  EXPECT_THAT(std::exchange(s_log, {}), ElementsAre("removed", "last", "attached meanwhile"));

  resources->Attach(note("kept"));  // a release that failed leaves them open
  EXPECT_EQ(resources->Count(), 1u);
  // Releases "kept", this time without a failure, so the scope is now closed and the next resource
  // is released as soon as it is attached.
  resources->Clear();
  resources->Attach(note("too late"));
  resources = New<ControllerResources>();
  resources->Attach(note("forgotten"));
  // Dropping the last reference without Dispose must release "forgotten" too.
  resources = nullptr;
  EXPECT_THAT(s_log, ElementsAre("kept", "too late", "forgotten"));
}

// A parent that waits for a child which another party is stopping goes on also when that fails.
TEST_F(ControllersTreeTest, AFailedStopLeavesNobodyWaiting) {
  const auto root = Root();
  const auto running = game::Run(root, 1, {});
  const auto child = Child(root, "child", {"stop"});
  const auto runningChild = game::Run(child, 1, {});
  const auto stoppedByOther = child->Stop({});
  const auto stopped = root->Stop({});
  // One frame ends the child's stop, the other root's own, which begins after it.
  Frames(2);
  EXPECT_THAT(ErrorOf(stoppedByOther), ::testing::HasSubstr("child failed"));
  // The child's failure goes to the caller that stopped it and not to root.
  EXPECT_EQ(stopped.Status(), TaskStatus::Succeeded);
}

}  // namespace
}  // namespace game
