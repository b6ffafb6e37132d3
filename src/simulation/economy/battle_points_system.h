// Battle points: what generals' skills cost.
#pragma once

#include "simulation/combat/signals.h"
#include "simulation/economy/signals.h"
#include "simulation/flow/battle_state_system.h"
#include "simulation/squads/signals.h"

namespace game::simulation {

// Pays them for time, fights, buildings and points of the map.
class BattlePointsSystem : public System,
                           public IBattleStateSystem,
                           public ISignalOnSquadDead,
                           public ISignalOnBuildingDestroyed,
                           public ISignalOnCapturePointStatusChanged,
                           public ISignalOnPlayerLooseVictoryPoints {
 public:
  static constexpr FP BattlePointsMin = 0;
  static constexpr FP BattlePointsMax = 100;

  // The one way to give and take them. What bots gain and pay is scaled.
  static void ChangeBattlePoints(Frame& frame, PlayerRef player, FP difference);

  void Update(Frame& frame) override;
  void OnSquadDead(Frame& frame, EntityRef squad, EntityRef killer) override;
  void OnBuildingDestroyed(Frame& frame, EntityRef buildingRef) override;
  void OnCapturePointStatusChanged(Frame& frame, EntityRef entityRef) override;
  void OnPlayerLooseVictoryPoints(Frame& frame, std::int32_t teamIdx) override;
};

}  // namespace game::simulation
