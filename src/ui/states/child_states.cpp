/*
 * Runs an instruction in a state machine created for it under the caller's children, and disposes
 * of that machine when it ends.
 */
#include "ui/states/child_states.h"

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/state_machine.h"

namespace game {

Task<InstructionPtr> ChildStates::Run(InstructionPtr instruction, ChildrenPtr children, CancellationToken token) {
  // Held until the coroutine returns, so another child can't start before this one is disposed of.
  const auto turn = _child.TryEnter();
  if (!turn || instruction == StateMachineInstruction::None) co_return StateMachineInstruction::None;
  try {
    co_return co_await RunToDispose(Create<StateMachineController>(children, _resolver),
                                    StateMachinePayload(std::move(instruction)), std::move(token));
  } catch (...) {
    if (!IsCausedByCancellation(std::current_exception())) throw;
  }
  co_return StateMachineInstruction::None;
}

}  // namespace game
