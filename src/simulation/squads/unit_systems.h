// Squads and their units.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/unit.h"

namespace game::simulation {

// Sets up new units.
class UnitSystemAdd : public System, public IOnAdded<Unit> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, Unit& unit) override;
};

// Runs the units' behaviour and lets go of dead ones.
class UnitSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Keeps a place in the order. Nothing is left to it: a squad's list of units goes with the squad.
class SquadInitSystem : public System {};

// Sums up squads, reinforces them and reports their end.
class SquadSystem : public System, public IBattleStateSystem, public ISignalOnHeal {
 public:
  void Update(Frame& frame) override;
  void OnHeal(Frame& frame, EntityRef entity) override;
};

}  // namespace game::simulation
