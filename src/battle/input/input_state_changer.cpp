#include "battle/input/input_state_changer.h"

#include <utility>

#include "battle/contracts/battle_hud.h"

namespace game::input {

void InputStateChanger::ChangeState(InputState state) {
  const bool hadFrame = std::exchange(_currentState, state) == InputState::RectSquadsSelection;
  const bool hasFrame = state == InputState::RectSquadsSelection;
  if (const auto hud = battle::IBattleHud::Find(); hud && hadFrame != hasFrame) hud->SetSelectionFrameVisible(hasFrame);
}

}  // namespace game::input
