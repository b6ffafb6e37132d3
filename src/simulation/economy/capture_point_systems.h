// Points on the map that teams fight for.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Forgets who stood in a point during the last tick.
class CapturePointConquerorClearSystem : public System {
 public:
  void Update(Frame& frame) override;
};

// Lets squads capture points. What belongs to a point, its sites for buildings and its income, follows its owner.
class CapturePointSystem : public System,
                           public IBattleStateSystem,
                           public ISignalOnTriggerEnter3D,
                           public ISignalOnTrigger3D,
                           public ISignalOnTriggerExit3D {
 public:
  void OnInit(Frame& frame) override;
  void OnTriggerEnter3D(Frame& frame, EntityRef trigger, EntityRef other) override;
  void OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) override;
  void OnTriggerExit3D(Frame& frame, EntityRef trigger, EntityRef other) override;
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
