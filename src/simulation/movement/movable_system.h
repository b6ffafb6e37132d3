// The system that moves units.
#pragma once

#include "platform/lockstep/navigation/navigation_system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Moves units where navigation leads them.
class MovableSystem : public System,
                      public IBattleStateSystem,
                      public ISignalOnNavMeshSearchFailed,
                      public ISignalOnNavMeshWaypointReached,
                      public ISignalOnNavMeshMoveAgent {
 public:
  // Orders aren't passed to this class: they wait in MovableStats until Update comes to the unit.
  void Update(Frame& frame) override;
  void OnNavMeshSearchFailed(Frame& frame, EntityRef entity, bool resetAgent) override;
  // Acts when flags is exactly Target; waypoints on the way change nothing here.
  void OnNavMeshWaypointReached(Frame& frame, EntityRef entity, FPVector3 waypoint, WaypointFlags flags,
                                bool resetAgent) override;
  // Added to the leader's position to get the place he steers for; for other units it has no
  // effect.
  void OnNavMeshMoveAgent(Frame& frame, EntityRef entity, FPVector2 desiredDirection) override;
};

}  // namespace game::simulation
