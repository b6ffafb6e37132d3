/*
 * Keeps a stack of instructions and follows the one on top until the stack is empty or the token
 * is cancelled. OnStart sets up the decorators and puts the first instruction there; each turn of
 * Execute calls Step, which handles a mark itself or hands a state to RunState. That brings the
 * state to a result, puts the result on the stack and only then stops the state. One list, shared
 * by all machines, tells which states run, so a nested machine can leave for a state around it.
 */
#include "framework/state_machine/state_machine.h"

#include <algorithm>
#include <any>
#include <utility>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

// The states that run now: one of each machine, with those of nested machines behind those around them.
struct RunningState {
  const StateMachineController* machine;
  Type type;
  bool isReplaced = false;  // another state has been asked for in its place
};
std::vector<RunningState> s_running;

bool IsRunning(Type typeOfState) { return std::ranges::count(s_running, typeOfState, &RunningState::type) > 0; }

// Needs an entry for the machine, so RunState has to ask before it calls running.End().
bool IsReplaced(const StateMachineController* machine) {
  return std::ranges::find(s_running, machine, &RunningState::machine)->isReplaced;
}

}  // namespace

InstructionPtr DefaultStateMachineErrorHandler::ProcessException(const std::exception_ptr& exception) {
  if (!IsCausedByCancellation(exception)) std::rethrow_exception(exception);
  return StateMachineInstruction::GoBack;
}

void RethrowStateMachineErrorHandler::ProcessExceptionAtStopOrDispose(const std::exception_ptr& exception) {
  std::rethrow_exception(exception);
}

StateMachinePayload::StateMachinePayload(InstructionPtr instruction, StateMachineDecorators decorators,
                                         std::shared_ptr<IStateMachineErrorHandler> errorHandler)
    : Instruction(std::move(instruction)),
      Decorators(std::move(decorators)),
      ErrorHandler(errorHandler ? std::move(errorHandler) : New<DefaultStateMachineErrorHandler>()) {}

Task<> StateMachineController::OnStart(StateMachinePayload payload, ResourcesPtr, ChildrenPtr children,
                                       CancellationToken token) {
  _errorHandler = payload.ErrorHandler;
  if (payload.Decorators) _decoratorRunners = payload.Decorators(children);
  co_await WhenAll(StartAll(_decoratorRunners, [&](const auto& runner) { return runner->Initialize(token); }));
  const auto api = SharedOf<IStateMachineInternalApi>(this);
  co_await WhenAll(StartAll(_decoratorRunners, [&](const auto& runner) { return runner.Start(api, token); }));
  // Comes after the decorators have started, so it lies above whatever they put on the stack
  // themselves.
  if (payload.Instruction != StateMachineInstruction::None) AddStateAsNext(payload.Instruction);
}

Task<InstructionPtr> StateMachineController::Execute(ResourcesPtr, ChildrenPtr children, CancellationToken token) {
  // Decorators hold the machine: it lets go of them, and they end as its children.
  for (const auto& runner : std::exchange(_decoratorRunners, {})) runner->Execute(token).Forget();
  while (!_stackedInstructions.empty() && !token.IsCancelled()) co_await Step(children, token);
  // Cancellation ends the loop too, and must not pass for a machine that ended with None.
  token.ThrowIfCancelled();
  co_return _resultStateMachineInstruction;
}

void StateMachineController::AddHooks(const std::shared_ptr<IStateMachineHooks>& hooks) { _hooks.emplace_back(hooks); }

void StateMachineController::ChangeActiveState(InstructionPtr instruction) {
  // Goes on the stack before the check, so it stays next even when this raises.
  AddStateAsNext(std::move(instruction));
  if (!_executeCancellationTokenSource) throw ControllerException("No active state");
  // While the token source exists, this machine has an entry, so the search finds one. The mark
  // comes before the cancellation, which may let RunState go on.
  std::ranges::find(s_running, this, &RunningState::machine)->isReplaced = true;
  _executeCancellationTokenSource->Cancel();
}

void StateMachineController::AddStateAsNext(InstructionPtr instruction) {
  if (!instruction) throw ArgumentNullException("instruction");
  // Pushed in reverse, so the first ends up on top: B, C, D on a stack of A give A, D, C, B. An
  // instruction with an empty list is pushed itself.
  const auto& several = instruction->MultipleInstructions();
  if (several.empty())
    _stackedInstructions.push_back(std::move(instruction));
  else
    std::for_each(several.rbegin(), several.rend(), [this](const auto& inner) { AddStateAsNext(inner); });
}

InstructionPtr StateMachineController::GetCurrentInstruction() const {
  if (_stackedInstructions.empty()) throw InvalidOperationException("The stack is empty");
  return _stackedInstructions.back();
}

// Follows the instruction on top: a state that runs, or a mark that a state left there.
Task<> StateMachineController::Step(ChildrenPtr children, CancellationToken token) {
  auto& stack = _stackedInstructions;
  const auto top = stack.back();
  if (top == StateMachineInstruction::None) {
    stack.pop_back();
  } else if (top->GoBackRequested()) {
    // The state that asked to go back has left the stack already, so this takes off the mark. If
    // A, B?, C? remain and both marked states are ignored in history, the loop leaves A.
    stack.pop_back();
    while (!stack.empty() && stack.back()->IgnoreInHistoryRequested()) stack.pop_back();
  } else if (top->ExitRequested()) {
    if (top->NestedInstruction()) _resultStateMachineInstruction = top->NestedInstruction();
    stack.clear();
  } else if (top->NextStateFactory()) {
    return RunState(top, std::move(children), std::move(token));
  } else {
    throw StateMachineException("Returned instruction has no configuration to decide what to do next");
  }
  return CompletedTask();
}

Task<> StateMachineController::RunState(InstructionPtr instruction, ChildrenPtr children, CancellationToken token) {
  // Two states can't have the same window: where a way leads to a screen that is open below, this machine ends.
  if (IsRunning(instruction->GetTypeOfState())) {
    // The state that runs this machine can return the instruction, and the machine around it then
    // tries the same way one level further out.
    _resultStateMachineInstruction = instruction;
    _stackedInstructions.clear();
    co_return;
  }
  // The same screen once more has the window that the last one may still be closing.
  std::erase_if(_ending, [](const auto& state) { return state.second.IsDone(); });
  // Only waits and leaves the stack alone: the next Step comes back to this instruction and makes
  // every check anew, and the finished entry is erased then. So the type is free again for the
  // emplace below.
  if (const auto last = _ending.find(instruction->GetTypeOfState()); last != _ending.end())
    co_return co_await last->second.Ended();
  // From before the state is made: its constructor may already change its mind.
  s_running.push_back({this, instruction->GetTypeOfState()});
  // Runs at End below, or when an exception leaves RunState, so a failed state doesn't stay listed
  // as running.
  Subscription running([this] {
    _executeCancellationTokenSource.reset();
    std::erase_if(s_running, [this](const RunningState& one) { return one.machine == this; });
  });
  const auto executeToken = _executeCancellationTokenSource.emplace(token).Token();
  const auto runner = instruction->NextStateFactory()(children);
  const auto result = RunToResult(instruction, runner, executeToken);
  co_await result.Ended();
  co_await EndBusyChildren(runner, &*_executeCancellationTokenSource);
  // Also when it had its result, and only its children were still ending.
  const auto error = IsReplaced(this) ? std::make_exception_ptr(OperationCancelledException()) : result.Error();
  // For a replaced state, the new one is on the stack already; under the default policy the
  // cancellation becomes GoBack, which takes out only the old one. If the policy raises, nothing
  // below is reached.
  AddResultStateAsNext(instruction, error ? _errorHandler->ProcessException(error) : result.Result());
  running.End();

  // Begins at once, and with the machine's token: the state's own may be cancelled, and its source
  // is gone by now.
  auto end = StopAndDispose(runner, token);
  if (instruction->DontAwaitStopAndDisposeRequested())
    _ending.emplace(instruction->GetTypeOfState(), std::move(end));
  else
    co_await std::move(end);
}

Task<InstructionPtr> StateMachineController::RunToResult(InstructionPtr instruction, RunnerPtr runner,
                                                         CancellationToken token) {
  co_await runner->Initialize(token);
  // Checked after each phase, as a controller may ignore the token and end normally.
  token.ThrowIfCancelled();
  co_await CallHooks(&IStateMachineHooks::OnBeforeStart, runner);
  co_await instruction->StartDelegate()(runner, token);
  token.ThrowIfCancelled();
  if (runner->ControllerTypes().result != Type::Of<InstructionPtr>())
    throw StateMachineException("State " + FullClassNameOf(*runner) +
                                " has not correct controller type. It should have return value with "
                                "IStateMachineInstruction. Try to implement IStateController");
  co_await CallHooks(&IStateMachineHooks::OnBeforeExecute, runner);
  const auto result = std::any_cast<InstructionPtr>(co_await runner->Execute(token));
  // Comes before the check for null, so a state that ignored its cancellation and gave nothing
  // counts as cancelled.
  token.ThrowIfCancelled();
  if (!result) throw MissingReferenceException("The state gave no instruction.");
  co_return result;
}

void StateMachineController::AddResultStateAsNext(const InstructionPtr& state, const InstructionPtr& result) {
  if (result && result->GoBackRequested()) {
    // Searched from the top, since instructions added while the state ran lie above it: with A, B,
    // X and B going back, B goes and X stays. The base of the next reverse iterator points at the
    // entry itself.
    const auto entry = std::find(_stackedInstructions.rbegin(), _stackedInstructions.rend(), state);
    if (entry != _stackedInstructions.rend()) _stackedInstructions.erase(std::next(entry).base());
  }
  AddStateAsNext(result);
}

Task<> StateMachineController::StopAndDispose(RunnerPtr runner, CancellationToken token) {
  co_await CallHooks(&IStateMachineHooks::OnBeforeStop, runner);
  // Each phase reports its own failure. A policy that raises at the stop keeps the disposal from
  // being tried here.
  for (auto* const bringAsFarAs : {&TryRunThroughLifecycleToStop, &TryRunThroughLifecycleToDispose}) {
    const auto end = bringAsFarAs(runner, token);
    co_await end.Ended();
    if (const auto error = end.Error()) _errorHandler->ProcessExceptionAtStopOrDispose(error);
  }
}

Task<> StateMachineController::CallHooks(Task<> (IStateMachineHooks::*point)(RunnerPtr), RunnerPtr runner) {
  std::vector<Task<>> calls;
  for (std::size_t i = 0; i < _hooks.size(); ++i)  // a hook may add others
    if (const auto hooks = _hooks[i].lock()) calls.push_back((hooks.get()->*point)(runner));
  return WhenAll(std::move(calls));
}

void RegisterControllersTreePackage(ContainerBuilder& builder) { RegisterController<StateMachineController>(builder); }

}  // namespace game
