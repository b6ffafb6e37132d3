#include "ui/states/child_states.h"

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/state_machine/state_machine.h"
#include "ui/input/ui_input_actions.h"
#include "ui/windows/ui_input_controller.h"

namespace game {

void ChildStates::ListenToCloseKey(const ResourcesPtr& resources, std::function<void()> handler) {
  _closeHandler = [handler = std::move(handler)] {
    if (!CloseCriticalWindow()) handler();
  };
  TakeCloseKey();
  resources->Attach([self = SharedOf(this)] {
    self->_closeHandler = nullptr;
    self->_closeKey.End();
  });
}

void ChildStates::TakeCloseKey() {
  if (_closeHandler) _closeKey = _inputActions->OnCloseWindow(_closeHandler);
}

Task<InstructionPtr> ChildStates::Run(InstructionPtr instruction, ChildrenPtr children, CancellationToken token) {
  const auto turn = _child.TryEnter();
  if (!turn || instruction == StateMachineInstruction::None) co_return StateMachineInstruction::None;
  _closeKey.End();
  const Subscription giveBack([this] { TakeCloseKey(); });
  try {
    co_return co_await RunToDispose(Create<StateMachineController>(children, _resolver),
                                    StateMachinePayload(std::move(instruction)), std::move(token));
  } catch (...) {
    if (!IsCausedByCancellation(std::current_exception())) throw;
  }
  co_return StateMachineInstruction::None;
}

}  // namespace game
