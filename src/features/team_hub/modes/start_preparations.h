// The checks between the choice of a battle mode and its hub.
#pragma once

#include <memory>
#include <vector>

#include "framework/state_machine/instruction.h"
#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
#include "protomodel/requests/requests.proto.h"

namespace game::team_hub {

struct StartPreparation {
  InstructionPtr instruction = StateMachineInstruction::None;  // Any other is to be followed.
  bool canPrepare = false;
};

class IStartBattlePreparationHandler : public Implements<IControllerWithResult<StartPreparation>> {
 public:
  virtual protomodel::requests::BattleMode BattleMode() const = 0;
};

using StartPreparationHandlers = std::vector<std::shared_ptr<IStartBattlePreparationHandler>>;

// Runs the mode's handlers and says where to go: to the mode's hub, to where a handler leads, or None to stay.
Task<InstructionPtr> PrepareStart(protomodel::requests::BattleMode mode, StartPreparationHandlers handlers,
                                  ResourcesPtr resources, ChildrenPtr children, CancellationToken token);

// A player's very first choice of training only explains it. Says whether this was that time.
bool TryShowFirstTrainingHint();

void RegisterStartPreparations(ContainerBuilder& builder);

}  // namespace game::team_hub
