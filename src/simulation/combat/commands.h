// Commands about buildings.
#pragma once

#include "simulation/flow/commands.h"

namespace game::simulation {

// On a site that has a building already, turns it into the new one.
struct ConstructBuildingByIdCommand : IExecutableCommand {
  EntityRef constructionSiteRef;
  std::int32_t buildingIdHashcode = 0;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;

  // Says whether it has begun; nothing is paid otherwise. With `cheat` it costs nothing.
  static bool Process(Frame& frame, PlayerRef player, EntityRef constructionSiteRef, std::int32_t buildingIdHashcode,
                      bool cheat);
};

// Pays back what the time left is worth.
struct CancelConstructBuildingCommand : IExecutableCommand {
  EntityRef buildingRef;
  void Execute(Frame& frame, PlayerRef player) override;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
