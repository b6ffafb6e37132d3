// Stand-ins for other features' screens in a journey that is about the ways to them.
#pragma once

#include <string>
#include <vector>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/state_machine/state_machine.h"
#include "platform/core/type.h"
#include "platform/tasks/frame_loop.h"

namespace game {

// The screens that the player has come to, in their order.
inline std::vector<std::string> s_visits;

// The player leaves it at once.
template <class TState>
class Visited final : public Implements<TState> {
 public:
  Task<InstructionPtr> Execute(ResourcesPtr, ChildrenPtr, CancellationToken token) override {
    s_visits.push_back(Type::Of<TState>().Name());
    co_await NextFrame(token);
    co_return StateMachineInstruction::GoBack;
  }
};

template <class... TStates>
void RegisterVisited(ContainerBuilder& builder) {
  (RegisterController<Visited<TStates>>(builder), ...);
}

}  // namespace game
