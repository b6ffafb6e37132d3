/*
 * Drives state machines frame by frame and checks what their states, hooks and decorators log.
 * Usually a test lines up answers with Begin, which also empties the log; a State takes the next
 * answer when it executes and turns it into an instruction. An Observer beside the outer machine
 * logs the stack before a state executes, and exposes the machine's inner side through a static
 * weak pointer. Answers, log and names are static, so what one run leaves there is still there for
 * the next.
 */
#include "framework/state_machine/state_machine.h"

#include <gmock/gmock.h>

#include <deque>
#include <map>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

std::deque<std::string> s_answers;  // of the states, in the order in which they run
std::vector<std::string> s_log;
// Looked up with [], so an instruction made without Instruction() reads as an empty name. The keys
// keep their instructions alive until the fixture clears the map.
std::map<InstructionPtr, std::string> s_names;

// Reads an answer: a state's name ("B?" is ignored in history, "S" fails to stop, nobody waits for "I"), "none",
// "back", "exit", "exit X" or "many B C D".
InstructionPtr Instruction(const std::string& text);

// A run takes one answer from the front, so a test needs as many answers as such states execute.
// The name comes with the payload and stays empty when the state is cancelled before its start.
class State : public Implements<IStateController<std::string>> {
 public:
  Task<> OnStart(std::string name, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    _name = name;
    co_return;
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    auto answer = s_answers.front();
    s_answers.pop_front();
    // "wait" yields to the token; "deaf" sits out a frame without looking at it and then gives
    // null. "give up" raises a cancellation that nobody has asked for, and "fail" a plain error.
    if (answer == "wait") co_await DelayFrames(1000, token);
    if (answer == "deaf") co_await NextFrame();
    if (answer == "give up") throw OperationCancelledException();
    if (answer == "fail") throw InvalidOperationException(_name + " failed");
    co_return Instruction(answer);
  }
  Task<> OnStop(CancellationToken) override {
    // Logged before the frame that stopping takes, so whatever happens meanwhile shows up between
    // the stop and the disposal.
    s_log.push_back("stop " + _name);
    co_await NextFrame();
    if (_name == "S") throw InvalidOperationException("S didn't stop");
  }
  Task<> OnDispose(CancellationToken) override {
    s_log.push_back("dispose " + _name);
    co_return;
  }

 private:
  std::string _name;
};

InstructionPtr Instruction(const std::string& text) {
  if (text == "none") return StateMachineInstruction::None;
  if (text == "back") return StateMachineInstruction::GoBack;
  if (text == "exit") return StateMachineInstruction::Exit;
  if (text == "nothing" || text == "deaf") return nullptr;
  // Reads the rest as an instruction of its own: "exit X" ends the machine with the instruction
  // for state X as its result.
  if (text.starts_with("exit ")) return StateMachineInstruction::ExitTo(Instruction(text.substr(5)));
  if (text.starts_with("many")) {
    std::vector<InstructionPtr> all;
    // One state for each letter: "many BCD" leads to B, C and D, while "many" alone gives an empty
    // list.
    for (const char name : text.substr(4))
      if (name != ' ') all.push_back(Instruction({name}));
    return StateMachineInstruction::GoToMany(all);
  }
  // Only the first letter becomes the state's own name, but the map keeps the whole text: "B?"
  // logs "stop B" and appears as "B?" in histories.
  const auto state = StateMachineInstruction::GoTo<State>([] { return New<State>(); }, text.substr(0, 1));
  s_names[state] = text;
  if (text == "I") state->DontAwaitStopAndDispose();
  return text.ends_with("?") ? state->IgnoreInHistory() : state;
}

// Notes the history whenever a state is about to run, and hands out the machine's inner side.
class Observer : public Implements<IStateMachineDecorator, IStateMachineHooks> {
 public:
  Task<> OnStart(std::shared_ptr<IStateMachineInternalApi> api, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    // Weak, so that tests can reach the machine without keeping it alive; the member below does
    // hold it, and must go with the decorator.
    s_api = api;
    _api = std::move(api);
    // The machine holds hooks weakly. They go on being called after Execute has returned, because
    // the decorator itself lives on as a child.
    _api->AddHooks(SharedOf<IStateMachineHooks>(this));
    co_return;
  }
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    s_log.push_back("observe");
    co_return {};
  }
  Task<> OnBeforeExecute(RunnerPtr) override {
    std::string history;
    for (const auto& instruction : _api->GetStateMachineInstructionsInStack()) history += s_names[instruction];
    s_log.push_back(history);
    co_return;
  }

  static std::weak_ptr<IStateMachineInternalApi> s_api;

 private:
  std::shared_ptr<IStateMachineInternalApi> _api;
};
std::weak_ptr<IStateMachineInternalApi> Observer::s_api;

class StateMachineTest : public ::testing::Test {
 protected:
  ~StateMachineTest() override {
    s_names.clear();
    // The locals of the test's body are gone by now, so a machine that is still alive is held by
    // something other than the test.
    EXPECT_TRUE(Observer::s_api.expired()) << "the machine must go with its tree";
  }

  static auto Machine() {
    return ControllersTreeBootstrap::Create<StateMachinePayload, InstructionPtr>(New<StateMachineController>());
  }

  // Must come right before the run it serves, as it replaces the answers and the log of the one
  // before. Tests that begin with another kind of state replace the instruction afterwards and
  // keep the decorator.
  static StateMachinePayload Begin(const std::string& first, std::deque<std::string> answers) {
    s_answers = std::move(answers);
    s_log.clear();
    return StateMachinePayload(Instruction(first), [](const ChildrenPtr& children) {
      return std::vector{RunnerOf<IStateMachineDecorator>(children->Create<Observer>([] { return New<Observer>(); }))};
    });
  }
};

// Reads a run without waiting for it: "open" while it goes on, the description of its error,
// "none", or the name of the instruction with which the machine ended.
std::string Outcome(const Task<InstructionPtr>& run) {
  if (!run.IsDone()) return "open";
  if (const auto error = run.Error()) return Describe(error);
  if (run.Result() == StateMachineInstruction::None) return "none";
  return s_names[run.Result()];
}

TEST_F(StateMachineTest, ResultsMoveThroughTheHistory) {
  // With "many BCD" the stack becomes A, D, C, B, and each "back" takes off the last until the
  // fourth empties it. From A, B?, C?, D one "back" ends at A, as both states between are ignored.
  // After "exit X" the outcome is the name X, since no machine around this one runs it.
  const struct {
    std::deque<std::string> answers;
    std::vector<std::string> histories;
    std::string outcome;
  } cases[] = {
      {{"B", "exit"}, {"A", "AB"}, "none"},
      {{"back"}, {"A"}, "none"},
      {{"none", "none", "exit"}, {"A", "A", "A"}, "none"},
      {{"B?", "C?", "D", "back", "exit"}, {"A", "AB?", "AB?C?", "AB?C?D", "A"}, "none"},
      {{"B", "exit X"}, {"A", "AB"}, "X"},
      {{"many BCD", "back", "back", "back", "back"}, {"A", "ADCB", "ADC", "AD", "A"}, "none"},
      {{"many"}, {"A"}, "Returned instruction has no configuration to decide what to do next"},
      {{"nothing"}, {"A"}, "The state gave no instruction."},
      {{"B", "fail"}, {"A", "AB"}, "B failed"},
      {{"B", "give up", "exit"}, {"A", "AB", "A"}, "none"},
  };
  for (const auto& [answers, histories, outcome] : cases) {
    const auto machine = Machine();
    // Qualified, because inside a test Run alone would find the member of testing::Test.
    const auto run = game::Run(machine, Begin("A", answers), {});
    Frames(20);
    EXPECT_THAT(Outcome(run), HasSubstr(outcome));
    std::erase_if(s_log, [](const auto& line) { return line.find(' ') != std::string::npos || line == "observe"; });
    EXPECT_EQ(s_log, histories);
    const auto end = TryRunThroughLifecycleToDispose(machine, {});
    Frames(2);
    EXPECT_EQ(end.Status(), TaskStatus::Succeeded);
  }
}

TEST_F(StateMachineTest, AStateEndsBeforeTheNextBeginsUnlessNobodyWaits) {
  // Hastier merely inherits the attribute, and it must count for that class too.
  class Hasty : public State, public DontAwaitStopAndDisposeAttribute {};
  class Hastier : public Hasty {};
  const auto machine = Machine();
  auto payload = Begin("A", {"B", "exit"});
  auto run = game::Run(machine, payload, {});
  Frames(5);
  EXPECT_THAT(s_log, ElementsAre("observe", "A", "stop A", "dispose A", "AB", "stop B", "dispose B"));

  const auto hasty = Machine();
  payload = Begin("A", {"B", "exit"});
  payload.Instruction = StateMachineInstruction::GoTo<Hastier>([] { return New<Hastier>(); }, "H");
  run = game::Run(hasty, payload, {});
  // No frame has passed since the start: H has only begun to stop, while B has already run. H has
  // no name in the map, so the history of both reads "B".
  EXPECT_THAT(s_log, ElementsAre("observe", "", "stop H", "B", "stop B"));
  Frames(5);
  EXPECT_EQ(Outcome(run), "none");

  // Both would have the same window, whichever way leads from one to the other, and whatever is between them.
  const struct {
    std::deque<std::string> answers;
    std::vector<std::string> calls;
  } cases[] = {{{"none", "exit"}, {"observe", "", "stop H", "dispose H", "", "stop H", "dispose H"}},
               {{"I", "back", "exit"},
                {"observe", "", "stop H", "I", "stop I", "dispose H", "", "stop H", "dispose I", "dispose H"}}};
  for (const auto& [answers, calls] : cases) {
    const auto again = Machine();
    payload = Begin("A", answers);
    payload.Instruction = StateMachineInstruction::GoTo<Hasty>([] { return New<Hasty>(); }, "H");
    run = game::Run(again, payload, {});
    Frames(5);
    EXPECT_EQ(s_log, calls);
  }
}

TEST_F(StateMachineTest, TheRunningStateCanBeReplaced) {
  // Replacing B by X gives A, B, X; the cancelled B goes back and is taken out, which leaves A, X.
  // A replacement that is ignored in history is passed by in turn, so A runs again.
  const struct {
    std::string answer;  // of the state that is replaced
    std::string next;
    std::string history;
  } cases[] = {{"wait", "X", "AX"}, {"deaf", "X", "AX"}, {"wait", "X?", "A"}};
  for (const auto& [answer, next, history] : cases) {
    const auto machine = Machine();
    const auto run = RunToDispose(machine, Begin("A", {"B", answer, "exit"}), {});
    // A takes one frame to stop, so B is the state that runs now.
    Frames(1);
    Observer::s_api.lock()->ChangeActiveState(Instruction(next));
    Frames(5);
    EXPECT_EQ(Outcome(run), "none");
    s_log.resize(std::ranges::find(s_log, "stop " + history.substr(history.size() - 1)) - s_log.begin());
    EXPECT_EQ(s_log.back(), history);
  }
}

TEST_F(StateMachineTest, ThePolicyDecidesWhatAFailedStopMeans) {
  // S fails only after it has logged its stop. The default policy, chosen by null, drops the
  // failure and goes on to the disposal; the rethrowing one ends the run there, so "stop S" stays
  // last.
  const struct {
    std::shared_ptr<IStateMachineErrorHandler> policy;
    std::string outcome;
    std::string lastCall;
  } cases[] = {{nullptr, "none", "dispose S"}, {New<RethrowStateMachineErrorHandler>(), "S didn't stop", "stop S"}};
  for (const auto& [policy, outcome, lastCall] : cases) {
    const auto machine = Machine();
    const auto begin = Begin("S", {"exit"});
    const auto run = game::Run(machine, StateMachinePayload(begin.Instruction, begin.Decorators, policy), {});
    Frames(2);
    EXPECT_THAT(Outcome(run), HasSubstr(outcome));
    EXPECT_EQ(s_log.back(), lastCall);
    TryRunThroughLifecycleToDispose(machine, {}).Result();
  }
}

TEST_F(StateMachineTest, AStateCanBeReplacedWhileItIsMade) {
  const auto machine = Machine();
  auto payload = Begin("A", {"exit"});
  payload.Instruction = StateMachineInstruction::GoTo<State>(
      [] {
        // Decorators have started before the state is made, so the pointer is set. The token is
        // cancelled before the state can start: neither its start nor its stop runs, and its
        // disposal logs an empty name. The only answer is left for B.
        Observer::s_api.lock()->ChangeActiveState(Instruction("B"));
        return New<State>();
      },
      "A");
  const auto run = RunToDispose(machine, payload, {});
  Frames(2);
  EXPECT_EQ(Outcome(run), "none");
  EXPECT_THAT(s_log, ElementsAre("observe", "dispose ", "B", "stop B", "dispose B"));
}

TEST_F(StateMachineTest, AMachineThatBeginsEmptyHasItsPolicyToo) {
  const auto machine = Machine();
  auto payload = Begin("A", {"give up"});
  payload.Instruction = StateMachineInstruction::None;
  const auto started = machine->Initialize({});
  machine.Start(payload, {}).Result();
  // Raises for want of a running state, but B is on the stack by then, and Execute runs it. Its
  // cancellation goes back to an empty stack, so the outcome is "none".
  EXPECT_THROW(Observer::s_api.lock()->ChangeActiveState(Instruction("B")),
               ControllerException);  // it is next all the same
  const auto run = machine.Execute({});
  Frames(2);
  EXPECT_EQ(Outcome(run), "none");
  EXPECT_THAT(s_log, ElementsAre("observe", "B", "stop B", "dispose B"));
  machine->Dispose({}).Forget();
}

// A state that runs a machine of its own and hands on what that ends with.
class Nested : public Implements<IStateController<>> {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    const auto machine = children->Create<StateMachineController>([] { return New<StateMachineController>(); });
    co_return co_await RunToDispose(machine, StateMachinePayload(Instruction("N")), token);
  }
};

// N ends the inner machine with X, Nested returns that as its own result, and the outer machine
// runs X. The empty line is the history with Nested alone; the inner machine has no Observer, so N
// shows only by its stop and disposal.
TEST_F(StateMachineTest, ANestedMachineLeavesForTheOuterOne) {
  const auto machine = Machine();
  auto payload = Begin("A", {"exit X", "exit"});
  payload.Instruction = StateMachineInstruction::GoTo<Nested>([] { return New<Nested>(); }, {});
  const auto run = RunToDispose(machine, payload, {});
  Frames(5);
  EXPECT_THAT(s_log, ElementsAre("observe", "", "stop N", "dispose N", "X", "stop X", "dispose X"));
  EXPECT_EQ(Outcome(run), "none");
}

TEST_F(StateMachineTest, CancellationEndsEveryLevelAndReleasesIt) {
  const auto machine = Machine();
  CancellationTokenSource source;
  auto payload = Begin("A", {"wait"});
  payload.Instruction = StateMachineInstruction::GoTo<Nested>([] { return New<Nested>(); }, {});
  const auto run = game::Run(machine, payload, source.Token());
  Frames(1);
  source.Cancel();
  Frames(3);
  // N is still stopped and disposed after the cancellation, and the machine raises it instead of
  // giving None.
  EXPECT_TRUE(IsCausedByCancellation(run.Error()));
  EXPECT_THAT(s_log, ElementsAre("observe", "", "stop N", "dispose N"));
  machine->Dispose({}).Result();
}

// Loads for some frames, whatever happens meanwhile.
class Popup final : public Implements<ISimpleController> {
 public:
  // Takes no token, so cancelling can't shorten these three frames.
  Task<> OnStart(EmptyPayloadType, ResourcesPtr, ChildrenPtr, CancellationToken) override { co_await DelayFrames(3); }
  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    co_await DelayFrames(1000, std::move(token));
    co_return {};
  }
};

class StateWithPopup final : public State {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override {
    // Forgotten, so the state can have its result while the popup is still loading as its child.
    RunToDispose(children->Create<Popup>([] { return New<Popup>(); }), {}, token).Forget();
    return State::Execute(resources, children, token);
  }
};

using Cover = void (*)(const ChildrenPtr&, const CancellationToken&);

// A state that has its result, or is cancelled, while another state runs on top of it.
class Covered final : public Implements<IStateController<Cover>> {
 public:
  explicit Covered(Task<InstructionPtr> result) : _result(std::move(result)) {}

  Task<> OnStart(Cover cover, ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    cover(children, token);
    return CompletedTask();
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    // Ends with the outside result or with the cancellation, whichever comes first.
    return WithCancellation(_result, std::move(token));
  }
  Task<> OnStop(CancellationToken) override {
    s_log.emplace_back("stop below");
    return CompletedTask();
  }

 private:
  const Task<InstructionPtr> _result;
};

TEST_F(StateMachineTest, WhatRunsOnTopOfAStateEndsBeforeIt) {
  static constexpr Cover kCovers[] = {
      [](auto& children, auto& token) {
        RunToDispose(children->template Create<State>([] { return New<State>(); }), "N", token).Forget();
      },
      [](auto& children, auto& token) {
        RunToDispose(children->template Create<StateWithPopup>([] { return New<StateWithPopup>(); }), "N", token)
            .Forget();
      },
      [](auto& children, auto& token) {
        RunToDispose(children->template Create<StateMachineController>([] { return New<StateMachineController>(); }),
                     StateMachinePayload(Instruction("N")), token)
            .Forget();
      }};
  for (const bool isCancelled : {true, false}) {
    for (const auto cover : kCovers) {
      const auto machine = Machine();
      CancellationTokenSource source;
      TaskCompletionSource<InstructionPtr> result;
      auto payload = Begin("A", {"wait"});
      payload.Instruction = StateMachineInstruction::GoTo<Covered>([&] { return New<Covered>(result.Task()); }, cover);
      // Turns a failure while stopping into the error of the run, where the default policy would
      // drop it.
      payload.ErrorHandler = New<RethrowStateMachineErrorHandler>();
      const auto run = game::Run(machine, payload, source.Token());
      Frames(1);
      if (isCancelled)
        source.Cancel();
      else
        result.TrySetResult(StateMachineInstruction::GoBack);
      Frames(8);
      EXPECT_EQ(run.IsDone() && IsCausedByCancellation(run.Error()), isCancelled) << Outcome(run);
      // Dropped, as the check is about the order of the two stops: N first, then what lies below.
      std::erase(s_log, "dispose N");
      EXPECT_THAT(s_log, ElementsAre("observe", "", "stop N", "stop below"));
      machine->Dispose({}).Result();
    }
  }
}

TEST_F(StateMachineTest, AStateCanBeReplacedWhileWhatLiesOnItEnds) {
  const auto machine = Machine();
  TaskCompletionSource<InstructionPtr> result;
  auto payload = Begin("A", {"wait", "exit"});
  payload.Instruction = StateMachineInstruction::GoTo<Covered>(
      [&] { return New<Covered>(result.Task()); },
      [](auto& children, auto& token) {
        RunToDispose(children->template Create<StateWithPopup>([] { return New<StateWithPopup>(); }), "N", token)
            .Forget();
      });
  const auto run = RunToDispose(machine, payload, {});
  Frames(1);
  // The result is there, but the popup needs three frames and just two will have passed, so
  // Covered still counts as running when X is asked for. B is then discarded and doesn't appear in
  // the log.
  result.TrySetResult(Instruction("B"));
  Frames(1);
  Observer::s_api.lock()->ChangeActiveState(Instruction("X"));
  Frames(10);
  EXPECT_EQ(Outcome(run), "none");
  EXPECT_THAT(s_log, ElementsAre("observe", "", "stop N", "dispose N", "stop below", "X", "stop X", "dispose X"));
}

// Runs another screen on top of itself, and that leads back here.
class Home final : public Implements<IStateController<>> {
 public:
  // Makes a new instruction at each call, so the way back can only be recognised by the type of
  // the state.
  static InstructionPtr Way() {
    return StateMachineInstruction::GoTo<Home>([] { return New<Home>(); }, {});
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) override {
    s_log.emplace_back("home");
    const auto machine = children->Create<StateMachineController>([] { return New<StateMachineController>(); });
    // N runs first and goes back, which uncovers Home on the inner stack. Home runs in the outer
    // machine already, so the inner one ends with that instruction instead of making a second
    // Home.
    const auto next = co_await RunToDispose(
        machine, StateMachinePayload(StateMachineInstruction::GoToMany({Instruction("N"), Way()})), token);
    s_log.push_back(next->GetTypeOfState() == Type::Of<Home>() ? "back home" : "lost");
    co_return StateMachineInstruction::GoBack;
  }
};

TEST_F(StateMachineTest, AWayToAStateThatIsOpenBelowLeadsBackToIt) {
  auto payload = Begin("A", {"back"});
  payload.Instruction = Home::Way();
  const auto run = RunToDispose(Machine(), payload, {});
  Frames(5);
  EXPECT_EQ(Outcome(run), "none");
  EXPECT_THAT(s_log, ElementsAre("observe", "", "home", "stop N", "dispose N", "back home"));
}

// A state that others know by its contract, made anew by the container for every run.
class IShopState : public Implements<IStateController<int>> {};
class ShopState final : public Implements<IShopState> {
 public:
  explicit ShopState(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}
  Task<> OnStart(int offer, ResourcesPtr, ChildrenPtr, CancellationToken) override {
    s_log.push_back(std::to_string(offer));
    _offer = offer;
    co_return;
  }
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken) override {
    // Starting from 1, the offers are 1, 2 and 3; the third ends the machine with a way to Nested,
    // which isn't made here, so the container need not know it.
    co_return _offer < 3 ? GoTo<IShopState>(_resolver, _offer + 1) : ExitTo<Nested>(_resolver);
  }

 private:
  std::shared_ptr<Resolver> _resolver;
  int _offer = 0;
};

TEST_F(StateMachineTest, TheContainerMakesStatesAndMachines) {
  s_log.clear();
  ContainerBuilder builder;
  RegisterControllersTreePackage(builder);
  RegisterController<IShopState, ShopState>(builder);
  const auto container = builder.Build();
  EXPECT_FALSE(container->IsRegistered(Type::Of<ShopState>()));

  const auto children = New<ControllerChildren>(nullptr, New<DefaultControllerSettings>());
  const auto machine = Create<StateMachineController>(children, container);
  const auto run = RunToDispose(machine, StateMachinePayload(GoTo<IShopState>(container, 1)), {});
  // Read without a frame passing, since nothing these states do waits for one.
  EXPECT_EQ(run.Result()->GetTypeOfState(), Type::Of<Nested>());
  EXPECT_THAT(s_log, ElementsAre("1", "2", "3"));
}

class LinesLogger : public Implements<ILogger, IFeatureFlags> {
 public:
  bool IsEnabled(LogLevel) const override { return true; }
  void Log(LogLevel, const std::string& message, const std::exception_ptr&) override { s_log.push_back(message); }
  bool IsActive(const std::string& id) override { return id == "log_child_instructions"; }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }
};

TEST_F(StateMachineTest, InstructionsAreLoggedWhileTheFlagIsOn) {
  s_log.clear();
  const auto lines = New<LinesLogger>();
  LogInstruction(Instruction("A"), Logger(lines));
  EXPECT_THAT(s_log, ElementsAre());

  ContainerBuilder builder;
  builder.RegisterInstance<IFeatureFlags>(lines);
  GlobalServices::Initialize(builder.Build());
  const auto state = StateMachineInstruction::GoTo<Nested>([] { return New<Nested>(); }, {});
  // The inner instruction is the one ignored in history, so True belongs in the indented block and
  // False in the outer one.
  LogInstruction(StateMachineInstruction::GoToMany({state->IgnoreInHistory()}), Logger(lines));
  // The services are global, so they have to be reset before other tests run.
  GlobalServices::Reset();
  const auto name = Type::Of<Nested>().FullName();
  EXPECT_THAT(s_log, ElementsAre("StateMachineInstruction Log:\n"
                                 "- Type of State: \n"
                                 "- Nested Instruction: \n"
                                 "- Multiple Instructions:\n"
                                 "  - " +
                                 name +
                                 "\n"
                                 "    StateMachineInstruction:\n"
                                 "    - Type of State: " +
                                 name +
                                 "\n"
                                 "    - Nested Instruction: \n"
                                 "    - Multiple Instructions:\n"
                                 "    - Ignore In History Requested: True\n"
                                 "    - Don't Await Stop And Dispose Requested: False\n"
                                 "- Ignore In History Requested: False\n"
                                 "- Don't Await Stop And Dispose Requested: False\n"));
}

}  // namespace
}  // namespace game
