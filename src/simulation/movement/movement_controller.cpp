#include "simulation/movement/movement_controller.h"

#include "platform/lockstep/frame.h"
#include "simulation/model/runtime_config.h"
#include "simulation/squads/squad.h"

namespace game::simulation {

void MoveSquadsGroup(Frame& frame, std::span<const EntityRef> squads, const MoveOrder& order) {
  for (const auto entity : squads) {
    auto* const squad = frame.Get<Squad>(entity);
    if (!squad) continue;
    squad->activeCommand = order.attackAllowed ? UnitCommand::MoveAggressive : UnitCommand::MoveDefensive;
    squad->activeCommandPosition = order.target;
    squad->activeCommandLookDirection = order.lookDirection;
  }
}

FPVector3 AttachToTerrain(const Frame& frame, FPVector3 position) {
  return {position.x, frame.Setup<RuntimeConfig>().mapGroundLevel, position.z};
}

}  // namespace game::simulation
