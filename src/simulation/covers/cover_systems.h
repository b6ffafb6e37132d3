// Covers and the squads in them. Squads go in and out by their units' behaviour; see cover_behaviour.h.
#pragma once

#include "platform/lockstep/system.h"
#include "platform/lockstep/transform.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

struct CustomHit;

// Leaves behind what remains of destroyed covers. The squads in them are lost.
class CoverSystemAdd : public System, public IOnAdded<Cover>, public IOnRemoved<Cover> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Cover& cover) override;
  void OnRemoved(Frame& frame, EntityRef entity, Cover& cover) override;
};

// Destroys covers that have no health left, and frees those whose squads are gone.
class CoverSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

bool IsFull(const Frame& frame, const Cover& cover);

// On the map. A cover without doors is entered in its middle.
FPVector3 GetMainDoor(const Frame& frame, const Cover& cover, const Transform3D& place);
FPVector3 FindNearestDoor(const Frame& frame, const Cover& cover, const Transform3D& place, FPVector3 point);

// The share of a hit that the cover keeps off, by the shooter's main weapon.
FP GetDamageAbsorption(const Frame& frame, const Cover& cover, const CustomHit& hit);

}  // namespace game::simulation
