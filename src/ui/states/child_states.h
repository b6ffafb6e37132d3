// Lets a state run another one on top of itself, the reveal of a reward for example, and go on afterwards.
//
//   co_await _childStates->Run(_rewards->Show({.addedItems = items}), children, token);
//
// Every state that asks the container for one gets its own.
#pragma once

#include <functional>
#include <memory>

#include "framework/state_machine/instruction.h"
#include "platform/tasks/one_at_a_time.h"

namespace game {

class ChildStates final : public Object {
 public:
  explicit ChildStates(std::shared_ptr<Resolver> resolver) : _resolver(std::move(resolver)) {}

  // Runs the instruction in a state machine of its own, and gives that machine's result: None unless a state has left
  // with ExitTo. Does nothing for None, and while another child runs. Cancellation ends it quietly.
  Task<InstructionPtr> Run(InstructionPtr instruction, ChildrenPtr children, CancellationToken token);
  bool IsRunning() const { return _child.IsBusy(); }

 private:
  const std::shared_ptr<Resolver> _resolver;
  OneAtATime _child;
};

}  // namespace game
