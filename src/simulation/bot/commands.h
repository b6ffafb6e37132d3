// Commands about bots.
#pragma once

#include "simulation/flow/commands.h"

namespace game::simulation {

// While it is set, bots neither build nor send squads out. They still use skills and save their squads.
struct FreezeBotLogicCommand : ScenarioCommand {
  bool freezeBotLogic = false;
  bool CanExecute(const Frame& frame) const override;  // in any state
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
