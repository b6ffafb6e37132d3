// Systems that choose the points to which bots send their squads.
#pragma once

#include "platform/lockstep/scratch.h"
#include "platform/lockstep/system.h"
#include "simulation/bot/troops.h"
#include "simulation/bot/troops_data.h"
#include "simulation/flow/battle_state_system.h"

namespace game::simulation {

class CapturePointsManagementSystemAdd : public System, public IOnAdded<CapturePointsManager> {
 public:
  void OnAdded(Frame& frame, EntityRef entity, CapturePointsManager& manager) override;
};

// By a list of points with what each of them takes; when there is nothing to do in it, to any point of the enemy.
class CapturePointsManagementSystem : public System, public IBattleStateSystem {
 public:
  void Update(Frame& frame) override;

 private:
  using CapturePointOrderInfo = CapturePointsOrderData::CapturePointOrderInfo;

  bool TryServe(Frame& frame, PlayerRef player, const CapturePointOrderInfo& entry, List<EntityRef> squads);
  bool TryGetUnitsToCapture(Frame& frame, PlayerRef player, const CapturePointOrderInfo& entry, List<EntityRef> squads);

  Scratch<std::int32_t, 64> _missing;  // scratch: squads that the entry still lacks
};

}  // namespace game::simulation
