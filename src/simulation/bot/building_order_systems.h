// Systems by which bots recruit and build.
#pragma once

#include "simulation/bot/building_order.h"
#include "simulation/combat/signals.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

class EntityBuildingManagementSystemAdd : public System, public IOnAdded<EntityBuildingManager> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, EntityBuildingManager& manager) override;
};

// Walks the bot's order every few seconds and does what the player can pay. A better economy comes first.
class EntityBuildingManagementSystem : public System, public IBattleStateSystem, public ISignalOnDead {
 public:
  void Update(Frame& frame) override;
  void OnDead(Frame& frame, EntityRef entity) override;
};

}  // namespace game::simulation
