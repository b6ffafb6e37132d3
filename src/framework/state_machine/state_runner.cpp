/*
 * Passes a request to run a state from any caller to the root controller, through an event that
 * both reach by the same runner object. The controller's handler runs the state as one of its own
 * children, from initialisation to disposal, and the caller's task ends with that run. Requests
 * are taken only while the controller executes.
 */
#include "framework/state_machine/state_runner.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

Task<> RunToResult(RunnerPtr runner, InstructionPtr instruction, CancellationToken token) {
  co_await runner->Initialize(token);
  co_await instruction->StartDelegate()(runner, token);
  co_await runner->Execute(token);
}

Task<> RunToDispose(ChildrenPtr children, InstructionPtr instruction, CancellationToken program,
                    CancellationToken asker) {
  // Checked before a child is created, so an instruction such as GoBack fails with nothing to
  // dispose.
  if (!instruction->NextStateFactory()) throw InvalidCastException("The instruction leads to no state.");
  CancellationTokenSource running(program, asker);
  const auto runner = instruction->NextStateFactory()(children);
  const auto run = RunToResult(runner, std::move(instruction), running.Token());
  // Waits for the end without raising a failure, since the steps below must also follow a run that
  // threw.
  co_await run.Ended();
  co_await EndBusyChildren(runner, &running);
  // Takes the program's token, as the asker's may already be cancelled and disposal still has to
  // run.
  co_await TryRunThroughLifecycleToDispose(runner, program);
  // Raises the run's error to the caller only now, after disposal. A caller that cancelled gets a
  // normal end instead.
  if (!asker.IsCancelled()) co_await run;
}

}  // namespace

Task<> StateRunner::RunControllerToDispose(InstructionPtr stateMachineInstruction, CancellationToken asker) {
  if (!OnControllerRunRequested.HasHandlers())
    throw InvalidOperationException("There is no root controller yet that could run the state.");
  co_await OnControllerRunRequested.Raise(std::move(stateMachineInstruction), std::move(asker));
}

Task<EmptyPayloadType> StateRunnerController::Execute(ResourcesPtr, ChildrenPtr controllerChildren,
                                                      CancellationToken token) {
  // The subscription lasts as long as this local, so requests are refused again once the wait
  // below ends.
  const auto requests = _stateRunner->OnControllerRunRequested.Subscribe(
      [controllerChildren, token](InstructionPtr instruction, CancellationToken asker) {
        return RunToDispose(controllerChildren, std::move(instruction), token, std::move(asker));
      });
  co_await WaitUntil([token] { return token.IsCancelled(); });
  co_return {};
}

void RegisterStateRunner(ContainerBuilder& builder) {
  RegisterController<StateRunnerController>(builder);
  builder.Register<StateRunner>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
