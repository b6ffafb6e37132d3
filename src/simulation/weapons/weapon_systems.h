// Weapons and their turrets.
#pragma once

#include "platform/lockstep/system.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

struct Turret;
struct Weapon;

// Aims, fires and reloads.
class WeaponSystem : public System, public IBattleStateSystem, public ISignalOnMoveTargetChanged {
 public:
  void Update(Frame& frame) override;
  void OnMoveTargetChanged(Frame& frame, EntityRef entity, FPVector2 newMoveTarget) override;

 private:
  void UpdateWeapon(Frame& frame, EntityRef entity, Weapon& weapon, Turret& turret) const;
};

// Reloads the weapons that aren't in use.
class ShadowWeaponReloadSystem : public System, public ISignalOnHit {
 public:
  void Update(Frame& frame) override;
  void OnHit(Frame& frame, CustomHit hit) override;
};

}  // namespace game::simulation
