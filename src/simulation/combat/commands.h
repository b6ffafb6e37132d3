// Commands about buildings.
#pragma once

#include "simulation/flow/commands.h"

namespace game::simulation {

// On a site that has a building already, turns it into the new one.
struct ConstructBuildingByIdCommand : IExecutableCommand {
  EntityRef constructionSiteRef;
  std::int32_t buildingIdHashcode = 0;
  void Visit(Fields& fields) override;
};

struct CancelConstructBuildingCommand : IExecutableCommand {
  EntityRef buildingRef;
  void Visit(Fields& fields) override;
};

}  // namespace game::simulation
