// Tells tutorials what happens on the map.
#pragma once

#include "platform/lockstep/physics/collision_world.h"
#include "platform/lockstep/system.h"
#include "simulation/model/engine.h"

namespace game::simulation {

// Every move of the squads that scenarios have brought in.
class TaggedSquadMovementEventSender : public System {
 public:
  void Update(Frame& frame) override;
};

// The first hit on each prop that can be destroyed. Opens the way behind the prop.
void TrySendPropDamagedEvent(Frame& frame, const Hit& hit, FPVector3 shooterPosition, EntityRef weapon);
void TrySendPropDamagedEvent(Frame& frame, const Hit& hit, EntityRef shooter, EntityRef weapon);

}  // namespace game::simulation
