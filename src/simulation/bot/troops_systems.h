// Systems by which bots spread their squads over the map.
#pragma once

#include <vector>

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"
#include "simulation/bot/troops.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

struct SceneryTroopsAllocationData;

// Keeps maps of who holds which ground. Each takes its turn, so that no tick makes two kinds.
class InfluenceMapSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

class SceneryTroopsAllocationSystemAdd : public System, public IOnAdded<SceneryTroopsAllocation> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, SceneryTroopsAllocation& allocation) override;
};

// By the script of the map: what it wants deployed takes the squads from all other tasks.
class SceneryTroopsAllocationSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;

 private:
  bool ProcessScenery(Frame& frame, PlayerRef player, const SceneryTroopsAllocationData& scenery);

  Scratch<std::int32_t, 64> _missing;  // scratch: by entry of the script, how many squads it still lacks
};

// By the threats that they see: now and then, one group of free squads goes where it is worth most.
class TroopAllocationSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;
};

}  // namespace game::simulation
