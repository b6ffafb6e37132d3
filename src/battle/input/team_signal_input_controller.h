#pragma once

#include "battle/contracts/desktop_input.h"
#include "battle/input/standalone_input_blocker.h"

namespace game {
struct TeamSignalizationActions;
}

namespace game::input {

// A signal's key picks it up, and the mouse carries it. The left button or the same key puts it down; the right button
// or Escape drops it.
class TeamSignalInputController final : public battle::ITeamSignalInputController {
 public:
  TeamSignalInputController(TeamSignalizationActions& actions, const StandaloneInputBlocker& blocker);

  InputAction* GetHotkey(SignalType signalType) const override;
  void StartDrag(SignalType signalType) override;
  void EnableCancelAction() override;
  void DisableCancelAction() override;
  void FinishClick();  // as if the left button came up now

 private:
  void OnSignalKey(SignalType signalType);
  void FinishDrag(bool isConfirmed);
  void SetCarrying(bool isCarrying);

  TeamSignalizationActions& _actions;
  ActionHandlers _handlers;
  ActionHandlers _pointerHandlers;
};

}  // namespace game::input
