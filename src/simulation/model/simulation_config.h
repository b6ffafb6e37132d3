// Settings that all battles share.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

struct UnitIds;

struct SimulationConfig : Asset {
  PhysicsSettings physics;
  AssetRef<UnitIds> unitIds;
  void Visit(Fields& fields);
};

}  // namespace game::simulation
