// Systems that follow a death.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Counts down to explosions.
class SelfExplosiveDelaySystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

// Lets units explode: when they die or are disbanded, and when enemies come near.
class SelfExplosiveSystem : public System,
                            public IBattleStateSystem,
                            public ISignalOnUnitDeath,
                            public ISignalOnUnitDisband,
                            public ISignalSelfExplosionDelayPassed {
 public:
  void Update(Frame& frame) override;
  void OnUnitDeath(Frame& frame, EntityRef unitRef) override;
  void OnUnitDisband(Frame& frame, EntityRef unitRef) override;
  void SelfExplosionDelayPassed(Frame& frame, EntityRef selfExplosiveSquadRef) override;
};

// Does what the dead had prepared for their death.
class DeathSystem : public System, public IBattleStateSystem, public ISignalOnDead, public ISignalOnSquadDead {
 public:
  void OnDead(Frame& frame, EntityRef entity) override;
  void OnSquadDead(Frame& frame, EntityRef squad, EntityRef killer) override;
};

}  // namespace game::simulation
