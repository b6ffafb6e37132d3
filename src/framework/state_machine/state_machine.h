// Runs screens and flows as states, one at a time, and knows the way back.
//
// A state is a controller whose result says where to go next. The machine is a controller itself, so a state can run
// one of its own; what that ends with is usually the state's result:
//
//   const auto machine = Create<StateMachineController>(children, _resolver);
//   co_return co_await RunToDispose(machine, StateMachinePayload(GoTo<LobbyState>(_resolver)), token);
#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "framework/controllers_tree/controller_runner.h"
#include "framework/state_machine/instruction.h"

namespace game {

template <class TPayload = EmptyPayloadType>
using IStateController = IControllerWithPayloadAndReturn<TPayload, InstructionPtr>;

class StateMachineException : public Exception {
  using Exception::Exception;
};

// Awaited by the machine at three points in the life of every state.
class IStateMachineHooks : public virtual Object {
 public:
  virtual Task<> OnBeforeStart(RunnerPtr) { return CompletedTask(); }
  virtual Task<> OnBeforeExecute(RunnerPtr) { return CompletedTask(); }
  virtual Task<> OnBeforeStop(RunnerPtr) { return CompletedTask(); }
};

// Operations of decorators on their machine.
class IStateMachineInternalApi : public virtual Object {
 public:
  // The machine doesn't keep the hooks: they are called for as long as their owner lives.
  virtual void AddHooks(const std::shared_ptr<IStateMachineHooks>& hooks) = 0;
  // Cancels the state that runs, and puts another in its place.
  virtual void ChangeActiveState(InstructionPtr instruction) = 0;
  virtual void AddStateAsNext(InstructionPtr instruction) = 0;
  // The history itself; the state that runs is the last.
  virtual std::vector<InstructionPtr>& GetStateMachineInstructionsInStack() = 0;
  virtual InstructionPtr GetCurrentInstruction() const = 0;
};

// A controller that runs beside a machine.
using IStateMachineDecorator =
    IControllerWithPayloadAndReturn<std::shared_ptr<IStateMachineInternalApi>, EmptyPayloadType>;
using StateMachineDecorators = std::function<std::vector<RunnerOf<IStateMachineDecorator>>(ChildrenPtr)>;

// A machine's policy for failures. An error that the policy raises, or raises again, ends the machine.
class IStateMachineErrorHandler : public virtual Object {
 public:
  // Gives what stands for the result of a state that failed or was cancelled.
  virtual InstructionPtr ProcessException(const std::exception_ptr& exception) = 0;
  virtual void ProcessExceptionAtStopOrDispose(const std::exception_ptr& exception) = 0;
};

// Goes back from a cancelled state, raises any other failure, and drops those of states that are being left.
class DefaultStateMachineErrorHandler : public Implements<IStateMachineErrorHandler> {
 public:
  InstructionPtr ProcessException(const std::exception_ptr& exception) override;
  void ProcessExceptionAtStopOrDispose(const std::exception_ptr&) override {}
};

class RethrowStateMachineErrorHandler final : public DefaultStateMachineErrorHandler {
 public:
  void ProcessExceptionAtStopOrDispose(const std::exception_ptr& exception) override;
};

struct StateMachinePayload {
  explicit StateMachinePayload(InstructionPtr instruction, StateMachineDecorators decorators = nullptr,
                               std::shared_ptr<IStateMachineErrorHandler> errorHandler = nullptr);

  InstructionPtr Instruction;  // with None the machine starts empty
  StateMachineDecorators Decorators;
  std::shared_ptr<IStateMachineErrorHandler> ErrorHandler;
};

// Its result is the instruction of the ExitTo that ended it, or the one that led to a state that runs further down
// already; otherwise None.
class StateMachineController final
    : public Implements<IStateController<StateMachinePayload>, IStateMachineInternalApi> {
 public:
  Task<> OnStart(StateMachinePayload payload, ResourcesPtr resources, ChildrenPtr children,
                 CancellationToken token) override;
  Task<InstructionPtr> Execute(ResourcesPtr resources, ChildrenPtr children, CancellationToken token) override;

  void AddHooks(const std::shared_ptr<IStateMachineHooks>& hooks) override;
  void ChangeActiveState(InstructionPtr instruction) override;
  void AddStateAsNext(InstructionPtr instruction) override;
  std::vector<InstructionPtr>& GetStateMachineInstructionsInStack() override { return _stackedInstructions; }
  InstructionPtr GetCurrentInstruction() const override;

 private:
  Task<> Step(ChildrenPtr children, CancellationToken token);
  Task<> RunState(InstructionPtr instruction, ChildrenPtr children, CancellationToken token);
  Task<InstructionPtr> RunToResult(InstructionPtr instruction, RunnerPtr runner, CancellationToken token);
  void AddResultStateAsNext(const InstructionPtr& state, const InstructionPtr& result);
  Task<> StopAndDispose(RunnerPtr runner, CancellationToken token);
  Task<> CallHooks(Task<> (IStateMachineHooks::*point)(RunnerPtr), RunnerPtr runner);

  std::vector<std::weak_ptr<IStateMachineHooks>> _hooks;
  std::vector<InstructionPtr> _stackedInstructions;
  std::vector<RunnerOf<IStateMachineDecorator>> _decoratorRunners;
  std::shared_ptr<IStateMachineErrorHandler> _errorHandler;
  std::optional<CancellationTokenSource> _executeCancellationTokenSource;  // while a state runs
  std::unordered_map<Type, Task<>> _ending;  // states for which the next one hasn't waited
  InstructionPtr _resultStateMachineInstruction = StateMachineInstruction::None;
};

// What the controllers tree itself offers to the container.
void RegisterControllersTreePackage(ContainerBuilder& builder);

}  // namespace game
