// Runs a state, a popup for example, for code that isn't a state itself:
//
//   co_await _runner->RunControllerToDispose(GoTo<PopupMessageState>(_resolver, payload));
#pragma once

#include <memory>
#include <utility>

#include "framework/state_machine/instruction.h"
#include "platform/tasks/async_event.h"

namespace game {

class IStateRunner : public virtual Object {
 public:
  // The root controller subscribes to this and runs the states.
  AsyncEvent<InstructionPtr, CancellationToken> OnControllerRunRequested;

  // Runs the state that the instruction leads to from its beginning to its end. Where that wants to go next is ignored:
  // no state machine moves. Fails before the root controller runs. When the caller's token is cancelled, the state ends
  // without a result.
  virtual Task<> RunControllerToDispose(InstructionPtr stateMachineInstruction, CancellationToken asker = {}) = 0;
};

class StateRunner final : public Implements<IStateRunner> {
 public:
  Task<> RunControllerToDispose(InstructionPtr stateMachineInstruction, CancellationToken asker) override;
};

// Runs them as its own children until it is cancelled.
class StateRunnerController final : public Implements<ISimpleController> {
 public:
  explicit StateRunnerController(std::shared_ptr<IStateRunner> stateRunner) : _stateRunner(std::move(stateRunner)) {}

  Task<EmptyPayloadType> Execute(ResourcesPtr, ChildrenPtr controllerChildren, CancellationToken token) override;

 private:
  std::shared_ptr<IStateRunner> _stateRunner;
};

void RegisterStateRunner(ContainerBuilder& builder);

}  // namespace game
