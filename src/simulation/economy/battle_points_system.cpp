#include "simulation/economy/battle_points_system.h"

#include "platform/lockstep/frame.h"
#include "simulation/economy/events.h"
#include "simulation/economy/resource_system.h"

namespace game::simulation {

void BattlePointsSystem::ChangeBattlePoints(Frame& frame, PlayerRef player, FP difference) {
  auto* const state = TryGetPlayerState(frame, player);
  if (!state) return;
  state->battlePoints = Clamp(state->battlePoints + difference, 0, 100);
  frame.Raise<EventOnBattlePointsChanged>(player, state->battlePoints);
}

}  // namespace game::simulation
