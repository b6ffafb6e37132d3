// Commands about bots.
#pragma once

#include "simulation/flow/commands.h"

namespace game::simulation {

// While it is set, bots decide nothing.
struct FreezeBotLogicCommand : ScenarioCommand {
  bool freezeBotLogic = false;
  bool CanExecute(const Frame& frame) const override;  // in any state
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
