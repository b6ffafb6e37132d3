// Instructions, with which states end: where their state machine goes next.
//
//   co_return GoTo<ShopState>(_resolver, ShopPayload{offer});
//   co_return GoTo<RewardState>(_resolver)->IgnoreInHistory();
//   co_return StateMachineInstruction::GoBack;
#pragma once

#include <any>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "framework/controllers_tree/controller_runner.h"
#include "platform/core/container.h"
#include "platform/core/type.h"
#include "platform/logging/logger.h"

namespace game {

class StateMachineInstruction;
using InstructionPtr = std::shared_ptr<StateMachineInstruction>;

// Instructions are shared, never copied. The one that started a state stands for it in the machine's history, and may
// start it again: each time a new state, with the same payload.
class StateMachineInstruction final : public Object {
 public:
  using MakeState = std::function<RunnerPtr(ChildrenPtr)>;
  using StartState = std::function<Task<>(RunnerPtr, CancellationToken)>;

  static const InstructionPtr None;  // the state on top runs once more; told by identity
  static const InstructionPtr GoBack;
  static const InstructionPtr Exit;  // ends the machine

  template <class TController>
  static InstructionPtr GoTo(std::function<std::shared_ptr<TController>()> factory,
                             typename TController::Payload payload) {
    return GoTo(ControllerType::Of<TController>(), EraseFactory(std::move(factory)), std::move(payload));
  }
  static InstructionPtr GoTo(const ControllerType& type, ControllerFactory factory, std::any payload);
  static InstructionPtr GoTo(MakeState nextStateFactory, StartState initializeDelegate, Type type);
  // Ends the machine; the instruction becomes its result, for the machine around it.
  static InstructionPtr ExitTo(InstructionPtr instructionToParentStateMachine);
  // The first runs next, the others when it and those before them go back.
  static InstructionPtr GoToMany(std::vector<InstructionPtr> instructions);

  // Both change this very instruction and return it.
  InstructionPtr IgnoreInHistory();          // going back passes the state by
  InstructionPtr DontAwaitStopAndDispose();  // another state may start while this one is still stopping

  // How to make and start the state; empty in an instruction that leads to no state.
  const MakeState& NextStateFactory() const { return _nextStateFactory; }
  const StartState& StartDelegate() const { return _startDelegate; }
  Type GetTypeOfState() const { return _typeOfState; }

  const std::vector<InstructionPtr>& MultipleInstructions() const { return _multipleInstructions; }
  const InstructionPtr& NestedInstruction() const { return _nestedInstruction; }
  bool ExitRequested() const { return _exitRequested; }
  bool GoBackRequested() const { return _goBackRequested; }
  bool IgnoreInHistoryRequested() const { return _ignoreInHistoryRequested; }
  bool DontAwaitStopAndDisposeRequested() const { return _dontAwaitStopAndDisposeRequested; }

 private:
  MakeState _nextStateFactory;
  StartState _startDelegate;
  Type _typeOfState;
  std::vector<InstructionPtr> _multipleInstructions;
  InstructionPtr _nestedInstruction;
  bool _exitRequested = false;
  bool _goBackRequested = false;
  bool _ignoreInHistoryRequested = false;
  bool _dontAwaitStopAndDisposeRequested = false;
};

// The same for a state that the container makes. A payload can be left out where the state takes none.
template <class TController>
InstructionPtr GoTo(std::shared_ptr<Resolver> factory, typename TController::Payload payload = EmptyPayloadType()) {
  return StateMachineInstruction::GoTo<TController>([factory] { return factory->Resolve<TController>(); },
                                                    std::move(payload));
}

template <class TController>
InstructionPtr ExitTo(std::shared_ptr<Resolver> factory, typename TController::Payload payload = EmptyPayloadType()) {
  return StateMachineInstruction::ExitTo(GoTo<TController>(std::move(factory), std::move(payload)));
}

// The runner of a controller that the container makes: a nested state machine, or a state that another one runs.
template <class TController>
RunnerOf<TController> Create(const ChildrenPtr& children, std::shared_ptr<Resolver> factory) {
  return children->template Create<TController>([factory] { return factory->Resolve<TController>(); });
}

// Writes what the instruction holds to the logger, while the feature flag "log_child_instructions" is on.
void LogInstruction(const InstructionPtr& instruction, const LoggerBase& logger);

}  // namespace game
