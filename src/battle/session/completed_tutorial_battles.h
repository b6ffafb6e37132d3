/*
 * Asks the tutorial controller about five tutorials and packs the answers into one value.
 */
#pragma once

#include "battle/content/tutorial_battles.h"
#include "services/guidance/tutorial_controller.h"
#include "simulation/scenario/need.h"

namespace game::session {

// Where the local player stands.
inline battle::TutorialBattles CompletedTutorialBattles() {
  using enum simulation::TutorialId;
  const auto isCompleted = [](simulation::TutorialId id) { return TutorialController::IsCompleted(id, true); };
  // The braces fill the result by position, so the order here has to follow that of
  // TutorialBattles.
  return {isCompleted(FirstBattle), isCompleted(FTUE2), isCompleted(ThirdBattle), isCompleted(FourthBattle),
          isCompleted(FifthBattle)};
}

}  // namespace game::session
