/*
 * Runs a single state without a state machine of its own. RunControllerToDispose raises a request,
 * and LegacyControllerRunnerController answers it by making the state among its own children. The
 * controller must be executing before the first request comes, because nobody else answers it.
 */
#include "framework/state_machine/legacy_controller_runner.h"

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

Task<> Run(RunnerPtr runner, InstructionPtr instruction, CancellationToken token) {
  co_await runner->Initialize(token);
  co_await instruction->StartDelegate()(runner, token);
  co_await runner->Execute(token);
}

Task<> RunToDispose(ChildrenPtr children, InstructionPtr instruction, CancellationToken token) {
  if (!instruction->NextStateFactory()) throw InvalidCastException("The instruction leads to no state.");
  const auto runner = instruction->NextStateFactory()(children);
  const auto run = Run(runner, instruction, token);
  // Ended waits without raising, so a state that failed is disposed all the same; awaiting run
  // once more at the end hands the failure to the caller.
  co_await run.Ended();
  co_await TryRunThroughLifecycleToDispose(runner, token);
  co_await run;
}

}  // namespace

Task<> LegacyControllerRunner::RunControllerToDispose(InstructionPtr stateMachineInstruction) {
  if (!OnControllerRunRequested.HasHandlers())
    throw InvalidOperationException("There is no root controller yet that could run the state.");
  co_await OnControllerRunRequested.Raise(std::move(stateMachineInstruction));
}

Task<EmptyPayloadType> LegacyControllerRunnerController::Execute(ResourcesPtr, ChildrenPtr controllerChildren,
                                                                 CancellationToken token) {
  const auto requests = _legacyControllerRunner->OnControllerRunRequested.Subscribe(
      [controllerChildren, token](InstructionPtr instruction) {
        return RunToDispose(controllerChildren, std::move(instruction), token);
      });
  // The subscription is a local of this coroutine, so requests are answered only until the token
  // is cancelled.
  co_await WaitUntil([token] { return token.IsCancelled(); });
  co_return {};
}

void RegisterLegacyControllerRunner(ContainerBuilder& builder) {
  RegisterController<LegacyControllerRunnerController>(builder);
  builder.Register<LegacyControllerRunner>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
