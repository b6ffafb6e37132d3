// Areas that damage whoever touches them.
#pragma once

#include "platform/lockstep/physics/physics_system.h"
#include "simulation/combat/damage_area.h"

namespace game::simulation {

// Sets the lifetime of new damage areas.
class DamageAreaSystemAdd : public System, public IOnAdded<DamageArea> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, DamageArea& area) override;
};

class DamageAreaSystem : public System, public ISignalOnTrigger3D {
 public:
  void Update(Frame& frame) override;
  void OnTrigger3D(Frame& frame, EntityRef trigger, EntityRef other) override;
};

}  // namespace game::simulation
