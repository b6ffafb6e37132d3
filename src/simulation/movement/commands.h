// Commands about how squads move.
#pragma once

#include <vector>

#include "simulation/flow/commands.h"

namespace game::simulation {

// Lets the squads of groups move at their own speed.
struct SetMinSpeedForGroupCommand : ScenarioCommand {
  std::vector<EntityRef> selected;  // not used
  bool minSpeedForGroupDisabled = false;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
