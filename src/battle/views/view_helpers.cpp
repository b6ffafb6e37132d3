/*
 * Gives views access to the running session and its game state, and writes health as text with two
 * decimals.
 */
#include "battle/views/view_helpers.h"

#include "platform/core/player_numbers.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/globals.h"

namespace game::views {

lockstep::Session* RunningGame() {
  const auto runner = lockstep::SessionRunner::Default();
  return runner ? &runner->Game() : nullptr;
}

bool IsInBattleState(const lockstep::Frame& frame) {
  return frame.Globals<simulation::Globals>().gameState == simulation::GameState::Battle;
}

std::string HealthText(lockstep::FP health, lockstep::FP maxHealth) {
  // The fixed-point values become floats for display only, so nothing rounded here gets back into
  // the simulation.
  return FormatForPlayer("{0:F2}/{1:F2}", ToFloat(health), ToFloat(maxHealth));
}

}  // namespace game::views
