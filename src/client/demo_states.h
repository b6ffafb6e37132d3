// A few states that stand in for the game's screens until these exist.
#pragma once

#include "framework/state_machine/state_machine.h"
#include "platform/core/container.h"

namespace game {

void RegisterDemoStates(ContainerBuilder& builder);

// Where the client's state machine begins.
InstructionPtr FirstDemoState(std::shared_ptr<Resolver> resolver);

}  // namespace game
