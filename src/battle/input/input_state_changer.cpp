/*
 * Switches what the next tap means, ending the previous state's action first and beginning a
 * cancellable one for the two states that wait for a tap.
 */
#include "battle/input/input_state_changer.h"

#include <utility>

#include "battle/contracts/battle_hud.h"
#include "battle/contracts/current_action.h"

namespace game::input {

void InputStateChanger::ChangeState(InputState state) {
  _action.End();
  if (state == InputState::ChoosingArea || state == InputState::SettingRallyPoint)
    _action = battle::CurrentActions::Begin({.cancel = [this] { ChangeState(InputState::Default); }});
  // exchange returns the old state, so the HUD hears just of changes: RectSquadsSelection to
  // Default sends false.
  const bool hadFrame = std::exchange(_currentState, state) == InputState::RectSquadsSelection;
  const bool hasFrame = state == InputState::RectSquadsSelection;
  if (const auto hud = battle::IBattleHud::Find(); hud && hadFrame != hasFrame) hud->SetSelectionFrameVisible(hasFrame);
}

}  // namespace game::input
