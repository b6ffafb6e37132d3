// Squads that fly or drive in.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/squads/delayed_appearing.h"

namespace game::simulation {

// Moves the units along their curves.
class UnitDelayedAppearSystem : public System, public IOnAdded<DelayedAppearingUnit> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, DelayedAppearingUnit& unit) override;
  void Update(Frame& frame) override;
};

// Tells when all units of a squad have arrived.
class SquadDelayedAppearCheckSystem : public System {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
